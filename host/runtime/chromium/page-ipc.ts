import type { Ipc, Page, Sender } from '../runtime'
import type { PageFrame } from './frames'
import type { ToHost } from './page-end'

type Handler = (sender: Sender, ...args: unknown[]) => unknown

/** Hands what pages ask and tell to the host's handlers, in the order in which it was sent. */
export class PageIpc implements Ipc {
  readonly #handlers = new Map<string, Handler>()
  readonly #listeners = new Map<string, Handler[]>()

  handle(name: string, handler: Handler): void {
    if (this.#handlers.has(name)) throw new Error(`There is a handler for ${name} already.`)
    this.#handlers.set(name, handler)
  }

  on(name: string, listener: Handler): void {
    this.#listeners.set(name, [...(this.#listeners.get(name) ?? []), listener])
  }

  receive(page: Page, frame: PageFrame | null, message: ToHost): void {
    const sender = { page, frame }
    if (message[0] === 'invoke') {
      const [, id, name, args] = message
      // The next document of the frame counts its requests anew: this answer isn't for it.
      const asking = frame?.context
      this.#answer(sender, name, args)
        .then((answer) => frame?.tell(['answer', id, answer], asking))
        .catch((error) =>
          frame?.tell(['failure', id, error instanceof Error ? error.message : String(error)], asking),
        )
      return
    }
    const [, name, args] = message
    frame?.hear(name, args)
    for (const listener of this.#listeners.get(name) ?? []) listener(sender, ...args)
  }

  async #answer(sender: Sender, name: string, args: unknown[]): Promise<unknown> {
    const handler = this.#handlers.get(name)
    if (!handler) throw new Error(`Nothing answers ${name}.`)
    return handler(sender, ...args)
  }
}
