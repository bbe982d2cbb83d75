import type { SendCommand } from '../connection'

const REST_AFTER_MS = 15_000

/** A page that nobody sees or uses comes to rest, as any tab in the background does. */
export class GuestRest {
  #isResting = false
  #timer: NodeJS.Timeout | undefined

  constructor(
    private readonly send: SendCommand,
    private readonly isShown: () => boolean,
  ) {}

  stayAwake(): void {
    clearTimeout(this.#timer)
    if (this.#isResting) this.#set(false)
    if (!this.isShown()) this.#timer = setTimeout(() => this.#set(true), REST_AFTER_MS).unref()
  }

  /** The page has gone. */
  end(): void {
    clearTimeout(this.#timer)
  }

  #set(isResting: boolean) {
    this.#isResting = isResting
    const windowState = isResting ? 'minimized' : 'normal'
    this.send('Browser.getWindowForTarget')
      .then(({ windowId }) => this.send('Browser.setWindowBounds', { windowId, bounds: { windowState } }))
      .catch(() => {}) // it has no window any more
  }
}
