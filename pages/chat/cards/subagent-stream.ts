/** A subagent's own conversation, as the drawer follows it. */
import { useCallback, useState } from 'react'
import { isRecord } from '@/core/json-record'
import type { ChatMessage, SubagentRun } from '../engine/message/chat-message'
import { applyProgressEvent, SUBAGENT_WORKER } from '../engine/rows/progress-reducer'
import { normalizeProgressEvent } from '../engine/rows/stream-events'
import { useChatSession } from '../engine/use-chat-session'

/** What makes an event the parent's, where its page hears it too. */
const PARENT_MEMBERS = new Set(['parent_message_id', 'parent_session_id', 'subagent_name'])

const asOwnEvent = (frame: Record<string, unknown>): Record<string, unknown> =>
  isRecord(frame.data)
    ? {
        ...frame,
        data: Object.fromEntries(
          Object.entries(frame.data).filter(([member]) => !PARENT_MEMBERS.has(member)),
        ),
      }
    : frame

function applySubagentStreamFrame(messages: ChatMessage[], frame: unknown): ChatMessage[] {
  if (!isRecord(frame) || frame.type === 'subagent_started') return messages
  const event = normalizeProgressEvent(asOwnEvent(frame))
  return event ? applyProgressEvent(messages, event, SUBAGENT_WORKER) : messages
}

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

interface Followed {
  sessionId: string | undefined
  status: SubagentRun['status'] | undefined
  messages: ChatMessage[]
}

const NOTHING: Followed = { sessionId: undefined, status: undefined, messages: [] }

const withStatus = ({ messages, ...followed }: Followed, status: SubagentRun['status']): Followed => {
  const [first, ...others] = messages
  return {
    ...followed,
    status,
    messages: first ? [{ ...first, isStreaming: status === 'running' }, ...others] : messages,
  }
}

/** The messages of the run's session from now on; nothing without a run, which also ends the subscription. */
export function useSubagentStream(run: SubagentRun | undefined): readonly ChatMessage[] {
  const [followed, setFollowed] = useState(NOTHING)
  const sessionId = run?.sessionId
  if (followed.sessionId !== sessionId)
    setFollowed(run ? { sessionId, status: run.status, messages: seedOf(run) } : NOTHING)
  else if (run && followed.status !== run.status) setFollowed(withStatus(followed, run.status))

  const onMessage = useCallback((_text: string, frame: unknown) => {
    setFollowed((latest) => {
      const messages = applySubagentStreamFrame(latest.messages, frame)
      return messages === latest.messages ? latest : { ...latest, messages }
    })
  }, [])
  useChatSession(sessionId ?? null, { onMessage })
  return followed.messages
}
