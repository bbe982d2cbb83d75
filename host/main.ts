/**
 * The start of the desktop host, from top to bottom: what runs while it loads, what runs once the runtime is
 * ready, and how it ends. Nothing here is waited for.
 */
import { chmodSync, mkdirSync } from 'node:fs'
import { join } from 'node:path'

import { installAppMenu } from './menus/app-menu'
import { aboutPanelIconPath, getAppIcon, isOnScreen } from './windows/app-windows'
import { registerBrowserIpc } from './browser/browser-ipc'
import { registerCallWindows } from './windows/call-windows'
import { registerChromeNativeIpc } from './chrome-native/chrome-native-ipc'
import { installChromeNativeHost } from './chrome-native/install'
import { registerComputerUseIpc } from './computer-use/computer-use-ipc'
import { reloadCrashedPage } from './windows/crash-reload'
import { registerDeepLinks } from './deep-links'
import { createHost, type Host } from './host'
import { createLocalAgents } from './agents/local-agent'
import { installFileLogging } from './main-log'
import { guardRendererNavigation, openExternalIfAllowed } from './windows/navigation'
import { openInboxNotification, registerNotifications } from './notifications/notifications'
import { createNovuBackground } from './notifications/novu-background'
import { registerProjectRequests } from './projects/project-requests'
import { registerQuitSequence } from './quit'
import { registerRendererProtocol, RENDERER_SCHEME } from './renderer-protocol'
import { registerRingtone } from './notifications/ringtone'
import type { DesktopRuntime } from './runtime/runtime'
import { installScreenShare } from './windows/screen-share'
import { installSessionPermissions } from './session-permissions'
import { APP_NAME, ownershipNotice, WEBSITE_URL } from './settings'
import { storageProblem } from './storage-room'
import { registerTitleBarOverlay } from './windows/title-bar-overlay'
import { createTrayController, registerTrayIpc, setUnreadBadge } from './menus/tray'
import { registerUpdaterIpc, setupAppUpdater } from './updates/updates'

/**
 * What the process that starts the host has to supply: its environment, the arguments among which
 * a deep link may stand, and the preload script.
 */
export interface Launch {
  env: Readonly<Record<string, string | undefined>>
  commandLine: string[]
  /** The built script that gives the pages their bridge, in the form that the runtime takes. */
  preload: string
}

/**
 * Runs through without waiting and returns before a window exists. A running instance or a storage
 * problem ends it early, and then neither deep links, logging nor the quit sequence are set up.
 */
export function startHost(runtime: DesktopRuntime, { env, commandLine, preload }: Launch): void {
  const { app, facts } = runtime
  // The browser engine reads its switches as it starts, so a runtime that is already ready gets
  // none.
  if (!app.isReady()) {
    // Calls never negotiate H.265.
    app.appendSwitch('disable-features', 'WebRtcAllowH265Send,WebRtcAllowH265Receive')
    // A frame that isn't allowed to can't take the keyboard from the page around it.
    app.appendSwitch('enable-features', 'BlockingFocusWithoutUserActivation')
  }
  const host = createHost({ runtime, env, preload })
  // Stands before the log and the folders are touched, because the running instance is using the
  // same ones. Another instance is no failure, hence exit code 0.
  if (!app.requestSingleInstanceLock()) {
    app.exit(0)
    return
  }

  const problem = storageProblem(facts.userDataPath)
  if (problem) {
    app.refuseStart(problem)
    return
  }

  // Before readiness, so that a link from the command line is already waiting when the first page
  // asks for one.
  registerDeepLinks(host, commandLine)
  // Precedes closeAgentFolder so that its warning reaches the file too. If the file can't be
  // opened, the console stays as it was and the start goes on.
  installFileLogging(join(facts.logsPath, 'main.log'))
  closeAgentFolder(facts.homePath)
  runtime.scheme.registerPrivileged(RENDERER_SCHEME)
  // Listening starts before a window is built, so the main window's page is guarded from its
  // creation as well.
  app.on('web-contents-created', (page) => {
    guardRendererNavigation(host, page)
    reloadCrashedPage(host, page)
  })
  host.localAgents = createLocalAgents(host)
  app.setName(APP_NAME)
  if (facts.platform === 'win32') app.setAppUserModelId('com.orvel.app')

  // The second function handles a runtime that fails to become ready. An error thrown by
  // whenReady(host) passes it by and lands in the catch below, which logs it. Both ways end with
  // code 1.
  app
    .whenReady()
    .then(
      () => whenReady(host),
      () => app.exit(1), // the runtime has told why
    )
    .catch((error) => {
      console.error('[host] the start failed:', error)
      app.exit(1)
    })
  // Promise callbacks run after the current code, so this is in place before whenReady(host)
  // begins, even if the runtime is ready already.
  registerQuitSequence(host)
}

