/** Electron's web views and storage partitions under the names of the runtime's interface. */
import type { EventEmitter } from 'node:events'

import { app, BrowserWindow, session, type WebContents, WebContentsView } from 'electron'

import type {
  ContentView,
  DownloadEvents,
  DownloadItem,
  GuestPage,
  GuestPageEvents,
  GuestServices,
  GuestView,
  GuestWindow,
  GuestWindowOptions,
  PageInput,
  Partition,
} from './guests'
import { macEditCommand } from './mac-edit-command'
import type { Remove } from './runtime'

/**
 * Finds our view from Electron's own, so that `children` of a content view returns the very object
 * that createView handed out. The keys are weak, so an entry goes once its view is no longer used.
 */
const adapted = new WeakMap<Electron.View, GuestView>()
/**
 * The opposite direction, needed because Electron's content view accepts only its own views.
 * createView fills it, so a view given to addChildView or removeChildView must come from there.
 */
const platformViews = new WeakMap<GuestView, Electron.WebContentsView>()
/** The page that keeps a place for the view. */
const pagesAround = new WeakMap<GuestView, WebContents>()
/**
 * One adapter a name. adaptPartition keeps a flag and adds a listener to the application, so a
 * second adapter for the same storage would hold a flag that disagrees with the first.
 */
const partitions = new Map<string, Partition>()

/**
 * The preferences shared by tabs, windows and the windows that pages open. The partition decides
 * which session, and so which cookies and storage, the page uses.
 */
const isolated = (partition: string) => ({
  partition,
  contextIsolation: true,
  nodeIntegration: false,
  sandbox: true,
  webSecurity: true,
})

export const electronGuests: GuestServices = {
  createView({ partition }) {
    // An agent that goes elsewhere takes no keys from what the user writes meanwhile.
    const webPreferences = { ...isolated(partition), focusOnNavigation: false }
    const platformView = new WebContentsView({ webPreferences })
    // Without a size a page lays out nothing, and agents work in tabs that nobody has looked at yet.
    platformView.setBounds({ x: 0, y: 0, width: 1280, height: 800 })
    const view: GuestView = {
      page: adaptGuest(platformView.webContents, partition),
      // Sizes come in the pixels of the surrounding page. Until addChildView has recorded that
      // page, the zoom counts as 1. It is read at each call, so a later change of zoom takes
      // effect only when the bounds are set again.
      setBounds({ x, y, width, height }) {
        // The pixels of a page that is zoomed in are larger than those of its window.
        const zoom = pagesAround.get(view)?.getZoomFactor() ?? 1
        // At a zoom of 1.25, an x of 101 becomes 126.25 and then 126, and a width of 333 becomes
        // 416.
        const inWindow = (length: number) => Math.round(length * zoom)
        platformView.setBounds({
          x: inWindow(x),
          y: inWindow(y),
          width: inWindow(width),
          height: inWindow(height),
        })
      },
      setVisible: (visible) => platformView.setVisible(visible),
    }
    // Both maps are filled before the view is returned, since contentViewOf relies on them as soon
    // as the host adds the view to a window.
    adapted.set(platformView, view)
    platformViews.set(view, platformView)
    return view
  },
  createWindow(options): GuestWindow {
    const window = new BrowserWindow(windowOptions(options))
    return {
      page: adaptGuest(window.webContents, options.partition),
      on: (name, listener) => void window.on(name, listener),
      destroy: () => window.destroy(),
    }
  },
  // Asking twice for a name gives the same object, with its handlers and its shown or hidden
  // state.
  partition(name) {
    const known = partitions.get(name) ?? adaptPartition(session.fromPartition(name))
    partitions.set(name, known)
    return known
  },
}

export const contentViewOf = (window: Electron.BrowserWindow): ContentView => ({
  get children() {
    // Views that createView didn't make have no entry, and the empty array drops them from the
    // list.
    return window.contentView.children.flatMap((child) => adapted.get(child) ?? [])
  },
  addChildView(view) {
    // Adding the view to another window replaces the record, so setBounds then follows the zoom of
    // the new page. Removing the view leaves the record as it is.
    pagesAround.set(view, window.webContents)
    window.contentView.addChildView(platformViews.get(view)!)
  },
  removeChildView: (view) => window.contentView.removeChildView(platformViews.get(view)!),
})

