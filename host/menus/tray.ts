/** The tray, where the application lives on while its main window is closed, and what the pages tell it. */
import { join } from 'node:path'

import { updateCallbacks } from './app-menu'
import type { AppUpdaterState, TrayMenuData } from '../bridge'
import type { Host } from '../host'
import { requestQuit } from '../quit'
import type { DesktopRuntime, NativeImage } from '../runtime/runtime'
import { APP_NAME } from '../settings'
import { buildTrayMenuTemplate, type TrayCallbacks } from './tray-menu'

export type TrayController = ReturnType<typeof createTrayController>

/**
 * Keeps the last menu data, unread count and updater state in its closure. Each setter replaces
 * one of them and rebuilds the whole menu and tooltip, so the setters may be called in any order
 * and the tray still shows the latest of all three.
 */
export function createTrayController(host: Host) {
  const { runtime, mainWindow } = host
  const callbacks: TrayCallbacks = {
    showMainWindow: () => mainWindow.showMainWindow(),
    navigate: (path) => mainWindow.navigateMainWindow(path),
    quit: () => requestQuit(host),
    updates: updateCallbacks(host),
  }
  // Empty lists let the first rebuild() below draw a menu before any page has sent its data.
  let data: TrayMenuData = { agents: [], projects: [] }
  let unreadCount = 0
  let update: AppUpdaterState | null = null

  const tray = runtime.createTray(loadTrayImage(runtime))
  // On macOS a click opens the menu.
  if (runtime.facts.platform !== 'darwin') tray.on('click', callbacks.showMainWindow)

  function rebuild() {
    tray.setContextMenu(buildTrayMenuTemplate({ data, callbacks, update }))
    tray.setToolTip(unreadCount > 0 ? `${APP_NAME} (${unreadCount} unread)` : APP_NAME)
  }
  rebuild()

  return {
    setMenuData({ agents, projects, ...rest }: TrayMenuData): void {
      // The former data is replaced, not merged: an optional field that a page leaves out this
      // time is gone.
      data = { agents: listOf(agents), projects: listOf(projects), ...rest }
      rebuild()
    },
    setUnreadCount(count: number): void {
      unreadCount = wholeCount(count)
      rebuild()
    },
    setUpdateState(state: AppUpdaterState): void {
      update = state
      rebuild()
    },
    getUnreadCount: () => unreadCount,
    rebuild,
    destroy: () => tray.destroy(),
  }
}

/** The pages may leave a list out. */
const listOf = <Item>(list: Item[]): Item[] => (Array.isArray(list) ? list : [])

/**
 * NaN falls to 0 through the "|| 0", 4.7 becomes 4, and -2 is raised to 0.
 */
const wholeCount = (count: number): number => Math.max(0, Math.floor(count) || 0)

function loadTrayImage(runtime: DesktopRuntime): NativeImage {
  const image = runtime.createImage(resolveTrayIconPath(runtime))
  // An image that didn't load goes back as it is, without a resize.
  if (image.isEmpty()) return image
  const isMac = runtime.facts.platform === 'darwin'
  const side = isMac ? 18 : 16
  const sized = image.resize({ width: side, height: side })
  // The menu bar colours it.
  if (isMac) sized.setTemplateImage(true)
  return sized
}

/** The first file that loads; without any, the first. */
function resolveTrayIconPath(runtime: DesktopRuntime): string {
  const { isPackaged, resourcesPath, appRoot } = runtime.facts
  // The order is the preference: the resources of a packaged application come before the files
  // under appRoot.
  const candidates = [
    ...(isPackaged ? ['logo-sq-transparent-150.png', 'icon.ico'] : []).map((name) =>
      join(resourcesPath, name),
    ),
    ...[
      'public/logo-sq-transparent-150.png',
      'public/logo-sq-black-500.png',
      'public/app-icon.png',
      'dist/logo-sq-transparent-150.png',
      'dist/app-icon.png',
    ].map((name) => join(appRoot, name)),
  ]
  // Loads one candidate after another until one isn't empty; loadTrayImage then loads that file
  // again. The appRoot paths are added unconditionally, so candidates[0] exists even when the
  // application isn't packaged.
  return candidates.find((path) => !runtime.createImage(path).isEmpty()) ?? candidates[0]!
}

/** Wherever the system shows how much is unread. */
export function setUnreadBadge({ runtime, trayController }: Host, count: number): void {
  // There may be no tray controller; the badge is set all the same. Both ways lead through
  // wholeCount, so tooltip and badge agree on the number.
  trayController?.setUnreadCount(count)
  runtime.app.setBadgeCount(wholeCount(count))
}

export function registerTrayIpc(host: Host): void {
  const { bridge } = host
  bridge.trustedHandle('setTrayMenuData', (_, data) =>
    host.trayController?.setMenuData(data ?? { agents: [], projects: [] }),
  )
  bridge.trustedHandle('setTrayUnreadCount', (_, count) =>
    setUnreadBadge(host, typeof count === 'number' ? count : 0),
  )
  // start() ends a running session itself before it begins the new one, so a page can switch
  // sessions without sending an empty one in between.
  bridge.trustedHandle('setTrayNovuSession', (_, session) =>
    session ? host.novuBackground?.start(session) : host.novuBackground?.stop(),
  )
  // Only a plain "false" turns these off.
  bridge.trustedHandle('setDesktopNotificationsEnabled', (_, enabled) => {
    // A missing value therefore counts as enabled. The cast makes the comparison look at what
    // really arrived, not at the declared type.
    host.desktopNotificationsEnabled = (enabled as unknown) !== false
  })
  bridge.trustedHandle('setRendererVisible', (_, visible) => {
    host.rendererVisible = (visible as unknown) !== false
  })
}
