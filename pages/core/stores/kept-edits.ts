import { ChangedElsewhere } from '../shared-edit'
import { KeptTexts } from './kept-texts'

/** What people have made of texts that others change too, each with the text that it was made from. */
export class KeptEdits extends KeptTexts {
  private readonly bases: KeptTexts
  /** What a save may have left there, though its answer got lost: nobody else has written that. */
  private readonly sent: KeptTexts

  constructor(kind: string) {
    super(kind)
    this.bases = new KeptTexts(`${kind}-base`)
    this.sent = new KeptTexts(`${kind}-sent`, (key) => this.leave(key))
  }

  /** `saved` is what showed as it began. */
  edit(key: string, text: string, saved: string): void {
    if (!this.has(key)) this.bases.set(key, saved)
    this.set(key, text)
  }

  /** The user has seen what is saved now, or has saved it. */
  rebase(key: string, saved: string): void {
    this.sent.delete(key)
    if (this.has(key)) this.bases.set(key, saved)
  }

  /** Before a save: refuses it where somebody else has changed the same. Otherwise it goes on top of what is there. */
  check(key: string, saved: string): void {
    if (this.isChangedElsewhere(key, saved)) throw new ChangedElsewhere()
    this.rebase(key, saved)
  }

  /** As a save begins. */
  noteSent(key: string, text: string): void {
    this.sent.set(key, text)
  }

  /** Whether somebody else has changed what is saved since the edit began, into something else than it. */
  isChangedElsewhere(key: string, saved: string): boolean {
    const [text, base] = [this.get(key), this.bases.get(key)]
    const isOwn = [text, this.sent.get(key)].some((own) => own?.trim() === saved.trim())
    return text !== undefined && !isOwn && base !== saved
  }

  move(from: string, to: string): void {
    const [text, base] = [this.get(from), this.bases.get(from)]
    this.delete(from)
    if (text === undefined) return
    if (base !== undefined) this.bases.set(to, base)
    this.set(to, text)
  }

  override delete(key: string): void {
    super.delete(key)
    this.sent.delete(key)
    this.bases.delete(key)
  }
}