/**
 * The partition is taken out of the options because Electron expects it within webPreferences.
 * Those come last, so nothing among the options can replace the isolated ones.
 */
const windowOptions = ({ partition, ...options }: GuestWindowOptions) => ({
  ...options,
  webPreferences: isolated(partition),
})

/** One listener of Electron's, whose typed events have no common form. */
function hear<Args extends unknown[]>(
  emitter: unknown,
  name: string,
  listener: (...args: Args) => void,
): Remove {
  const source = emitter as EventEmitter
  source.on(name, listener as (...args: unknown[]) => void)
  // Removal works by identity: `off` must get the same function that `on` got. A caller that wraps
  // its listener can therefore only remove it through this returned function.
  return () => void source.off(name, listener as (...args: unknown[]) => void)
}

/** Such windows, and those that they open in turn, belong to the sites' partition too. */
function openWindowsBeside(contents: WebContents, partition: string) {
  // Each window opened from these contents goes through this function again, so the partition is
  // passed down to any depth. Electron keeps one open handler for each contents: a page that sets
  // its own replaces this one, but the 'did-create-window' listener stays and still reaches the
  // windows opened then.
  const overrideBrowserWindowOptions = { webPreferences: isolated(partition) }
  contents.setWindowOpenHandler(() => ({ action: 'allow', overrideBrowserWindowOptions }))
  contents.on('did-create-window', ({ webContents }) => openWindowsBeside(webContents, partition))
}

/**
 * Serves views and windows alike. Every call builds a new page object with its own search state
 * and adds its own listeners to the contents, so it should run once for each contents.
 */
