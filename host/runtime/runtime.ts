/**
 * What the host needs of a desktop runtime: nothing more, under Electron's own names and with its meaning
 * where it has them. Two implementations stand behind it: `chromium/` drives an installed Chromium, and
 * `electron.ts` passes on to Electron.
 */
import type { ContentView, GuestServices } from './guests'

export type Platform = 'darwin' | 'win32' | 'linux'

/** Removes what the call that returned it added. Calling it again does nothing. */
export type Remove = () => void

export interface DesktopRuntime {
  readonly facts: ApplicationFacts
  readonly app: Application
  readonly scheme: PageScheme
  readonly ipc: Ipc
  readonly session: DefaultSession
  readonly system: SystemServices
  readonly guests: GuestServices
  /** None where the runtime has no way to update the application in place. */
  readonly autoUpdater: AutoUpdateClient | null
  createWindow(options: WindowOptions): DesktopWindow
  windows(): DesktopWindow[]
  createTray(image: NativeImage): Tray
  createNotification(options: NotificationOptions): Notification
  /** Empty when the file cannot be read. */
  createImage(path: string): NativeImage
}

export interface ApplicationFacts {
  readonly platform: Platform
  readonly arch: string
  readonly systemVersion: string
  readonly isPackaged: boolean
  readonly version: string
  /** The folder that holds the host's script folder, the built pages and `public`. */
  readonly appRoot: string
  readonly resourcesPath: string
  readonly logsPath: string
  readonly userDataPath: string
  readonly homePath: string
  readonly versions: { runtime: string; engine: string; script: string }
  /** Set when a development launcher started the application with a script as its argument. */
  readonly launcher: { executable: string; script: string } | null
}

// The application

export interface ApplicationEvents {
  'second-instance': (commandLine: string[]) => void
  'open-url': (event: Preventable, url: string) => void
  activate: () => void
  'browser-window-focus': (window: DesktopWindow) => void
  /** Every page the runtime creates, guest pages included, before it loads anything. */
  'web-contents-created': (page: CreatedPage) => void
  'before-quit': (event: Preventable) => void
  'window-all-closed': () => void
  'will-quit': () => void
}

export interface Preventable {
  preventDefault(): void
}

export interface Application {
  on<Name extends keyof ApplicationEvents>(name: Name, listener: ApplicationEvents[Name]): void
  isReady(): boolean
  whenReady(): Promise<void>
  setName(name: string): void
  setAppUserModelId(id: string): void
  /** False when another instance holds the lock; that instance then receives this command line. */
  requestSingleInstanceLock(): boolean
  setAsDefaultProtocolClient(scheme: string, executable?: string, args?: string[]): void
  /** Only before the runtime is ready. */
  appendSwitch(name: string, value: string): void
  setAboutPanelOptions(options: AboutPanelOptions): void
  setBadgeCount(count: number): void
  /** macOS only; does nothing elsewhere. */
  setDockIcon(image: NativeImage): void
  setApplicationMenu(template: MenuItem[]): void
  /** Asks the application to quit: `before-quit` may hold it. */
  quit(): void
  /** Tells the user why the application can't run, and ends the process. Only before the runtime is ready. */
  refuseStart(reason: string): void
  /** Ends the process at once, without any event. */
  exit(code: number): void
  /** Starts the application again once it has ended. */
  relaunch(): void
  /** The processes that the system shows as the owners of the application's windows. */
  windowProcessIds(): number[]
}

export interface AboutPanelOptions {
  applicationName: string
  applicationVersion: string
  copyright: string
  website: string
  iconPath?: string
}

// Pages

export interface PageScheme {
  /** Declares the scheme standard, secure, fetchable, CORS-enabled and streaming. Only before ready. */
  registerPrivileged(scheme: string): void
  handle(scheme: string, handler: (request: Request) => Promise<Response>): void
  /** The file as a response with its content type, its body streamed. Rejects when it cannot be read. */
  fetchFile(path: string): Promise<Response>
}

export interface PageEvents {
  /** The top frame shows a new document, none of whose scripts has run yet. */
  'did-navigate': () => void
  'did-finish-load': () => void
  'did-fail-load': (failure: LoadFailure) => void
  'console-message': (message: ConsoleMessage) => void
  /** A followed link or a script's navigation of the top frame; preventing it leaves the page where it was. */
  'will-navigate': (event: Preventable, url: string) => void
  'will-redirect': (event: Preventable, url: string) => void
  'render-process-gone': (details: { reason: string; exitCode: number }) => void
  'did-create-window': (child: DesktopWindow) => void
  destroyed: () => void
}

