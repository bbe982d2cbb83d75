import { setTimeout as wait } from 'node:timers/promises'

import { Emitter, PreventableEvent } from '../../emitter'
import type {
  FindOptions,
  GuestPage,
  GuestWindowOptions,
  KeyInput,
  PageInput,
  WantedWindow,
  WindowOpenRequest,
} from '../../guests'
import type { Attachment, Commands, ProtocolError, Session } from '../connection'
import { onConsoleMessage } from '../console-messages'
import { unknownFailure } from '../load-failure'
import { GuestDebugger } from './guest-debugger'
import { GuestDialog } from './guest-dialog'
import type { GuestEvents } from './guest-events'
import { GuestFrame, messageOf } from './guest-frame'
import { GuestInput } from './guest-input'
import { GuestLoad } from './guest-load'
import { GuestNewsReader } from './guest-news'
import type { GuestPermissions } from './guest-permissions'
import { GuestPicture, type PageSize } from './guest-picture'
import { isExternal } from './guest-requests'
import { GuestRest } from './guest-rest'
import { GuestSearch } from './guest-search'
import { GuestSessions } from './guest-sessions'

/** The window with a page's developer tools. */
export interface ToolsWindow {
  focus(): void
  /** Shows the element, by the engine's own number for it. */
  reveal(element: number): void
}

export interface GuestPageContext {
  /** The global through which the page's own world tells its news. */
  readonly binding: string
  /** A new page in the partition's browser, at the address. */
  open(url: string): Promise<Attachment>
  showTools(page: ChromiumGuestPage, attachment: Attachment): Promise<ToolsWindow>
  readonly permissions: GuestPermissions
  isDark(): boolean
  closed(page: ChromiumGuestPage): void
}

const SCRIPT_LIMIT_MS = 30_000
const STUCK_AFTER_MS = 500

/** A window that a page has opened. It stands still until a page of the host takes it over. */
export class OpenedWindow {
  isTaken = false
  constructor(private readonly attachment: Attachment) {}

  take(): Attachment {
    this.isTaken = true
    return this.attachment
  }
}

