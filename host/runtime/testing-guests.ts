/** Guest pages in memory: a test plays the sites in them, and the user. */
import { Emitter, PreventableEvent } from './emitter'
import type {
  DownloadEvents,
  DownloadItem,
  FindOptions,
  GuestPage,
  GuestPageEvents,
  GuestServices,
  GuestView,
  GuestWindow,
  GuestWindowOptions,
  KeyInput,
  PageDebugger,
  Partition,
  PermissionRequest,
  PageInput,
  WindowOpenRequest,
} from './guests'
import type { FateEvents, Rectangle } from './runtime'

/**
 * Stands in for the guest services with plain objects in memory. What the host asks for is written
 * to public fields, which a test reads; the test in turn sets fields, calls the handlers the host
 * registered and emits events to play the page or the engine. A command seldom has an effect
 * beyond its own record: a load changes the address only once the test lets the page arrive there.
 * Views, windows and partitions are kept here, so a test can reach whatever the host has created.
 */
export class TestGuests implements GuestServices {
  readonly views: TestGuestView[] = []
  readonly windows: TestGuestWindow[] = []
  readonly #partitions = new Map<string, TestPartition>()

  /**
   * Runs after the view or window is listed but before the creating call returns, so listeners
   * added here come ahead of those the host adds.
   */
  constructor(private readonly onPage: (page: TestGuestPage) => void) {}

  createView({ partition }: { partition: string }): TestGuestView {
    const view = new TestGuestView(partition)
    this.views.push(view)
    this.onPage(view.page)
    return view
  }
  createWindow(options: GuestWindowOptions): TestGuestWindow {
    const window = new TestGuestWindow(options)
    this.windows.push(window)
    this.onPage(window.page)
    return window
  }
  partition(name: string): TestPartition {
    // The same name gives the same object, so a test that asks for it finds the handlers the host
    // has set. The name is only a key: "persist:" has no effect here.
    const partition = this.#partitions.get(name) ?? new TestPartition()
    this.#partitions.set(name, partition)
    return partition
  }
}

export class TestGuestView implements GuestView {
  readonly page = new TestGuestPage()
  bounds: Rectangle = { x: 0, y: 0, width: 0, height: 0 }
  visible = false

  constructor(readonly partition: string) {}

  setBounds(bounds: Rectangle): void {
    this.bounds = bounds
  }
  setVisible(visible: boolean): void {
    this.visible = visible
  }
}

class TestGuestWindow extends Emitter<{ closed: () => void }> implements GuestWindow {
  readonly page = new TestGuestPage()

  constructor(readonly options: GuestWindowOptions) {
    super()
  }

  destroy(): void {
    // The page goes first: its "destroyed" listeners have run by the time "closed" is told.
    this.page.close()
    this.emit('closed')
  }
}

/**
 * Shared by all pages of the module, so ids start at 1 and stay distinct across several
 * TestGuests.
 */
let lastId = 0

class TestGuestPage extends Emitter<GuestPageEvents & FateEvents> implements GuestPage {
  readonly id = ++lastId
  readonly debugger = new TestDebugger()
  url = ''
  title = ''
  loading = false
  audible = false
  destroyed = false
  devToolsOpen = false
  zoom = 1
  /** Where the user has been, and where in it the page stands. */
  history: { length: number; index: number } = { length: 1, index: 0 }
  reloads = 0
  readonly loads: string[] = []
  readonly searches: { text: string; options: FindOptions }[] = []
  readonly inputs: PageInput[] = []
  readonly inspected: { x: number; y: number }[] = []
  readonly scripts: { script: string; userGesture: boolean }[] = []
  /** What the page's scripts answer. */
  run: (script: string) => unknown = () => null
  /** The page as a picture. */
  picture: Uint8Array | null = Buffer.from('jpeg')
  #openHandler: (request: WindowOpenRequest) => GuestWindowOptions | null = () => null

  /**
   * The getters read the fields at each call. Setting a field tells nobody: a test that changes
   * `audible` also has to emit "audio-state-changed".
   */
  getURL = (): string => this.url
  getTitle = (): string => this.title
  isLoading = (): boolean => this.loading
  isCurrentlyAudible = (): boolean => this.audible
  isDestroyed = (): boolean => this.destroyed
  canGoBack = (): boolean => this.history.index > 0
  /**
   * With length 3 and index 1 both directions are open; after goForward the index is 2, and 2 < 2
   * closes this one.
   */
  canGoForward = (): boolean => this.history.index < this.history.length - 1
  getZoomFactor = (): number => this.zoom
  isDevToolsOpened = (): boolean => this.devToolsOpen

