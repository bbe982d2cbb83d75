/**
 * What every subject of the host may use. `main.ts` builds it once and hands it to each subject's factory,
 * so a subject names what it needs and its tests bring their own.
 */
import type {
  NoticeArgs,
  NoticeName,
  PushName,
  PushValues,
  RequestAnswer,
  RequestArgs,
  RequestName,
} from './bridge'
import type { DesktopRuntime, DesktopWindow, Frame, NativeImage, Sender } from './runtime/runtime'

export interface Host {
  readonly runtime: DesktopRuntime
  readonly env: Readonly<Record<string, string | undefined>>
  /** True when the host runs unpackaged: a development run. */
  readonly isDev: boolean
  readonly bridge: HostBridge
  readonly mainWindow: MainWindowControl
  /** A quit is under way. Set by every quit path, never reset. */
  isQuitting: boolean
  /** The computer-use shutdown has begun; later quit requests pass through. */
  computerUseShutdownStarted: boolean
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
  /** Skips a window or frame that is gone. */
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
  showMainWindow(): void
  navigateMainWindow(path: string): void
  sendAppCommand(command: 'search' | 'toggle-sidebar' | 'toggle-browser' | 'go-back' | 'go-forward'): void
  getAppIcon(): NativeImage
}
