/** A subagent's own conversation, as the drawer follows it. */
import { useState } from 'react'
import { isRecord } from '@/core/json-record'
import { useChange } from '@/core/use-change'
import type { ChatMessage, SubagentRun } from '../engine/message/chat-message'
import { applyProgressEvent, SUBAGENT_WORKER } from '../engine/rows/progress-reducer'
import { normalizeProgressEvent } from '../engine/rows/stream-events'
import { useChatSession } from '../engine/use-chat-session'

/** What makes an event the parent's, where its page hears it too. */
const PARENT_MEMBERS = new Set(['parent_message_id', 'parent_session_id', 'subagent_name'])

/**
 * Works on a copy and takes the members out of the data alone, so that the reducer treats the
 * event as this session's own and not as news for a parent. A frame whose data isn't a record
 * passes unchanged.
 */
const asOwnEvent = (frame: Record<string, unknown>): Record<string, unknown> =>
  isRecord(frame.data)
    ? {
        ...frame,
        data: Object.fromEntries(
          Object.entries(frame.data).filter(([member]) => !PARENT_MEMBERS.has(member)),
        ),
      }
    : frame

/**
 * Returns the same array when a frame has nothing to add, which lets React skip the render.
 */
function applySubagentStreamFrame(messages: ChatMessage[], frame: unknown): ChatMessage[] {
  if (!isRecord(frame) || frame.type === 'subagent_started') return messages
  const event = normalizeProgressEvent(asOwnEvent(frame))
  return event ? applyProgressEvent(messages, event, SUBAGENT_WORKER) : messages
}

/**
 * The list starts with one worker message, which holds the result so far. The worker's own name
 * comes after the spread, or the general one would replace it.
 */
const seedOf = (run: SubagentRun): ChatMessage[] => [
  {
    id: run.messageId || `subagent-live-${run.sessionId}`,
    message: run.result?.trim() ? run.result : '',
    timestamp: new Date(run.startedAt ?? Date.now()),
    isUser: false,
    isStreaming: run.status === 'running',
    ...SUBAGENT_WORKER,
    workerName: run.name || SUBAGENT_WORKER.workerName,
  },
]

/** The messages of the run's session from now on. */
export function useSubagentStream(run: SubagentRun): readonly ChatMessage[] {
  // Seeded once per mount: a run of another session needs a new mount, which the drawer forces
  // with its key.
  const [messages, setMessages] = useState(() => seedOf(run))
  // The end of a run may be known from its status alone, so the first message is told here whether
  // it still streams. The seed guarantees that there is a first one.
  useChange(run.status, (status) =>
    setMessages(([first, ...others]) => [{ ...first!, isStreaming: status === 'running' }, ...others]),
  )
  // The updater form matters, since several frames can arrive between two renders and each must
  // build on the one before.
  useChatSession(run.sessionId, {
    onMessage: (_text, frame) => setMessages((messages) => applySubagentStreamFrame(messages, frame)),
  })
  return messages
}
