import { isLockHeld, shareLock } from '@/core/page-locks'
import { readStored, readStoredRecord, storedKeys, writeStored } from '@/core/page-storage'
import { isChangedElsewhere } from '@/core/shared-edit'
import { storeWriting } from '@/core/stores/drafts'
import { Subscribable } from '@/core/stores/subscribable'
import type { ComposerEdit } from '../composer/chat-composer'
import type { ChatEngine } from '../engine/chat-engine'
import type { ChatMessage } from '../engine/message/chat-message'

export interface Correction extends ComposerEdit {
  written: string
  /** What the backend may have of it, as far as this window knows. The last is what was edited. */
  madeFrom: readonly string[]
  /** What was written as it was found here, begun by a window that has closed or an earlier run of the page. */
  found?: string
}

const lockOf = (key: string): string => `orvel.writing ${key}`

/** What ends the claim of this page to each that it writes. Until then other windows leave it alone. */
const claims = new Map<string, AbortController>()

function claim(key: string): void {
  if (claims.has(key)) return
  const ending = new AbortController()
  claims.set(key, ending)
  void shareLock(lockOf(key), ending.signal)
}

async function firstAbandoned(keys: readonly string[]): Promise<string | undefined> {
  for (const key of keys) if (!(await isLockHeld(lockOf(key)))) return key
  return undefined
}

/**
 * What is made in the composer of a message that stands already. It outlasts a look elsewhere and a reload, as a draft
 * does: one for each message, as other windows may correct others. The session knows which of them is this window's.
 */
export class MessageCorrection extends Subscribable {
  private state: Correction | null = null
  private prefix: string | null = null
  /** The message whose save nobody wants any more. */
  private givenUp: string | null = null

  constructor(private readonly engine: ChatEngine) {
    super()
  }

  readonly get = (): Correction | null => this.state

  readonly getSentId = (): string | null => (this.state?.kind === 'sent' ? this.state.messageId : null)

  /** Where it is kept. */
  readonly getKey = (): string | null => this.prefix && this.state && this.prefix + this.state.messageId

  private set(state: Correction | null): void {
    this.state = state
    const key = this.getKey()
    if (key && state) {
      const { kind, messageId, madeFrom, written } = state
      storeWriting(key, JSON.stringify({ kind, messageId, before: madeFrom.at(-1), written }))
      writeStored('sessionStorage', this.prefix!, key)
      claim(key)
    }
    this.tell()
  }

  /**
   * Is kept beside the draft of that key, and goes on with what was begun there if nothing is being corrected here.
   * Answers the end of it. What waits for the agent is known once the history is current.
   */
  keepBeside(draftKey: string | null, isHistoryCurrent: boolean): (() => void) | undefined {
    this.prefix = draftKey && `${draftKey}:correction:`
    if (!this.prefix) return undefined
    if (this.state) this.set(this.state)
    else void this.takeUp(this.prefix, isHistoryCurrent)
    const follow = ({ key, newValue }: StorageEvent) => {
      if (newValue === null && key !== null && key === this.getKey()) this.leave()
    }
    window.addEventListener('storage', follow)
    return () => window.removeEventListener('storage', follow)
  }

  private async takeUp(prefix: string, isHistoryCurrent: boolean): Promise<void> {
    const keys = storedKeys('localStorage').filter((key) => key.startsWith(prefix))
    const own = readStored('sessionStorage', prefix)
    const key = keys.find((key) => key === own) ?? (await firstAbandoned(keys))
    if (this.state || this.prefix !== prefix) return
    const { kind, messageId, before, written } = key ? readStoredRecord('localStorage', key) : {}
    if (typeof messageId !== 'string' || typeof written !== 'string') return
    const isQueued = kind === 'queued'
    if (isQueued && !isHistoryCurrent) return
    // One that waits no more makes what was typed for it a new message.
    const { queuedTurns } = this.engine.getSnapshot()
    const waiting = isQueued && queuedTurns.find(({ userMessage }) => userMessage.id === messageId)
    if (waiting) this.engine.operations.startEditingQueued(waiting.userMessage)
    const madeFrom = [typeof before === 'string' ? before : '']
    this.set({ kind: isQueued ? 'queued' : 'sent', messageId, madeFrom, written, found: written })
  }

  begin(kind: Correction['kind'], message: ChatMessage): void {
    this.end()
    if (kind === 'queued') this.engine.operations.startEditingQueued(message)
    this.set({ kind, messageId: message.id, madeFrom: [message.message], written: message.message })
  }

  readonly write = (written: string): void => {
    if (this.state) this.set({ ...this.state, written, error: undefined })
  }

  readonly end = (): void => {
    const key = this.getKey()
    if (key) {
      storeWriting(key, null)
      writeStored('sessionStorage', this.prefix!, null)
      claims.get(key)?.abort()
      claims.delete(key)
    }
    this.set(null)
    this.engine.operations.cancelEditingQueued()
  }

  /** Its writer wants none of it, what is being saved included. */
  readonly cancel = (): void => {
    this.givenUp = this.state?.messageId ?? null
    this.end()
  }

  /** Its writer sees that it goes on. */
  async save<Result>({ messageId }: Correction, work: () => Promise<Result>): Promise<Result> {
    this.givenUp = null
    this.change(messageId, () => ({ isSaving: true, error: undefined }))
    try {
      return await work()
    } finally {
      this.change(messageId, () => ({ isSaving: false }))
    }
  }

  /**
   * Another window has ended it: what it had been at first must not replace what was saved. What has gone on here is
   * kept.
   */
  private leave(): void {
    if (this.state?.written === this.state?.found) this.end()
    else this.set(this.state)
  }

  /** An answer may come when something else is being written. */
  private change(messageId: string, change: (state: Correction) => Partial<Correction>): void {
    if (this.state?.messageId === messageId) this.set({ ...this.state, ...change(this.state) })
  }

  /** Whoever has saved the message in another window since learns of it before it is replaced, if it still is to be. */
  async mayReplace(
    { messageId, madeFrom }: Correction,
    mine: string,
    textOf: (row: ChatMessage) => string,
  ): Promise<boolean> {
    // The next save may begin while this one is on its way.
    this.change(messageId, (state) => ({ madeFrom: [mine, ...state.madeFrom] }))
    await this.engine.operations.reloadHistory('reconcile')
    if (this.givenUp === messageId) return false
    const row = this.engine.getSnapshot().messages.findLast(({ id }) => id === messageId)
    const latest = row && textOf(row)
    if (latest === undefined || !isChangedElsewhere({ mine, madeFrom }, latest)) return true
    const error = 'Changed in another window. Save again to replace that.'
    this.change(messageId, (state) => ({ madeFrom: [...state.madeFrom, latest], error }))
    return false
  }

  /** What was typed since the save began is a correction of its own. */
  noteSaved({ messageId, written }: Correction, saved: string): void {
    if (this.state?.messageId !== messageId) return
    if (this.state.written === written) this.end()
    else this.change(messageId, ({ madeFrom }) => ({ madeFrom: [...madeFrom, saved] }))
  }

  noteFailure({ messageId }: Correction, error = 'Failed to edit message'): void {
    this.change(messageId, () => ({ error }))
  }
}
