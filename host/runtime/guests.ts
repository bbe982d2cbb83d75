/**
 * Guest pages: sites of the outside world inside the application. Each lives in a storage partition, runs
 * sandboxed and without the bridge, and stays at work whether or not a window shows it. Names and meaning are
 * Electron's where it has them.
 *
 * Every call answers at once: what a page tells is kept from its events, and commands run in their order as
 * soon as the page can take them.
 */
import type { PageEvents, Preventable, Rectangle, Remove } from './runtime'

export interface GuestServices {
  createView(options: { partition: string }): GuestView
  createWindow(options: GuestWindowOptions): GuestWindow
  /** One object a name. "persist:" in front keeps the storage on disk. */
  partition(name: string): Partition
}

/** A guest page that a window may show above its own page. */
export interface GuestView {
  readonly page: GuestPage
  /** In the layout pixels of the window's page. */
  setBounds(bounds: Rectangle): void
  setVisible(visible: boolean): void
}

/** The guest views of a window, the topmost last. */
export interface ContentView {
  readonly children: readonly GuestView[]
  addChildView(view: GuestView): void
  removeChildView(view: GuestView): void
}

export interface GuestWindowOptions {
  partition: string
  width: number
  height: number
  minWidth: number
  minHeight: number
  title?: string
  backgroundColor: string
  autoHideMenuBar?: boolean
}

/** A window of its own that shows nothing but a guest page. */
export interface GuestWindow {
  readonly page: GuestPage
  on(name: 'closed', listener: () => void): void
  destroy(): void
}

export interface GuestPageEvents extends Pick<PageEvents, 'did-fail-load' | 'console-message' | 'destroyed'> {
  'page-title-updated': (title: string) => void
  'page-favicon-updated': (icons: string[]) => void
  'audio-state-changed': () => void
  'did-start-loading': () => void
  'did-stop-loading': () => void
  'did-navigate': (url: string) => void
  'did-navigate-in-page': (url: string) => void
  'found-in-page': (result: FoundInPage) => void
  'context-menu': (context: GuestContext) => void
  /** Preventing it keeps the key from the page. */
  'before-input-event': (event: Preventable, key: KeyInput) => void
}

export interface GuestPage {
  readonly id: number
  readonly debugger: PageDebugger
  on<Name extends keyof GuestPageEvents>(name: Name, listener: GuestPageEvents[Name]): Remove
  getURL(): string
  getTitle(): string
  isLoading(): boolean
  isCurrentlyAudible(): boolean
  isDestroyed(): boolean
  canGoBack(): boolean
  canGoForward(): boolean
  getZoomFactor(): number
  /** Starts the load. How it ends is told by events alone. A new page can take the place of a wanted window. */
  loadURL(url: string, wanted?: WantedWindow): void
  reload(): void
  goBack(): void
  goForward(): void
  close(): void
  setZoomFactor(factor: number): void
  /** Answers the id under which the results are told. */
  findInPage(text: string, options: FindOptions): number
  /** Clears the selection too. */
  stopFindInPage(): void
  /** In a window of their own. */
  openDevTools(): void
  isDevToolsOpened(): boolean
  inspectElement(x: number, y: number): void
  /**
   * The value of the script, an expression that runs in the top frame: plain data. Rejects with the script's
   * own message, and where a dialog of the page keeps it from ending.
   */
  executeJavaScript(script: string, userGesture?: boolean): Promise<unknown>
  /** The visible part as a JPEG, its longer side at most `maxSide` pixels. None when there is no picture. */
  capturePage(options: { maxSide: number; quality: number }): Promise<Uint8Array | null>
  /** As if the user had done it, in pixels of the page's viewport. */
  sendInputEvent(event: PageInput): void
  /** None refuses the window. Without a handler each one opens. */
  setWindowOpenHandler(handler: (request: WindowOpenRequest) => GuestWindowOptions | null): void
}

export interface WindowOpenRequest {
  url: string
  /** As `window.open` takes them; empty for a link. */
  features: string
  wanted?: WantedWindow
}

/** What a page has sent to a new window, such as the data of a form. Only the runtime can read it, and only once. */
export type WantedWindow = object

export interface FindOptions {
  forward: boolean
  /** Goes on to the next match of the same text. */
  findNext: boolean
  matchCase: boolean
}

interface FoundInPage {
  requestId: number
  activeMatchOrdinal: number
  matches: number
  finalUpdate: boolean
}

export interface GuestContext {
  linkURL: string
  srcURL: string
  mediaType: string
  selectionText: string
  isEditable: boolean
  x: number
  y: number
}

export interface KeyInput {
  type: 'keyDown' | 'keyUp'
  key: string
  meta: boolean
  control: boolean
  alt: boolean
}

export type PageInput = PointerInput | WheelTurn | KeyPress | TypedCharacter

export interface PointerInput {
  type: 'mouseMove' | 'mouseDown' | 'mouseUp'
  x: number
  y: number
  button?: 'left' | 'middle' | 'right'
  clickCount?: number
}

/** To the right and down, unless the numbers are negative. */
interface WheelTurn {
  type: 'mouseWheel'
  x: number
  y: number
  deltaX: number
  deltaY: number
}

/** A key by its name, such as "Enter", "ArrowUp" or "a". It types nothing. */
export interface KeyPress {
  type: 'keyDown' | 'keyUp'
  keyCode: string
  /** "shift", "control", "alt" and "meta" count. */
  modifiers?: string[]
}

interface TypedCharacter {
  type: 'char'
  keyCode: string
}

/** The page debugging protocol on one page, apart from what the runtime itself does with it. */
export interface PageDebugger {
  isAttached(): boolean
  /** Throws when the page cannot be debugged. */
  attach(version: '1.3'): void
  /** Rejects with the protocol's own message. */
  sendCommand(method: string, params?: object): Promise<unknown>
  on(name: 'message', listener: (method: string, params: unknown) => void): Remove
}

export interface Partition {
  /** A page asks for a feature and waits for the answer. */
  setPermissionRequestHandler(handler: (request: PermissionRequest) => Promise<boolean>): void
  /** Whether the feature is offered to pages at all. */
  setPermissionCheckHandler(handler: (permission: string) => boolean): void
  on(name: 'will-download', listener: (item: DownloadItem) => void): void
  /** The windows that show its pages, the later ones too. */
  showWindows(areShown: boolean): void
  /** Cookies, site storage, logins, the cache: everything that sites have kept. Its windows close. */
  clearStorageData(): Promise<void>
}

export interface PermissionRequest {
  permission: string
  requestingOrigin: string
  /** "video" and "audio", for camera and microphone. */
  mediaTypes: string[]
}

export interface DownloadEvents {
  updated: (state: 'progressing' | 'interrupted') => void
  done: (state: 'completed' | 'cancelled' | 'interrupted') => void
}

export interface DownloadItem {
  on<Name extends keyof DownloadEvents>(name: Name, listener: DownloadEvents[Name]): void
  getFilename(): string
  getURL(): string
  /** Empty until it is settled. */
  getSavePath(): string
  /** 0 when the site does not tell. */
  getTotalBytes(): number
  getReceivedBytes(): number
  cancel(): void
}
