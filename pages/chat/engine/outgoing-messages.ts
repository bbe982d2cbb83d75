import { messageOf } from '@/core/message-of'
import { statusForNewUserMessage } from '../activity/message-status'
import { useFileConflictStore } from '../messages/file-conflicts'
import type { AgentRun } from './agent-run'
import { localId } from './assistant-rows'
import type { ChatMessage, MessageStatus } from './chat-message'
import type { ChatSession } from './chat-session'
import type { EngineCore } from './engine-core'
import type { InitialMessage, SendMessageInput } from './engine-contract'
import { isLocalEcho } from './message-list'

interface SentFrame {
  payload: object
  /** The connection that it went out on; none while it waits for the session. */
  epoch: number | undefined
}

const UNANSWERED: readonly unknown[] = ['queued', 'processing', 'paused']

const messageFrame = (
  content: string,
  requestId: string | undefined,
  modelType: string | undefined,
  media: readonly string[] | undefined,
) => ({
  type: 'message',
  content,
  request_id: requestId || crypto.randomUUID(),
  ...(modelType && { model_type: modelType }),
  ...(media?.length && { media }),
})

/** What people write: shown at once, sent once, and kept until the backend has it. */
export class OutgoingMessages {
  /** By the row that shows the message. */
  private readonly sent = new Map<string, SentFrame>()
  private initial: { shown: InitialMessage | null; sent: InitialMessage | null } = { shown: null, sent: null }

  constructor(
    private readonly core: EngineCore,
    private readonly run: AgentRun,
    private readonly session: () => ChatSession | null,
  ) {}

  get isInitialMessageWaiting(): boolean {
    const { initialMessage } = this.core.options
    return Boolean(initialMessage) && this.initial.sent !== initialMessage
  }

  /** Whether a message is shown that no session has been given yet. */
  hasUnsent(): boolean {
    return this.core.messages.some((message) => isLocalEcho(message) && !this.sent.has(message.id))
  }

  /** For another conversation. */
  forget(): void {
    this.initial = { shown: null, sent: null }
    this.sent.clear()
  }

  private send(rowId: string, payload: object): void {
    const session = this.session()
    if (!session) throw new Error('No session id')
    const { isSessionReady, reconnectEpoch } = session.status
    session.send(payload)
    this.sent.set(rowId, { payload, epoch: isSessionReady ? reconnectEpoch : undefined })
  }

  private isUnanswered(texts: readonly string[]): boolean {
    const { currentUserId } = this.core.options
    return this.core.messages.some(
      (message) =>
        message.isUser &&
        texts.includes(message.message) &&
        (UNANSWERED.includes(message.status) || (isLocalEcho(message) && !message.status)) &&
        (!message.senderUserId || message.senderUserId === currentUserId),
    )
  }

  private newRow(text: string, status: MessageStatus, media: readonly string[] | undefined): ChatMessage {
    const { workerId, currentUserId, currentUserName } = this.core.options
    const id = localId('user-local')
    return {
      id,
      clientId: id,
      workerId,
      workerName: currentUserName || 'User',
      message: text,
      timestamp: new Date(),
      isUser: true,
      status,
      ...(media?.length && { media: [...media] }),
      ...(currentUserId && { senderUserId: currentUserId }),
    }
  }

