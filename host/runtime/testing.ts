/**
 * A desktop runtime in memory, for unit tests. It records what the host asks of it, and the test plays the
 * rest: the user, the pages and the operating system.
 */
import { readFile } from 'node:fs/promises'

import { Emitter, PreventableEvent } from './emitter'
import type { ContentView, GuestView } from './guests'
import type { PageTransport } from './page-transport'
import type {
  AboutPanelOptions,
  Application,
  ApplicationEvents,
  ApplicationFacts,
  AutoUpdateClient,
  CaptureSource,
  DefaultSession,
  DesktopRuntime,
  DesktopWindow,
  Frame,
  Ipc,
  MediaKind,
  MenuItem,
  MessageBoxOptions,
  NativeImage,
  Notification,
  NotificationEvents,
  NotificationOptions,
  Page,
  PageEvents,
  PageScheme,
  PopupMenuOptions,
  Rectangle,
  Sender,
  SystemServices,
  TitleBarOverlay,
  Tray,
  UpdateEvents,
  UpdateSettings,
  WindowEvents,
  WindowOptions,
} from './runtime'
import { TestGuests } from './testing-guests'

/**
 * Passed on to TestRuntime's constructor; with neither field set, the test gets a first instance
 * with the default facts.
 */
export interface TestRuntimeOptions {
  /** Linux, unpackaged, unless the test says otherwise. */
  facts?: Partial<ApplicationFacts>
  /** Another instance of the application already holds the lock. */
  otherInstanceRuns?: boolean
}

/**
 * The parts reach each other through this object: a window announces its focus and its end on
 * `app`, `app` reads `windows()` when it quits, and a frame finds its handlers in `ipc`. A test
 * drives the user's side through methods such as `navigate` or `setDark`, then reads the recorded
 * fields.
 */
export class TestRuntime implements DesktopRuntime {
  readonly facts: ApplicationFacts
  readonly app: TestApplication
  readonly scheme = new TestScheme()
  readonly ipc = new TestIpc()
  readonly session = new TestSession()
  readonly system = new TestSystem()
  readonly guests: TestGuests
  readonly autoUpdater = new TestUpdateClient()
  readonly trays: TestTray[] = []
  readonly notifications: TestNotification[] = []
  /** Which image files load; all of them unless the test says otherwise. */
  canLoadImage: (path: string) => boolean = () => true
  /**
   * Closed windows stay in this list; `windows()` leaves them out.
   */
  readonly #windows: TestWindow[] = []
  #lastId = 0

  constructor(options: TestRuntimeOptions = {}) {
    // The application receives a runtime whose `guests` and `facts` aren't set yet. That works
    // because its constructor merely stores the reference.
    this.app = new TestApplication(this, options.otherInstanceRuns ?? false)
    this.guests = new TestGuests((page) => this.app.emit('web-contents-created', page))
    // The test's facts are spread last and win over the defaults. The merge is shallow: a test
    // that gives `versions` replaces the whole object, so it has to name every version it needs.
    this.facts = {
      platform: 'linux',
      arch: 'x64',
      systemVersion: '6.1.0',
      isPackaged: false,
      version: '1.2.3',
      appRoot: '/test/app',
      resourcesPath: '/test/resources',
      logsPath: '/test/logs',
      userDataPath: '/test/data',
      homePath: '/test/home',
      versions: { runtime: '45.0.0', engine: '140.0.0', script: '14.0' },
      launcher: null,
      ...options.facts,
    }
  }