function adaptGuest(contents: WebContents, partition: string): GuestPage {
  openWindowsBeside(contents, partition)
  const on = <Args extends unknown[]>(
    name: string,
    listener: (event: Electron.Event, ...args: Args) => void,
  ) => hear(contents, name, listener)
  // The type asks for an entry for every event of the interface, so adding one there fails to
  // compile until it is translated here. Each entry turns Electron's arguments into the listener's
  // and returns the function that ends the listening.
  const events: { [Name in keyof GuestPageEvents]: (listener: GuestPageEvents[Name]) => Remove } = {
    'page-title-updated': (tell) => on('page-title-updated', (_, title: string) => tell(title)),
    'page-favicon-updated'(tell) {
      // One listener of the host's hangs on two events of Electron's, so its removal has to undo
      // both.
      const removes = [
        on('page-favicon-updated', (_, icons: string[]) => tell(icons)),
        // Nothing is said of a page that has none, and only those of the web always have one.
        on('did-navigate', (_, url: string) => {
          // Going to about:blank tells an empty list at once, which clears the icon of the page
          // before. For an https address nothing is told here, and the icon event brings the list.
          if (!/^https?:/.test(url)) tell([])
        }),
      ]
      return () => removes.forEach((remove) => remove())
    },
    'audio-state-changed': (tell) => on('audio-state-changed', () => tell()),
    'did-start-loading': (tell) => on('did-start-loading', () => tell()),
    'did-stop-loading': (tell) => on('did-stop-loading', () => tell()),
    'did-navigate': (tell) => on('did-navigate', (_, url: string) => tell(url)),
    'did-navigate-in-page': (tell) =>
      on('did-navigate-in-page', (_, url: string, isMainFrame: boolean) => {
        // Frames within the page also change their addresses in place, and theirs must not be
        // taken for the page's.
        if (isMainFrame) tell(url)
      }),
    'did-fail-load': (tell) =>
      on('did-fail-load', (_, code: number, description: string, url: string, isMainFrame: boolean) =>
        tell({ code, description, url, isMainFrame }),
      ),
    'found-in-page': (tell) => on('found-in-page', (_, result: Electron.Result) => tell(result)),
    'context-menu': (tell) => on('context-menu', (_, params: Electron.ContextMenuParams) => tell(params)),
    'before-input-event': (tell) =>
      on('before-input-event', (event, { type, key, meta, control, alt }: Electron.Input) =>
        tell(event, { type: type === 'keyUp' ? 'keyUp' : 'keyDown', key, meta, control, alt }),
      ),
    'console-message': (tell) =>
      on('console-message', (event) => {
        // The details are read from the event object itself, and the cast gives them their types.
        const { level, message, sourceId, lineNumber } =
          event as Electron.Event<Electron.WebContentsConsoleMessageEventParams>
        tell({ level, message, source: sourceId, line: lineNumber })
      }),
    destroyed: (tell) => on('destroyed', () => tell()),
  }
  // Electron leaves the page empty.
  on('did-fail-load', (_, _code: number, reason: string, url: string, isMainFrame: boolean) => {
    // The frame may be gone or have moved on before the script runs. That is ignored, as listeners
    // of 'did-fail-load' are told of the failure in any case. A failed frame within the page
    // leaves the page as it is.
    if (isMainFrame) contents.mainFrame.executeJavaScript(tellingFailure(url, reason)).catch(() => {})
  })
  const { navigationHistory } = contents
  // The text last searched for, by which findInPage tells a new search from a step to the next
  // match. Navigating and stopFindInPage both reset it, because the matches are gone by then and
  // the same text has to be searched from the beginning.
  let searched = ''
  on('did-navigate', () => (searched = ''))
  return {
    id: contents.id,
    debugger: {
      isAttached: () => contents.debugger.isAttached(),
      attach(version) {
        // Attaching comes first, as commands need an attached debugger. If it throws, the caller
        // gets the error and no command is sent.
        contents.debugger.attach(version)
        // A dialog can only be answered where it was announced.
        void contents.debugger.sendCommand('Page.enable')
      },
      sendCommand: (method, params) => contents.debugger.sendCommand(method, params),
      // The name isn't looked at: every listener hears 'message', and gets the method and its
      // parameters without the event.
      on: (_, listener) =>
        hear(contents.debugger, 'message', (_event: unknown, method: string, params: unknown) =>
          listener(method, params),
        ),
    },
    on: (name, listener) => events[name](listener),
    getURL: () => contents.getURL(),
    getTitle: () => contents.getTitle(),
    isLoading: () => contents.isLoading(),
    isCurrentlyAudible: () => contents.isCurrentlyAudible(),
    isDestroyed: () => contents.isDestroyed(),
    canGoBack: () => navigationHistory.canGoBack(),
    canGoForward: () => navigationHistory.canGoForward(),
    getZoomFactor: () => contents.getZoomFactor(),
    // `wanted` is the form data that setWindowOpenHandler gave to its handler. Handing it back
    // here lets a form meant for a new window be sent from another page. Without it, sentForm adds
    // nothing to the request.
    loadURL: (url, wanted) =>
      void contents.loadURL(url, sentForm(wanted as Electron.PostBody | undefined)).catch(() => {}), // the page's events tell
    reload: () => contents.reload(),
    goBack: () => navigationHistory.goBack(),
    goForward: () => navigationHistory.goForward(),
    close: () => contents.close(),
    setZoomFactor: (factor) => contents.setZoomFactor(factor),
    // Searching for "cat" starts a search, so Electron gets findNext: true. Asking again for "cat"
    // with findNext gets false and moves to the next match. Changing the text to "cats" starts
    // anew, even if the caller asked for the next match.
    findInPage(text, { findNext, ...options }) {
      // Electron gives this name to the beginning of a search.
      const isNew = !findNext || text !== searched
      searched = text
      return contents.findInPage(text, { ...options, findNext: isNew })
    },
    stopFindInPage() {
      searched = ''
      contents.stopFindInPage('clearSelection')
    },
    openDevTools: () => contents.openDevTools({ mode: 'detach' }),
    isDevToolsOpened: () => contents.isDevToolsOpened(),
    inspectElement: (x, y) => contents.inspectElement(x, y),
    // The page's own method of that name waits until it has loaded, which some pages never have.
    async executeJavaScript(script, userGesture) {
      // The wrapped script answers with an object that holds either a value or an error, so a
      // script that throws still resolves here, and its message can be read.
      const outcome = await contents.mainFrame.executeJavaScript(tellingErrors(script), userGesture)
      const { value, error } = outcome as { value?: unknown; error?: string }
      // The check is for undefined and not for truth, so an error with an empty message still
      // throws. Only the message survives the way out of the page, not the error's class or stack.
      if (error !== undefined) throw new Error(error)
      return value
    },
    async capturePage({ maxSide, quality }) {
      const image = await contents.capturePage()
      // A page may have nothing to capture, and the caller must be ready for null.
      if (image.isEmpty()) return null
      const { width, height } = image.getSize()
      // The longer side decides, and a picture is never enlarged. With a maxSide of 1280, 2560 by
      // 1600 gives a factor of 0.5 and so 1280 by 800, while 800 by 600 gives 1 and stays as it
      // is.
      const factor = Math.min(1, maxSide / Math.max(width, height))
      // Keeps a very narrow picture from losing a side: a length of 1 at a factor of 0.25 would
      // round to 0.
      const side = (length: number) => Math.max(1, Math.round(length * factor))
      const fitted =
        factor < 1 ? image.resize({ width: side(width), height: side(height), quality: 'good' }) : image
      return fitted.toJPEG(quality)
    },
    sendInputEvent: (event) => sendInput(contents, event),
    // Replaces the handler that openWindowsBeside set on these contents. The caller's handler
    // returns the options of the window to allow, or nothing to refuse it. The partition among
    // those options decides the new window's storage.
    setWindowOpenHandler: (handler) =>
      contents.setWindowOpenHandler(({ url, features, postBody }) => {
        const options = handler({ url, features, wanted: postBody })
        return options
          ? { action: 'allow', overrideBrowserWindowOptions: windowOptions(options) }
          : { action: 'deny' }
      }),
  }
}

