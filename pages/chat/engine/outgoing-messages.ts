import { messageOf } from '@/core/message-of'
import { isLocalEcho, statusForNewUserMessage } from './message/message-status'
import type { AgentRun } from './agent-run'
import { localId } from './rows/assistant-rows'
import type { ChatMessage, MessageStatus } from './message/chat-message'
import { type ChatSession, openChatSession } from './chat-session'
import type { EngineCore } from './engine-core'
import type { ChatEngineOptions, InitialMessage, SendMessageInput } from './engine-contract'
import { isEchoOf } from './rows/history-merge'
import { isSameText } from './rows/row-changes'
import { type MessageFrame, type Outbox, outboxOf } from './outbox'

const UNANSWERED: readonly unknown[] = ['queued', 'processing', 'paused']

const messageFrame = (
  content: string,
  requestId: string | undefined,
  modelType: string | undefined,
  media: readonly string[] | undefined,
): MessageFrame => ({
  type: 'message',
  content,
  request_id: requestId || crypto.randomUUID(),
  ...(modelType && { model_type: modelType }),
  ...(media?.length && { media }),
})

type Writer = Pick<ChatEngineOptions, 'workerId' | 'currentUserId' | 'currentUserName'>

/** How a message shows until the backend has told of it. */
export function userRow(
  { workerId, currentUserId, currentUserName }: Writer,
  {
    text,
    status,
    media = [],
  }: { text: string; status: MessageStatus; media?: readonly string[] | undefined },
): ChatMessage {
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
    ...(media.length > 0 && { media: [...media] }),
    ...(currentUserId && { senderUserId: currentUserId }),
  }
}

/** Gives a message to a session that no screen has open, and keeps it until the backend has it. */
export function sendUnseen(sessionId: string, row: ChatMessage, message: InitialMessage): void {
  const { content, requestId, modelType, media } = message
  const session = openBriefly(sessionId)
  giveToSession(
    session,
    outboxOf(sessionId, row.senderUserId),
    row,
    messageFrame(content, requestId, modelType, media),
  )
  session.close()
}

const openBriefly = (sessionId: string): ChatSession =>
  openChatSession(
    sessionId,
    () => {},
    () => {},
  )

function giveToSession(
  session: ChatSession,
  outbox: Outbox | null,
  row: ChatMessage | undefined,
  payload: MessageFrame,
): void {
  const { isSessionReady, reconnectEpoch } = session.status
  session.send(payload)
  if (row) outbox?.add(row, payload, isSessionReady ? reconnectEpoch : undefined)
}

/** What people write: shown at once, sent once, and kept until the backend has it. */
export class OutgoingMessages {
  private outbox: Outbox | null = null
  /** The message of another screen is shown, and was sent. */
  private initial = { isShown: false, isSent: false }

  constructor(
    private readonly core: EngineCore,
    private readonly run: AgentRun,
    private readonly session: () => ChatSession | null,
  ) {}

  get isInitialMessageWaiting(): boolean {
    return Boolean(this.core.options.initialMessage) && !this.initial.isSent
  }

  /** Whether a message is shown that no session has been given yet. */
  hasUnsent(): boolean {
    return this.core.messages.some((message) => isLocalEcho(message) && !this.outbox?.has(message.id))
  }

  /** For another conversation. */
  forget(): void {
    this.initial = { isShown: false, isSent: false }
    this.outbox = null
  }

  open(sessionId: string | null): void {
    this.outbox = sessionId ? outboxOf(sessionId, this.core.options.currentUserId) : null
  }

  /**
   * Shows what the user has written here before and what the backend may not have yet. The stored messages may have
   * come first: `isNew` tells those that nobody has matched with what was typed.
   */
  showSentBefore(isNew: (id: string) => boolean): void {
    const frames = this.outbox?.all ?? []
    this.core.setMessages((messages) =>
      frames.reduce((listed, { row, payload }) => {
        if (listed.some(({ id, clientId }) => id === row.id || clientId === row.id)) return listed
        const place = listed.findLastIndex(
          (message) =>
            message.isUser &&
            !message.clientId &&
            isNew(message.id) &&
            (isEchoOf(row, message) || isEchoOf({ ...row, message: payload.content }, message)),
        )
        const stored = listed[place]
        return stored ? listed.with(place, { ...stored, clientId: row.id }) : [...listed, row]
      }, messages),
    )
  }

  private send(rowId: string | undefined, payload: MessageFrame): void {
    const { sessionId } = this.core.options
    const open = this.session()
    if (!open && !sessionId) throw new Error('No session id')
    // The screen may have been left while files were on their way.
    const session = open ?? openBriefly(sessionId!)
    const row = this.core.messages.findLast(({ id }) => id === rowId)
    giveToSession(session, this.outbox, row, payload)
    if (!open) session.close()
  }

