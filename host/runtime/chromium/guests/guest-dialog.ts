import type { Protocol } from 'devtools-protocol/types/protocol'

import type { Emitter } from '../../emitter'
import type { Session } from '../connection'
import type { GuestEvents } from './guest-events'

const DIALOG_OPEN =
  'A dialog of the page is open, and the page waits for its answer. Answer it with handle_dialog first.'

/** A page whose dialog is open answers nothing until somebody has answered the dialog: whoever waits is told so. */
export class GuestDialog {
  open: Protocol.Page.JavascriptDialogOpeningEvent | null = null
  readonly #waiting = new Set<(error: Error) => void>()

  constructor(private readonly page: Emitter<GuestEvents>) {}

  listen(session: Session): void {
    session.on('Page.javascriptDialogOpening', (dialog) => {
      this.open = dialog
      this.failWaiting(new Error(DIALOG_OPEN))
      this.page.emit('dialog', dialog)
    })
    session.on('Page.javascriptDialogClosed', () => {
      this.open = null
      this.page.emit('dialog-closed')
    })
  }

  assertClosed(): void {
    if (this.open) throw new Error(DIALOG_OPEN)
  }

  /** The page's answer; fails when a dialog opens before it, or the page goes. */
  orFailed<Answer>(answer: Promise<Answer>): Promise<Answer> {
    return new Promise((resolve, reject) => {
      this.#waiting.add(reject)
      answer.then(resolve, reject).finally(() => this.#waiting.delete(reject))
    })
  }

  failWaiting(error: Error): void {
    for (const reject of this.#waiting) reject(error)
    this.#waiting.clear()
  }
}
