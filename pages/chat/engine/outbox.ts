/**
 * What was written in a conversation and isn't known to have arrived, in the order in which it was written. It outlives
 * its screen and the page, and all windows share it: whoever closes the application offline finds it again, and it
 * still goes out.
 */
import { isFilledText, isRecord, numericValue, textOf } from '@/core/json-record'
import { withLock } from '@/core/page-locks'
import { readStoredRecord, storedKeys, tryToStore } from '@/core/page-storage'
import { unsentKey } from '@/core/stores/drafts'
import { Subscribable } from '@/core/stores/subscribable'
import type { ChatMessage } from './message/chat-message'
import { isLocalEcho } from './message/message-status'
import { lettersOf, type WrittenMessage } from './rows/written-messages'

export interface MessageFrame {
  type: 'message'
  content: string
  request_id: string
  model_type?: string
  media?: readonly string[]
}

interface OutgoingMessage extends WrittenMessage {
  /** None while its files are on their way. */
  payload: MessageFrame | null
  /** The connection that it went out on: none while it waits, -1 where only the stored messages can tell. */
  epoch: number | undefined
  /** People's stored messages that its writer's page had shown by then. */
  seen: readonly string[]
  /** When it went out last, by the wall clock. */
  sentAt: number
  /** How many of the user's messages have come since that hold other words. */
  others: number
  /** How many copies of it have gone out before such a message came. */
  copies: number
  /** It would be found again after the page has closed. */
  isStored: boolean
  /** The outbox that sends it, as long as it can. */
  owner: string
}

const IN_DOUBT = -1

/** Two machines of one service may differ as much. */
const CLOCKS_APART = 10 * 60_000

/** As long as a connection may be silent before it counts as dead: a service that knows no request ids may be slow. */
const LONGEST_WAY = 60_000

const FIRST_PAUSE = 5000
const LONGEST_PAUSE = 300_000
/** A service may store a message in words by which nobody finds it. It gets no more copies than this. */
const MOST_COPIES = 4

/** What a service can't take, though it takes others, holds up nothing that was written later for longer. */
const MOST_TRIES_FIRST = 5

/** A message that was lost goes out again at once. Whatever loses it again is asked ever more rarely. */
const pauseAfter = (times: number): number =>
  times < 2 ? 0 : Math.min(FIRST_PAUSE * 2 ** (times - 2), LONGEST_PAUSE)

export class Outbox extends Subscribable {
  private readonly messages = new Map<string, OutgoingMessage>()
  private id: string = crypto.randomUUID()
  /** Those for which it sends, with what lets go of them: itself, and those that can't. */
  private readonly owners = new Map<string, () => void>()
  /** Those for which it sends as soon as no other page does. */
  private readonly asked = new Set<string>()
  /** Those who see to it here. Without any, other windows may send. */
  private readonly attendants = new Set<() => void>()

  /** Letters of what another window has seen arrive, until this page has read the stored messages, too. */
  private readonly unseen = new Map<string, string>()
  /** People's stored messages, as far as this page has shown them, or another one that has written something since. */
  private readonly seen = new Set<string>()
  /** The latest time that the service has named. */
  private serviceTime = 0

  constructor(private readonly storageKey: string | null) {
    super()
    if (!storageKey) return
    const isOurs = (key: string) => key.startsWith(`${storageKey}:`)
    for (const key of storedKeys('localStorage').filter(isOurs)) this.readAgain(key)
    globalThis.addEventListener?.('storage', ({ key }) => {
      if (!key || !isOurs(key)) return
      this.readAgain(key)
      this.tell()
    })
  }

  /** It sends as long as somebody follows it to see to that. */
  attend(listener: () => void): () => void {
    const unsubscribe = this.subscribe(listener)
    this.attendants.add(listener)
    this.standFor(this.id)
    for (const { owner } of this.messages.values()) this.standFor(owner)
    return () => {
      unsubscribe()
      this.attendants.delete(listener)
      // The next one may follow at once.
      queueMicrotask(() => this.letGo())
    }
  }

