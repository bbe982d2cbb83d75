/** Texts that people have typed and not saved. */
import { authState } from '../accounts/auth-state'
import { userKeyOf } from '../accounts/user-key'
import { readStored, storedKeys, writeStored } from '../page-storage'
import { conversationDraftKey } from './drafts'
import { Subscribable } from './subscribable'

/** Longer texts last as long as the page does: the storage is small, and others need it too. */
const LONGEST_STORED = 200_000

/** Of one kind, by keys of their owner's, for the signed-in user. A restart finds them again. */
export class KeptTexts extends Subscribable {
  private readonly texts = new Map<string, string>()

  constructor(private readonly kind: string) {
    super()
  }

  private placeOf = (key: string): string =>
    conversationDraftKey(userKeyOf(authState.getState().dbUser), this.kind, key) ?? key

  get(key: string): string | undefined {
    const place = this.placeOf(key)
    return this.texts.get(place) ?? readStored('localStorage', place) ?? undefined
  }

  has = (key: string): boolean => this.get(key) !== undefined

  set(key: string, text: string): void {
    const place = this.placeOf(key)
    this.texts.set(place, text)
    if (place !== key) writeStored('localStorage', place, text.length > LONGEST_STORED ? null : text)
    this.tell()
  }

  delete(key: string): void {
    const place = this.placeOf(key)
    this.texts.delete(place)
    writeStored('localStorage', place, null)
    this.tell()
  }

  keys(): string[] {
    const root = this.placeOf('-').slice(0, -1)
    const places = new Set([...this.texts.keys(), ...storedKeys('localStorage')])
    return [...places].filter((place) => place.startsWith(root)).map((place) => place.slice(root.length))
  }
}
