/**
 * What every subject of the host may use. `main.ts` builds it once and hands it to each subject's factory,
 * so a subject names what it needs and its tests bring their own.
 */
import type { AppUpdater } from './updates/app-updater'
import type {
  AppCommand,
  NoticeArgs,
  NoticeName,
  PushName,
  PushValues,
  RequestAnswer,
  RequestArgs,
  RequestName,
} from './bridge'
import type { ComputerUse } from './computer-use/computer-use'
import type { BrowserMcpServer } from './browser/agent/mcp-server'
import type { BrowserManager } from './browser/browser-manager'
import { createHostBridge } from './ipc-trust'
import type { LocalAgents } from './agents/local-agent'
import { createMainWindowControl } from './windows/main-window'
import type { NovuBackground } from './notifications/novu-background'
import type { DesktopRuntime, DesktopWindow, Frame, Sender } from './runtime/runtime'
import type { TrayController } from './menus/tray'

export interface Host {
  readonly runtime: DesktopRuntime
  readonly env: Readonly<Record<string, string | undefined>>
  /** True when the host runs unpackaged: a development run. */
  readonly isDev: boolean
  /** The built script that gives the pages their bridge, in the form that the runtime takes. */
  readonly preload: string
  readonly bridge: HostBridge
  readonly mainWindow: MainWindowControl
  /** A quit is under way. Set by every quit path, never reset. */
  isQuitting: boolean
  /** The computer-use shutdown has begun; later quit requests pass through. */
  computerUseShutdownStarted: boolean
  /** What the pages last said: may the background inbox notify, and does a page show? */
  desktopNotificationsEnabled: boolean
  rendererVisible: boolean
  /** None before the start has reached them; the quit paths stop them and set them back to none. */
  localAgents: LocalAgents | null
  appUpdater: AppUpdater | null
  trayController: TrayController | null
  novuBackground: NovuBackground | null
  browser: BrowserManager | null
  browserAgents: Pick<BrowserMcpServer, 'service' | 'getInfo' | 'forget' | 'stop'> | null
  computerUse: ComputerUse | null
  /** Keeps telling Chrome's side that the application runs. */
  presenceTimer: NodeJS.Timeout | undefined
}

/** The only ways in which a bridge member is served and a push is sent. */
export interface HostBridge {
  trustedHandle<Name extends RequestName>(
    name: Name,
    handler: (
      sender: Sender,
      ...args: RequestArgs<Name>
    ) => RequestAnswer<Name> | Promise<RequestAnswer<Name>>,
  ): void
  trustedOn<Name extends NoticeName>(
    name: Name,
    handler: (sender: Sender, ...args: NoticeArgs<Name>) => void,
  ): void
  /** Skips a window that is gone. */
  push<Name extends PushName>(
    target: DesktopWindow | Frame | null | undefined,
    name: Name,
    ...values: PushValues<Name>
  ): void
  pushToAll<Name extends PushName>(name: Name, ...values: PushValues<Name>): void
}

export interface MainWindowControl {
  /** The live main window, or none. */
  current(): DesktopWindow | null
  /** The live main window, built when there is none. */
  createWindow(route?: string): DesktopWindow
  showMainWindow(): void
  navigateMainWindow(path: string): void
  sendAppCommand(command: AppCommand): void
}

export function createHost({ runtime, env, preload }: Pick<Host, 'runtime' | 'env' | 'preload'>): Host {
  const isDev = !runtime.facts.isPackaged
  const host = {
    runtime,
    env,
    isDev,
    preload,
    bridge: createHostBridge({ runtime, isDev }),
    isQuitting: false,
    computerUseShutdownStarted: false,
    desktopNotificationsEnabled: true,
    rendererVisible: true,
    localAgents: null,
    appUpdater: null,
    trayController: null,
    novuBackground: null,
    browser: null,
    browserAgents: null,
    computerUse: null,
    presenceTimer: undefined,
  }
  return Object.assign(host, { mainWindow: createMainWindowControl(host) })
}
