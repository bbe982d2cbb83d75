/** The application menu, as it stands now. */
import { buildAppMenuTemplate, type UpdateCallbacks } from './app-menu-template'
import { openRendererDevTools } from '../windows/app-windows'
import type { Host } from '../host'
import { openExternalIfAllowed } from '../windows/navigation'
import { requestQuit } from '../quit'
import { APP_NAME } from '../settings'
import { checkForUpdatesInteractive, installUpdateNow, openUpdateDownload } from '../updates/update-actions'

/** Whoever changes what the menu shows installs a new one. */
export function installAppMenu(host: Host): void {
  const { runtime, mainWindow, appUpdater } = host
  const template = buildAppMenuTemplate({
    platform: runtime.facts.platform,
    appName: APP_NAME,
    update: appUpdater?.getState() ?? null,
    showDevTools: openRendererDevTools(host),
    callbacks: {
      ...updateCallbacks(host),
      navigate: (path) => mainWindow.navigateMainWindow(path),
      command: (command) => mainWindow.sendAppCommand(command),
      openExternal: (url) => openExternalIfAllowed(runtime, url),
      quit: () => requestQuit(host),
    },
  })
  runtime.app.setApplicationMenu(template)
}

/** What the update item does, in this menu and in the tray's. */
export const updateCallbacks = (host: Host): UpdateCallbacks => ({
  checkForUpdates: () => void checkForUpdatesInteractive(host),
  installUpdate: () => void installUpdateNow(host),
  openUpdateDownload: () => openUpdateDownload(host),
})