  private standFor(owner: string): void {
    if (this.attendants.size === 0 || this.asked.has(owner)) return
    this.asked.add(owner)
    const send = (letGo: () => void) => {
      this.owners.set(owner, letGo)
      this.letGo()
      // Where the browser has no locks, this is still within the call that asks for one.
      queueMicrotask(() => this.tell())
    }
    void withLock(`orvel.unsent ${owner}`, () => new Promise<void>(send))
  }

  /** A window that sends nothing here must hold nothing back. */
  private letGo(): void {
    if (this.attendants.size > 0) return
    for (const end of this.owners.values()) end()
    this.owners.clear()
    this.asked.clear()
    this.id = crypto.randomUUID()
  }

  /** What another window has stored, or let go of. */
  private readAgain(key: string): void {
    const stored = readStoredRecord('localStorage', key)
    const id = key.slice(this.storageKey!.length + 1)
    const known = this.messages.get(id)
    if (!isRecord(stored.row) || !isRecord(stored.payload) || typeof stored.row.message !== 'string') {
      if (known?.sentAfter) this.unseen.set(id, lettersOf(known.payload?.content ?? ''))
      this.messages.delete(id)
      return
    }
    const seen = Array.isArray(stored.seen) ? stored.seen.filter(isFilledText) : []
    for (const message of seen) this.seen.add(message)
    const owner = textOf(stored.owner) ?? ''
    const times = numericValue(stored.times) ?? 0
    const timestamp = new Date(String(stored.row.timestamp))
    const told = {
      // A former version has noted no more than when it was written.
      ...(times > 0 && { sentAfter: { time: +timestamp - CLOCKS_APART, ids: [] } }),
      ...(stored as unknown as OutgoingMessage),
      row: { ...stored.row, timestamp } as unknown as ChatMessage,
      times,
      others: numericValue(stored.others) ?? 0,
      copies: numericValue(stored.copies) ?? 0,
      seen,
      owner,
      isStored: true,
    }
    if (known && this.owners.has(owner)) {
      Object.assign(known, told)
      return
    }
    this.messages.set(id, { ...told, epoch: times > 0 ? IN_DOUBT : undefined, sentAt: 0 })
    this.standFor(owner)
  }

  has(rowId: string): boolean {
    return this.messages.has(rowId)
  }

  get all(): readonly OutgoingMessage[] {
    return [...this.messages.values()].toSorted((one, other) => +one.row.timestamp - +other.row.timestamp)
  }

  private get own(): readonly OutgoingMessage[] {
    return this.all.filter(({ owner }) => this.owners.has(owner))
  }

  /** Whether something would be lost if the page closed now. */
  readonly hasUnstored = (): boolean => this.all.some(({ payload, isStored }) => payload && !isStored)

  /**
   * Nothing that is written later overtakes this message, also while its files are on their way. What may have gone out
   * already waits until the stored messages tell.
   */
  add(row: ChatMessage, payload: MessageFrame | null, { isInDoubt = false } = {}): void {
    const message: OutgoingMessage = {
      row,
      payload,
      epoch: isInDoubt ? IN_DOUBT : undefined,
      seen: [...this.seen],
      sentAt: 0,
      times: 0,
      sentAfter: isInDoubt ? { time: 0, ids: [] } : undefined,
      others: 0,
      copies: 0,
      isStored: false,
      owner: this.id,
    }
    this.messages.set(row.id, message)
    this.keep(message)
    this.tell()
  }

  delete(...rowIds: string[]): void {
    for (const id of rowIds) {
      this.unseen.delete(id)
      if (this.messages.delete(id)) this.store(id, null)
    }
    this.tell()
  }

  /** What is the copy of one message is that of no other. */
  noteArrived(arrived: readonly (readonly [WrittenMessage, ChatMessage])[]): void {
    for (const { sentAfter } of this.messages.values())
      sentAfter?.ids.push(...arrived.map(([, { id }]) => id))
    this.delete(...arrived.map(([{ row }]) => row.id))
  }

  /** The stored messages have been read. */
  noteRead(): void {
    this.unseen.clear()
  }

  /** None of these can be what goes out later. */
  see(messages: readonly ChatMessage[], serviceTime: number): void {
    this.serviceTime = Math.max(this.serviceTime, serviceTime)
    for (const row of messages) if (row.isUser && !isLocalEcho(row)) this.seen.add(row.id)
  }

