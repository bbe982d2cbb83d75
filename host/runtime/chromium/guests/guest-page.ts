import { setTimeout as wait } from 'node:timers/promises'

import type { Protocol } from 'devtools-protocol/types/protocol'

import { Emitter, PreventableEvent } from '../../emitter'
import type {
  FindOptions,
  GuestPage,
  GuestPageEvents,
  GuestWindowOptions,
  KeyInput,
  PageInput,
  PermissionRequest,
  WantedWindow,
  WindowOpenRequest,
} from '../../guests'
import type { Attachment, Commands, Connection, ProtocolError, Session } from '../connection'
import { onConsoleMessage } from '../console-messages'
import type { DrawnPicker, PickerEvent, SuggestedTexts } from '../drawn-overlays'
import { GuestDebugger } from './guest-debugger'
import { GuestFrame, messageOf } from './guest-frame'
import { GUEST_TOOLS, GUEST_WORLD, type GuestMessage, guestScript } from './guest-script'
import type { SelectChoice } from './guest-script'
import { type GuestPermissions, permissionScript } from './guest-permissions'
import { GuestInput } from './guest-input'
import { isExternal, type LoginRequest, watchRequests } from './guest-requests'
import { GuestSearch } from './guest-search'
import { GuestPicture, type PageSize } from './guest-picture'
import { readFailure, unknownFailure } from '../load-failure'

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

/** What the view that shows the page needs to know. */
interface ViewEvents {
  frame: (jpeg: string) => void
  /** A key or a button is pressed in it. */
  used: () => void
  /** It has moved on, and not all by itself. */
  led: () => void
  /** A window begins to show the page. */
  shown: () => void
  cursor: (cursor: string) => void
  copied: (text: string) => void
  select: (choice: SelectChoice, choose: (index: number) => void) => void
  suggestions: (suggestions: SuggestedTexts, take: (index: number) => void) => void
  picker: (picker: DrawnPicker, pick: (event: PickerEvent, value: string) => void) => void
  dialog: (dialog: Protocol.Page.JavascriptDialogOpeningEvent) => void
  'dialog-closed': () => void
  'file-chooser': (chooser: Protocol.Page.FileChooserOpenedEvent, session: Session) => void
  /** A link is clicked so that it opens beside the page. */
  'link-beside': (url: string) => void
  /** A link to what no browser shows. */
  'external-link': (url: string) => void
  /** A site asks for a name and a password before it shows anything. */
  login: (request: LoginRequest) => void
}

const SCRIPT_LIMIT_MS = 30_000
const REST_AFTER_MS = 15_000
const STUCK_AFTER_MS = 500

/** A page that is busy, or asks something, may not answer at all. */
const PAGE_PATIENCE_MS = 300

const DIALOG_OPEN =
  'A dialog of the page is open, and the page waits for its answer. Answer it with handle_dialog first.'

/** A window that a page has opened. It stands still until a page of the host takes it over. */
export class OpenedWindow {
  isTaken = false
  constructor(private readonly attachment: Attachment) {}

  take(): Attachment {
    this.isTaken = true
    return this.attachment
  }
}

