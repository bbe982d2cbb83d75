import { spawn } from 'node:child_process'

import { Emitter, PreventableEvent } from '../emitter'
import type {
  AboutPanelOptions,
  Application,
  ApplicationEvents,
  ApplicationFacts,
  MenuItem,
} from '../runtime'
import type { BrowserProcess } from './browser-process'
import { registerDeepLinkClient } from './deep-link-client'
import { takeInstanceLock } from './instance-lock'
import { allItems } from './menu-items'
import type { DesktopSystem } from './system'
import type { ChromiumWindow } from './window'

/** The engine writes its data down before it goes, unless it takes longer than this. */
const BROWSER_END_LIMIT_MS = 5_000

export interface ApplicationContext {
  facts: ApplicationFacts
  env: NodeJS.ProcessEnv
  commandLine: string[]
  hasDisplay: boolean
  system: DesktopSystem
  windows: () => ChromiumWindow[]
  endGuests: () => Promise<void>
  onMenu: (menu: MenuItem[]) => void
}

export class ChromiumApplication extends Emitter<ApplicationEvents> implements Application {
  readonly switches: [name: string, value: string][] = []
  #releaseLock: (() => void) | null = null
  #browser: BrowserProcess | null = null
  #isReady = false
  #isEnding = false
  /** The command line with which the application starts again once it has ended. */
  #next: string[] | null = null
  #settleReady: { resolve: () => void; reject: (error: Error) => void } | null = null
  readonly #whenReady = new Promise<void>((resolve, reject) => (this.#settleReady = { resolve, reject }))

  constructor(private readonly context: ApplicationContext) {
    super()
    for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const)
      process.on(signal, () => (this.#isEnding ? this.exit(1) : this.quit()))
  }

  /** From now on, the application and the browser end together. */
  attach(browser: BrowserProcess): void {
    this.#browser = browser
    void browser.ended.then((reason) => this.browserEnded(`The browser has ended (${reason}).`))
  }

  becomeReady(): void {
    this.#isReady = true
    this.#settleReady?.resolve()
  }

  isReady(): boolean {
    return this.#isReady
  }

  whenReady(): Promise<void> {
    return this.#whenReady
  }

  setName(): void {} // nothing of the system's shows it

  setAppUserModelId(): void {} // only Windows' own taskbar would read it

  requestSingleInstanceLock(): boolean {
    const { facts, commandLine } = this.context
    this.#releaseLock ??= takeInstanceLock(facts.userDataPath, commandLine, (other) => {
      // Who starts the application while it ends wants it to run.
      if (this.#isEnding) this.#next = other
      else this.emit('second-instance', other)
    })
    return this.#releaseLock !== null
  }

  setAsDefaultProtocolClient(scheme: string, executable?: string, args?: string[]): void {
    const { facts, env, commandLine, hasDisplay } = this.context
    // What lies inside an AppImage is gone while it doesn't run.
    const own = env.APPIMAGE ? [env.APPIMAGE] : commandLine.slice(0, 2)
    const command = executable ? [executable, ...(args ?? [])] : own
    // Only desktops on Linux are told by a file; elsewhere an installer registers schemes.
    if (facts.platform === 'linux' && hasDisplay) registerDeepLinkClient(scheme, command, facts.homePath, env)
  }

  appendSwitch(name: string, value: string): void {
    this.switches.push([name, value])
  }

  setAboutPanelOptions(options: AboutPanelOptions): void {
    this.context.system.aboutPanel = options
  }

  setBadgeCount(count: number): void {
    this.context.system.badge = count
  }

  setDockIcon(): void {} // the browser has its own

  setApplicationMenu(menu: MenuItem[]): void {
    const { system } = this.context
    system.menu = menu
    for (const item of allItems(menu)) if (item.role === 'about') item.click = () => system.showAboutPanel()
    this.context.onMenu(menu)
  }

  quit(): void {
    if (this.#isEnding) return
    const event = new PreventableEvent()
    this.emit('before-quit', event)
    if (event.prevented) return
    this.#isEnding = true
    for (const window of this.context.windows()) window.close()
    if (this.context.windows().length > 0) {
      // A window stays, and with it the application.
      this.#isEnding = false
      return
    }
    void this.#end(0)
  }

  refuseStart(reason: string): void {
    console.error(`Orvel can't start. ${reason}`)
    this.exit(1)
  }

  exit(code: number): void {
    this.#releaseLock?.()
    this.#browser?.kill('SIGTERM')
    if (this.#next) this.#startAgain(this.#next)
    process.exit(code)
  }

  relaunch(): void {
    this.#next = this.context.commandLine
  }

  windowProcessIds(): number[] {
    return this.#browser?.pid ? [this.#browser.pid] : []
  }

  windowsClosed(): void {
    if (!this.#isEnding) this.emit('window-all-closed')
  }

  /** Without its browser the application shows nothing, so it ends in order. */
  browserEnded(reason: string): void {
    if (this.#isEnding) return
    this.#isEnding = true
    console.error(`[chromium] ${reason} The desktop application ends with it.`)
    if (!this.#isReady) this.#settleReady?.reject(new Error(reason))
    else void this.#end(1)
  }

  async #end(code: number) {
    this.emit('will-quit')
    this.#browser?.connection.end()
    let timer: NodeJS.Timeout | undefined
    const late = new Promise<void>((resolve) => (timer = setTimeout(resolve, BROWSER_END_LIMIT_MS)))
    await Promise.race([Promise.all([this.#browser?.ended, this.context.endGuests()]), late])
    clearTimeout(timer)
    this.#browser?.kill('SIGKILL')
    this.exit(code)
  }

  #startAgain(commandLine: string[]) {
    const { env } = this.context
    // The interpreter of an AppImage lies inside it, and is gone by then.
    const [program = process.execPath, ...args] = env.APPIMAGE
      ? [env.APPIMAGE, ...commandLine.slice(2)]
      : commandLine
    spawn(program, args, { stdio: 'ignore', detached: true, env }).unref()
  }
}
