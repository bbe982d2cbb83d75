/** The one window of the workspace interface: it hides instead of closing, and comes back on demand. */
import {
  bringForward,
  getAppIcon,
  macTitleBar,
  openRendererDevTools,
  sharedWebPreferences,
  WINDOW_BACKGROUND,
  WINDOWS_TITLEBAR_HEIGHT,
} from './app-windows'
import type { Host, MainWindowControl } from '../host'
import { attachWindowOpenHandler } from './navigation'
import { attachRendererConsole, attachRendererLoadLogging, loadRenderer } from '../renderer-protocol'
import type { DesktopWindow, WindowOptions } from '../runtime/runtime'

/**
 * Takes the host without its main window, because this is what builds the control for it. The
 * window itself lives in the closure and is reached through current().
 */
export function createMainWindowControl(host: Omit<Host, 'mainWindow'>): MainWindowControl {
  let mainWindow: DesktopWindow | null = null

  function createWindow(route?: string): DesktopWindow {
    // Callers may ask freely: a living window is returned as it is, and the route is then ignored.
    if (mainWindow && !mainWindow.isDestroyed()) return mainWindow
    const window = host.runtime.createWindow(mainWindowOptions(host))
    mainWindow = window
    window.on('ready-to-show', () => window.show())
    window.on('close', (event) => {
      // Whoever quits must set this flag before closing windows, or the close is turned into
      // hiding and the window stays alive.
      if (host.isQuitting) return
      event.preventDefault()
      window.hide()
    })
    window.on('closed', () => {
      // Only the window that is still the current one may clear the variable; a late event of an
      // earlier one would otherwise drop its successor.
      if (mainWindow !== window) return
      mainWindow = null
      host.browser?.onMainWindowGone()
    })
    window.page.on('did-navigate', () => host.browser?.viewport.onPageReplaced())
    attachWindowOpenHandler(host, window.page)
    attachRendererLoadLogging(window.page)
    attachRendererConsole(window.page)
    if (openRendererDevTools(host)) window.page.openDevTools()
    // Loading comes last, so that the listeners above are in place before the page begins to load.
    loadRenderer(host, window, route)
    return window
  }

  const control: MainWindowControl = {
    // A window may be destroyed before its closed event has cleared the variable, so that is
    // checked here as well.
    current: () => (mainWindow?.isDestroyed() ? null : mainWindow),
    createWindow,
    showMainWindow() {
      bringForward(createWindow())
    },
    navigateMainWindow(path) {
      const window = control.current()
      if (window) {
        // Only the page changes its route: a hidden window is not brought forward.
        host.bridge.push(window, 'onAppNavigate', path)
        return
      }
      // A push would be lost on a page that still loads, so the new window starts on the path.
      createWindow(path)
      control.showMainWindow()
    },
    sendAppCommand(command) {
      // Showing builds the window if there is none, so the push below has one to go to.
      control.showMainWindow()
      host.bridge.push(mainWindow, 'onAppCommand', command)
    },
  }
  return control
}

/**
 * The size is capped by the work area: 1920 × 1040 gives 1400 × 900, while 1280 × 800 gives 1280 ×
 * 800. It starts hidden, to be shown on its first paint or on demand.
 */
function mainWindowOptions(host: Omit<Host, 'mainWindow'>): WindowOptions {
  const { facts, system } = host.runtime
  const { platform } = facts
  const room = system.primaryWorkArea()
  return {
    width: Math.min(1400, room.width),
    height: Math.min(900, room.height),
    minWidth: 900,
    minHeight: 600,
    icon: getAppIcon(host.runtime),
    backgroundColor: WINDOW_BACKGROUND,
    show: false,
    ...(platform === 'darwin' && macTitleBar),
    ...(platform === 'win32' && {
      titleBarStyle: 'hidden',
      titleBarOverlay: { color: WINDOW_BACKGROUND, symbolColor: '#fafafa', height: WINDOWS_TITLEBAR_HEIGHT },
    }),
    webPreferences: sharedWebPreferences(host),
  }
}
