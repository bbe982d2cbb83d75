/**
 * Messages that were given to a session, until the backend is known to have them. They outlive their screen and the
 * page: whoever closes the application offline finds them again, and they still go out.
 */
import { isRecord } from '@/core/json-record'
import { readStoredList, writeStored } from '@/core/page-storage'
import { socketRegistry } from '@/core/realtime/realtime-socket'
import { conversationDraftKey } from '@/core/stores/drafts'
import type { ChatMessage } from './message/chat-message'

export interface MessageFrame {
  type: 'message'
  content: string
  request_id: string
  model_type?: string
  media?: readonly string[]
}

interface SentFrame {
  /** As it is shown. */
  row: ChatMessage
  payload: MessageFrame
  /** The connection that it went out on: none while it waits for the session, -1 for one of another run of the page. */
  epoch: number | undefined
  /** The queues that had been given up when it began to wait. */
  droppedQueues?: number
}

const FORMER_PAGE = -1

const readFrame = (stored: unknown): SentFrame | null => {
  if (!isRecord(stored) || !isRecord(stored.row) || !isRecord(stored.payload)) return null
  const { id, message, timestamp } = stored.row
  if (typeof id !== 'string' || typeof message !== 'string' || typeof timestamp !== 'string') return null
  const row = { ...stored.row, timestamp: new Date(timestamp) } as unknown as ChatMessage
  return { row, payload: stored.payload as unknown as MessageFrame, epoch: FORMER_PAGE }
}

export class Outbox {
  /** By the id that the row began with. */
  private readonly frames: Map<string, SentFrame>

  constructor(private readonly storageKey: string | null) {
    const stored = storageKey ? readStoredList('localStorage', storageKey) : []
    this.frames = new Map(
      stored
        .map(readFrame)
        .filter((frame) => frame !== null)
        .map((frame) => [frame.row.id, frame]),
    )
  }

  has(rowId: string): boolean {
    return this.frames.has(rowId)
  }

  get all(): readonly Readonly<SentFrame>[] {
    return [...this.frames.values()]
  }

  /** Whether something is left of another run of the page. */
  get holdsFormer(): boolean {
    return [...this.frames.values()].some(({ epoch }) => epoch === FORMER_PAGE)
  }

  add(row: ChatMessage, payload: MessageFrame, epoch: number | undefined): void {
    this.frames.set(row.id, { row, payload, epoch, droppedQueues: socketRegistry.droppedQueues })
    this.changeStored((others) => [...others, { row, payload }], row.id)
  }

  delete(rowId: string | undefined): void {
    if (rowId !== undefined && this.frames.delete(rowId)) this.changeStored((others) => others, rowId)
  }

  /** The session is confirmed: what waited for it has just gone out, unless its queue was given up meanwhile. */
  noteReady(epoch: number): void {
    for (const frame of this.frames.values())
      frame.epoch ??= frame.droppedQueues === socketRegistry.droppedQueues ? epoch : FORMER_PAGE
  }

  /** Whether the message went out on a connection that has broken since; then it counts as sent on this one. */
  takeLost(rowId: string, epoch: number): MessageFrame | null {
    const frame = this.frames.get(rowId)
    if (!frame || (frame.epoch ?? epoch) === epoch) return null
    frame.epoch = epoch
    return frame.payload
  }

  /** Other windows of the conversation keep theirs in the same place. */
  private changeStored(change: (others: readonly unknown[]) => readonly unknown[], rowId: string): void {
    if (!this.storageKey) return
    const isOther = (frame: unknown) => readFrame(frame)?.row.id !== rowId
    const frames = change(readStoredList('localStorage', this.storageKey).filter(isOther))
    writeStored('localStorage', this.storageKey, frames.length > 0 ? JSON.stringify(frames) : null)
  }
}

const outboxes = new Map<string, Outbox>()

/** The same one for every screen of the conversation. It goes with the user's drafts. */
export function outboxOf(sessionId: string, userId: string | undefined): Outbox {
  const key = `${userId}:${sessionId}`
  const outbox = outboxes.get(key) ?? new Outbox(conversationDraftKey(userId, 'unsent', sessionId))
  outboxes.set(key, outbox)
  return outbox
}
