/** The tray, where the application lives on while its main window is closed, and what the pages tell it. */
import { getAppIcon } from './app-windows'
import type { TrayMenuData } from './bridge'
import type { Host } from './host'
import { requestQuit } from './quit'

export interface TrayController {
  setMenuData(data: TrayMenuData): void
  setUnreadCount(count: number): void
  destroy(): void
}

export function createTrayController(host: Host): TrayController {
  const tray = host.runtime.createTray(getAppIcon(host.runtime))
  tray.setToolTip(host.runtime.app.getName())
  tray.setContextMenu([
    { label: 'Open Orvel', click: () => host.mainWindow.showMainWindow() },
    { label: 'Quit', click: () => requestQuit(host) },
  ])
  return { setMenuData() {}, setUnreadCount() {}, destroy: () => tray.destroy() }
}

/**
 * The tray gets the count as it came, and the badge a cleaned one. Without a tray the badge is
 * still set.
 */
export function setUnreadBadge(host: Host, count: number): void {
  host.trayController?.setUnreadCount(count)
  // A count that is not a number falls to 0 through the ||, and the maximum stops negatives: 3.7
  // shows 3, -2 shows 0.
  host.runtime.app.setBadgeCount(Math.max(0, Math.floor(count) || 0))
}

/**
 * The handlers look up the tray and the background session on the host at the time of each call,
 * so both may be created or replaced after registration.
 */
export function registerTrayIpc(host: Host): void {
  const { bridge } = host
  bridge.trustedHandle('setTrayMenuData', (_, data) => host.trayController?.setMenuData(data))
  bridge.trustedHandle('setTrayUnreadCount', (_, count) => setUnreadBadge(host, count))
  // A null session is the page's way to end the background work.
  bridge.trustedHandle('setTrayNovuSession', (_, session) =>
    session ? host.novuBackground?.start(session) : host.novuBackground?.stop(),
  )
  // Only null or undefined falls back to true; an explicit false is kept.
  bridge.trustedHandle('setDesktopNotificationsEnabled', (_, enabled) => {
    host.desktopNotificationsEnabled = enabled ?? true
  })
  bridge.trustedHandle('setRendererVisible', (_, visible) => {
    host.rendererVisible = visible ?? true
  })
}
