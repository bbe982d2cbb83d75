import { Emitter } from '../../emitter'
import type { PageDebugger } from '../../guests'
import type { Attachment, Connection } from '../connection'

/** A session beside the runtime's own: whoever switches a domain off here leaves the runtime's news on. */
export class GuestDebugger
  extends Emitter<{
    message: (method: string, params: unknown) => void
    captures: (answer: Promise<unknown>) => void
  }>
  implements PageDebugger
{
  #isAttached = false
  #open: { connection: Connection; session: string; own: string | undefined } | null = null
  #unwatch = () => {}
  /** Why commands that need the page's scripts cannot be answered now. */
  #hindrance: Error | null = null
  readonly #waiting = new Map<(error: Error) => void, string>()

  constructor(private readonly whenAttached: () => Promise<unknown>) {
    super()
  }

  /** Open from the page's beginning: a dialog can only be answered where it was announced. */
  async open({ connection, session: { id: own }, target }: Attachment): Promise<void> {
    this.#unwatch()
    const { sessionId } = await connection.root.send('Target.attachToTarget', {
      targetId: target,
      flatten: true,
    })
    this.#open = { connection, session: sessionId, own }
    this.#unwatch = connection.watch((message) => {
      if (message.sessionId === sessionId && message.method)
        this.emit('message', message.method, message.params)
    })
    connection.session(sessionId).tell('Page.enable')
  }

  /** The connection outlives the page. */
  close(): void {
    this.#unwatch()
  }

  isAttached(): boolean {
    return this.#isAttached
  }

  attach(): void {
    this.#isAttached = true
  }

  async sendCommand(method: string, params?: object): Promise<unknown> {
    await this.whenAttached()
    if (!this.#open) throw new Error('The page is gone.')
    if (this.#hindrance && NEEDS_PAGE.test(method)) throw this.#hindrance
    const { connection, session, own } = this.#open
    // Only the session that has given the page its size can take a picture and leave it so.
    const isPicture = method === 'Page.captureScreenshot'
    const answer = connection.request(method, params ?? {}, isPicture ? own : session)
    if (isPicture) this.emit('captures', answer)
    return new Promise((resolve, reject) => {
      const fail = (error: Error) => reject(error)
      this.#waiting.set(fail, method)
      answer
        .then(resolve, (error: Error & { reason?: string }) =>
          reject(new Error(error.reason ?? error.message)),
        )
        .finally(() => this.#waiting.delete(fail))
    })
  }

  hold(hindrance: Error | null): void {
    this.#hindrance = hindrance
    if (!hindrance) return
    for (const [fail, method] of this.#waiting) if (NEEDS_PAGE.test(method)) fail(hindrance)
  }
}

const NEEDS_PAGE = /^(Runtime\.(evaluate|callFunctionOn)|Page\.captureScreenshot|DOM\.)/