/** Agents work there on the user's files, which no other user of the machine has to read. */
function closeAgentFolder(home: string): void {
  const folder = join(home, '.orvel')
  try {
    mkdirSync(folder, { recursive: true })
    // Needed besides mkdirSync, which accepts an existing folder but leaves its permissions alone.
    chmodSync(folder, 0o700)
  } catch (error) {
    console.warn(`[host] ${folder} stays as it is: ${(error as Error).message}`)
  }
}

/**
 * The part of the start that needs a ready runtime. It registers what the pages call and builds
 * the window near the end, so that a page finds its handlers when it first asks. Whatever throws
 * here directly ends the app through the catch in startHost.
 */
function whenReady(host: Host): void {
  const { runtime, bridge, mainWindow } = host
  const { app, facts } = runtime

  registerRendererProtocol(runtime)
  app.setAboutPanelOptions({
    applicationName: APP_NAME,
    applicationVersion: facts.version,
    copyright: ownershipNotice(new Date().getFullYear()),
    website: WEBSITE_URL,
    ...(facts.platform !== 'darwin' && { iconPath: aboutPanelIconPath(runtime) }),
  })
  installScreenShare(host)
  registerChromeNativeIpc(host)
  // Not waited for, so the window may be up before the installation ends. The catch gives a thrown
  // error the same shape as a reported failure, and one place logs both without stopping the
  // start.
  void installChromeNativeHost(host)
    .catch((error: Error) => ({ success: false as const, error: error.message }))
    .then((installed) =>
      installed.success
        ? console.log(`[chrome-native] host installed for extensions ${installed.extensionIds.join(', ')}`)
        : console.warn('[chrome-native] install skipped/failed:', installed.error),
    )

  bridge.trustedHandle('openExternal', (_, url) => openExternalIfAllowed(runtime, url))
  installSessionPermissions(host)
  registerNotifications(host)
  registerRingtone(host)
  registerTitleBarOverlay(host)
  bridge.trustedHandle('focusWindow', () => mainWindow.showMainWindow())
  registerTrayIpc(host)
  registerCallWindows(host)
  registerProjectRequests(host)

  if (facts.platform === 'darwin') app.setDockIcon(getAppIcon(runtime))
  host.trayController = createTrayController(host)
  registerUpdaterIpc(host)
  setupAppUpdater(host)
  // The menu reads the updater's state while it is built, so it comes after the updater's setup.
  // Later changes show once a new menu is installed.
  installAppMenu(host)
  // The last three members are functions so that the icon, visibility and setting are read when
  // asked for, not frozen at the start. Visible means both that the page counts as visible and
  // that the window is on the screen.
  host.novuBackground = createNovuBackground({
    runtime,
    onUnreadCount: (count) => setUnreadBadge(host, count),
    onNotificationClick: (notificationId) => openInboxNotification(host, notificationId),
    getIcon: () => getAppIcon(runtime),
    isWindowVisible: () => host.rendererVisible && isOnScreen(mainWindow.current()),
    isDesktopEnabled: () => host.desktopNotificationsEnabled,
  })

  registerBrowserIpc(host)
  const computerUse = registerComputerUseIpc(host)
  void computerUse.initComputerUse()
  // Permissions can change in the system's settings while another application is in front, so they
  // are read again when a window gets the focus.
  app.on('browser-window-focus', () => void computerUse.refreshComputerUsePermissions())

  mainWindow.createWindow()
  // On macOS a click on the dock icon arrives as this event, also when the window is hidden.
  app.on('activate', () => mainWindow.showMainWindow())
  console.log('[host] started')
}