export interface LoadFailure {
  code: number
  description: string
  url: string
  isMainFrame: boolean
}

export interface ConsoleMessage {
  level: 'debug' | 'info' | 'warning' | 'error'
  message: string
  source: string
  line: number
}

export type FateEvents = Pick<PageEvents, 'will-navigate' | 'will-redirect' | 'render-process-gone'>

/** What is common to the application's own pages and to guest pages. */
export interface CreatedPage extends Pick<Page, 'getURL' | 'isDestroyed' | 'reload'> {
  on<Name extends keyof FateEvents>(name: Name, listener: FateEvents[Name]): void
}

/** One page, in whatever window it stands. */
export interface Page {
  readonly id: number
  on<Name extends keyof PageEvents>(name: Name, listener: PageEvents[Name]): Remove
  getURL(): string
  isDestroyed(): boolean
  loadURL(url: string): Promise<void>
  reload(): void
  openDevTools(): void
  /** Sends a push to the top frame. */
  send(name: string, ...values: unknown[]): void
  /** Without one the page opens no windows. */
  setWindowOpenHandler(
    handler: (url: string) => { action: 'deny' } | { action: 'allow'; options: WindowOptions },
  ): void
}

/** The frame that sent a message. Its URL is read anew at every use: a frame may navigate at any time. */
export interface Frame {
  readonly url: string
  send(name: string, ...values: unknown[]): void
  /** The next notice of that name from this very frame, and from no other. */
  once(name: string, listener: (...values: unknown[]) => void): void
}

/** Who asked. `frame` is none when it navigated away or was destroyed since. */
export interface Sender {
  readonly page: Page
  readonly frame: Frame | null
}

export interface Ipc {
  /** One handler a name. What it throws reaches the page as an error with the same message. */
  handle(name: string, handler: (sender: Sender, ...args: unknown[]) => unknown): void
  on(name: string, listener: (sender: Sender, ...args: unknown[]) => void): void
}

// Windows

export interface Rectangle {
  x: number
  y: number
  width: number
  height: number
}

export interface TitleBarOverlay {
  color?: string
  symbolColor?: string
  height?: number
}

export interface WindowOptions {
  width: number
  height: number
  x?: number
  y?: number
  minWidth?: number
  minHeight?: number
  title?: string
  icon?: NativeImage
  backgroundColor?: string
  /** Shown at creation unless false. */
  show?: boolean
  titleBarStyle?: 'default' | 'hidden' | 'hiddenInset'
  trafficLightPosition?: { x: number; y: number }
  titleBarOverlay?: TitleBarOverlay
  frame?: boolean
  hasShadow?: boolean
  skipTaskbar?: boolean
  resizable?: boolean
  movable?: boolean
  minimizable?: boolean
  maximizable?: boolean
  fullscreenable?: boolean
  /** On macOS a panel also stands above other applications in full screen, and leaves them active. */
  type?: 'panel'
  focusable?: boolean
  acceptFirstMouse?: boolean
  autoHideMenuBar?: boolean
  webPreferences?: WebPreferences
}

export interface WebPreferences {
  /** The built script that defines the bridge: it runs in the top frame before any script of the page. */
  preload?: string
  backgroundThrottling?: boolean
  webSecurity?: boolean
}

export interface WindowEvents {
  'ready-to-show': () => void
  close: (event: Preventable) => void
  closed: () => void
  focus: () => void
  blur: () => void
}

export interface DesktopWindow {
  readonly id: number
  readonly page: Page
  readonly contentView: ContentView
  on<Name extends keyof WindowEvents>(name: Name, listener: WindowEvents[Name]): void
  show(): void
  showInactive(): void
  hide(): void
  focus(): void
  restore(): void
  close(): void
  isVisible(): boolean
  isMinimized(): boolean
  isDestroyed(): boolean
  setTitleBarOverlay(overlay: TitleBarOverlay): void
  setAlwaysOnTop(onTop: boolean, level?: 'screen-saver'): void
  setVisibleOnAllWorkspaces(visible: boolean, options?: { visibleOnFullScreen: boolean }): void
}

// The default browsing profile, shared by all application windows

export interface DefaultSession {
  /** Whether the page of this URL holds the permission, and gets it where the engine would ask the user. */
  setPermissionHandler(handler: (kind: string, url: string) => boolean): void
  /** Answers a page's request to share a screen with one source, or with nothing. */
  setDisplayMediaRequestHandler(
    handler: (frame: Frame | null, answer: (source: CaptureSource | null) => void) => void,
    options: { useSystemPicker: boolean },
  ): void
}

