import { messageOf } from '@/core/message-of'
import { isFinished, isLocalEcho, LOCAL_ECHO_PREFIX, statusForNewUserMessage } from './message/message-status'
import type { AgentRun } from './agent-run'
import { localId, type Worker } from './rows/assistant-rows'
import type { ChatMessage, MessageStatus } from './message/chat-message'
import type { ChatSession } from './chat-session'
import type { EngineCore } from './engine-core'
import type { ChatEngineOptions, InitialMessage, SendMessageInput } from './engine-contract'
import { changeMessage } from './message/message-edits'
import { CLOCKS_APART, isEchoOf } from './rows/history-merge'
import { isSameText, type SentAs } from './rows/row-changes'
import { type MessageFrame, type Outbox, outboxOf } from './outbox'
import { serviceNow } from './service-clock'

const messageFrame = ({ content, requestId, modelType, media }: InitialMessage): MessageFrame => ({
  type: 'message',
  content,
  request_id: requestId || crypto.randomUUID(),
  model_type: modelType || undefined,
  media: media?.length ? media : undefined,
})

type Writer = Pick<ChatEngineOptions, 'workerId' | 'currentUserId' | 'currentUserName'>

/** How a message shows until the backend has told of it. */
export function userRow(
  { workerId, currentUserId, currentUserName }: Writer,
  {
    text,
    status,
    media,
    id = localId('user-local'),
  }: { text: string; status: MessageStatus; media?: readonly string[]; id?: string },
): ChatMessage {
  return {
    id,
    clientId: id,
    workerId,
    workerName: currentUserName || 'User',
    message: text,
    timestamp: new Date(serviceNow()),
    isUser: true,
    status,
    media: media?.length ? [...media] : undefined,
    senderUserId: currentUserId,
  }
}

/** What has failed, among the messages. */
export const errorRow = (worker: Worker, message: string): ChatMessage => ({
  id: `error-${Date.now()}`,
  ...worker,
  message,
  timestamp: new Date(),
  isUser: false,
  isError: true,
})

/** The row of a message from another screen, which finds it again by its request id. */
const initialRowId = ({ requestId = 'initial' }: InitialMessage): string => LOCAL_ECHO_PREFIX + requestId

const initialRow = (writer: Writer, message: InitialMessage): ChatMessage => {
  const { content, media, invokesAgent = true } = message
  const status = invokesAgent ? 'processing' : 'done'
  return userRow(writer, { text: content, status, media, id: initialRowId(message) })
}

/** Keeps it for the conversation's session. Who reads it from the history of the page may have sent it before. */
export function keepInitialMessage(
  sessionId: string,
  writer: Writer,
  message: InitialMessage,
  options?: { isInDoubt: boolean },
): void {
  outboxOf(sessionId, writer.currentUserId).add(initialRow(writer, message), messageFrame(message), options)
}

interface AheadMessage {
  text: string
  media?: readonly string[]
  invokesAgent: boolean
}

/** What people write: shown at once, sent once, and kept until the backend has it. */
export class OutgoingMessages {
  private outbox: Outbox | null = null
  /** The message of another screen that has been given on, until its owner takes it back. */
  private takenInitial: InitialMessage | null = null
  /** Nothing overtakes what may be lost, as long as the stored messages can tell. */
  private waitsForDoubts = true

  constructor(
    private readonly core: EngineCore,
    private readonly run: AgentRun,
    private readonly session: () => ChatSession | null,
    /** Something is written though the screen has gone: its files have taken longer. */
    private readonly sendUnseen: () => void,
  ) {}

  /** Whether a message is shown that can't have gone out yet. */
  readonly isUnsent = (message: ChatMessage): boolean => isLocalEcho(message) && !this.outbox?.has(message.id)

  /** Whatever name it has got since. */
  private writtenAs({ id, clientId = id }: ChatMessage) {
    return this.outbox?.all.find(({ row }) => row.id === clientId)
  }

  readonly sentAs: SentAs = (message) => {
    const written = this.writtenAs(message)
    return written?.epoch === undefined ? null : written.payload.content
  }

