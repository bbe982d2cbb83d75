/**
 * What only the operating system can show, and a browser cannot: the menu, the tray, message boxes, the badge.
 * It is kept here as it stands, and whoever tests the application plays the user's part.
 */
import { spawn } from 'node:child_process'
import { dirname } from 'node:path'
import { pathToFileURL } from 'node:url'

import { Emitter } from '../emitter'
import type {
  AboutPanelOptions,
  CaptureSource,
  DesktopWindow,
  MenuItem,
  MessageBoxOptions,
  MediaKind,
  Platform,
  PopupMenuOptions,
  Rectangle,
  SystemServices,
  Tray,
} from '../runtime'
import { Image } from './image'
import { chooseItem } from './menu-items'
import type { Overlays } from './overlays'
import type { PageIpc } from './page-ipc'
import type { ChromiumWindow } from './window'
import type { Windows } from './windows'

/** The program that opens an address in the user's browser. */
const openers: Record<Platform, [program: string, ...args: string[]]> = {
  linux: ['xdg-open'],
  darwin: ['open'],
  win32: ['rundll32', 'url.dll,FileProtocolHandler'],
}

interface SystemContext {
  platform: Platform
  /** There is a display, and so a user. */
  hasUser: boolean
  /** Somebody plays the user's part. */
  isPlayed: boolean
  ipc: PageIpc
  /** They draw what the browser can't show. */
  windows: () => Windows
  overlays: Overlays
  opener?: [program: string, ...args: string[]]
}

export class DesktopSystem implements SystemServices {
  aboutPanel: AboutPanelOptions | null = null
  badge = 0
  menu: MenuItem[] = []
  tray: RecordedTray | null = null
  readonly openedUrls: string[] = []
  #isDark = false
  readonly #theme = new Emitter<{ changed: () => void }>()

  constructor(private readonly context: SystemContext) {
    context.ipc.on('window:colors', (_, isDark) => {
      if (isDark === this.#isDark) return
      this.#isDark = isDark === true
      this.#theme.emit('changed')
    })
  }

  /** The one that is meant, or else that in which the user is; none when there is no window at all. */
  #window(owner?: DesktopWindow): ChromiumWindow | null {
    const windows = this.context.windows()
    return windows.all().find((window) => window === owner) ?? windows.focused ?? windows.all()[0] ?? null
  }

  fetch(url: string, options?: { signal: AbortSignal }): Promise<Response> {
    return fetch(url, options)
  }

  async openExternal(url: string): Promise<void> {
    this.openedUrls.push(url)
    const { platform, hasUser, isPlayed, opener = openers[platform] } = this.context
    if (!hasUser || isPlayed) return
    const [program, ...args] = opener
    const child = spawn(program, [...args, url], { stdio: 'ignore', detached: true })
    await new Promise<void>((resolve, reject) => child.once('spawn', resolve).once('error', reject))
    child.unref()
  }

  beep(): void {} // no browser does

  primaryWorkArea(): Rectangle {
    return this.context.windows().workArea
  }

  /** The engine shares the whole screen, and shows no picture of it beforehand. */
  async captureSources(): Promise<CaptureSource[]> {
    return [{ id: 'screen:0:0', name: 'Entire screen', thumbnail: new Image('') }]
  }

  notificationsSupported(): boolean {
    return true
  }

  async showMessageBox(options: MessageBoxOptions, owner?: DesktopWindow): Promise<{ response: number }> {
    const { hasUser, isPlayed, overlays } = this.context
    const { title, message, detail, defaultId: defaultButton = 0, cancelId: cancelButton } = options
    // As every system has it.
    const buttons = options.buttons.length > 0 ? options.buttons : ['OK']
    const window = hasUser || isPlayed ? this.#window(owner) : null
    if (window) {
      const question = { title, message, detail, buttons, defaultButton, cancelButton }
      return { response: (await overlays.ask(question, window).answered).button }
    }
    // Nobody sees the box, so it is told here and closes as if it had been dismissed.
    console.info(`[message] ${[message, detail].filter(Boolean).join(' ')}`)
    return { response: cancelButton ?? buttons.length - 1 }
  }

  showAboutPanel(): void {
    if (!this.aboutPanel) return
    const { applicationName: message, applicationVersion, copyright, website } = this.aboutPanel
    const detail = [`Version ${applicationVersion}`, copyright, website].join('\n')
    void this.showMessageBox({ type: 'info', message, detail, buttons: ['OK'] })
  }

  popupMenu(template: MenuItem[], { window: owner, x, y, onClosed }: PopupMenuOptions): void {
    const window = this.#window(owner)
    if (!window) {
      onClosed?.()
      return
    }
    void this.context.overlays.openMenu(template, window, x, y).answered.then((item) => {
      if (item) chooseItem(item, window)
      onClosed?.()
    })
  }

  writeClipboard(text: string): void {
    this.#window()?.page.send('view:copied', text)
  }

  showItemInFolder(path: string): void {
    // The folder alone: what selects a file in it differs between file managers.
    this.openPath(dirname(path))
  }

  openPath(path: string): void {
    this.openExternal(pathToFileURL(path).href).catch((error) =>
      console.warn(`[chromium] nothing opened ${path}`, error),
    )
  }

  shouldUseDarkColors(): boolean {
    return this.#isDark
  }

  onThemeChange(listener: () => void): void {
    this.#theme.on('changed', listener)
  }

  /** Only macOS asks for the application as a whole, and there the engine is an application of its own. */
  getMediaAccessStatus(): string {
    return 'granted'
  }

  async askForMediaAccess(_kind: MediaKind): Promise<boolean> {
    return true
  }

  createTray(): Tray {
    this.tray = new RecordedTray(() => (this.tray = null))
    return this.tray
  }
}

class RecordedTray extends Emitter<{ click: () => void }> implements Tray {
  toolTip = ''
  menu: MenuItem[] = []

  constructor(readonly destroy: () => void) {
    super()
  }

  setToolTip(text: string): void {
    this.toolTip = text
  }

  setContextMenu(menu: MenuItem[]): void {
    this.menu = menu
  }
}