  createWindow(options: WindowOptions): TestWindow {
    // The first window gets id 1, and its page carries the same number.
    const window = new TestWindow(this, ++this.#lastId, options)
    this.#windows.push(window)
    // Sent after the window is in the list and before the caller has it, so a listener finds the
    // window in `windows()` and can attach itself before the page loads anything.
    this.app.emit('web-contents-created', window.page)
    return window
  }

  windows(): TestWindow[] {
    // Filtering makes a new array, so callers such as `quit()` can close windows while they walk
    // through it.
    return this.#windows.filter((window) => !window.isDestroyed())
  }

  createTray(image: NativeImage): TestTray {
    const tray = new TestTray(image)
    this.trays.push(tray)
    return tray
  }

  createNotification(options: NotificationOptions): TestNotification {
    const notification = new TestNotification(options)
    this.notifications.push(notification)
    return notification
  }

  createImage(path: string): TestImage {
    // `canLoadImage` is asked once, at creation. Changing it later doesn't alter images that exist
    // already.
    return new TestImage(path, !this.canLoadImage(path))
  }
}

/** The item with that id or label, at any depth of a menu. */
export function findMenuItem(menu: MenuItem[], idOrLabel: string): MenuItem | undefined {
  // An item comes before its own submenu, and that submenu before the next item. Where two items
  // share a label, the first in this order is returned.
  for (const item of menu) {
    if (item.id === idOrLabel || item.label === idOrLabel) return item
    const inside = findMenuItem(item.submenu ?? [], idOrLabel)
    if (inside) return inside
  }
  return undefined
}

class TestApplication extends Emitter<ApplicationEvents> implements Application {
  readonly switches: Record<string, string> = {}
  readonly protocolClients: { scheme: string; executable?: string; args?: string[] }[] = []
  aboutPanel: AboutPanelOptions | null = null
  badgeCount = 0
  menu: MenuItem[] = []
  /** Set once the application has quit. */
  hasQuit = false
  /**
   * Stays null until `exit` or `refuseStart` is called. Both just record the code: the test
   * process runs on, and `hasQuit` doesn't change.
   */
  exitCode: number | null = null
  relaunches = 0
  /**
   * True from an accepted `before-quit` on, which keeps `windowClosed` silent. A window that
   * refuses to close sets it back, so later closings count as the user's own again.
   */
  #quitting = false
  #ready = false
  /**
   * Has to stand before `#whenReady`: a promise runs its callback at once, which puts the real
   * resolver here, and a private field can't be written before its own initialiser has run.
   */
  #resolveReady = () => {}
  readonly #whenReady = new Promise<void>((resolve) => (this.#resolveReady = resolve))

  constructor(
    private readonly runtime: TestRuntime,
    private readonly otherInstanceRuns: boolean,
  ) {
    super()
  }

  /** Completes once everything that waited for it in turn has run. */
  async becomeReady(): Promise<void> {
    this.#ready = true
    this.#resolveReady()
    // Promise continuations, however long their chain, run before the next `setImmediate`
    // callback. Work that waits for a timer or a file may still be open afterwards.
    await new Promise((resolve) => setImmediate(resolve))
  }

  isReady = (): boolean => this.#ready
  whenReady = (): Promise<void> => this.#whenReady
  setName(): void {}
  setAppUserModelId(): void {}
  requestSingleInstanceLock = (): boolean => !this.otherInstanceRuns
  setAsDefaultProtocolClient(scheme: string, executable?: string, args?: string[]): void {
    this.protocolClients.push({ scheme, executable, args })
  }
  appendSwitch(name: string, value: string): void {
    this.switches[name] = value
  }
  setAboutPanelOptions(options: AboutPanelOptions): void {
    this.aboutPanel = options
  }
  setBadgeCount(count: number): void {
    this.badgeCount = count
  }
  setDockIcon(): void {}
  setApplicationMenu(template: MenuItem[]): void {
    this.menu = template
  }

  /**
   * Goes through `before-quit`, the windows in order of creation, then `will-quit`. With three
   * windows of which the second refuses, the first is closed, the third is untouched, and
   * `hasQuit` stays false.
   */
  quit(): void {
    const event = new PreventableEvent()
    this.emit('before-quit', event)
    if (event.prevented) return
    this.#quitting = true
    for (const window of this.runtime.windows()) {
      window.close()
      // `close()` returns nothing, so a refusal shows only in the window still being there.
      if (!window.isDestroyed()) {
        this.#quitting = false
        return
      }
    }
    this.emit('will-quit')
    this.hasQuit = true
  }

  refuseStart(): void {
    this.exit(1)
  }

  exit(code: number): void {
    this.exitCode = code
  }
  relaunch(): void {
    this.relaunches++
  }
  windowProcessIds = (): number[] => [7]

