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

/** A question to the user, and the button with which it was answered first. */
interface MessageBox {
  options: MessageBoxOptions
  answer: number | null
  press(button: number): void
}

interface SystemContext {
  platform: Platform
  /** There is a display, and so a user. */
  hasUser: boolean
  /** Somebody plays the user's part, and will press the buttons of message boxes. */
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
  beeps = 0
  menu: MenuItem[] = []
  readonly trays = new Set<RecordedTray>()
  readonly openedUrls: string[] = []
  readonly messageBoxes: MessageBox[] = []
  readonly protocolClients: { scheme: string; command: string[] }[] = []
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

  beep(): void {
    this.beeps += 1
  }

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

  showMessageBox(options: MessageBoxOptions, owner?: DesktopWindow): Promise<{ response: number }> {
    const { hasUser, isPlayed, overlays } = this.context
    return new Promise((resolve) => {
      let withdraw = () => {}
      const box: MessageBox = {
        options,
        answer: null,
        press(response) {
          box.answer ??= response
          withdraw()
          resolve({ response })
        },
      }
      this.messageBoxes.push(box)
      if (hasUser || isPlayed) {
        const window = this.#window(owner)
        const { title, message, detail, buttons, defaultId: defaultButton, cancelId: cancelButton } = options
        const question = { title, message, detail, buttons, defaultButton, cancelButton }
        const asked = window && overlays.ask(question, window)
        withdraw = asked?.withdraw ?? withdraw
        void asked?.answered.then(({ button }) => box.press(button))
        if (asked || isPlayed) return
      }
      // Nobody sees the box, so it is told here and closes as if it had been dismissed.
      console.info(`[message] ${[options.message, options.detail].filter(Boolean).join(' ')}`)
      box.press(options.cancelId ?? options.buttons.length - 1)
    })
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
    const tray = new RecordedTray(() => this.trays.delete(tray))
    this.trays.add(tray)
    return tray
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
