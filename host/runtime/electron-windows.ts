/** Electron's windows, pages and frames under the names of the runtime's interface. */
import { BrowserWindow, type WebContents, type WebFrameMain } from 'electron'

import { type Hearing, listen } from './electron-events'
import { contentViewOf } from './electron-guests'
import type {
  DesktopWindow,
  Frame,
  NativeImage,
  Page,
  PageEvents,
  Sender,
  WindowEvents,
  WindowOptions,
} from './runtime'

/**
 * Weak keys let an adapter go together with Electron's window, so nothing has to be removed when
 * one closes.
 */
const windows = new WeakMap<Electron.BrowserWindow, DesktopWindow>()
/**
 * More than a cache: adaptPage sets an open handler on the contents, so adapting the same ones
 * twice would overwrite the handler that the host has set since.
 */
const pages = new WeakMap<WebContents, Page>()

/** Every image of the runtime is Electron's own. */
export const electronImage = (image: NativeImage): Electron.NativeImage =>
  image as unknown as Electron.NativeImage

export const createElectronWindow = (options: WindowOptions): DesktopWindow =>
  windowOf(new BrowserWindow(electronOptions(options)))

/**
 * The caller's webPreferences are kept, but the three set after them win whatever the caller asks
 * for. An absent icon is left out altogether and not passed as undefined.
 */
const electronOptions = ({
  icon,
  webPreferences,
  ...options
}: WindowOptions): Electron.BrowserWindowConstructorOptions => ({
  ...options,
  ...(icon && { icon: electronImage(icon) }),
  webPreferences: { ...webPreferences, contextIsolation: true, nodeIntegration: false, sandbox: true },
})

/** One object a window and one a page, so that the host can compare them. */
export function windowOf(window: Electron.BrowserWindow): DesktopWindow {
  const known = windows.get(window)
  if (known) return known
  const adapted = adaptWindow(window)
  windows.set(window, adapted)
  return adapted
}

/**
 * The first call for some contents changes them, since adaptPage then refuses new windows. Later
 * calls only look the page up.
 */
export function pageOf(contents: WebContents): Page {
  const known = pages.get(contents)
  if (known) return known
  const adapted = adaptPage(contents)
  pages.set(contents, adapted)
  return adapted
}

function adaptWindow(window: Electron.BrowserWindow): DesktopWindow {
  const events: Hearing<WindowEvents> = {
    'ready-to-show': (listener) => window.on('ready-to-show', () => listener()),
    // The event goes along, so that the listener can prevent the closing.
    close: (listener) => window.on('close', (event) => listener(event)),
    closed: (listener) => window.on('closed', () => listener()),
    focus: (listener) => window.on('focus', () => listener()),
    blur: (listener) => window.on('blur', () => listener()),
  }
  return {
    id: window.id,
    page: pageOf(window.webContents),
    contentView: contentViewOf(window),
    on: (name, listener) => events[name](listener),
    show: () => window.show(),
    showInactive: () => window.showInactive(),
    // In full screen on macOS the window hides only after this call has returned, once it has left
    // its space. Until then isVisible may still say true.
    hide() {
      if (process.platform === 'darwin' && window.isFullScreen()) {
        // Its space would stay on display, empty and black.
        window.once('leave-full-screen', () => window.hide())
        // The listener above is set before this starts the change. It listens once, so leaving
        // full screen later on doesn't hide the window.
        window.setFullScreen(false)
      } else {
        window.hide()
      }
    },
    focus: () => window.focus(),
    restore: () => window.restore(),
    close: () => window.close(),
    isVisible: () => window.isVisible(),
    isMinimized: () => window.isMinimized(),
    isDestroyed: () => window.isDestroyed(),
    setTitleBarOverlay: (overlay) => window.setTitleBarOverlay(overlay),
    setAlwaysOnTop: (onTop, level) => window.setAlwaysOnTop(onTop, level),
    // Electron would take the whole application out of the Dock of macOS for it.
    setVisibleOnAllWorkspaces: (visible, options) =>
      window.setVisibleOnAllWorkspaces(visible, { ...options, skipTransformProcessType: true }),
  }
}

function adaptPage(contents: WebContents): Page {
  // A page opens no windows until the host sets a handler of its own, which replaces this one.
  contents.setWindowOpenHandler(() => ({ action: 'deny' }))
  const events: Hearing<PageEvents> = {
    'did-navigate': (listener) => contents.on('did-navigate', () => listener()),
    'did-finish-load': (listener) => contents.on('did-finish-load', () => listener()),
    'did-fail-load': (listener) =>
      contents.on('did-fail-load', (_, code, description, url, isMainFrame) =>
        listener({ code, description, url, isMainFrame }),
      ),
    'console-message': (listener) =>
      contents.on('console-message', ({ level, message, sourceId, lineNumber }) =>
        listener({ level, message, source: sourceId, line: lineNumber }),
      ),
    'will-navigate': (listener) => contents.on('will-navigate', (event) => listener(event, event.url)),
    'will-redirect': (listener) =>
      contents.on('will-redirect', (event) => {
        // Redirects of frames within the page are not reported. The event goes along for the main
        // frame, so that the listener can stop the redirect.
        if (event.isMainFrame) listener(event, event.url)
      }),
    'render-process-gone': (listener) =>
      contents.on('render-process-gone', (_, { reason, exitCode }) => listener({ reason, exitCode })),
    'did-create-window': (listener) => contents.on('did-create-window', (child) => listener(windowOf(child))),
    destroyed: (listener) => contents.on('destroyed', () => listener()),
  }
  return {
    id: contents.id,
    on: (name, listener) => listen(listener, events[name]),
    getURL: () => contents.getURL(),
    isDestroyed: () => contents.isDestroyed(),
    // The promise is handed on, so the caller has to deal with a load that fails.
    loadURL: (url) => contents.loadURL(url),
    reload: () => contents.reload(),
    openDevTools: () => contents.openDevTools(),
    send: (name, ...values) => contents.send(name, ...values),
    setWindowOpenHandler: (handler) =>
      contents.setWindowOpenHandler(({ url }) => {
        // The host's handler sees the address alone. A refusal is returned as it is. For a window
        // that is allowed, the options go through electronOptions, so it gets the same fixed
        // webPreferences as one that the host creates.
        const answer = handler(url)
        return answer.action === 'deny'
          ? answer
          : { action: 'allow', overrideBrowserWindowOptions: electronOptions(answer.options) }
      }),
  }
}

/**
 * The page is the same object that the host knows from its window, so the two can be compared. The
 * frame is null when Electron no longer has it, for example after it navigated away, and a handler
 * that checks the sender must expect that.
 */
export const senderOf = (event: { sender: WebContents; senderFrame: WebFrameMain | null }): Sender => ({
  page: pageOf(event.sender),
  frame: event.senderFrame && frameOf(event.senderFrame),
})

/**
 * Unlike pages, frames get a new object at each call, so comparing two of them by identity says
 * nothing. The address is read when asked for and follows the frame's navigation.
 */
export const frameOf = (frame: WebFrameMain): Frame => ({
  get url() {
    return frame.url
  },
  send: (name, ...values) => frame.send(name, ...values),
  // `frame.ipc` hears this frame's messages and not those of others on the same channel.
  once: (name, listener) => void frame.ipc.once(name, (_, ...values) => listener(...values)),
})