  /** A quit says `will-quit` alone. */
  windowClosed(): void {
    // `close()` marks its window destroyed before it calls this, so the last one is no longer
    // counted here.
    if (!this.#quitting && this.runtime.windows().length === 0) this.emit('window-all-closed')
  }
}

class TestScheme implements PageScheme {
  readonly #handlers = new Map<string, (request: Request) => Promise<Response>>()

  registerPrivileged(): void {}
  handle(scheme: string, handler: (request: Request) => Promise<Response>): void {
    // Stored with the colon because `URL.protocol` has it: the scheme `orvel` is kept as `orvel:`,
    // which is what `request` looks up.
    this.#handlers.set(`${scheme}:`, handler)
  }
  async fetchFile(path: string): Promise<Response> {
    return new Response(await readFile(path))
  }

  /** What a page gets that asks for the URL. */
  request(url: string): Promise<Response> {
    const handler = this.#handlers.get(new URL(url).protocol)
    if (!handler) throw new Error(`No handler serves ${url}`)
    // A plain object with these three fields takes the place of a real request. A handler that
    // reads another one, such as `signal`, gets undefined.
    return handler({ url, method: 'GET', headers: new Headers() } as Request)
  }
}

type Handler = (sender: Sender, ...args: unknown[]) => unknown

class TestIpc implements Ipc {
  readonly handlers = new Map<string, Handler>()
  readonly listeners = new Map<string, Handler>()

  handle(name: string, handler: Handler): void {
    // A request has one answer, so a second handler is an error. In `on`, a later listener for the
    // same name replaces the earlier one.
    if (this.handlers.has(name)) throw new Error(`A second handler for ${name}`)
    this.handlers.set(name, handler)
  }
  on(name: string, listener: Handler): void {
    this.listeners.set(name, listener)
  }
}

export class TestPage extends Emitter<PageEvents> implements Page {
  readonly mainFrame: TestFrame
  /** Every URL that the host loaded into the page. */
  readonly loads: string[] = []
  /**
   * Reloading is just counted: it neither sends `did-finish-load` nor adds to `loads`.
   */
  reloads = 0
  devToolsOpen = false
  destroyed = false
  #windowOpenHandler: Parameters<Page['setWindowOpenHandler']>[0] | null = null

  constructor(
    readonly runtime: TestRuntime,
    readonly id: number,
  ) {
    super()
    this.mainFrame = new TestFrame(this, '')
  }

  getURL = (): string => this.mainFrame.url
  isDestroyed = (): boolean => this.destroyed
  async loadURL(url: string): Promise<void> {
    this.loads.push(url)
    this.mainFrame.url = url
    // The address has changed already, but the event waits for a microtask, so code that calls
    // `loadURL` and attaches its listener in the same turn still hears it.
    await Promise.resolve()
    this.emit('did-finish-load')
  }
  reload(): void {
    this.reloads++
  }
  openDevTools(): void {
    this.devToolsOpen = true
  }
  send(name: string, ...values: unknown[]): void {
    this.mainFrame.send(name, ...values)
  }
  setWindowOpenHandler(handler: Parameters<Page['setWindowOpenHandler']>[0]): void {
    this.#windowOpenHandler = handler
  }

  /** The user follows a link, or a script moves the page. */
  navigate(url: string, how: 'will-navigate' | 'will-redirect' = 'will-navigate'): void {
    // Listeners run before the address changes, and a prevented event leaves the page where it
    // was. Unlike `loadURL`, this adds nothing to `loads` and sends no `did-finish-load`.
    const event = new PreventableEvent()
    this.emit(how, event, url)
    if (!event.prevented) this.mainFrame.url = url
  }