export class ChromiumGuestPage extends Emitter<GuestEvents> implements GuestPage {
  readonly debugger: GuestDebugger
  /** The engine's name for the page and for its top frame; none before it has come to be. */
  target: string | null = null
  readonly picture = new GuestPicture(
    (...command) => this.#send(...command),
    (jpeg) => this.emit('frame', jpeg),
  )
  readonly input = new GuestInput(
    (...command) => this.#send(...command),
    (isPress) => {
      this.#rest.stayAwake()
      if (isPress) this.#used()
    },
    () => this.picture.pixelRatio,
  )
  /** What the page last asked for. The engine refuses some windows by itself, and the others come at once. */
  wantedWindow: WindowOpenRequest & { name: string } = { name: '', url: '', features: '' }
  #attached: Promise<Attachment> | null = null
  /** Commands wait for it. */
  #free: Promise<void> = Promise.resolve()
  #isDestroyed = false
  #hasCrashed = false
  /** Since the page last moved on, its user has pressed something in it or sent it elsewhere. */
  #isUsed = false
  readonly #load = new GuestLoad(this, () => this.#arrived())
  readonly #news: GuestNewsReader
  readonly #dialog = new GuestDialog(this)
  readonly #sessions: GuestSessions
  readonly #search = new GuestSearch(() => this.#topFrame())
  #lastSearch = 0
  readonly #rest = new GuestRest(
    (...command) => this.#send(...command),
    () => this.picture.isShown,
  )
  tools: Promise<ToolsWindow> | null = null
  #openHandler: ((request: WindowOpenRequest) => GuestWindowOptions | null) | null = null

  constructor(
    readonly id: number,
    private readonly context: GuestPageContext,
  ) {
    super()
    this.debugger = new GuestDebugger(this.#dialog, async () => {
      await this.#afterInput()
      return this.#attached ?? Promise.reject(gone())
    })
    // Whoever asked for it hears of a failure.
    this.debugger.on('captures', (answer) => {
      const refit = () => this.picture.refit()
      this.picture.capture(answer).then(refit, refit)
    })
    this.on('refit', () => this.picture.refit())
    this.#news = new GuestNewsReader(this, this.#load, context, () =>
      this.tell('Input.dispatchKeyEvent', { type: 'rawKeyDown', key: 'Escape', windowsVirtualKeyCode: 27 }),
    )
    this.#sessions = new GuestSessions(this, this.#load, context, (session) => this.#listen(session))
  }

  // What is known at once

  getURL = (): string => this.#load.url
  /** As any browser's tab, a page without a title goes by its address. */
  getTitle = (): string => this.#load.title || this.#load.url.replace(/^https?:\/\/|\/$/g, '')
  isLoading = (): boolean => this.#load.isUnderway()
  isCurrentlyAudible = (): boolean => this.#news.isAudible()
  isDestroyed = (): boolean => this.#isDestroyed
  canGoBack = (): boolean => this.#load.hasEntry(-1)
  canGoForward = (): boolean => this.#load.hasEntry(1)
  getZoomFactor = (): number => this.picture.zoom
  isDevToolsOpened = (): boolean => this.tools !== null
  get dialog() {
    return this.#dialog.open
  }

  // Loading

  loadURL(url: string, wanted?: WantedWindow): void {
    if (this.#isDestroyed) return
    this.#rest.stayAwake()
    this.#load.ask()
    if (!this.#attached) {
      if (wanted instanceof OpenedWindow) this.#takePlaceOf(wanted, url)
      else this.#open(url)
      return
    }
    this.#leave()
    this.#load.queue(this.#send('Page.navigate', { url }))
  }

  reload(): void {
    if (this.#isDestroyed) return
    if (!this.#attached) {
      this.loadURL(this.#load.url || 'about:blank')
      return
    }
    this.#load.ask()
    this.#leave()
    void this.#send('Page.reload').catch(() => this.#load.answered())
  }

  goBack(): void {
    this.#travel(-1)
  }

  goForward(): void {
    this.#travel(1)
  }

  #travel(steps: number) {
    this.#load.ask()
    this.#leave()
    this.#send('Page.getNavigationHistory')
      .then(async ({ entries, currentIndex }) => {
        const entry = entries[currentIndex + steps]
        if (entry) await this.#send('Page.navigateToHistoryEntry', { entryId: entry.id })
        else this.#load.answered()
      })
      .catch(() => this.#load.answered())
  }

  /** A script that never ends would keep the page where it is, and can only be ended before the page is to go. */
  #leave() {
    this.#used()
    if (!this.#attached || this.dialog || this.#hasCrashed) return
    this.#free = this.#attached.then(
      async ({ session }) => {
        const isStuck = wait(STUCK_AFTER_MS, true, { ref: false })
        if ((await Promise.race([takesCommands(session), isStuck])) === true && !this.dialog)
          session.tell('Runtime.terminateExecution')
      },
      () => {}, // told where the page failed to open
    )
  }

  #used() {
    this.#isUsed = true
    this.#news.forgetAnswers()
    this.emit('used')
  }

  /** The page has another document. */
  #arrived() {
    this.#news.silence()
    this.#hasCrashed = false
    if (this.#isUsed) this.emit('led')
    this.#isUsed = false
    this.context.permissions.offer()
  }

  close(): void {
    if (this.#isDestroyed) return
    const { target } = this
    // Never through the page, which might refuse.
    void this.#attached?.then(
      ({ connection, target: own }) =>
        connection.root.tell('Target.closeTarget', { targetId: target ?? own }),
      () => {}, // it never came to be
    )
    this.destroyed()
  }

  #open(url: string) {
    this.#load.url = url
    this.#used()
    const opening = this.context.open(url).then(async (attachment) => {
      this.#load.begun(attachment.target)
      await this.attach(attachment)
      this.#checkFirstLoad(attachment).catch(() => {}) // the page has gone
      return attachment
    })
    this.#attached = opening
    opening.catch((error: Error) => {
      if (this.#attached !== opening) return
      console.error('[chromium] a guest page could not be opened', error)
      this.#attached = null
      this.#load.broken()
      this.emit('did-fail-load', { ...unknownFailure, url, isMainFrame: true })
    })
  }

  /** The engine has made the window, and loads there by itself what its opener has sent. */
  #takePlaceOf(opened: OpenedWindow, url: string) {
    this.#load.url = url
    this.#load.ask(/^https?:/.test(url))
    this.#used()
    this.#attached = this.attach(opened.take())
    this.#attached.catch((error) => console.error('[chromium] a window of a guest did not open', error))
  }

  /** It may have ended as early, in a download or without an answer to show: then the page has no address. */
  async #checkFirstLoad({ connection, target }: Attachment) {
    const { targetInfo } = await connection.root.send('Target.getTargetInfo', { targetId: target })
    if (!targetInfo.url) this.#load.stopped(target)
  }

  /** Takes over a page of the engine before it loads anything. */
  async attach(attachment: Attachment): Promise<Attachment> {
    const { connection, session, target } = attachment
    this.target = target
    this.#attached ??= Promise.resolve(attachment)
    this.#load.listen(attachment)
    onConsoleMessage(session, (message) => this.emit('console-message', message))
    const ready = this.#sessions.prepare(connection, session)
    this.picture.fit((...command) => session.tell(...command))
    session.tell('Page.setInterceptFileChooserDialog', { enabled: true })
    // Nothing may be answered before it runs, and still comes first.
    const running = this.debugger.open(attachment).then(() => session.tell('Runtime.runIfWaitingForDebugger'))
    await Promise.all([...ready, running])
    if (this.picture.isShown) this.picture.start(session)
    return attachment
  }

  /** To the page, or to a frame of another site in it. */
  #listen(session: Session) {
    this.#news.listen(session)
    this.#dialog.listen(session)
    session.on('Page.windowOpen', ({ url, windowName: name, windowFeatures }) => {
      // A pop-up is told by what it lacks.
      const isSized = windowFeatures.some((feature) => /^(width|height)=/.test(feature))
      const isPopup = !isSized && !windowFeatures.includes('menubar')
      this.wantedWindow = {
        name,
        url,
        features: [...windowFeatures, ...(isPopup ? ['popup=1'] : [])].join(','),
      }
    })
    session.on('Page.fileChooserOpened', (chooser) => this.emit('file-chooser', chooser, session))
  }

  /** The page's process has ended. The tab stays, and its next load brings the page back. */
  crashed(reason: string, exitCode: number, isBrowserGone = false): void {
    if (isBrowserGone) this.#attached = null
    this.#hasCrashed = true
    this.#load.broken()
    this.#news.silence()
    this.#dialog.open = null
    this.#dialog.failWaiting(new Error('The page crashed.'))
    this.emit('render-process-gone', { reason, exitCode })
    this.emit('did-stop-loading')
  }

  destroyed(): void {
    if (this.#isDestroyed) return
    this.#isDestroyed = true
    this.#dialog.failWaiting(gone())
    this.#rest.end()
    this.debugger.close()
    this.context.closed(this)
    this.emit('destroyed')
  }

  answerDialog(accept: boolean, promptText?: string): void {
    this.tell('Page.handleJavaScriptDialog', { accept, promptText })
  }

  // Scripts

  async executeJavaScript(script: string, userGesture = false): Promise<unknown> {
    await this.#afterInput()
    this.#dialog.assertClosed()
    const evaluated = this.#send('Runtime.evaluate', {
      expression: script,
      userGesture,
      awaitPromise: true,
      returnByValue: true,
      // A script that never ends would take the page with it.
      timeout: SCRIPT_LIMIT_MS,
    })
    const { result, exceptionDetails } = await this.#dialog.orFailed(evaluated)
    if (exceptionDetails) throw new Error(messageOf(exceptionDetails))
    return result.value
  }

  async #topFrame(): Promise<GuestFrame> {
    if (!this.#attached) throw gone()
    const { session, target } = await this.#attached
    await this.#free
    return new GuestFrame(target, session, this.#sessions.frames)
  }

  findInPage(text: string, options: FindOptions): number {
    const requestId = ++this.#lastSearch
    this.#search
      .find(text, options)
      .then(([activeMatchOrdinal, matches]) =>
        this.emit('found-in-page', { requestId, activeMatchOrdinal, matches, finalUpdate: true }),
      )
      .catch((error) => console.warn('[chromium] a page could not be searched', error))
    return requestId
  }

  stopFindInPage(): void {
    this.#search.stop()
  }

  setWindowOpenHandler(handler: (request: WindowOpenRequest) => GuestWindowOptions | null): void {
    this.#openHandler = handler
  }

  /** None when the new window is refused; undefined when nobody decides. */
  answerWindowOpen(request: WindowOpenRequest): GuestWindowOptions | null | undefined {
    if (isExternal(request.url)) {
      this.emit('external-link', request.url)
      return null
    }
    return this.#openHandler?.(request)
  }

  // Developer tools

  openDevTools(): void {
    if (!this.#attached) return
    this.tools ??= this.#attached.then((attachment) => this.context.showTools(this, attachment))
    this.tools
      .then((tools) => tools.focus())
      .catch((error) => {
        this.tools = null
        console.error('[chromium] the developer tools did not open', error)
      })
  }

  inspectElement(x: number, y: number): void {
    this.openDevTools()
    void this.#elementAt(x, y)
      .then(async (element) => (element ? (await this.tools)?.reveal(element) : undefined))
      .catch(() => {}) // the page has moved on, and the tools show what there is
  }

  async #elementAt(x: number, y: number): Promise<number | null> {
    const expression = `document.elementFromPoint(${x}, ${y})`
    const { objectId } = (await this.#send('Runtime.evaluate', { expression })).result
    return objectId ? (await this.#send('DOM.describeNode', { objectId })).node.backendNodeId : null
  }

  // What is seen

  /** The system has turned dark or light. */
  recolor(): void {
    for (const frame of this.#sessions.frames.values()) void this.#sessions.tellColors(frame)
    void this.#attached?.then(({ session }) => this.#sessions.tellColors(session)).catch(() => {}) // it never came to be
  }

  setZoomFactor(factor: number): void {
    this.picture.zoom = factor
    this.picture.refit()
  }

  resize(size: PageSize): void {
    const { width, height, scale } = this.picture.size
    if (width === size.width && height === size.height && scale === size.scale) return
    this.picture.size = size
    this.picture.refit()
  }

  /** Whether the page tells its frames. */
  cast(isOn: boolean): void {
    const { picture } = this
    if (picture.isShown === isOn) return
    picture.isShown = isOn
    this.#rest.stayAwake()
    if (isOn) this.emit('shown')
    void this.#attached?.then(
      ({ session }) => {
        if (isOn && picture.isShown) picture.start(session)
        else if (!picture.isShown) session.tell('Page.stopScreencast')
      },
      () => {}, // told where it failed to open
    )
  }

  async capturePage({ maxSide, quality }: { maxSide: number; quality: number }): Promise<Uint8Array | null> {
    if (!this.#attached) return null
    this.#rest.stayAwake()
    const data = await this.#dialog.orFailed(this.picture.captureVisible(maxSide, quality))
    return data ? Buffer.from(data, 'base64') : null
  }

  // Input

  /** As if the user had copied it before and pasted it now. */
  async paste(text: string, html: string): Promise<void> {
    // What this page's browser holds by itself may be a picture, which the text does not replace.
    if (text || html)
      await this.#topFrame()
        .then((frame) => frame.use('setClipboard', text, html))
        .catch(() => {}) // the page has gone
    this.input.edit('paste')
  }

  sendInputEvent(event: PageInput): void {
    this.input.act(event)
  }

  async #afterInput() {
    this.#rest.stayAwake()
    if (!this.dialog) await this.input.settled()
    await this.#free
  }

  /** Whether the page may have the key. */
  mayTakeKey(key: KeyInput): boolean {
    const event = new PreventableEvent()
    this.emit('before-input-event', event, key)
    return !event.prevented
  }

  /** In order with all other commands, and without an answer. */
  tell<Method extends keyof Commands>(method: Method, ...params: Commands[Method]['paramsType']): void {
    this.#send(method, ...params).catch(() => {}) // the page has gone or moved on
  }

  async #send<Method extends keyof Commands>(
    method: Method,
    ...params: Commands[Method]['paramsType']
  ): Promise<Commands[Method]['returnType']> {
    if (!this.#attached) throw gone()
    const { session } = await this.#attached
    await this.#free
    return session.send(method, ...params)
  }
}

/** Between two documents a page refuses them, and one that loads itself anew is often there. */
const takesCommands = (session: Session): Promise<unknown> =>
  session
    .send('Runtime.evaluate', { expression: '0' })
    .catch(({ reason }: ProtocolError) =>
      /navigated|active page/.test(reason) ? takesCommands(session) : undefined,
    )

const gone = () => new Error('The page is gone.')
