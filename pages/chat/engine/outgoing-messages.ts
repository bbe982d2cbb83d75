import { mapChanged } from '@/core/map-changed'
import { messageOf } from '@/core/message-of'
import { isFinished, isLocalEcho, LOCAL_ECHO_PREFIX, statusForNewUserMessage } from './message/message-status'
import type { AgentRun } from './agent-run'
import { localId, type Worker } from './rows/assistant-rows'
import type { ChatMessage, MessageStatus } from './message/chat-message'
import type { ChatSession } from './chat-session'
import type { EngineCore } from './engine-core'
import type { ChatEngineOptions, InitialMessage, SendMessageInput } from './engine-contract'
import { changeMessage } from './message/message-edits'
import {
  findCopies,
  mayBeBy,
  mayBeCopy,
  reconcileUserEcho,
  type WrittenMessage,
} from './rows/written-messages'
import { type MessageFrame, type Outbox, outboxOf } from './outbox'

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
    timestamp: new Date(),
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
  /** What this list shows of the outbox. Somebody else may have seen it arrive first. */
  private readonly shown = new Map<string, WrittenMessage>()
  /** The message of another screen that has been given on, until its owner takes it back. */
  private takenInitial: InitialMessage | null = null
  /** Whether the stored messages are known, from which alone it shows what has arrived. */
  private history: 'awaited' | 'known' | 'unreadable' = 'awaited'
  /** The connection on which they can't be read. On the next one nobody knows. */
  private unreadableOn: number | undefined

  constructor(
    private readonly core: EngineCore,
    private readonly run: AgentRun,
    private readonly session: () => ChatSession | null,
    /** Something is written though the screen has gone: its files have taken longer. */
    private readonly sendUnseen: () => void,
  ) {}

  /** Whether a message is shown that can't have gone out yet. */
  readonly isUnsent = (message: ChatMessage): boolean => isLocalEcho(message) && !this.outbox?.has(message.id)

  /** For another conversation. */
  forget(): void {
    this.takenInitial = null
    this.history = 'awaited'
    this.open(null)
  }

  open(sessionId: string | null): void {
    this.shown.clear()
    this.outbox = sessionId ? outboxOf(sessionId, this.core.options.currentUserId) : null
    this.correct()
  }

  /**
   * After each change, and for stored messages that are about to be shown: what was written stands among the messages
   * until a stored one holds its words.
   */
  correct(stored: readonly ChatMessage[] = this.core.messages): void {
    const { core, outbox, shown } = this
    const { currentUserId: senderUserId, currentUserName: workerName } = core.options
    // Those of everybody else would be many, and are kept with each message that waits.
    const own = core.messages.filter((row) => mayBeBy({ senderUserId, workerName }, row))
    outbox?.see(own, core.serviceTime)
    if (!outbox || (shown.size === 0 && outbox.all.length === 0)) return
    for (const written of outbox.all) shown.set(written.row.id, written)
    const arrived = findCopies(stored, shown.values())
    for (const [written, copy] of arrived) {
      shown.delete(written.row.id)
      core.setMessages((messages) => reconcileUserEcho(messages, written, copy))
    }
    // What has never gone out can't be among the stored messages, wherever it is by now.
    for (const [id, { sentAfter }] of shown) if (!sentAfter && !outbox.has(id)) this.hide(id)
    core.setMessages((messages) => {
      const ids = new Set(messages.map(({ id }) => id))
      const missing = [...shown.values()].filter(({ row }) => !ids.has(row.id)).map(({ row }) => row)
      return mapChanged(missing.length > 0 ? [...messages, ...missing] : messages, (row) => {
        const { hasGivenUp: isUnsent = false, row: typed = row } = shown.get(row.id) ?? {}
        return isUnsent === Boolean(row.isUnsent)
          ? row
          : { ...row, isUnsent, status: isUnsent ? undefined : typed.status }
      })
    })
    if (arrived.length > 0) outbox.noteArrived(arrived)
  }

  private hide(rowId: string): void {
    this.shown.delete(rowId)
    this.core.setMessages((messages) => messages.filter(({ id }) => id !== rowId))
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
    this.core.setMessages((messages) => [...messages, row])
    outbox?.add(row, null)
    const giveWay = () => {
      if (outbox?.all.some(({ row: { id }, payload }) => id === row.id && !payload)) outbox.delete(row.id)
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
    const { core, history, outbox } = this
    const session = this.session()
    if (!session) this.sendUnseen()
    else if (session.status.isSessionReady && !(core.options.history.enabled && history === 'awaited')) {
      const { reconnectEpoch } = session.status
      const areReadable =
        history === 'known' || (history === 'unreadable' && this.unreadableOn !== reconnectEpoch)
      for (const payload of outbox?.take(reconnectEpoch, areReadable) ?? []) session.send(payload)
    }
  }

  /** The stored messages can't be read. */
  goOnInDoubt(): void {
    this.history = 'unreadable'
    this.unreadableOn = this.session()?.status.reconnectEpoch
    this.release()
  }

  /** The service has said why it takes nothing of what has just gone out. */
  noteRefusal(): void {
    const epoch = this.session()?.status.reconnectEpoch
    for (const { row, epoch: sentOn } of this.outbox?.all ?? [])
      if (sentOn !== undefined && sentOn === epoch) this.outbox?.giveUp(row.id)
  }

  readonly sendAgain = (rowId: string): void => this.outbox?.giveUp(rowId, false)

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
    return this.run.hasGivenUp(row) || Boolean(this.shown.get(row.id)?.hasGivenUp)
  }

  /** Whoever writes the same again after a failure doesn't want it twice, should the first still go out. */
  private dropRefused(text: string): void {
    const { core, outbox } = this
    const refused = core.messages.find(
      (row) => outbox?.has(row.id) && this.hasGivenUp(row) && row.message === text && !row.media,
    )
    if (!refused) return
    outbox?.delete(refused.id)
    this.hide(refused.id)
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

  /** A service that knows a request tells again what has become of it, perhaps in other words. */
  noteToldAgain(id: string): void {
    this.correct()
    const stored = this.core.messages.find((message) => message.id === id)!
    const epoch = this.session()?.status.reconnectEpoch
    const written = this.outbox?.all.find(
      (message) =>
        message.epoch === epoch && message.times > 1 && !message.hasGivenUp && mayBeCopy(message, stored),
    )
    if (!written) return
    this.core.setMessages((messages) => reconcileUserEcho(messages, written, stored))
    this.shown.delete(written.row.id)
    this.outbox?.noteArrived([[written, stored]])
  }

  /** Whether the stored messages must tell what has become of something, or have told it to another screen. */
  get isInDoubt(): boolean {
    return Boolean(this.outbox?.doubtLate()) || this.hasUnseen()
  }

  /** Whether another screen has seen something arrive that still stands here as it was written. */
  readonly hasUnseen = (): boolean => [...this.shown.keys()].some((id) => !this.outbox?.has(id))

  /** Whether something may be stored before that time, and nobody knows. */
  readonly hasDoubtsBefore = (time: number): boolean => {
    const epoch = this.session()?.status.reconnectEpoch
    return (this.outbox?.all ?? []).some(
      (message) => message.epoch !== epoch && message.sentAfter && message.sentAfter.time < time,
    )
  }

  /**
   * The stored messages have been read, as far back as there were doubts. What went out on an earlier connection and
   * isn't among them was lost, and goes out again under its request id, unless something may have happened since.
   */
  settle(isCurrent = true): void {
    const { core, outbox, shown } = this
    const { isSessionReady = false, reconnectEpoch } = this.session()?.status ?? {}
    this.history = 'known'
    if (outbox && isCurrent) {
      for (const id of shown.keys()) if (!outbox.has(id)) this.hide(id)
      outbox.noteRead()
      const othersSince = (written: WrittenMessage) =>
        core.messages.filter((row) => mayBeCopy(written, row)).length
      if (isSessionReady && outbox.sendAgain(reconnectEpoch!, othersSince))
        this.run.fail(core.runThreadId, "A message couldn't be sent. You can send it again.")
    }
    this.release()
  }
}