  /** The page asks for a new window; none when the host refuses it. */
  open(url: string): TestWindow | null {
    // A page without a handler is refused too.
    const answer = this.#windowOpenHandler?.(url) ?? { action: 'deny' }
    if (answer.action === 'deny') return null
    const child = this.runtime.createWindow(answer.options)
    // Set after `createWindow` has sent `web-contents-created` and before `did-create-window`, so
    // just the second event's listeners see the child's address. The child's `loads` stays empty.
    child.page.mainFrame.url = url
    this.emit('did-create-window', child)
    return child
  }
}

type Messages = Record<string, (...values: unknown[]) => void>

/** A frame as the host sees it, with the page's end of the wire. */
export class TestFrame implements Frame {
  /** Every push that reached the frame. */
  readonly received: { name: string; values: unknown[] }[] = []
  /** The frame navigated away or was destroyed: its messages come from nowhere. */
  gone = false
  /**
   * Carries what the host sends to the page's listeners, which attach through `transport()`.
   */
  readonly #pushes = new Emitter<Messages>()
  /**
   * Carries the page's notices to host code that waits with `once` on this very frame.
   */
  readonly #notices = new Emitter<Messages>()

  constructor(
    readonly page: TestPage,
    public url: string,
  ) {}

  send(name: string, ...values: unknown[]): void {
    if (this.gone) throw new Error('The frame is gone')
    // Messages between processes are copies. Cloning here means that a later change by the host
    // doesn't reach the page or the record, and that a value such as a function, which can't be
    // cloned, throws as the test sends it.
    const copies = structuredClone(values)
    this.received.push({ name, values: copies })
    this.#pushes.emit(name, ...copies)
  }

  once(name: string, listener: (...values: unknown[]) => void): void {
    const remove = this.#notices.on(name, (...values) => {
      // Removed before the call, so a listener that sets off the same notice again isn't run a
      // second time.
      remove()
      listener(...values)
    })
  }