  private isUnanswered(texts: readonly string[]): boolean {
    const { currentUserId } = this.core.options
    return this.core.messages.some(
      (message) =>
        message.isUser &&
        texts.includes(message.message) &&
        (UNANSWERED.includes(message.status) || (isLocalEcho(message) && !message.status)) &&
        (!message.senderUserId || message.senderUserId === currentUserId) &&
        !this.run.hasGivenUp(message),
    )
  }

  readonly sendMessage = async (input: SendMessageInput): Promise<void> => {
    const { core, run } = this
    const { content, media, invokesAgent, existingOptimisticId, runThreadId = null } = input
    const { options, state } = core
    if (!content.trim() && !media?.length) return
    if (!options.sessionId) return
    // What is shown already was taken while the session was ready, and waits for it if it no longer is.
    const isTaken = existingOptimisticId !== undefined || !options.requireSessionReadyToSend
    if (!isTaken && !(state.isConnected && state.isSessionReady)) return
    const text = input.displayContent || content
    if (!existingOptimisticId && text && this.isUnanswered([text, content])) return

    const { resolvedConflictKeys } = core
    const status = invokesAgent
      ? statusForNewUserMessage(core.messages, { isProcessing: state.isProcessing, resolvedConflictKeys })
      : 'done'
    const row = userRow(options, { text, status, media })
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
    if (!initialMessage) this.initial = { isShown: false, isSent: false }
    if (!enabled || !initialMessage || this.initial.isSent) return
    const { content, media, invokesAgent = true, requestId, modelType } = initialMessage
    if (!this.initial.isShown) {
      this.initial.isShown = true
      core.batch(() => {
        if (!this.isUnanswered([content]))
          core.setMessages((messages) => [
            ...messages,
            userRow(core.options, { text: content, status: invokesAgent ? 'processing' : 'done', media }),
          ])
        if (invokesAgent) run.startProcessing()
      })
    }
    if (!core.options.sessionId || !core.state.isSessionReady) return

    this.initial.isSent = true
    const row = core.messages.findLast((message) => isLocalEcho(message) && message.message === content)
    const thread = core.runThreadId
    try {
      if (invokesAgent) run.startProcessing(thread)
      core.touchActivity(thread)
      core.lastActivityAt = Date.now()
      this.send(row?.id, messageFrame(content, requestId, modelType, media))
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

  /** Answers whether something may still have to be sent: the stored messages tell. */
  noteSessionReady(epoch: number): boolean {
    this.outbox?.noteReady(epoch)
    return this.outbox?.holdsFormer ?? false
  }

  /** The backend has told of the message itself. */
  noteArrival(id: string, content: string): void {
    const rowId = this.core.messages.findLast((message) => message.id === id)?.clientId
    const frame = this.outbox?.all.find(({ row }) => row.id === rowId)
    if (frame && isSameText(frame.payload.content, content)) this.outbox?.delete(frame.row.id)
  }

  /**
   * After a page of stored messages has come. One of the user's that isn't in it, and went out on a connection that has
   * broken since, never arrived: it goes out again under its own request id. `covers` tells how far back the page goes.
   */
  sendLostMessages(page: readonly ChatMessage[], covers: (time: Date) => boolean): void {
    const { core, outbox } = this
    const session = this.session()
    for (const { row, payload } of outbox?.all ?? []) {
      const { id, timestamp } = row
      const shown = core.messages.find((message) => message.id === id || message.clientId === id)
      const isStored = (message: ChatMessage) =>
        message.id === shown?.id && isSameText(payload.content, message.message)
      const hasArrived = !shown || page.some(isStored)
      if (hasArrived || this.isStoredAs(payload.content, id)) outbox?.delete(id)
      else if (shown.id === id && session?.status.isSessionReady && covers(timestamp)) {
        const lost = outbox?.takeLost(id, session.status.reconnectEpoch)
        if (lost) session.send(lost)
      }
    }
  }

  /** A message may be shown in other words than it was sent in: then its stored copy takes the row's place. */
  private isStoredAs(content: string, rowId: string): boolean {
    const { core } = this
    const echo = core.messages.find(({ id }) => id === rowId)
    if (!echo || echo.message === content) return false
    const copy = core.messages.findLast(
      (message) =>
        message.isUser && !isLocalEcho(message) && !message.clientId && isSameText(content, message.message),
    )
    if (!copy) return false
    core.setMessages((messages) =>
      messages
        .filter((message) => message !== echo)
        .map((message) => (message === copy ? { ...copy, clientId: rowId } : message)),
    )
    return true
  }
}
