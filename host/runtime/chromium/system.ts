/**
 * What only the operating system can show, and a browser cannot: the menu, the tray, message boxes, the badge.
 * It is kept here as it stands, and whoever tests the application plays the user's part.
 */
import { spawn } from 'node:child_process'

import type {
  AboutPanelOptions,
  CaptureSource,
  MenuItem,
  MessageBoxOptions,
  NativeImage,
  Platform,
  Rectangle,
  SystemServices,
  Tray,
} from '../runtime'
import { createImage } from './image'
import { RecordedMessageBox } from './message-box'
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
    return [{ id: 'screen:0:0', name: 'Entire screen', thumbnail: createImage({ empty: true }) }]
  }

  notificationsSupported(): boolean {
    return true
  }

  showMessageBox(options: MessageBoxOptions): Promise<{ response: number }> {
    return new Promise((resolve) => {
      const box = new RecordedMessageBox(options, (response) => resolve({ response }))
      this.messageBoxes.push(box)
      if (this.isPlayed) return
      // Nobody sees the box, so it is told here and closes as if it had been dismissed.
      console.info(`[message] ${[options.message, options.detail].filter(Boolean).join(' ')}`)
      box.press(options.cancelId ?? options.buttons.length - 1)
    })
  }

  createTray(image: NativeImage): Tray {
    const tray = new RecordedTray(image, () => this.trays.delete(tray))
    this.trays.add(tray)
    return tray
  }
}
