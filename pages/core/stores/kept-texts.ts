/** Texts that people have typed and not saved. */
import { authState } from '../accounts/auth-state'
import { userKeyOf } from '../accounts/user-key'
import { readStored, storedKeys, tryToStore, writeStored } from '../page-storage'
import { conversationDraftKey } from './drafts'
import { Subscribable } from './subscribable'

/** Longer texts last as long as the page does: the storage is small, and others need it too. */
const LONGEST_STORED = 200_000

/**
 * Of one kind, by keys of their owner's, for the signed-in user. A restart finds them again, and what is typed in one
 * window goes on in the others: two windows of one text would lose each other's words otherwise.
 */
export class KeptTexts extends Subscribable {
  /** Those that the storage doesn't have. */
  private readonly texts = new Map<string, string>()
  /** What this window has stored last. */
  private readonly written = new Map<string, string>()

  constructor(
    private readonly kind: string,
    onWrittenElsewhere?: (key: string) => void,
  ) {
    super()
    globalThis.addEventListener?.('storage', ({ key, oldValue, newValue }) => {
      if (key !== null && !key.startsWith(this.root())) return
      if (key !== null && newValue !== null) onWrittenElsewhere?.(key.slice(this.root().length))
      // Discarded in another window, it stays where it has been written.
      if (key !== null && newValue === null && oldValue !== null && this.written.get(key) === oldValue)
        this.texts.set(key, oldValue)
      this.tell()
    })
  }

  private placeOf = (key: string): string =>
    conversationDraftKey(userKeyOf(authState.getState().dbUser), this.kind, key) ?? key

  private root = (): string => this.placeOf('-').slice(0, -1)

  get(key: string): string | undefined {
    const place = this.placeOf(key)
    return this.texts.get(place) ?? readStored('localStorage', place) ?? undefined
  }

  has = (key: string): boolean => this.get(key) !== undefined

  set(key: string, text: string): void {
    const place = this.placeOf(key)
    const isStored = place !== key && text.length <= LONGEST_STORED && tryToStore('localStorage', place, text)
    if (isStored) {
      this.written.set(place, text)
      this.texts.delete(place)
    } else {
      // What other windows have stored since is theirs.
      if (!this.texts.has(place)) writeStored('localStorage', place, null)
      this.texts.set(place, text)
    }
    this.tell()
  }

  /** Another window sees to it, until somebody goes on with it here. */
  leave(key: string): void {
    this.written.delete(this.placeOf(key))
  }

  delete(key: string): void {
    const place = this.placeOf(key)
    this.texts.delete(place)
    this.written.delete(place)
    writeStored('localStorage', place, null)
    this.tell()
  }

  keys(): string[] {
    const root = this.root()
    const places = new Set([...this.texts.keys(), ...storedKeys('localStorage')])
    return [...places].filter((place) => place.startsWith(root)).map((place) => place.slice(root.length))
  }
}
