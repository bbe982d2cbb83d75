/** The desktop runtime on users' machines: each ability is handed on to Electron, which gave it its name. */
import { mkdirSync } from 'node:fs'
import { resolve } from 'node:path'
import { pathToFileURL } from 'node:url'

import {
  app,
  BrowserWindow,
  clipboard,
  desktopCapturer,
  dialog,
  ipcMain,
  Menu,
  nativeImage,
  nativeTheme,
  net,
  Notification,
  protocol,
  screen,
  session,
  shell,
  systemPreferences,
  Tray,
} from 'electron'

import type { Hearing } from './electron-events'
import { electronGuests } from './electron-guests'
import type { Reply } from './electron-transport'
import { createElectronUpdateClient } from './electron-updates'
import { createElectronWindow, electronImage, frameOf, pageOf, senderOf, windowOf } from './electron-windows'
import type {
  Application,
  ApplicationEvents,
  ApplicationFacts,
  AutoUpdateClient,
  DefaultSession,
  DesktopRuntime,
  Ipc,
  MenuItem,
  NotificationEvents,
  PageScheme,
  Platform,
  SystemServices,
} from './runtime'

/**
 * Limits what a kill can lose to roughly the last two seconds. This covers the default session,
 * not the partitions of guests. The timer is unreferenced, so it doesn't keep the process alive by
 * itself.
 */
const STORAGE_FLUSH_INTERVAL_MS = 2_000

/** Left alone, the engine writes what pages store down to a minute late, and a killed application loses it. */
void app
  .whenReady()
  .then(() => setInterval(() => session.defaultSession.flushStorageData(), STORAGE_FLUSH_INTERVAL_MS).unref())

/** Except on macOS, a single "&" of a label is taken for the mark of its access key, and not shown. */
const asWritten = (item: MenuItem): MenuItem => ({
  ...item,
  ...(item.label && { label: item.label.replaceAll('&', '&&') }),
  ...(item.submenu && { submenu: item.submenu.map(asWritten) }),
})

/**
 * Outside macOS, "Cut & Paste" is passed as "Cut && Paste" and so appears as it was written, in
 * submenus too. Every menu of the runtime is built here, so callers must not double the sign
 * themselves.
 */
const menuOf = (template: MenuItem[]) =>
  Menu.buildFromTemplate(process.platform === 'darwin' ? template : template.map(asWritten))

/**
 * Made when autoUpdater is first read and then kept, so the host's listeners and settings all meet
 * in one client, and a run that never looks for updates creates none.
 */
let updateClient: AutoUpdateClient | undefined

/**
 * The facts are read at once, and in a development run this moves the data folder. The runtime
 * therefore has to be created before anything uses that folder.
 */
export const createElectronRuntime = (appRoot: string): DesktopRuntime => ({
  facts: readFacts(appRoot),
  app: application,
  scheme,
  ipc,
  session: defaultSession,
  system,
  guests: electronGuests,
  get autoUpdater() {
    return (updateClient ??= createElectronUpdateClient())
  },
  createWindow: createElectronWindow,
  windows: () => BrowserWindow.getAllWindows().map(windowOf),
  createTray(image) {
    const tray = new Tray(electronImage(image))
    return {
      on: (name, listener) => void tray.on(name, () => listener()),
      setToolTip: (text) => tray.setToolTip(text),
      setContextMenu: (template) => tray.setContextMenu(menuOf(template)),
      destroy: () => tray.destroy(),
    }
  },
  createNotification({ icon, ...options }) {
    const notification = new Notification({ ...options, ...(icon && { icon: electronImage(icon) }) })
    const events: Hearing<NotificationEvents> = {
      click: (listener) => notification.on('click', () => listener()),
      close: (listener) => notification.on('close', () => listener()),
      failed: (listener) => notification.on('failed', (_, error) => listener(error)),
    }
    return {
      on: (name, listener) => events[name](listener),
      show: () => notification.show(),
      close: () => notification.close(),
    }
  },
  createImage: (path) => nativeImage.createFromPath(path),
})