  /**
   * What is to be sent now, and then counts as sent on this connection. Nothing overtakes what went out on an earlier
   * one: whether it has arrived shows in the stored messages, as long as these can be read.
   */
  take(epoch: number, areReadable: boolean): MessageFrame[] {
    const next: MessageFrame[] = []
    /** Nobody could tell which of two equal messages has arrived: the second waits, whatever window sends the first. */
    const underWay = new Set(this.unseen.values())
    /** By their letters, what may take so long that nothing else waits for it, nor for its equals. */
    const overtaken = new Set(areReadable ? [] : underWay)
    for (const message of this.all.toSorted((one, other) => +!one.sentAfter - +!other.sentAfter)) {
      if (message.hasGivenUp) continue
      if (!message.payload) break
      const letters = lettersOf(message.payload.content)
      const isFirst = !underWay.has(letters)
      underWay.add(letters)
      const isInDoubt = message.epoch !== undefined && message.epoch !== epoch
      if (message.times >= MOST_TRIES_FIRST || (isInDoubt && !areReadable)) overtaken.add(letters)
      if (message.epoch === epoch || !this.owners.has(message.owner)) continue
      if (isInDoubt || Date.now() - message.sentAt < pauseAfter(message.times) || !isFirst) {
        if (overtaken.has(letters)) continue
        break
      }
      message.epoch = epoch
      message.sentAt = Date.now()
      message.times += 1
      message.sentAfter ??= { time: Math.max(0, this.serviceTime - CLOCKS_APART), ids: [...this.seen] }
      this.keep(message)
      next.push(message.payload)
    }
    return next
  }

  /** Whether something has stayed without an answer for so long that it may be lost, though its connection lives. */
  doubtLate(): boolean {
    const late = this.own.filter(
      ({ epoch, hasGivenUp, sentAt, times }) =>
        !hasGivenUp &&
        epoch !== undefined &&
        epoch !== IN_DOUBT &&
        Date.now() - sentAt >= LONGEST_WAY * 2 ** (times - 1),
    )
    for (const message of late) message.epoch = IN_DOUBT
    return late.length > 0
  }

  /**
   * The stored messages don't hold what went out on an earlier connection: it waits again. They may hold it in other
   * words, as far as there are such messages of the user's. Answers whether one has got too many copies.
   */
  sendAgain(epoch: number, othersSince: (message: WrittenMessage) => number): boolean {
    let hasGivenUp = false
    for (const message of this.own) {
      if (message.epoch === epoch || message.epoch === undefined) continue
      message.epoch = undefined
      const others = othersSince(message)
      if (others > message.others) message.copies += 1
      message.others = others
      if (message.copies < MOST_COPIES || message.hasGivenUp) continue
      this.giveUp(message.row.id)
      hasGivenUp = true
    }
    return hasGivenUp
  }

  /** It goes out again only when its writer wants that: from the window where they say so. */
  giveUp(rowId: string, hasGivenUp = true): void {
    const message = this.messages.get(rowId)
    if (!message || Boolean(message.hasGivenUp) === hasGivenUp) return
    const anew = { times: 0, copies: 0, epoch: undefined, owner: this.id }
    Object.assign(message, { hasGivenUp, ...(!hasGivenUp && anew) })
    this.keep(message)
    this.tell()
  }

  private keep(message: OutgoingMessage): void {
    const { epoch: _epoch, sentAt: _sentAt, isStored: _isStored, ...kept } = message
    if (kept.payload) message.isStored = this.store(kept.row.id, JSON.stringify(kept))
  }

  /** Each in a place of its own: two windows that change one at the same time lose what the other has stored. */
  private store(rowId: string, text: string | null): boolean {
    return this.storageKey !== null && tryToStore('localStorage', `${this.storageKey}:${rowId}`, text)
  }
}

/** By user and session. */
export const outboxes = new Map<string, Outbox>()

/** The same one for every screen of the conversation. It goes with the user's drafts. */
export function outboxOf(sessionId: string, userId: string | undefined): Outbox {
  const key = `${userId}:${sessionId}`
  const outbox = outboxes.get(key) ?? new Outbox(unsentKey(userId, sessionId))
  outboxes.set(key, outbox)
  return outbox
}
