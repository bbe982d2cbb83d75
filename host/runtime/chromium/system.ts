/**
 * What only the operating system can show, and a browser cannot: the menu, the tray, message boxes, the badge.
 * It is kept here as it stands, and whoever tests the application plays the user's part.
 */
import { spawn } from 'node:child_process'
import { dirname } from 'node:path'
import { pathToFileURL } from 'node:url'

import type {
  AboutPanelOptions,
  CaptureSource,
  DesktopWindow,
  MenuItem,
  MessageBoxOptions,
  NativeImage,
  MediaKind,
  Platform,
  PopupMenuOptions,
  Rectangle,
  SystemServices,
  Tray,
} from '../runtime'
import { Image } from './image'
import { RecordedMessageBox } from './message-box'
import type { Screen } from './screen'
import { RecordedTray } from './tray'

/** The program that opens an address in the user's browser. */
const openers: Record<Platform, [program: string, ...args: string[]]> = {
  linux: ['xdg-open'],
  darwin: ['open'],
  win32: ['rundll32', 'url.dll,FileProtocolHandler'],
}

export class DesktopSystem implements SystemServices {
  aboutPanel: AboutPanelOptions | null = null
  badge = 0
  beeps = 0
  dockIcon: NativeImage | null = null
  menu: MenuItem[] = []
  readonly trays = new Set<RecordedTray>()
  readonly openedUrls: string[] = []
  readonly messageBoxes: RecordedMessageBox[] = []
  readonly protocolClients: { scheme: string; command: string[] }[] = []

  constructor(
    platform: Platform,
    /** There is a display, and so a user. */
    private readonly hasUser: boolean,
    /** Somebody plays the user's part, and will press the buttons of message boxes. */
    private readonly isPlayed: boolean,
    private readonly workArea: () => Rectangle,
    private readonly screen: Screen,
    private readonly opener = openers[platform],
  ) {}

  fetch(url: string, options?: { signal: AbortSignal }): Promise<Response> {
    return fetch(url, options)
  }

  async openExternal(url: string): Promise<void> {
    this.openedUrls.push(url)
    if (!this.hasUser || this.isPlayed) return
    const [program, ...args] = this.opener
    const child = spawn(program, [...args, url], { stdio: 'ignore', detached: true })
    await new Promise<void>((resolve, reject) => child.once('spawn', resolve).once('error', reject))
    child.unref()
  }

  beep(): void {
    this.beeps += 1
  }

  primaryWorkArea(): Rectangle {
    return this.workArea()
  }

  /** The engine shares the whole screen, and shows no picture of it beforehand. */
  async captureSources(): Promise<CaptureSource[]> {
    return [{ id: 'screen:0:0', name: 'Entire screen', thumbnail: new Image('') }]
  }

  notificationsSupported(): boolean {
    return true
  }

  showMessageBox(options: MessageBoxOptions, owner?: DesktopWindow): Promise<{ response: number }> {
    return new Promise((resolve) => {
      let withdraw = () => {}
      const box = new RecordedMessageBox(options, (response) => {
        withdraw()
        resolve({ response })
      })
      this.messageBoxes.push(box)
      if (this.hasUser || this.isPlayed) {
        const asked = this.screen.ask(options, owner)
        withdraw = asked?.withdraw ?? withdraw
        void asked?.answered.then(({ button }) => box.press(button))
        if (asked || this.isPlayed) return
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

  popupMenu(template: MenuItem[], options: PopupMenuOptions): void {
    this.screen.openMenu(template, options)
  }

  writeClipboard(text: string): void {
    this.screen.copy(text)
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
    return this.screen.isDark()
  }

  onThemeChange(listener: () => void): void {
    this.screen.onThemeChange(listener)
  }

  /** Only macOS asks for the application as a whole, and there the engine is an application of its own. */
  getMediaAccessStatus(): string {
    return 'granted'
  }

  async askForMediaAccess(_kind: MediaKind): Promise<boolean> {
    return true
  }

  createTray(image: NativeImage): Tray {
    const tray = new RecordedTray(image, () => this.trays.delete(tray))
    this.trays.add(tray)
    return tray
  }
}