function readFacts(appRoot: string): ApplicationFacts {
  // In a development run Electron is started with the application's script as its argument. The
  // launcher below pairs the two, with the script's path made absolute, so that they work from
  // another folder. It is null for an application that starts by itself.
  const script = process.argv[1]
  if (!app.isPackaged) {
    // A development run has data of its own, so it can run beside the installed application.
    const folder = `${app.getPath('userData')}-dev`
    // The folder is made before Electron is pointed at it, and `recursive` also accepts one that
    // exists. The userDataPath below is read after the move and so names the new folder. A second
    // call would begin from the moved path and add "-dev" once more, so this runs once a process.
    mkdirSync(folder, { recursive: true })
    app.setPath('userData', folder)
  }
  return {
    platform: process.platform as Platform,
    arch: process.arch,
    systemVersion: process.getSystemVersion(),
    isPackaged: app.isPackaged,
    version: app.getVersion(),
    appRoot,
    resourcesPath: process.resourcesPath,
    logsPath: app.getPath('logs'),
    userDataPath: app.getPath('userData'),
    homePath: app.getPath('home'),
    versions: {
      runtime: process.versions.electron,
      engine: process.versions.chrome,
      script: process.versions.v8,
    },
    launcher: process.defaultApp && script ? { executable: process.execPath, script: resolve(script) } : null,
  }
}

/**
 * Electron's windows and contents are turned into the host's own objects before a listener sees
 * them. Where the event itself is passed on, as for 'before-quit' and 'open-url', the listener can
 * prevent what Electron would do.
 */
const applicationEvents: Hearing<ApplicationEvents> = {
  'second-instance': (listener) => app.on('second-instance', (_, commandLine) => listener(commandLine)),
  'open-url': (listener) => app.on('open-url', (event, url) => listener(event, url)),
  activate: (listener) => app.on('activate', () => listener()),
  'browser-window-focus': (listener) =>
    app.on('browser-window-focus', (_, window) => listener(windowOf(window))),
  'web-contents-created': (listener) =>
    app.on('web-contents-created', (_, contents) => listener(pageOf(contents))),
  'before-quit': (listener) => app.on('before-quit', (event) => listener(event)),
  'window-all-closed': (listener) => app.on('window-all-closed', () => listener()),
  'will-quit': (listener) => app.on('will-quit', () => listener()),
}

const application: Application = {
  on: (name, listener) => applicationEvents[name](listener),
  isReady: () => app.isReady(),
  whenReady: () => app.whenReady(),
  setName: (name) => app.setName(name),
  setAppUserModelId: (id) => app.setAppUserModelId(id),
  requestSingleInstanceLock: () => app.requestSingleInstanceLock(),
  setAsDefaultProtocolClient: (name, executable, args) =>
    void app.setAsDefaultProtocolClient(name, executable, args),
  // The pages reach a service on this machine, as any application may. Only the last list of features counts.
  appendSwitch: (name, value) =>
    app.commandLine.appendSwitch(
      name,
      name === 'disable-features' ? `LocalNetworkAccessChecks,${value}` : value,
    ),
  setAboutPanelOptions: (options) => app.setAboutPanelOptions(options),
  setBadgeCount: (count) => void app.setBadgeCount(count),
  // Electron has a dock on macOS only, and elsewhere this does nothing.
  setDockIcon: (image) => app.dock?.setIcon(electronImage(image)),
  setApplicationMenu: (template) => Menu.setApplicationMenu(menuOf(template)),
  quit: () => app.quit(),
  refuseStart(reason) {
    console.error(reason)
    // The box holds the process until the user closes it, so the reason can be read before the
    // exit. `exit` then ends the application without 'before-quit' or 'will-quit', so no listener
    // of those can hold it up or clean up.
    dialog.showErrorBox("Orvel can't start", reason)
    app.exit(1)
  },
  exit: (code) => app.exit(code),
  relaunch: () => app.relaunch(),
  // The main process owns the native windows, even though other processes draw their pages.
  windowProcessIds: () => [process.pid],
}

/**
 * Electron takes the privileges only before the application is ready and in a single call, while
 * `handle` belongs after that moment.
 */
