import type { DesktopBridge } from '@host/bridge'

/** The members as a page may count on them: a host of another version may lack any. */
type Optional<Members> = {
  readonly [Name in keyof Members]?: Members[Name] extends (...args: never[]) => unknown
    ? Members[Name]
    : Optional<Members[Name]>
}
export type PageBridge = Optional<DesktopBridge>

declare global {
  // oxlint-disable-next-line no-var -- a global of the page, placed by the host before any script runs
  var desktopBridge: DesktopBridge | undefined
}

/** None in an ordinary browser. Read at each use: it costs nothing and tests may change it. */
export const desktopBridge = (): PageBridge | undefined => globalThis.desktopBridge

/** Also that of a link to a call, which opens in the call's window. */
const CALL_ROUTE = /^#\/(jam|j)\//

/**
 * For what the application has once, for the account of its main window: the agents, and the sites that show. Calls have
 * windows of their own, which may be another account's by now.
 */
export const mainWindowBridge = (): PageBridge | undefined =>
  CALL_ROUTE.test(globalThis.location?.hash ?? '') ? undefined : desktopBridge()

/** Whether the pages run inside the desktop host. */
export const isDesktopApp = (): boolean => desktopBridge() !== undefined

/** Where the system's window buttons stand in the top left corner of the page. */
export const isMacDesktopApp = (): boolean => desktopBridge()?.platform === 'darwin'

/** Whether the system draws its window buttons over the page: the desktop on Windows. */
export const usesTitleBarOverlay = (): boolean => desktopBridge()?.platform === 'win32'

/** How much of the page's top edge those buttons take from the right. */
export const titleBarOverlayInset =
  'calc(100vw - env(titlebar-area-x, 0px) - env(titlebar-area-width, 100vw))'