export class ChromiumGuestPage extends Emitter<GuestPageEvents & ViewEvents> implements GuestPage {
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
      this.#stayAwake()
      if (!isPress) return
      this.#used()
      this.emit('used')
    },
    () => this.picture.pixelRatio,
  )
  dialog: Protocol.Page.JavascriptDialogOpeningEvent | null = null
  /** What the page last asked for. The engine refuses some windows by itself, and the others come at once. */
  wantedWindow: WindowOpenRequest & { name: string } = { name: '', url: '', features: '' }
  #attached: Promise<Attachment> | null = null
  /** Commands wait for it. */
  #free: Promise<void> = Promise.resolve()
  #url = ''
  #title = ''
  #isDestroyed = false
  #hasCrashed = false
  /** Since the page last moved on, its user has pressed something in it or sent it elsewhere. */
  #isUsed = false
  /** By what was asked for. A site that is refused is refused again until its user does something there. */
  readonly #questions = new Map<string, Promise<boolean>>()
  /** The host has asked for a load that the engine has not begun yet. */
  #isAsked = false
  /** Loads that wait for the engine, be it because the page before is still to come. */
  #queuedLoads = 0
  readonly #loadingFrames = new Set<string>()
  readonly #audibleContexts = new Set<string>()
  #history: Protocol.Page.GetNavigationHistoryResponse = { currentIndex: 0, entries: [] }
  /** Of frames that run apart from the page, by their ids. */
  readonly #frameSessions = new Map<string, Session>()
  readonly #search = new GuestSearch(() => this.#topFrame())
  #lastSearch = 0
  tools: Promise<ToolsWindow> | null = null
  #isResting = false
  #restTimer: NodeJS.Timeout | undefined
  readonly #waitingScripts = new Set<(error: Error) => void>()
  #openHandler: ((request: WindowOpenRequest) => GuestWindowOptions | null) | null = null

  constructor(
    readonly id: number,
    private readonly context: GuestPageContext,
  ) {
    super()
    this.debugger = new GuestDebugger(async () => {
      await this.#afterInput()
      return this.#attached ?? Promise.reject(gone())
    })
    // Whoever asked for it hears of a failure.
    this.debugger.on('captures', (answer) => void this.picture.capture(answer).catch(() => {}))
  }

  // What is known at once

  getURL = (): string => this.#url
  /** As any browser's tab, a page without a title goes by its address. */
  getTitle = (): string => this.#title || this.#url.replace(/^https?:\/\/|\/$/g, '')
  isLoading = (): boolean => this.#isAsked || this.#queuedLoads > 0 || this.#loadingFrames.size > 0
  isCurrentlyAudible = (): boolean => this.#audibleContexts.size > 0
  isDestroyed = (): boolean => this.#isDestroyed
  canGoBack = (): boolean => this.#history.currentIndex > 0
  canGoForward = (): boolean => this.#history.currentIndex < this.#history.entries.length - 1
  getZoomFactor = (): number => this.picture.zoom
  isDevToolsOpened = (): boolean => this.tools !== null

  // Loading

  loadURL(url: string, wanted?: WantedWindow): void {
    if (this.#isDestroyed) return
    this.#stayAwake()
    this.#isAsked = true
    if (!this.#attached) {
      if (wanted instanceof OpenedWindow) this.#takePlaceOf(wanted, url)
      else this.#open(url)
      return
    }
    this.#leave()
    this.#queuedLoads++
    const answered = () => {
      this.#queuedLoads--
      this.#loadAnswered()
    }
    void this.#send('Page.navigate', { url }).then(answered, answered)
  }

  reload(): void {
    if (this.#isDestroyed) return
    if (!this.#attached) {
      this.loadURL(this.#url || 'about:blank')
      return
    }
    this.#isAsked = true
    this.#leave()
    void this.#send('Page.reload').catch(() => this.#loadAnswered())
  }

  goBack(): void {
    this.#travel(-1)
  }

  goForward(): void {
    this.#travel(1)
  }

  #travel(steps: number) {
    this.#isAsked = true
    this.#leave()
    this.#send('Page.getNavigationHistory')
      .then(async ({ entries, currentIndex }) => {
        const entry = entries[currentIndex + steps]
        if (entry) await this.#send('Page.navigateToHistoryEntry', { entryId: entry.id })
        else this.#loadAnswered()
      })
      .catch(() => this.#loadAnswered())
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
    this.#questions.clear()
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
    this.#url = url
    this.#used()
    const opening = this.context.open(url).then(async (attachment) => {
      // This load has begun before anybody could hear of it.
      if (url !== 'about:blank') this.#loadingFrames.add(attachment.target)
      this.#isAsked = false
      await this.attach(attachment)
      this.#checkFirstLoad(attachment).catch(() => {}) // the page has gone
      return attachment
    })
    this.#attached = opening
    opening.catch((error: Error) => {
      if (this.#attached !== opening) return
      console.error('[chromium] a guest page could not be opened', error)
      this.#attached = null
      this.#isAsked = false
      this.emit('did-fail-load', { ...unknownFailure, url, isMainFrame: true })
    })
  }

  /** The engine has made the window, and loads there by itself what its opener has sent. */
  #takePlaceOf(opened: OpenedWindow, url: string) {
    this.#url = url
    this.#isAsked = /^https?:/.test(url)
    this.#used()
    this.#attached = this.attach(opened.take())
    this.#attached.catch((error) => console.error('[chromium] a window of a guest did not open', error))
  }

  /** It may have ended as early, in a download or without an answer to show: then the page has no address. */
  async #checkFirstLoad({ connection, target }: Attachment) {
    const { targetInfo } = await connection.root.send('Target.getTargetInfo', { targetId: target })
    if (!targetInfo.url) this.#stoppedLoading(target)
  }

  /** Takes over a page of the engine before it loads anything. */
  async attach(attachment: Attachment): Promise<Attachment> {
    const { session, target } = attachment
    this.target = target
    this.#attached ??= Promise.resolve(attachment)
    this.#listen(attachment)
    const ready = this.#prepareFrame(attachment.connection, session)
    this.picture.fit((...command) => session.tell(...command))
    session.tell('Page.setInterceptFileChooserDialog', { enabled: true })
    // Nothing may be answered before it runs, and still comes first.
    const running = this.debugger.open(attachment).then(() => session.tell('Runtime.runIfWaitingForDebugger'))
    await Promise.all([...ready, running])
    if (this.picture.isShown) this.picture.start(session)
    return attachment
  }

  /** A frame of another site runs in a session of its own. */
  #prepareFrame(connection: Connection, session: Session): Promise<unknown>[] {
    const { binding } = this.context
    session.on('Target.detachedFromTarget', ({ sessionId }) => {
      for (const [id, frame] of this.#frameSessions)
        if (frame.id === sessionId) this.#frameSessions.delete(id)
    })
    session.on('Target.attachedToTarget', ({ sessionId, targetInfo }) => {
      const frame = connection.session(sessionId)
      this.#frameSessions.set(targetInfo.targetId, frame)
      frame.on('Page.frameNavigated', (navigated) => this.#frameNavigated(navigated.frame))
      this.#hearNews(frame)
      this.#hearDialogs(frame)
      void Promise.allSettled(this.#prepareFrame(connection, frame)).then(() =>
        frame.tell('Runtime.runIfWaitingForDebugger'),
      )
    })
    return [
      session.send('Page.enable'),
      this.#tellColors(session),
      watchRequests(session, {
        onExternal: (url) => this.emit('external-link', url),
        onLogin: (request) => this.emit('login', request),
      }),
      session.send('Runtime.enable'),
      session.send('Runtime.addBinding', { name: binding, executionContextName: GUEST_WORLD }),
      session.send('Page.addScriptToEvaluateOnNewDocument', {
        source: guestScript(binding),
        worldName: GUEST_WORLD,
        runImmediately: true,
      }),
      session.send('Page.addScriptToEvaluateOnNewDocument', { source: permissionScript(binding) }),
      session.send('Target.setAutoAttach', {
        autoAttach: true,
        waitForDebuggerOnStart: true,
        flatten: true,
        filter: [{ type: 'iframe' }],
      }),
    ]
  }

  #listen({ session, target }: Attachment) {
    this.#hearNews(session)
    this.#hearDialogs(session)
    session.on('Page.frameStartedLoading', ({ frameId }) => {
      const wasLoading = this.#loadingFrames.size > 0
      this.#isAsked = false
      this.#loadingFrames.add(frameId)
      if (!wasLoading) this.emit('did-start-loading')
    })
    session.on('Page.frameStoppedLoading', ({ frameId }) => this.#stoppedLoading(frameId))
    session.on('Page.frameDetached', ({ frameId }) => this.#stoppedLoading(frameId))
    session.on('Page.frameNavigated', ({ frame }) => {
      if (frame.id === target) this.#navigated(session, frame)
      else this.#frameNavigated(frame)
    })
    session.on('Page.navigatedWithinDocument', ({ frameId, url }) => {
      if (frameId !== target) return
      this.#url = url
      void this.#readHistory(session).then(() => {
        this.emit('did-navigate-in-page', url)
        this.#loadAnswered()
      })
    })
    onConsoleMessage(session, (message) => this.emit('console-message', message))
  }

  #hearNews(session: Session) {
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
    session.on('Runtime.bindingCalled', ({ name, payload, executionContextId }) => {
      if (name !== this.context.binding) return
      const news = JSON.parse(payload) as GuestMessage
      const useThere = (use: string) =>
        session.tell('Runtime.evaluate', {
          expression: `${GUEST_TOOLS}.${use}`,
          contextId: executionContextId,
        })
      if (news[0] === 'title') {
        this.#title = news[1]
        this.emit('page-title-updated', news[1])
      } else if (news[0] === 'icons') this.emit('page-favicon-updated', news[1])
      else if (news[0] === 'context') this.emit('context-menu', news[1])
      else if (news[0] === 'audible') this.#soundChanged(`${session.id} ${executionContextId}`, news[1])
      else if (news[0] === 'beside') this.emit('link-beside', news[1])
      else if (news[0] === 'external') this.emit('external-link', news[1])
      else if (news[0] === 'cursor') this.emit('cursor', news[1])
      else if (news[0] === 'copied') this.emit('copied', news[1])
      else if (news[0] === 'select') this.emit('select', news[1], (index) => useThere(`choose(${index})`))
      else if (news[0] === 'suggestions')
        this.emit('suggestions', news[1], (index) => useThere(`takeSuggestion(${index})`))
      else if (news[0] === 'picker') {
        // The picker, which opened where nobody sees it, keeps the key for itself.
        this.tell('Input.dispatchKeyEvent', { type: 'rawKeyDown', key: 'Escape', windowsVirtualKeyCode: 27 })
        this.emit('picker', news[1], (event, value) =>
          useThere(`pick(${JSON.stringify(event)}, ${JSON.stringify(value)})`),
        )
      } else {
        const { id, ...request } = news[1]
        void this.#decide(request).then((isGranted) => useThere(`answer(${id}, ${isGranted})`))
      }
    })
  }

  #decide(request: PermissionRequest): Promise<boolean> {
    const question = JSON.stringify(request)
    const asked = this.#questions.get(question)
    if (asked) return asked
    const decided = this.context.permissions.decide(request)
    this.#questions.set(question, decided)
    void decided.then((isGranted) => isGranted && this.#questions.delete(question))
    return decided
  }

  #soundChanged(context: string, isAudible: boolean) {
    const was = this.isCurrentlyAudible()
    if (isAudible) this.#audibleContexts.add(context)
    else this.#audibleContexts.delete(context)
    if (this.isCurrentlyAudible() !== was) this.emit('audio-state-changed')
  }

  #stoppedLoading(frameId: string) {
    // The first load has begun before anybody could hear of it.
    const isFirst = frameId === this.target && this.#isAsked
    if (!this.#loadingFrames.delete(frameId) && !isFirst) return
    if (isFirst) this.#isAsked = false
    if (this.#loadingFrames.size === 0) this.emit('did-stop-loading')
  }

  /** Not every address begins a load: it may name a place in the same document. */
  #loadAnswered() {
    if (!this.#isAsked) return
    this.#isAsked = false
    if (this.#loadingFrames.size === 0) this.emit('did-stop-loading')
  }

  #navigated(session: Session, frame: Protocol.Page.Frame) {
    this.#url = frame.unreachableUrl ?? frame.url + (frame.urlFragment ?? '')
    this.#title = ''
    this.#audibleContexts.clear()
    this.#hasCrashed = false
    if (this.#isUsed) this.emit('led')
    this.#isUsed = false
    this.context.permissions.offer()
    void this.#readHistory(session).then(async () => {
      this.emit('did-navigate', this.#url)
      if (!frame.unreachableUrl) return
      const reason = await readFailure(session)
      this.emit('did-fail-load', { ...reason, url: frame.unreachableUrl, isMainFrame: true })
    })
  }

  #frameNavigated({ unreachableUrl: url }: Protocol.Page.Frame) {
    if (!url) return
    if (isExternal(url)) this.emit('external-link', url)
    else this.emit('did-fail-load', { ...unknownFailure, url, isMainFrame: false })
  }

  async #readHistory(session: Session) {
    // The engine tells of a new document before the history holds it; what the page answers comes after both.
    const answered = session.send('Page.getLayoutMetrics').catch(() => {}) // it has moved on already
    await Promise.race([answered, wait(PAGE_PATIENCE_MS, null, { ref: false })])
    const history = await session.send('Page.getNavigationHistory').catch(() => null)
    if (history) this.#history = history
  }

  /** The page's process has ended. The tab stays, and its next load brings the page back. */
  crashed(reason: string, exitCode: number, isBrowserGone = false): void {
    if (isBrowserGone) this.#attached = null
    this.#hasCrashed = true
    this.#isAsked = false
    this.#loadingFrames.clear()
    this.#audibleContexts.clear()
    this.dialog = null
    this.#failScripts(new Error('The page crashed.'))
    this.emit('render-process-gone', { reason, exitCode })
    this.emit('did-stop-loading')
  }

  destroyed(): void {
    if (this.#isDestroyed) return
    this.#isDestroyed = true
    this.#failScripts(gone())
    this.debugger.close()
    this.context.closed(this)
    this.emit('destroyed')
  }

  // Dialogs of the page

  #hearDialogs(session: Session) {
    session.on('Page.javascriptDialogOpening', (dialog) => {
      this.dialog = dialog
      this.#failScripts(new Error(DIALOG_OPEN))
      this.debugger.hold(new Error(DIALOG_OPEN))
      this.emit('dialog', dialog)
    })
    session.on('Page.javascriptDialogClosed', () => {
      this.dialog = null
      this.debugger.hold(null)
      this.emit('dialog-closed')
    })
  }

  answerDialog(accept: boolean, promptText?: string): void {
    this.tell('Page.handleJavaScriptDialog', { accept, promptText })
  }

  // Scripts

  async executeJavaScript(script: string, userGesture = false): Promise<unknown> {
    await this.#afterInput()
    if (this.dialog) throw new Error(DIALOG_OPEN)
    const evaluated = this.#send('Runtime.evaluate', {
      expression: script,
      userGesture,
      awaitPromise: true,
      returnByValue: true,
      // A script that never ends would take the page with it.
      timeout: SCRIPT_LIMIT_MS,
    })
    const { result, exceptionDetails } = await this.#orFailed(evaluated)
    if (exceptionDetails) throw new Error(messageOf(exceptionDetails))
    return result.value
  }

  #orFailed<Answer>(answer: Promise<Answer>): Promise<Answer> {
    return new Promise((resolve, reject) => {
      this.#waitingScripts.add(reject)
      answer.then(resolve, reject).finally(() => this.#waitingScripts.delete(reject))
    })
  }

  #failScripts(error: Error) {
    for (const reject of this.#waitingScripts) reject(error)
    this.#waitingScripts.clear()
  }

  async #topFrame(): Promise<GuestFrame> {
    if (!this.#attached) throw gone()
    const { session, target } = await this.#attached
    await this.#free
    return new GuestFrame(target, session, this.#frameSessions)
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
    for (const frame of this.#frameSessions.values()) void this.#tellColors(frame)
    void this.#attached?.then(({ session }) => this.#tellColors(session)).catch(() => {}) // it never came to be
  }

  #tellColors(session: Session): Promise<void> {
    const features = [{ name: 'prefers-color-scheme', value: this.context.isDark() ? 'dark' : 'light' }]
    return session.send('Emulation.setEmulatedMedia', { features }).catch(() => {}) // the page has gone
  }

  setZoomFactor(factor: number): void {
    this.picture.zoom = factor
    this.picture.fit()
  }

  resize(size: PageSize): void {
    const { width, height, scale } = this.picture.size
    if (width === size.width && height === size.height && scale === size.scale) return
    this.picture.size = size
    this.picture.fit()
  }

  /** A page that nobody sees or uses comes to rest, as any tab in the background does. */
  #stayAwake() {
    clearTimeout(this.#restTimer)
    if (this.#isResting) this.#setResting(false)
    if (!this.picture.isShown)
      this.#restTimer = setTimeout(() => this.#setResting(true), REST_AFTER_MS).unref()
  }

  #setResting(isResting: boolean) {
    if (this.#isDestroyed) return
    this.#isResting = isResting
    const windowState = isResting ? 'minimized' : 'normal'
    this.#send('Browser.getWindowForTarget')
      .then(({ windowId }) => this.tell('Browser.setWindowBounds', { windowId, bounds: { windowState } }))
      .catch(() => {}) // it has no window any more
  }

  /** Whether the page tells its frames. */
  cast(isOn: boolean): void {
    const { picture } = this
    if (picture.isShown === isOn) return
    picture.isShown = isOn
    this.#stayAwake()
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
    this.#stayAwake()
    const data = await this.#orFailed(this.picture.captureVisible(maxSide, quality))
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
    this.#stayAwake()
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
