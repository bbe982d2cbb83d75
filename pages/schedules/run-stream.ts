/** What the agent of a schedule's run says and does while somebody looks, as the frames of its session tell it. */
import { useRef, useState } from 'react'
import { isPendingReply } from '@/chat/engine/message/message-status'
import type { AgentTraceStep, ChatMessage } from '@/chat/engine/message/chat-message'
import {
  settleStreamedMessage,
  upsertStreamingText,
  upsertStreamingTrace,
} from '@/chat/engine/rows/row-changes'
import { normalizeProgressEvent, progressEventFromContent } from '@/chat/engine/rows/stream-events'
import { parseTraceSteps } from '@/chat/engine/rows/trace-steps'
import { useChatSession } from '@/chat/engine/use-chat-session'
import { useStreamProgressBuffer } from '@/chat/engine/use-stream-progress-buffer'
import { isRecord } from '@/core/json-record'

const WORKER = { workerId: 'schedule-run', workerName: 'Schedule' }

const isAgents = ({ isUser }: ChatMessage): boolean => !isUser

const traceOfRun = (messages: readonly ChatMessage[]): readonly AgentTraceStep[] =>
  messages.find(isAgents)?.agentTrace ?? []

const textOfRun = (messages: readonly ChatMessage[]): string =>
  messages
    .filter(isAgents)
    .map(({ message }) => message.trim())
    .findLast((text) => text !== '' && !isPendingReply(text)) ?? ''

/**
 * Listens while there is a session to listen on. The end is told in several ways, and often in all of them: it counts
 * once. `onRunFinished` answers whether the run has ended in the backend's eyes too; otherwise the next word of the end
 * counts again.
 */
export function useScheduleRunStream(sessionKey: string | null, onRunFinished: () => Promise<boolean>) {
  const [messages, setMessages] = useState<ChatMessage[]>([])
  const isFinished = useRef(false)
  const finish = async () => {
    if (isFinished.current) return
    isFinished.current = true
    isFinished.current = await onRunFinished()
  }
  const { enqueueProgressEvent, flushBuffer } = useStreamProgressBuffer({
    setMessages,
    progressOpts: WORKER,
    onAfterFlush: ({ type }) => type === 'done' && void finish(),
  })

  const takeReply = ({ id, message_id }: Record<string, unknown>, text: string) => {
    if (!text || isPendingReply(text)) return
    const reply = [id, message_id].find((known) => typeof known === 'string')
    if (reply) setMessages((messages) => settleStreamedMessage(messages, reply, text))
    void finish()
  }

  /** What waits in the buffer is applied before any other change. */
  const take = (frame: unknown) => {
    if (!isRecord(frame)) return
    const { type, content, status, message_id: messageId } = frame
    if (typeof messageId === 'string' && type === 'stream_snapshot') {
      flushBuffer()
      const text = typeof content === 'string' ? content : ''
      setMessages((messages) => upsertStreamingText(messages, messageId, text, WORKER))
    } else if (typeof messageId === 'string' && type === 'stream_trace_snapshot') {
      flushBuffer()
      const trace = parseTraceSteps(frame.trace)
      if (trace.length > 0)
        setMessages((messages) => upsertStreamingTrace(messages, messageId, trace, WORKER))
    } else if (typeof messageId === 'string' && type === 'message_status' && typeof status === 'string') {
      flushBuffer()
      if (status === 'done' || status === 'stopped') void finish()
    } else {
      const event = normalizeProgressEvent(frame) ?? progressEventFromContent(frame)
      if (event) enqueueProgressEvent(event)
      else if (frame.role === 'assistant' && typeof content === 'string') {
        flushBuffer()
        takeReply(frame, content.trim())
      }
    }
  }
  const { reconnectEpoch } = useChatSession(sessionKey, { onMessage: (_text, frame) => take(frame) })
  return { trace: traceOfRun(messages), content: textOfRun(messages), reconnectEpoch }
}