export interface CaptureSource {
  id: string
  name: string
  thumbnail: NativeImage
}

// What only the operating system can do

export interface SystemServices {
  /** Over the system's own network settings, where the runtime knows them. */
  fetch(url: string, options?: { signal: AbortSignal }): Promise<Response>
  /** Opens the URL in the user's own browser. */
  openExternal(url: string): Promise<void>
  beep(): void
  primaryWorkArea(): Rectangle
  captureSources(thumbnail: { width: number; height: number }): Promise<CaptureSource[]>
  notificationsSupported(): boolean
  showMessageBox(options: MessageBoxOptions, owner?: DesktopWindow): Promise<{ response: number }>
  /** At the pointer unless a place in the window is given. A choice may be told after the close. */
  popupMenu(template: MenuItem[], options: PopupMenuOptions): void
  /** As plain text. */
  writeClipboard(text: string): void
  showItemInFolder(path: string): void
  /** With the application that the system has for such files. */
  openPath(path: string): void
  shouldUseDarkColors(): boolean
  onThemeChange(listener: () => void): void
  /** What macOS says about the application's use of a device. */
  getMediaAccessStatus(kind: MediaKind): string
  askForMediaAccess(kind: MediaKind): Promise<boolean>
}

export type MediaKind = 'camera' | 'microphone'

export interface PopupMenuOptions {
  window?: DesktopWindow
  x?: number
  y?: number
  onClosed?: () => void
}

export interface MessageBoxOptions {
  type: 'none' | 'info' | 'question' | 'warning' | 'error'
  title?: string
  message: string
  detail?: string
  buttons: string[]
  defaultId?: number
  cancelId?: number
  /** Windows: plain buttons, not command links. */
  noLink?: boolean
}

export interface NativeImage {
  isEmpty(): boolean
  resize(size: { width: number; height: number }): NativeImage
  setTemplateImage(template: boolean): void
  toDataURL(): string
}

export interface NotificationOptions {
  title: string
  subtitle?: string
  body: string
  icon?: NativeImage
}

export interface NotificationEvents {
  click: () => void
  close: () => void
  failed: (error: string) => void
}

export interface Notification {
  on<Name extends keyof NotificationEvents>(name: Name, listener: NotificationEvents[Name]): void
  show(): void
  close(): void
}

export interface Tray {
  on(name: 'click', listener: () => void): void
  setToolTip(text: string): void
  setContextMenu(template: MenuItem[]): void
  destroy(): void
}

export type MenuRole =
  | 'about'
  | 'services'
  | 'hide'
  | 'hideOthers'
  | 'unhide'
  | 'undo'
  | 'redo'
  | 'cut'
  | 'copy'
  | 'paste'
  | 'pasteAndMatchStyle'
  | 'delete'
  | 'selectAll'
  | 'reload'
  | 'forceReload'
  | 'toggleDevTools'
  | 'resetZoom'
  | 'zoomIn'
  | 'zoomOut'
  | 'togglefullscreen'
  | 'minimize'
  | 'close'
  | 'help'
  | 'windowMenu'

export interface MenuItem {
  id?: string
  label?: string
  type?: 'normal' | 'separator' | 'checkbox' | 'radio'
  role?: MenuRole
  enabled?: boolean
  checked?: boolean
  accelerator?: string
  /** False: the shortcut is shown beside the label but left to the page. */
  registerAccelerator?: boolean
  click?: () => void
  submenu?: MenuItem[]
}

// Updates in place

export interface UpdateEvents {
  'checking-for-update': () => void
  'update-available': (release: { version: string }) => void
  'update-not-available': () => void
  'download-progress': (progress: { percent: number }) => void
  'update-downloaded': (release: { version: string }) => void
  error: (error: Error) => void
}

export interface UpdateSettings {
  /** The folder of a generic feed. */
  feedUrl: string
  autoDownload: boolean
  autoInstallOnAppQuit: boolean
  allowPrerelease: boolean
  logger: Pick<Console, 'info' | 'warn' | 'error'>
}

export interface AutoUpdateClient {
  /** Before the first check. */
  configure(settings: UpdateSettings): void
  on<Name extends keyof UpdateEvents>(name: Name, listener: UpdateEvents[Name]): void
  checkForUpdates(): Promise<void>
  quitAndInstall(silent: boolean, startAgain: boolean): void
}
