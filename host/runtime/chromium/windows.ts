/** The application's windows: how each comes to be in the engine, and which one has the focus. */
import { readFileSync } from 'node:fs'

import type { Protocol } from 'devtools-protocol/types/protocol'

import type { Page, Rectangle, WindowOptions } from '../runtime'
import { attachToPages, type Connection } from './connection'
import type { ChromiumGuestPage } from './guests/guest-page'
import { ChromiumPage, type PageContext } from './page'
import { pageScript, type PageSettings } from './page-end'
import type { Dropped, ViewInput } from './view-layer'
import { ChromiumWindow } from './window'

interface WindowsContext extends PageContext {
  readonly facts: PageSettings['facts']
  readonly lostStorage: PageSettings['lostStorage']
  onPageCreated(page: ChromiumPage): void
  onFocus(window: ChromiumWindow): void
  onAllClosed(): void
}

/** Asks the engine for one more window. */
type OpenWindow = (url: string, size: { width: number; height: number }) => void

export class Windows {
  focused: ChromiumWindow | null = null
  /** Told by each page as it opens: no other way tells it. Until then the screen is taken for a usual one. */
  workArea: Rectangle = { x: 0, y: 0, width: 1920, height: 1080 }
  readonly #windows = new Set<ChromiumWindow>()
  /** Windows that the engine was asked for and that have not come yet, by the address that they will show. */
  readonly #awaited: { url: string; window: ChromiumWindow }[] = []
  #lastId = 0
  #engine: { connection: Connection; open: OpenWindow } | null = null

  constructor(private readonly context: WindowsContext) {
    const { ipc } = context
    ipc.on('window:opened', (_, workArea) => (this.workArea = workArea as Rectangle))
    ipc.on('window:opened', ({ page }) => {
      const window = this.of(page)
      // It may have closed since.
      if (context.hasDisplay) window?.fitInto(this.workArea).catch(() => {})
      window?.contentView.redraw()
    })
    ipc.on('view:input', ({ page }, id, kind, input) =>
      this.of(page)?.contentView.take(id, kind as keyof ViewInput, input as ViewInput[keyof ViewInput]),
    )
    ipc.on(
      'view:drop',
      ({ page }, id, dropped) => void this.of(page)?.contentView.drop(id, dropped as Dropped),
    )
    ipc.on('window:close', ({ page }) => this.of(page)?.close())
    ipc.on('window:visibility', ({ page }) => this.of(page)?.readState())
    ipc.on('window:open', ({ page }, url) => void this.of(page)?.page.answerWindowOpen(String(url)))
    ipc.on('window:leave', ({ page }, url) => void this.of(page)?.page.mayNavigate(String(url), false))
    ipc.on('window:focus', ({ page }, hasFocus) => void this.#focusMoved(page, hasFocus === true))
  }

  connect(connection: Connection, open: OpenWindow): void {
    this.#engine = { connection, open }
    connection.root.on('Target.attachedToTarget', ({ sessionId, targetInfo }) => {
      this.#attached(sessionId, targetInfo).catch((error) =>
        console.error('[chromium] a window could not be opened', error),
      )
    })
    connection.root.on('Target.detachedFromTarget', ({ targetId }) => {
      if (targetId) this.withTarget(targetId)?.destroy()
    })
    connection.root.on('Target.targetCrashed', ({ targetId, status, errorCode }) => {
      this.withTarget(targetId)?.page.crashed(status, errorCode)
    })
    attachToPages(connection.root).catch(() => {}) // the browser has gone
  }

