/** What the agent of a schedule's run says and does while somebody looks, as the frames of its session tell it. */
import { useState, useSyncExternalStore } from 'react'
import { isPendingReply } from '@/chat/engine/message/message-status'
import type { AgentTraceStep, ChatMessage } from '@/chat/engine/message/chat-message'
import {
  settleStreamedMessage,
  upsertStreamingText,
  upsertStreamingTrace,
} from '@/chat/engine/rows/row-changes'
import type { ProgressBufferOptions } from '@/chat/engine/progress-buffer'
import { normalizeProgressEvent, progressEventFromContent } from '@/chat/engine/rows/stream-events'
import { parseTraceSteps } from '@/chat/engine/rows/trace-steps'
import { useChatSession } from '@/chat/engine/use-chat-session'
import { useStreamProgressBuffer } from '@/chat/engine/use-stream-progress-buffer'
import { isRecord } from '@/core/json-record'
import { Subscribable } from '@/core/stores/subscribable'
import { useLatest } from '@/core/use-latest'

type ProgressBuffer = ReturnType<typeof useStreamProgressBuffer>

const WORKER = { workerId: 'schedule-run', workerName: 'Schedule' }

const isAgents = ({ isUser }: ChatMessage): boolean => !isUser

const traceOfRun = (messages: readonly ChatMessage[]): readonly AgentTraceStep[] =>
  messages.find(isAgents)?.agentTrace ?? []

const textOfRun = (messages: readonly ChatMessage[]): string =>
  messages
    .filter(isAgents)
    .map(({ message }) => message.trim())
    .findLast((text) => text !== '' && !isPendingReply(text)) ?? ''

class RunStream extends Subscribable {
  private messages: ChatMessage[] = []
  private isFinished = false

  /**
   * The end is told in several ways, and often in all of them: it counts once. `onFinished` answers whether the run has
   * ended in the backend's eyes too; otherwise the next word of the end counts again.
   */
  constructor(private readonly onFinished: () => Promise<boolean>) {
    super()
  }

  getMessages = (): readonly ChatMessage[] => this.messages

  private readonly change = (update: (messages: ChatMessage[]) => ChatMessage[]): void => {
    this.messages = update(this.messages)
    this.tell()
  }

  readonly bufferOptions: ProgressBufferOptions = {
    setMessages: this.change,
    progressOpts: WORKER,
    onAfterFlush: ({ type }) => {
      if (type === 'done') this.finish()
    },
  }

  private finish(): void {
    if (this.isFinished) return
    this.isFinished = true
    void this.onFinished().then((isFinished) => {
      this.isFinished = isFinished
    })
  }

  /** What waits in the buffer is applied before any other change. */
  take(frame: unknown, { enqueueProgressEvent, flushBuffer }: ProgressBuffer): void {
    if (!isRecord(frame)) return
    const { type, content, status, message_id: messageId } = frame
    if (typeof messageId === 'string' && type === 'stream_snapshot') {
      flushBuffer()
      const text = typeof content === 'string' ? content : ''
      this.change((messages) => upsertStreamingText(messages, messageId, text, WORKER))
    } else if (typeof messageId === 'string' && type === 'stream_trace_snapshot') {
      flushBuffer()
      const trace = parseTraceSteps(frame.trace)
      if (trace.length > 0)
        this.change((messages) => upsertStreamingTrace(messages, messageId, trace, WORKER))
    } else if (typeof messageId === 'string' && type === 'message_status' && typeof status === 'string') {
      flushBuffer()
      if (status === 'done' || status === 'stopped') this.finish()
    } else {
      const event = normalizeProgressEvent(frame) ?? progressEventFromContent(frame)
      if (event) enqueueProgressEvent(event)
      else if (frame.role === 'assistant' && typeof content === 'string') {
        flushBuffer()
        this.takeReply(frame, content.trim())
      }
    }
  }

  private takeReply({ id, message_id }: Record<string, unknown>, text: string): void {
    if (!text || isPendingReply(text)) return
    const reply = [id, message_id].find((known) => typeof known === 'string')
    if (reply) this.change((messages) => settleStreamedMessage(messages, reply, text))
    this.finish()
  }
}

/** Listens while there is a session to listen on. */
export function useScheduleRunStream(sessionKey: string | null, onRunFinished: () => Promise<boolean>) {
  const latest = useLatest(onRunFinished)
  const [stream] = useState(() => new RunStream(() => latest()()))
  const messages = useSyncExternalStore(stream.subscribe, stream.getMessages)
  const buffer = useStreamProgressBuffer(stream.bufferOptions)
  const { reconnectEpoch } = useChatSession(sessionKey, {
    onMessage: (_text, frame) => stream.take(frame, buffer),
  })
  return { trace: traceOfRun(messages), content: textOfRun(messages), reconnectEpoch }
}
