import { Emitter } from '../../emitter'
import type { PageDebugger } from '../../guests'
import type { Attachment, Connection } from '../connection'
import type { GuestDialog } from './guest-dialog'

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

  constructor(
    private readonly dialog: GuestDialog,
    private readonly whenAttached: () => Promise<unknown>,
  ) {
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
    const needsPage = NEEDS_PAGE.test(method)
    if (needsPage) this.dialog.assertClosed()
    const { connection, session, own } = this.#open
    // Only the session that has given the page its size can take a picture and leave it so.
    const isPicture = method === 'Page.captureScreenshot'
    const answer = connection.request(method, params ?? {}, isPicture ? own : session)
    if (isPicture) this.emit('captures', answer)
    const given = needsPage ? this.dialog.orFailed(answer) : answer
    return given.catch((error: Error & { reason?: string }) => {
      throw new Error(error.reason ?? error.message)
    })
  }
}

/** What the page's scripts would have to answer. */
const NEEDS_PAGE = /^(Runtime\.(evaluate|callFunctionOn)|Page\.captureScreenshot|DOM\.)/