  readonly sendMessage = async (input: SendMessageInput): Promise<void> => {
    const { core, run } = this
    const { content, media, invokesAgent, existingOptimisticId, runThreadId = null } = input
    const { options, state } = core
    if (!content.trim() && !media?.length) return
    if (!options.sessionId) return
    if (options.requireSessionReadyToSend && !(state.isConnected && state.isSessionReady)) return
    const text = input.displayContent || content
    if (!existingOptimisticId && text && this.isUnanswered([text, content])) return

    const resolvedConflictKeys = useFileConflictStore.getState().resolvedKeys
    const status = invokesAgent
      ? statusForNewUserMessage(core.messages, { isProcessing: state.isProcessing, resolvedConflictKeys })
      : 'done'
    const row = this.newRow(text, status, media)
    const id = existingOptimisticId ?? row.id
    core.batch(() => {
      core.setMessages((messages) => {
        const index = messages.findLastIndex((message) => message.id === id)
        const shown = messages[index]
        if (!shown) return [...messages, { ...row, id, clientId: id }]
        const { senderUserId } = row
        return messages.with(index, {
          ...shown,
          clientId: shown.clientId ?? id,
          status,
          ...(media && { media: [...media] }),
          ...(senderUserId && { senderUserId }),
        })
      })
      if (invokesAgent && status === 'processing') {
        run.noteMention()
        run.startProcessing(runThreadId)
      }
    })
    core.touchActivity(runThreadId)
    core.lastActivityAt = Date.now()
    try {
      this.send(id, messageFrame(content, input.requestId, input.modelType, media))
    } catch (error) {
      this.showFailure(id, runThreadId, messageOf(error, 'Unknown error'))
      return
    }
    input.onAfterSend?.()
  }

  /** The row goes too: as long as it stood there, the same text could not be sent again. */
  private showFailure(rowId: string, threadId: string | null, reason: string): void {
    const { core, run } = this
    core.batch(() => {
      run.stopProcessing()
      run.finishRun(threadId)
      core.setMessages((messages) => [
        ...messages.filter(({ id }) => id !== rowId),
        {
          id: `error-${Date.now()}`,
          ...core.worker,
          message: `Failed to send message: ${reason}`,
          timestamp: new Date(),
          isUser: false,
          isError: true,
        },
      ])
    })
  }

  /** A message from another screen shows at once, and goes out when the session is ready. */
  syncInitialMessage(): void {
    const { core, run } = this
    const { enabled = true, initialMessage } = core.options
    if (!enabled || !initialMessage || !this.isInitialMessageWaiting) return
    const { content, media, invokesAgent = true, requestId, modelType } = initialMessage
    if (this.initial.shown !== initialMessage) {
      this.initial.shown = initialMessage
      core.batch(() => {
        if (!this.isUnanswered([content]))
          core.setMessages((messages) => [
            ...messages,
            this.newRow(content, invokesAgent ? 'processing' : 'done', media),
          ])
        if (invokesAgent) run.startProcessing()
      })
    }
    if (!core.options.sessionId || !core.state.isSessionReady) return

    this.initial.sent = initialMessage
    const row = core.messages.findLast((message) => isLocalEcho(message) && message.message === content)
    const thread = core.runThreadId
    try {
      if (invokesAgent) run.startProcessing(thread)
      core.touchActivity(thread)
      core.lastActivityAt = Date.now()
      this.send(row?.id ?? '', messageFrame(content, requestId, modelType, media))
    } catch (error) {
      core.batch(() => {
        run.stopProcessing()
        run.finishRun(thread)
        core.set({ error: messageOf(error, 'Failed to send initial message') })
      })
      return
    }
    core.options.onInitialMessageConsumed?.()
  }

  /** The session is confirmed: what waited for it has just gone out. */
  noteSessionReady(epoch: number): void {
    for (const frame of this.sent.values()) frame.epoch ??= epoch
  }

  /**
   * After the stored messages have come, back to the times that `isCovered` names: one of the user's that isn't among them, and went out on a connection that has
   * broken since, never arrived. It goes out again under its own request id.
   */
  sendLostMessages(isCovered: (time: Date) => boolean): void {
    const session = this.session()
    const waiting = new Set(
      this.core.messages
        .filter((message) => isLocalEcho(message) && isCovered(message.timestamp))
        .map(({ id }) => id),
    )
    for (const [rowId, frame] of this.sent) {
      if (!waiting.has(rowId) || !session?.status.isSessionReady) continue
      const { reconnectEpoch } = session.status
      if ((frame.epoch ?? reconnectEpoch) === reconnectEpoch) continue
      frame.epoch = reconnectEpoch
      session.send(frame.payload)
    }
  }
}