  all(): ChromiumWindow[] {
    return [...this.#windows]
  }

  of(page: Page): ChromiumWindow | null {
    return this.all().find((window) => window.page === page) ?? null
  }

  /** The window in which the user sees the guest page. */
  showing(page: ChromiumGuestPage): ChromiumWindow | null {
    return this.all().find(({ contentView }) => contentView.placeOf(page) !== null) ?? null
  }

  withTarget(target: string): ChromiumWindow | null {
    return this.all().find(({ page }) => page.target === target) ?? null
  }

  create(options: WindowOptions): ChromiumWindow {
    const createPage = (window: ChromiumWindow) =>
      new ChromiumPage(window.id, this.context, (url) => {
        // The engine tells addresses in their full form.
        this.#awaited.push({ url: new URL(url).href, window })
        this.#engine?.open(url, options)
      })
    const window = new ChromiumWindow(++this.#lastId, options, createPage, {
      focus: (focused) => this.#focus(focused),
      blur: (blurred) => this.#blur(blurred),
      closed: (closed) => this.#closed(closed),
    })
    this.#windows.add(window)
    window.page.on('dev-tools-wanted', () => this.#openDevTools(window.page))
    this.context.onPageCreated(window.page)
    return window
  }

  /** Another application takes the focus. */
  blur(): void {
    if (this.focused) this.#blur(this.focused)
  }

  async #focusMoved(page: Page, hasFocus: boolean) {
    const window = this.of(page)
    // Without a display the system knows no focus: the host's own word holds.
    if (!window || !this.context.hasDisplay) return
    // A hidden window takes the focus while it opens, and gives it back as soon as it can be hidden.
    if (this.all().some((one) => one.isStillSeen())) return
    // The user may just have brought it back; one that stays hidden has no focus, whatever its page says.
    await window.stateRead
    if (hasFocus && window.isVisible()) this.#focus(window)
    else this.#blur(window)
  }

  async #attached(sessionId: string, { targetId, url, openerId }: Protocol.Target.TargetInfo) {
    const { connection } = this.#engine!
    const window = await this.#expected(url, openerId)
    if (!window || window.isDestroyed()) {
      // Nobody asked for it, the host refused it, or has closed it since.
      connection.root.tell('Target.closeTarget', { targetId })
      return
    }
    const session = connection.session(sessionId)
    const preload = window.options.webPreferences?.preload
    const { key, facts, hasDisplay } = this.context
    const script = pageScript(
      { key, facts, hasDisplay, run: key, lostStorage: this.context.lostStorage },
      preload ? readScript(preload) : '',
    )
    window.page.attach(session, targetId, script)
    const attached = window.attach(session)
    session.tell('Runtime.runIfWaitingForDebugger')
    await attached
    if (window.isVisible()) window.focus()
    this.#openDevTools(window.page)
  }

  /** Without a display there is nowhere to show them. */
  #openDevTools({ wantsDevTools, target }: ChromiumPage) {
    if (wantsDevTools && target && this.context.hasDisplay)
      this.#engine?.connection.root.tell('Target.openDevTools', { targetId: target })
  }

  async #expected(url: string, openerId?: string): Promise<ChromiumWindow | null> {
    const opener = openerId ? this.withTarget(openerId)?.page : null
    if (opener) {
      const options = opener.answerWindowOpen(await opener.takeOpenedUrl())
      if (!options) return null
      const child = this.create(options)
      opener.emit('did-create-window', child)
      return child
    }
    const index = this.#awaited.findIndex((awaited) => awaited.url === url)
    return index < 0 ? null : (this.#awaited.splice(index, 1)[0]?.window ?? null)
  }

  #focus(window: ChromiumWindow) {
    if (this.focused === window) return
    const previous = this.focused
    this.focused = window
    previous?.emit('blur')
    window.emit('focus')
    this.context.onFocus(window)
  }

  #blur(window: ChromiumWindow) {
    if (this.focused !== window) return
    this.focused = null
    window.emit('blur')
  }

  #closed(window: ChromiumWindow) {
    this.#windows.delete(window)
    if (this.focused === window) this.focused = null
    const targetId = window.page.target
    if (targetId) this.#engine?.connection.root.tell('Target.closeTarget', { targetId })
    if (this.#windows.size === 0) this.context.onAllClosed()
  }
}

/** A built script may end in a comment, which must not swallow what follows. */
const readScript = (path: string) => `${readFileSync(path, 'utf8')}\n`
