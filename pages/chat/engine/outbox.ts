/**
 * What was written in a conversation and isn't known to have arrived, in the order in which it was written. It outlives
 * its screen and the page: whoever closes the application offline finds it again, and it still goes out.
 */
import { isRecord, textOf } from '@/core/json-record'
import { withLock } from '@/core/page-locks'
import { readStoredRecord, storedKeys, tryToStore } from '@/core/page-storage'
import { unsentKey } from '@/core/stores/drafts'
import { Subscribable } from '@/core/stores/subscribable'
import type { ChatMessage } from './message/chat-message'

export interface MessageFrame {
  type: 'message'
  content: string
  request_id: string
  model_type?: string
  media?: readonly string[]
}

interface WrittenMessage {
  /** As it is shown. */
  row: ChatMessage
  payload: MessageFrame
  /** The connection that it went out on: none while it waits, -1 for what another run of the page may have sent. */
  epoch: number | undefined
  /** When it went out first, by the wall clock. */
  sentAt?: number
  /** How often it has gone out. */
  times: number
  /** It would be found again after the page has closed. */
  isStored: boolean
  /** The outbox that sends it, as long as its page lives. */
  owner: string
}

const FORMER_PAGE = -1

/** As long as a connection may be silent before it counts as dead: a service that knows no request ids may be slow. */
const LONGEST_WAY = 60_000

/**
 * A service may store a message in words by which nobody finds it, and without a look at request ids. It gets no more
 * copies than this; the message stays in view as unsent, and its writer may write it again.
 */
const MOST_TIMES = 5

function readMessage(key: string): WrittenMessage | null {
  const stored = readStoredRecord('localStorage', key)
  if (!isRecord(stored.row) || !isRecord(stored.payload)) return null
  const { id, message, timestamp } = stored.row
  if (typeof id !== 'string' || typeof message !== 'string' || typeof timestamp !== 'string') return null
  const row = { ...stored.row, timestamp: new Date(timestamp) } as unknown as ChatMessage
  const payload = stored.payload as unknown as MessageFrame
  const times = Number(stored.times) || 0
  return { row, payload, epoch: FORMER_PAGE, times, isStored: true, owner: textOf(stored.owner) ?? '' }
}

/** Calls back as soon as no other page stands for the owner. This one does until the answer is there, or it ends. */
const standFor = (owner: string, begin: () => Promise<void>): void =>
  void withLock(`orvel.unsent ${owner}`, begin)

export class Outbox extends Subscribable {
  /** By the id that the row began with; null while the files of the message are on their way. */
  private readonly messages: Map<string, WrittenMessage | null>
  private readonly id: string = crypto.randomUUID()
  /** Those for which it sends: itself, and those whose page has ended. */
  private readonly owners = new Set([this.id])
  /** Tells that it sends for one more of them: what has arrived shows only in messages that are read from then on. */
  readonly inherited = new Subscribable()

  constructor(private readonly storageKey: string | null) {
    super()
    this.messages = new Map(
      storedKeys('localStorage')
        .filter((key) => storageKey && key.startsWith(`${storageKey}:`))
        .map(readMessage)
        .filter((message) => message !== null)
        .toSorted((one, other) => one.row.timestamp.getTime() - other.row.timestamp.getTime())
        .map((message) => [message.row.id, message]),
    )
    standFor(this.id, () => new Promise(() => {}))
    for (const owner of new Set(this.all.map((message) => message.owner)))
      standFor(owner, () => this.sendFor(owner))
  }

  /** Until all that is known here has gone: of what was written later only a later page knows. */
  private async sendFor(owner: string): Promise<void> {
    this.owners.add(owner)
    this.inherited.tell()
    while (this.all.some((message) => message.owner === owner))
      await new Promise<void>((resolve) => {
        const unsubscribe = this.subscribe(() => {
          unsubscribe()
          resolve()
        })
      })
    this.owners.delete(owner)
  }

  has(rowId: string): boolean {
    return Boolean(this.messages.get(rowId))
  }

  get all(): readonly Readonly<WrittenMessage>[] {
    return [...this.messages.values()].filter((message) => message !== null)
  }

  /** Whether something would be lost if the page closed now. */
  readonly hasUnstored = (): boolean => this.all.some(({ isStored }) => !isStored)

  /** Nothing that is written later overtakes this message. Without one to add, the place is to be given up. */
  keepPlace(rowId: string): void {
    this.messages.set(rowId, null)
  }

  givePlaceUp(rowId: string): void {
    if (this.messages.get(rowId) === null) this.messages.delete(rowId)
  }

  /** What may have gone out already waits until the stored messages tell. */
  add(row: ChatMessage, payload: MessageFrame, { isInDoubt = false } = {}): void {
    const epoch = isInDoubt ? FORMER_PAGE : undefined
    const message: WrittenMessage = { row, payload, epoch, times: 0, isStored: false, owner: this.id }
    message.isStored = this.keep(message)
    this.messages.set(row.id, message)
    this.tell()
  }

  delete(rowId: string | undefined): void {
    if (rowId === undefined || !this.messages.delete(rowId)) return
    this.store(rowId, null)
    this.tell()
  }

  /**
   * What is to be sent now, and then counts as sent on this connection. Nothing overtakes a message that went out on an
   * earlier one: whether it has arrived shows in the stored messages.
   */
  take(epoch: number, waitsForDoubts = true): MessageFrame[] {
    const next: MessageFrame[] = []
    for (const message of this.messages.values()) {
      if (!message) break
      if (!this.owners.has(message.owner)) continue
      if (message.epoch === undefined) {
        message.epoch = epoch
        message.sentAt ??= Date.now()
        message.times += 1
        this.keep(message)
        next.push(message.payload)
      } else if (message.epoch !== epoch && waitsForDoubts) break
    }
    return next
  }

  /**
   * Whether nothing has answered the message for so long that it may be lost, though its connection lives. That is
   * thought once: what the service refuses would go out for ever.
   */
  doubtLate(rowId: string): boolean {
    const message = this.messages.get(rowId)
    if (!message?.sentAt || Date.now() - message.sentAt < LONGEST_WAY) return false
    message.epoch = FORMER_PAGE
    message.sentAt = Infinity
    return true
  }

  /** What went out on an earlier connection waits again if it was lost, and is no longer waited for otherwise. */
  settle(rowId: string, epoch: number, isLost: boolean): void {
    const message = this.messages.get(rowId)
    if (!message || !this.owners.has(message.owner)) return
    if (message.epoch !== undefined && message.epoch !== epoch)
      message.epoch = isLost && !this.hasGivenUp(rowId) ? undefined : epoch
  }

  /** Whether it doesn't go out again by itself. */
  hasGivenUp(rowId: string): boolean {
    return (this.messages.get(rowId)?.times ?? 0) >= MOST_TIMES
  }

  private keep({ row, payload, owner, times }: WrittenMessage): boolean {
    return this.store(row.id, JSON.stringify({ row, payload, owner, times }))
  }

  /** Each in a place of its own: two windows that change one at the same time lose what the other has stored. */
  private store(rowId: string, text: string | null): boolean {
    return this.storageKey !== null && tryToStore('localStorage', `${this.storageKey}:${rowId}`, text)
  }
}

const outboxes = new Map<string, Outbox>()

/** The same one for every screen of the conversation. It goes with the user's drafts. */
export function outboxOf(sessionId: string, userId: string | undefined): Outbox {
  const key = `${userId}:${sessionId}`
  const outbox = outboxes.get(key) ?? new Outbox(unsentKey(userId, sessionId))
  outboxes.set(key, outbox)
  return outbox
}