/** Gives the empty page of a site that can't be reached its name and a sentence. One that was only stopped stays. */
const tellingFailure = (url: string, reason: string): string => `(() => {
  if (location.protocol !== 'chrome-error:') return
  const tell = () => {
    document.title = ${JSON.stringify(URL.canParse(url) ? new URL(url).host : url)}
    document.documentElement.style = 'color-scheme: light dark; font: 1rem system-ui; padding: 3rem'
    document.body.textContent = document.title + ${JSON.stringify(` can't be reached (${reason}).`)}
  }
  if (document.readyState === 'loading') addEventListener('DOMContentLoaded', tell)
  else tell()
})()`

/** Electron promises to tell that something went wrong in the page, but not what. */
const tellingErrors = (expression: string): string => `(async () => {
  try { return { value: await (${expression}\n) } }
  catch (error) { return { error: String(error?.message ?? error) } }
})()`

/**
 * A form with files needs its boundary in the header, or the server can't split the body:
 * "multipart/form-data; boundary=x". Other forms name their type alone.
 */
const sentForm = (body?: Electron.PostBody): Electron.LoadURLOptions =>
  body
    ? {
        postData: body.data,
        extraHeaders: `Content-Type: ${body.contentType}${body.boundary ? `; boundary=${body.boundary}` : ''}`,
      }
    : {}

/** Pages ask with each move whether a button is down, and end a drag without one. */
const heldButtons = new WeakMap<WebContents, 'left' | 'middle' | 'right'>()

function sendInput(contents: WebContents, event: PageInput): void {
  /** Electron counts the pixels of the view, which hold fewer of a page that is zoomed in. */
  const inView = ({ x, y }: { x: number; y: number }) => {
    // At a zoom of 1.5, the point 100, 40 of the page is sent as 150, 60. The zoom is read for
    // each event, so it may change between two of them.
    const zoom = contents.getZoomFactor()
    return { x: Math.round(x * zoom), y: Math.round(y * zoom) }
  }
  switch (event.type) {
    case 'mouseWheel':
      // Here the wheel turns the other way.
      contents.sendInputEvent({
        ...event,
        ...inView(event),
        deltaX: -event.deltaX,
        deltaY: -event.deltaY,
      })
      break
    case 'char':
      contents.sendInputEvent(event)
      break
    case 'keyDown':
    case 'keyUp': {
      const known = ['shift', 'control', 'alt', 'meta'] as const
      // Other modifiers are dropped, and an event without any gives an empty list.
      const modifiers = known.filter((name) => event.modifiers?.includes(name))
      // Electron's names of the arrow keys lack the prefix: "ArrowLeft" is sent as "Left". Other
      // keys keep their names.
      const keyCode = event.keyCode.replace(/^Arrow/i, '')
      contents.sendInputEvent({ type: event.type, keyCode, modifiers })
      // The key alone neither sends a form nor breaks a line.
      if (event.type === 'keyDown' && /^enter$/i.test(keyCode))
        contents.sendInputEvent({ type: 'char', keyCode: '\r', modifiers })
      // The command is the name of a method of the contents, called after the key itself was sent.
      // It is chosen from the original event, whose key still has its full name.
      const command = macEditCommand(event)
      if (command) contents[command]()
      break
    }
    default: {
      // The order matters. A press is noted before the lookup below, so it already carries
      // "leftbuttondown", as do the moves that follow. A release is forgotten before the lookup,
      // so it carries none. A press that names no button counts as the left one.
      if (event.type === 'mouseDown') heldButtons.set(contents, event.button ?? 'left')
      if (event.type === 'mouseUp') heldButtons.delete(contents)
      const held = heldButtons.get(contents)
      contents.sendInputEvent({
        ...event,
        ...inView(event),
        ...(held && { modifiers: [`${held}buttondown`] }),
      })
    }
  }
}

function adaptPartition(storage: Electron.Session): Partition {
  // Shared by showWindows and the listener below, so that windows opened while the partition is
  // hidden are hidden as well.
  let areShown = true
  // Sessions are compared by identity. Tabs are views and not windows, so they are not among those
  // that showWindows and clearStorageData go through.
  const isOwn = ({ webContents }: Pick<BrowserWindow, 'webContents'>) => webContents.session === storage
  app.on('browser-window-created', (_, window) => {
    if (!areShown && isOwn(window)) window.hide()
  })
  return {
    showWindows(shown) {
      areShown = shown
      for (const window of BrowserWindow.getAllWindows().filter(isOwn)) {
        // Shows the window without taking the focus from the one in use.
        if (shown) window.showInactive()
        else window.hide()
      }
    },
    async clearStorageData() {
      // The windows go first, so that their pages can't write again what is being cleared.
      // `destroy` doesn't ask the page, which could otherwise refuse to close. The three steps
      // then run in turn, and one that fails rejects the call and skips the rest.
      for (const window of BrowserWindow.getAllWindows().filter(isOwn)) window.destroy()
      await storage.clearStorageData()
      await storage.clearAuthCache()
      await storage.clearCache()
    },
    setPermissionRequestHandler: (handler) =>
      storage.setPermissionRequestHandler((contents, permission, answer, details) => {
        // Only requests for camera or microphone carry an origin and media types. For the other
        // kinds the list is empty and the origin is worked out below.
        const {
          requestingUrl,
          securityOrigin,
          mediaTypes = [],
        } = details as Electron.MediaAccessPermissionRequest
        // The first that is there counts: the stated origin, then that of the requesting address,
        // then that of the page's own address.
        const requestingOrigin = securityOrigin ?? originOf(requestingUrl || contents.getURL())
        // A handler whose promise rejects counts as a refusal, so that the page always gets an
        // answer to it.
        handler({ permission, requestingOrigin, mediaTypes }).then(answer, () => answer(false))
      }),
    setPermissionCheckHandler: (handler) =>
      storage.setPermissionCheckHandler((_, permission) => handler(permission)),
    on: (name, listener) => void storage.on(name, (_, item) => listener(adaptDownload(item))),
  }
}

const originOf = (url: string) => (URL.canParse(url) ? new URL(url).origin : '')

const adaptDownload = (item: Electron.DownloadItem): DownloadItem => ({
  on(name, listener) {
    // The event is dropped and the state passed on. The cast treats every listener as one that
    // takes a state, and those that take none ignore it.
    hear(item, name, (_: unknown, state: never) => (listener as DownloadEvents['updated'])(state))
  },
  getFilename: () => item.getFilename(),
  getURL: () => item.getURL(),
  getSavePath: () => item.getSavePath(),
  getTotalBytes: () => item.getTotalBytes(),
  getReceivedBytes: () => item.getReceivedBytes(),
  cancel: () => item.cancel(),
})