  /** A request of the page. */
  async invoke(name: string, ...args: unknown[]): Promise<unknown> {
    const handler = this.page.runtime.ipc.handlers.get(name)
    if (!handler) throw new Error(`No handler for ${name}`)
    // Arguments and result are both cloned, so neither side can change the other's objects. An
    // error thrown by the handler rejects the page's promise.
    return structuredClone(await handler(this.#sender(), ...structuredClone(args)))
  }

  /** A notice of the page. */
  notify(name: string, ...args: unknown[]): void {
    const copies = structuredClone(args)
    // Listeners on this frame hear the notice before the host's general one. With nobody listening
    // it is dropped quietly, whereas `invoke` rejects when no handler exists.
    this.#notices.emit(name, ...copies)
    this.page.runtime.ipc.listeners.get(name)?.(this.#sender(), ...copies)
  }

  /** What the runtime would give to the page's preload script. */
  transport(): PageTransport {
    const { platform, versions } = this.page.runtime.facts
    return {
      platform,
      versions,
      // The transport takes arguments as one array, which `invoke` and `notify` expect spread out.
      invoke: (name, args) => this.invoke(name, ...args),
      send: (name, args) => this.notify(name, ...args),
      on: (name, listener) => this.#pushes.on(name, listener),
      expose() {}, // A test takes the bridge itself.
    }
  }

  /**
   * Built anew for each message, so a message sent after the frame has gone carries a null frame
   * but still names its page.
   */
  #sender = (): Sender => ({ page: this.page, frame: this.gone ? null : this })
}

class TestContentView implements ContentView {
  children: GuestView[] = []

  addChildView(view: GuestView): void {
    // A view that is already there moves to the end: adding a to [a, b, c] gives [b, c, a]. Each
    // change makes a new array, so one that a test kept earlier stays as it was.
    this.children = [...this.children.filter((child) => child !== view), view]
  }
  removeChildView(view: GuestView): void {
    this.children = this.children.filter((child) => child !== view)
  }
}

export class TestWindow extends Emitter<WindowEvents> implements DesktopWindow {
  readonly page: TestPage
  readonly contentView = new TestContentView()
  visible: boolean
  minimized = false
  focused = false
  titleBarOverlay: TitleBarOverlay
  alwaysOnTop: string | boolean = false
  onAllWorkspaces = false
  #destroyed = false

  constructor(
    private readonly runtime: TestRuntime,
    readonly id: number,
    readonly options: WindowOptions,
  ) {
    super()
    this.page = new TestPage(runtime, id)
    // Visible unless `show` is exactly false; leaving it out counts as true. Focus isn't given
    // here, so a new window starts without it.
    this.visible = options.show !== false
    // A copy, because `setTitleBarOverlay` writes into this object and would otherwise change the
    // recorded `options`.
    this.titleBarOverlay = { ...options.titleBarOverlay }
  }

  show(): void {
    this.visible = true
    this.focus()
  }
  /**
   * Unlike `show`, leaves the focus where it is.
   */
  showInactive(): void {
    this.visible = true
  }
  hide(): void {
    this.visible = false
    this.blur()
  }
  focus(): void {
    if (this.focused) return
    // At most one window has the focus. The old one loses it first, so its `blur` is heard before
    // this window's `focus`.
    for (const other of this.runtime.windows()) other.blur()
    this.focused = true
    this.emit('focus')
    this.runtime.app.emit('browser-window-focus', this)
  }
  /** The user turns to something else. */
  blur(): void {
    if (!this.focused) return
    this.focused = false
    this.emit('blur')
  }
  restore(): void {
    this.minimized = false
  }
  close(): void {
    if (this.#destroyed) return
    const event = new PreventableEvent()
    this.emit('close', event)
    if (event.prevented) return
    // All three marks are set before any event goes out, so listeners of `destroyed` and `closed`
    // find the window gone, and a send to its frame throws. The application is told last, which
    // puts `window-all-closed` after `closed`.
    this.#destroyed = true
    this.page.destroyed = true
    this.page.mainFrame.gone = true
    this.page.emit('destroyed')
    this.emit('closed')
    this.runtime.app.windowClosed()
  }
  isVisible = (): boolean => this.visible
  isMinimized = (): boolean => this.minimized
  isDestroyed = (): boolean => this.#destroyed
  setTitleBarOverlay(overlay: TitleBarOverlay): void {
    // Merges: fields that the new overlay leaves out keep their values.
    Object.assign(this.titleBarOverlay, overlay)
  }
  setAlwaysOnTop(onTop: boolean, level?: 'screen-saver'): void {
    // Keeps the level where one is given: true with 'screen-saver' gives 'screen-saver', true
    // alone gives true, and false gives false whatever the level.
    this.alwaysOnTop = onTop && (level ?? true)
  }
  setVisibleOnAllWorkspaces(visible: boolean): void {
    this.onAllWorkspaces = visible
  }
}

class TestSession implements DefaultSession {
  /** The host's answer to the page engine. */
  isGranted: (kind: string, url: string) => boolean = () => false
  usesSystemPicker = false
  #displayMedia: Parameters<DefaultSession['setDisplayMediaRequestHandler']>[0] | null = null

  setPermissionHandler(handler: (kind: string, url: string) => boolean): void {
    this.isGranted = handler
  }
  setDisplayMediaRequestHandler(
    handler: Parameters<DefaultSession['setDisplayMediaRequestHandler']>[0],
    options: { useSystemPicker: boolean },
  ): void {
    this.#displayMedia = handler
    this.usesSystemPicker = options.useSystemPicker
  }

  /** A page asks to share a screen. */
  shareScreen(frame: Frame | null): Promise<CaptureSource | null> {
    // The handler gets the promise's resolver as its callback, so this completes when the host
    // answers. Without a handler it stays pending.
    return new Promise((resolve) => this.#displayMedia?.(frame, resolve))
  }
}

class TestSystem implements SystemServices {
  readonly openedUrls: string[] = []
  readonly messageBoxes: MessageBoxOptions[] = []
  beeps = 0
  workArea: Rectangle = { x: 0, y: 0, width: 1920, height: 1040 }
  /**
   * An Error here makes `captureSources` reject with it.
   */
  sources: CaptureSource[] | Error = []
  supportsNotifications = true
  /** The button that the user presses in the next message boxes. */
  pressedButton = 0
  /** The menus that opened, the newest last. */
  readonly popups: { template: MenuItem[]; options: PopupMenuOptions }[] = []
  readonly openedFiles: string[] = []
  clipboard = ''
  isDark = false
  mediaAccess: Record<MediaKind, string> = { camera: 'granted', microphone: 'granted' }
  readonly mediaAsked: MediaKind[] = []
  readonly #theme = new Emitter<{ changed: () => void }>()
  /** What the network answers. */
  fetch: SystemServices['fetch'] = async () => new Response(null, { status: 404 })

  async openExternal(url: string): Promise<void> {
    this.openedUrls.push(url)
  }
  beep(): void {
    this.beeps++
  }
  primaryWorkArea = (): Rectangle => this.workArea
  async captureSources(): Promise<CaptureSource[]> {
    if (this.sources instanceof Error) throw this.sources
    return this.sources
  }
  notificationsSupported = (): boolean => this.supportsNotifications
  async showMessageBox(options: MessageBoxOptions): Promise<{ response: number }> {
    this.messageBoxes.push(options)
    // Read when the box opens, so a test sets `pressedButton` beforehand.
    return { response: this.pressedButton }
  }
  popupMenu(template: MenuItem[], options: PopupMenuOptions): void {
    this.popups.push({ template, options })
  }
  writeClipboard(text: string): void {
    this.clipboard = text
  }
  showItemInFolder(): void {}
  openPath(path: string): void {
    this.openedFiles.push(path)
  }
  shouldUseDarkColors = (): boolean => this.isDark
  onThemeChange(listener: () => void): void {
    this.#theme.on('changed', listener)
  }
  getMediaAccessStatus = (kind: MediaKind): string => this.mediaAccess[kind]
  async askForMediaAccess(kind: MediaKind): Promise<boolean> {
    this.mediaAsked.push(kind)
    // Consent is given each time, but `mediaAccess` keeps its value; a test that needs another
    // status sets it itself.
    return true
  }

  /** The user changes the system's colours. */
  setDark(isDark: boolean): void {
    // Set before the event, so a listener that calls `shouldUseDarkColors` gets the new value. The
    // event goes out even when nothing changed.
    this.isDark = isDark
    this.#theme.emit('changed')
  }
}

export class TestImage implements NativeImage {
  template = false

  constructor(
    readonly source: string,
    private readonly empty: boolean,
    readonly size: { width: number; height: number } | null = null,
  ) {}

  isEmpty = (): boolean => this.empty
  /**
   * The original keeps its size, and the new image starts with `template` false.
   */
  resize = (size: { width: number; height: number }): TestImage =>
    new TestImage(this.source, this.empty, size)
  setTemplateImage(template: boolean): void {
    this.template = template
  }
  /**
   * Holds the path instead of pixels, so a test can tell which image was used: `/a b.png` becomes
   * `data:image/png;name=%2Fa%20b.png,`.
   */
  toDataURL = (): string => `data:image/png;name=${encodeURIComponent(this.source)},`
}

class TestNotification extends Emitter<NotificationEvents> implements Notification {
  shown = false
  closed = false

  constructor(readonly options: NotificationOptions) {
    super()
  }

  show(): void {
    this.shown = true
  }
  close(): void {
    this.closed = true
    // Sent whether the host or the test closes it, and again on a repeated call.
    this.emit('close')
  }
}

class TestTray extends Emitter<{ click: () => void }> implements Tray {
  toolTip = ''
  menu: MenuItem[] = []
  destroyed = false

  constructor(readonly image: NativeImage) {
    super()
  }

  setToolTip(text: string): void {
    this.toolTip = text
  }
  setContextMenu(template: MenuItem[]): void {
    this.menu = template
  }
  destroy(): void {
    // The tray stays in the runtime's `trays`, where a test can still look at it.
    this.destroyed = true
  }
}

/**
 * Reports nothing by itself: a check is counted, and the test emits the event that should follow.
 */
export class TestUpdateClient extends Emitter<UpdateEvents> implements AutoUpdateClient {
  settings: UpdateSettings | null = null
  checks = 0
  installs: { silent: boolean; startAgain: boolean }[] = []

  configure(settings: UpdateSettings): void {
    this.settings = settings
  }
  async checkForUpdates(): Promise<void> {
    this.checks++
  }
  quitAndInstall(silent: boolean, startAgain: boolean): void {
    // Recorded only; the application in memory doesn't quit.
    this.installs.push({ silent, startAgain })
  }
}
