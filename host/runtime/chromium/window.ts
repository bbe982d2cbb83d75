import type { Protocol } from 'devtools-protocol/types/protocol'

import { Emitter, PreventableEvent } from '../emitter'
import type { DesktopWindow, Rectangle, WindowEvents, WindowOptions } from '../runtime'
import type { Session } from './connection'
import { ChromiumContentView } from './guests/guest-view'
import type { ChromiumPage } from './page'

export class ChromiumWindow extends Emitter<WindowEvents> implements DesktopWindow {
  readonly page: ChromiumPage
  readonly contentView: ChromiumContentView
  /** Settles once the latest change by the user is known. */
  stateRead: Promise<void> = Promise.resolve()
  #isVisible: boolean
  #isMinimized = false
  #isDestroyed = false
  #hasPainted = false
  #isFitted = false
  /** The engine's window is minimised. */
  #isAway = false
  /** The engine's own window, once there is one. */
  #engine: { session: Session; windowId: number } | null = null

  constructor(
    readonly id: number,
    readonly options: WindowOptions,
    createPage: (window: ChromiumWindow) => ChromiumPage,
    private readonly callbacks: {
      focus: (window: ChromiumWindow) => void
      blur: (window: ChromiumWindow) => void
      closed: (window: ChromiumWindow) => void
    },
  ) {
    super()
    this.#isVisible = options.show ?? true
    this.page = createPage(this)
    this.contentView = new ChromiumContentView(this.page)
    this.page.on('first-paint', () => this.#painted())
    this.page.on('close-asked', () => this.close())
  }

  async attach(session: Session): Promise<void> {
    const { width, height, x, y } = this.options
    const { windowId } = await session.send('Browser.getWindowForTarget')
    this.#engine = { session, windowId }
    if (x !== undefined && y !== undefined)
      session.tell('Browser.setWindowBounds', { windowId, bounds: { left: x, top: y } })
    session.tell('Browser.setContentsSize', { windowId, width, height })
    if (this.options.backgroundColor) {
      const color = rgbOf(this.options.backgroundColor)
      session.tell('Emulation.setDefaultBackgroundColorOverride', { color })
    }
    this.#applyState()
  }

  show(): void {
    this.showInactive()
    this.focus()
  }

  showInactive(): void {
    this.#isVisible = true
    this.#applyState()
  }

  hide(): void {
    this.#isVisible = false
    this.#applyState()
    this.callbacks.blur(this)
  }

  /** The first window opens before anybody knows the screen. Later its size is the user's own. */
  async fitInto({ x: left, y: top, width, height }: Rectangle): Promise<void> {
    if (!this.#engine || this.#isFitted) return
    this.#isFitted = true
    const { session, windowId } = this.#engine
    const { bounds } = await session.send('Browser.getWindowBounds', { windowId })
    const { width: ownWidth = 0, height: ownHeight = 0 } = bounds
    if (ownWidth <= width && ownHeight <= height) return
    const fitting = { left, top, width: Math.min(ownWidth, width), height: Math.min(ownHeight, height) }
    session.tell('Browser.setWindowBounds', { windowId, bounds: fitting })
  }

  focus(): void {
    if (!this.#isVisible) return
    this.#engine?.session.tell('Page.bringToFront')
    this.callbacks.focus(this)
  }

  minimize(): void {
    this.#isMinimized = true
    this.#applyState()
    this.callbacks.blur(this)
  }

  restore(): void {
    this.#isMinimized = false
    this.#applyState()
  }

  /** Takes over what the user did through the system: minimised the window, or brought it back. */
  readState(): void {
    this.stateRead = this.#readState()
  }

  async #readState() {
    const isAway = (await this.#engineState()) === 'minimized'
    if (isAway === this.#isAway) return
    this.#isAway = isAway
    this.#isMinimized = isAway
    this.#isVisible ||= !isAway
  }

  async toggleFullScreen(): Promise<void> {
    this.#setEngineState((await this.#engineState()) === 'fullscreen' ? 'normal' : 'fullscreen')
  }

  close(): void {
    if (this.#isDestroyed) return
    const event = new PreventableEvent()
    this.emit('close', event)
    if (!event.prevented) this.destroy()
  }

  destroy(): void {
    if (this.#isDestroyed) return
    this.#isDestroyed = true
    this.#isVisible = false
    this.callbacks.closed(this)
    this.page.destroy()
    this.emit('closed')
  }

  isVisible(): boolean {
    return this.#isVisible
  }

  isMinimized(): boolean {
    return this.#isMinimized
  }

  isDestroyed(): boolean {
    return this.#isDestroyed
  }

  /** Hidden, but the engine cannot hide it yet. */
  isStillSeen(): boolean {
    return !this.#isVisible && !this.#isAway
  }

  // The engine has no word for these.
  setTitleBarOverlay(): void {}
  setAlwaysOnTop(): void {}
  setVisibleOnAllWorkspaces(): void {}

  #painted() {
    if (this.#hasPainted) return
    this.#hasPainted = true
    this.emit('ready-to-show')
    this.#applyState()
  }

  /**
   * The engine knows no hidden windows, so a hidden one is minimised. Not before its first paint: a minimised
   * page paints nothing, and the host shows windows only once they have.
   */
  #applyState() {
    const isAway = this.#isMinimized || (!this.#isVisible && this.#hasPainted)
    if (!this.#engine || isAway === this.#isAway) return
    this.#isAway = isAway
    this.#setEngineState(isAway ? 'minimized' : 'normal')
    // The one way to keep a page at work whose window isn't seen.
    if (this.options.webPreferences?.backgroundThrottling === false)
      this.#engine.session.tell('Emulation.setFocusEmulationEnabled', { enabled: isAway })
  }

  async #engineState() {
    if (!this.#engine) return null
    const { session, windowId } = this.#engine
    const answer = session.send('Browser.getWindowBounds', { windowId })
    return answer.then(
      ({ bounds }) => bounds.windowState,
      () => null, // it has closed since
    )
  }

  #setEngineState(windowState: Protocol.Browser.WindowState) {
    if (!this.#engine) return
    const { session, windowId } = this.#engine
    session.tell('Browser.setWindowBounds', { windowId, bounds: { windowState } })
  }
}

function rgbOf(color: string) {
  const [r = 0, g = 0, b = 0] = (color.match(/[0-9a-f]{2}/gi) ?? []).map((part) => Number.parseInt(part, 16))
  return { r, g, b, a: 1 }
}