  /** The same for a message that comes in now: in other words than its own it belongs to this connection. */
  sentAsTold(content: string): SentAs {
    const epoch = this.session()?.status.reconnectEpoch
    return (message) => {
      const written = this.writtenAs(message)
      const mayBe = written?.epoch === epoch || isSameText(written?.payload.content ?? '', content)
      return mayBe ? this.sentAs(message) : null
    }
  }

  /** For another conversation. */
  forget(): void {
    this.takenInitial = null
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
            isEchoOf(row, message, payload.content),
        )
        const stored = listed[place]
        return stored ? listed.with(place, { ...stored, clientId: row.id }) : [...listed, row]
      }, messages),
    )
  }

  /** One for the agent waits while that is at work. */
  private rowOf({ invokesAgent, ...message }: AheadMessage & { id?: string }): ChatMessage {
    const { messages, options, state, resolvedConflictKeys } = this.core
    const { isProcessing } = state
    const status = invokesAgent
      ? statusForNewUserMessage(messages, { isProcessing, resolvedConflictKeys })
      : 'done'
    return userRow(options, { ...message, status })
  }

  /** Shows a message whose files are on their way. What is written later waits for it, until it gives way. */
  readonly showAhead = (message: AheadMessage) => {
    const { outbox } = this
    const row = this.rowOf(message)
    outbox?.keepPlace(row.id)
    this.core.setMessages((messages) => [...messages, row])
    const giveWay = () => {
      outbox?.givePlaceUp(row.id)
      this.release()
    }
    return { id: row.id, giveWay }
  }

  private send(rowId: string, payload: MessageFrame): void {
    const row = this.core.messages.findLast(({ id }) => id === rowId)
    if (!this.outbox || !row) throw new Error('No session id')
    this.outbox.add(row, payload)
    this.release()
  }

  /** Hands on what may go out now, in the order in which it was written. */
  release(): void {
    const session = this.session()
    if (!session) this.sendUnseen()
    else if (session.status.isSessionReady)
      for (const payload of this.outbox?.take(session.status.reconnectEpoch, this.waitsForDoubts) ?? [])
        session.send(payload)
  }

  /** The stored messages can't be read. */
  goOnInDoubt(): void {
    this.waitsForDoubts = false
    this.release()
  }

  private isUnanswered(texts: readonly string[]): boolean {
    const { currentUserId } = this.core.options
    return this.core.messages.some(
      (message) =>
        message.isUser &&
        texts.includes(message.message) &&
        (message.status ? !isFinished(message.status) : isLocalEcho(message)) &&
        (!message.senderUserId || message.senderUserId === currentUserId) &&
        !this.hasGivenUp(message),
    )
  }

  private hasGivenUp(row: ChatMessage): boolean {
    return this.run.hasGivenUp(row) || Boolean(this.outbox?.hasGivenUp(row.id))
  }

  /** Whoever writes the same again after a failure doesn't want it twice, should the first still go out. */
  private dropRefused(text: string): void {
    const { core, outbox } = this
    const refused = core.messages.find(
      (row) => outbox?.has(row.id) && this.hasGivenUp(row) && row.message === text && !row.media,
    )
    if (!refused) return
    outbox?.delete(refused.id)
    core.setMessages((messages) => messages.filter((row) => row !== refused))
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
    if (!media?.length) this.dropRefused(text)

    const row = this.rowOf({ text, media, invokesAgent, id: existingOptimisticId })
    const { id, status } = row
    core.batch(() => {
      core.setMessages((messages) =>
        messages.some((message) => message.id === id)
          ? changeMessage(messages, id, (shown) => ({
              ...row,
              ...shown,
              status,
              ...(media && { media: row.media }),
            }))
          : [...messages, row],
      )
      if (invokesAgent && status === 'processing') {
        run.noteMention()
        run.startProcessing(runThreadId)
      }
    })
    core.touchActivity(runThreadId)
    core.lastActivityAt = Date.now()
    try {
      this.send(id, messageFrame(input))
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
        errorRow(core.worker, `Failed to send message: ${reason}`),
      ])
    })
  }

  /** A message from another screen shows at once, and goes out as soon as there is a session for it. */
  takeInitialMessage(): void {
    const { core, run, outbox } = this
    const { enabled = true, initialMessage = null, sessionId } = core.options
    if (!enabled || initialMessage === this.takenInitial) return
    if (!initialMessage) {
      this.takenInitial = null
      return
    }
    const { invokesAgent = true } = initialMessage
    const id = initialRowId(initialMessage)
    const shown = core.messages.find((message) => message.id === id || message.clientId === id)
    if (!shown)
      core.batch(() => {
        core.setMessages((messages) => [...messages, initialRow(core.options, initialMessage)])
        if (invokesAgent) run.startProcessing()
      })
    if (!sessionId) return
    this.takenInitial = initialMessage
    if (!shown || shown.id === id) {
      const thread = core.runThreadId
      if (invokesAgent) run.startProcessing(thread)
      core.touchActivity(thread)
      core.lastActivityAt = Date.now()
      if (!outbox?.has(id)) keepInitialMessage(sessionId, core.options, initialMessage, { isInDoubt: true })
      this.release()
    }
    core.options.onInitialMessageConsumed?.()
  }

  /**
   * The backend has told of the message itself. One that was corrected since is told of in answer to what has gone out
   * again, and shown already.
   */
  noteArrival(id: string, content: string, isCorrected: boolean): void {
    const { core } = this
    const { clientId } = core.messages.findLast((message) => message.id === id) ?? {}
    const epoch = this.session()?.status.reconnectEpoch
    const sent = this.outbox?.all ?? []
    const same = sent.filter(({ payload }) => isSameText(payload.content, content))
    const written = same.length === 0 && isCorrected ? sent : same
    // What came from another window meanwhile may have taken its row.
    const arrived =
      written.find(({ row }) => row.id === clientId) ?? written.find((one) => one.epoch === epoch)
    this.outbox?.delete(arrived?.row.id)
    if (isCorrected) core.setMessages((messages) => messages.filter((row) => row.id !== arrived?.row.id))
  }

  /** Whether the stored messages must tell what has become of something that the backend hasn't named yet. */
  doubtLate(): boolean {
    const unanswered = this.core.messages.filter((row) => isLocalEcho(row) && !this.run.hasGivenUp(row))
    return unanswered.map(({ id }) => this.outbox?.doubtLate(id)).includes(true)
  }

  /** Whether something of before that time went out on an earlier connection, and may have been lost. */
  hasDoubtsBefore(time: number): boolean {
    const epoch = this.session()?.status.reconnectEpoch
    return (this.outbox?.all ?? []).some(
      (message) =>
        message.epoch !== undefined &&
        message.epoch !== epoch &&
        message.row.timestamp.getTime() - CLOCKS_APART < time,
    )
  }

  /**
   * After stored messages have been read, as far back as there were doubts: what stands among them has arrived. What
   * went out on an earlier connection and doesn't was lost, and goes out again under its request id, unless something
   * may have happened since.
   */
  settle(page: readonly ChatMessage[], isCurrent = true): void {
    const { core, outbox } = this
    const epoch = this.session()?.status.reconnectEpoch
    this.waitsForDoubts = true
    for (const { row, payload, epoch: sentOn } of outbox?.all ?? []) {
      const { id } = row
      if (isCurrent) this.takeRowBack(row, payload.content)
      const shown = core.messages.find((message) => message.id === id || message.clientId === id)
      // Another screen of the conversation has it, and will send it.
      if (!shown && sentOn === undefined) continue
      const isStored = (message: ChatMessage) =>
        message.id === shown?.id && isSameText(payload.content, message.message)
      if (!shown || page.some(isStored)) outbox?.delete(id)
      else if (epoch !== undefined && isCurrent) outbox?.settle(id, epoch, shown.id === id)
    }
    this.release()
  }

  /** What the user has written elsewhere may have come first, and taken the row for its own. */
  private takeRowBack(row: ChatMessage, content: string): void {
    const { core } = this
    const taken = core.messages.find(({ id, clientId }) => clientId === row.id && id !== row.id)
    if (!taken || isSameText(content, taken.message)) return
    const copy = core.messages.findLast((message) => !message.clientId && isEchoOf(row, message, content))
    core.setMessages((messages) => [
      ...messages.map((message) => {
        if (message === taken) return { ...taken, clientId: taken.id }
        return message === copy ? { ...copy, clientId: row.id } : message
      }),
      ...(copy ? [] : [row]),
    ])
  }
}