  loadURL(url: string): void {
    // Neither `url` nor `loading` changes here, and no event follows until the test calls
    // `arrive`.
    this.loads.push(url)
  }
  reload(): void {
    this.reloads++
  }
  goBack(): void {
    this.history.index--
  }
  goForward(): void {
    this.history.index++
  }
  close(): void {
    if (this.destroyed) return
    // Set before the event, so a listener sees the page as destroyed and may call close again
    // without a second event.
    this.destroyed = true
    this.emit('destroyed')
  }
  setZoomFactor(factor: number): void {
    this.zoom = factor
  }
  findInPage(text: string, options: FindOptions): number {
    // The new length serves as the request id: 1 for the first search, 2 for the next, and 1 again
    // after stopFindInPage has emptied the list.
    return this.searches.push({ text, options })
  }
  stopFindInPage(): void {
    this.searches.length = 0
  }
  openDevTools(): void {
    this.devToolsOpen = true
  }
  inspectElement(x: number, y: number): void {
    this.inspected.push({ x, y })
  }
  async executeJavaScript(script: string, userGesture = false): Promise<unknown> {
    // Recorded before it runs, so a script that fails is listed too. An error thrown by `run`
    // becomes a rejection.
    this.scripts.push({ script, userGesture })
    return this.run(script)
  }
  async capturePage(): Promise<Uint8Array | null> {
    return this.picture
  }
  sendInputEvent(event: PageInput): void {
    this.inputs.push(event)
  }
  setWindowOpenHandler(handler: (request: WindowOpenRequest) => GuestWindowOptions | null): void {
    this.#openHandler = handler
  }

  /** The page comes to stand at the address, with all that it tells on the way. */
  arrive(url: string, title = ''): void {
    // Each field is set before its event, so a listener that asks the page finds the new value.
    // During "did-navigate" the title is still the old one. The history stays as it was.
    this.loading = true
    this.emit('did-start-loading')
    this.url = url
    this.emit('did-navigate', url)
    this.title = title
    this.emit('page-title-updated', title)
    this.loading = false
    this.emit('did-stop-loading')
  }
  /** The page asks for a new window; none when it is refused. */
  open(url: string, features = ''): GuestWindowOptions | null {
    // Hands back the handler's answer alone; no window is created from it.
    return this.#openHandler({ url, features })
  }
  /** Whether the page gets to see the key. */
  press(key: Partial<KeyInput>): boolean {
    const event = new PreventableEvent()
    // The given fields override the defaults: { key: 'f', meta: true } becomes a keyDown of "f"
    // with meta held.
    const input = { type: 'keyDown', key: '', meta: false, control: false, alt: false, ...key } as const
    this.emit('before-input-event', event, input)
    // Listeners run within emit, so only a preventDefault made before they return counts.
    return !event.prevented
  }
}

class TestDebugger
  extends Emitter<{ message: (method: string, params: unknown) => void }>
  implements PageDebugger
{
  attachments = 0
  readonly commands: { method: string; params?: object }[] = []
  /** What the protocol answers. */
  answer: (method: string, params?: object) => unknown = () => ({})

  /**
   * Counting rather than a flag lets a test see repeated attachments.
   */
  isAttached = (): boolean => this.attachments > 0
  attach(): void {
    this.attachments++
  }
  async sendCommand(method: string, params?: object): Promise<unknown> {
    this.commands.push({ method, params })
    // An answer may be a value or a promise; one that throws rejects the command, which is already
    // recorded.
    return this.answer(method, params)
  }
}

class TestPartition extends Emitter<{ 'will-download': (item: DownloadItem) => void }> implements Partition {
  areWindowsShown = true
  isCleared = false
  /** How long that takes. */
  clearing: Promise<void> = Promise.resolve()
  /** A page asks, as the engine would pass it on. */
  ask: (request: PermissionRequest) => Promise<boolean> = async () => false
  check: (permission: string) => boolean = () => false

  setPermissionRequestHandler(handler: TestPartition['ask']): void {
    // Replaces the refusing default, so a test that calls `ask` runs the host's own handler.
    this.ask = handler
  }
  setPermissionCheckHandler(handler: TestPartition['check']): void {
    this.check = handler
  }
  showWindows(areShown: boolean): void {
    this.areWindowsShown = areShown
  }
  async clearStorageData(): Promise<void> {
    // A test can put a pending promise in `clearing` to hold the host here. If it rejects, the
    // caller gets the error and `isCleared` stays false.
    await this.clearing
    this.isCleared = true
  }
}

/**
 * The test moves a download along by setting the fields and then emitting "updated" or "done".
 */
export class TestDownload extends Emitter<DownloadEvents> implements DownloadItem {
  filename = ''
  path = ''
  total = 0
  received = 0
  cancelled = false

  constructor(readonly url: string) {
    super()
  }

  getFilename = (): string => this.filename
  getURL = (): string => this.url
  getSavePath = (): string => this.path
  getTotalBytes = (): number => this.total
  getReceivedBytes = (): number => this.received
  cancel(): void {
    // Only noted: "done" with "cancelled" comes when the test emits it.
    this.cancelled = true
  }
}