const scheme: PageScheme = {
  registerPrivileged: (name) =>
    protocol.registerSchemesAsPrivileged([
      {
        scheme: name,
        privileges: { standard: true, secure: true, supportFetchAPI: true, corsEnabled: true, stream: true },
      },
    ]),
  handle: (name, handler) => protocol.handle(name, handler),
  // The conversion escapes signs that mean something in an address: a "#" in a file's name becomes
  // "%23" and doesn't cut the path short.
  fetchFile: (path) => net.fetch(pathToFileURL(path).href),
}

const ipc: Ipc = {
  handle: (name, handler) =>
    ipcMain.handle(name, async (event, ...args): Promise<Reply> => {
      try {
        // The await has to stay within the try: without it, a handler's rejected promise would
        // escape the catch and reach Electron as a thrown error.
        return { answer: await handler(senderOf(event), ...args) }
      } catch (error) {
        // Only the message travels, and the page's transport throws a new error with it. A thrown
        // value that is no error is turned into text.
        return { failure: error instanceof Error ? error.message : String(error) }
      }
    }),
  on: (name, listener) => void ipcMain.on(name, (event, ...args) => listener(senderOf(event), ...args)),
}

/** Electron has its default session only once it is ready, so each call asks for it anew. */
const defaultSession: DefaultSession = {
  // One handler answers both Electron's silent checks and the pages' requests, so the two agree.
  // It has to decide at once, without a promise. A check may come without contents, and then the
  // handler gets the requesting origin instead of a full address, so it must cope with both forms.
  setPermissionHandler(handler) {
    session.defaultSession.setPermissionCheckHandler((contents, kind, requestingOrigin) =>
      handler(kind, contents?.getURL() ?? requestingOrigin),
    )
    session.defaultSession.setPermissionRequestHandler((contents, kind, answer) =>
      answer(handler(kind, contents.getURL())),
    )
  },
  // The host sees its own kind of frame, or null if there is none. Of the source it chooses, only
  // the id and the name are passed back to Electron.
  setDisplayMediaRequestHandler: (handler, options) =>
    session.defaultSession.setDisplayMediaRequestHandler(
      ({ frame }, answer) =>
        handler(frame && frameOf(frame), (source) =>
          answer(source && { video: { id: source.id, name: source.name } }),
        ),
      options,
    ),
}

const system: SystemServices = {
  fetch: (url, options) => net.fetch(url, options),
  openExternal: (url) => shell.openExternal(url),
  beep: () => shell.beep(),
  primaryWorkArea: () => screen.getPrimaryDisplay().workArea,
  captureSources: (thumbnailSize) =>
    desktopCapturer.getSources({ types: ['screen', 'window'], thumbnailSize }),
  notificationsSupported: () => Notification.isSupported(),
  showMessageBox: (options, owner) => {
    // The host's window is found again by its id. If it is gone by now, the box opens without an
    // owner.
    const window = owner && BrowserWindow.fromId(owner.id)
    return window ? dialog.showMessageBox(window, options) : dialog.showMessageBox(options)
  },
  popupMenu(template, { window: owner, x, y, onClosed }) {
    const window = (owner && BrowserWindow.fromId(owner.id)) ?? undefined
    // The pixels of a page that is zoomed in are larger than those of its window.
    const zoom = window?.webContents.getZoomFactor() ?? 1
    // A missing position stays undefined, and the menu then opens at the pointer. At a zoom of
    // 1.25, an x of 200 becomes 250.
    const inWindow = (length?: number) => (length === undefined ? undefined : Math.round(length * zoom))
    menuOf(template).popup({ window, x: inWindow(x), y: inWindow(y), callback: onClosed })
  },
  writeClipboard: (text) => clipboard.writeText(text),
  showItemInFolder: (path) => shell.showItemInFolder(path),
  // Electron resolves with a message when the opening fails. It is dropped here, so the caller
  // doesn't learn of it.
  openPath: (path) => void shell.openPath(path),
  shouldUseDarkColors: () => nativeTheme.shouldUseDarkColors,
  onThemeChange: (listener) => void nativeTheme.on('updated', () => listener()),
  getMediaAccessStatus: (kind) => systemPreferences.getMediaAccessStatus(kind),
  askForMediaAccess: (kind) => systemPreferences.askForMediaAccess(kind),
}
