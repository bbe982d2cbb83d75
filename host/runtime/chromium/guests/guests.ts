/** Guest pages: each storage partition has a browser of its own, which nobody sees; windows draw its pages. */
import { randomUUID } from 'node:crypto'
import { join } from 'node:path'

import type { GuestServices, GuestWindowOptions } from '../../guests'
import type { CreatedPage, SystemServices } from '../../runtime'
import type { Attachment } from '../connection'
import { GuestBrowser, type GuestBrowserContext, refusePage } from './guest-browser'
import { type Attendants, attendToPage } from './guest-attendance'
import { ChromiumGuestPage, OpenedWindow, type ToolsWindow } from './guest-page'
import { ChromiumGuestView } from './guest-view'
import { ChromiumGuestWindow } from './guest-windows'
import { serveGuestTools } from './guest-tools'
import { PictureServer } from '../picture-server'

interface GuestsContext
  extends Attendants, Pick<GuestBrowserContext, 'executable' | 'switches' | 'downloads'> {
  userDataPath: string
  onPageCreated: (page: CreatedPage) => void
  colors: Pick<SystemServices, 'shouldUseDarkColors' | 'onThemeChange'>
}

/** A window that a page opens by itself, where the host has no wish about it. */
const UNASKED_WINDOW = { width: 1100, height: 800, minWidth: 480, minHeight: 360, backgroundColor: '#ffffff' }

/**
 * Each way to a page goes through the same steps: the partition's browser is found or made, a page
 * is created in it, and a view with its own picture feed is put around it. Windows add a host
 * window that the view fills.
 */
export class ChromiumGuests implements GuestServices {
  readonly #browsers = new Map<string, GuestBrowser>()
  readonly #pictures = new PictureServer()
  /**
   * One name for all pages made here. Without its dashes the random part is 32 hexadecimal digits,
   * so the whole can stand as an identifier in a script.
   */
  readonly #binding = `orvel${randomUUID().replaceAll('-', '')}`
  /**
   * Counts down, so pages get -1, -2 and so on, and no number comes twice.
   */
  #lastId = 0

  constructor(private readonly context: GuestsContext) {
    context.colors.onThemeChange(() => {
      for (const { pages } of this.#browsers.values()) for (const page of pages) page.recolor()
    })
  }

  partition(name: string): GuestBrowser {
    const known = this.#browsers.get(name)
    if (known) return known
    // The browser gets the context without the user data path, which only serves to build its
    // profile folder.
    const { userDataPath, ...context } = this.context
    // The partition "persist:shop" is kept in partitions/shop. A slash in a name becomes %2F, so
    // it makes no further folder.
    const browser = new GuestBrowser({
      ...context,
      profile: join(userDataPath, 'partitions', encodeURIComponent(name.replace(/^persist:/, ''))),
      onOpened: (opener, attachment) => this.#opened(name, opener, attachment),
    })
    this.#browsers.set(name, browser)
    return browser
  }

  createView({ partition }: { partition: string }): ChromiumGuestView {
    return this.#viewOf(this.#createPage(partition))
  }

  createWindow(options: GuestWindowOptions): ChromiumGuestWindow {
    return this.#showWindow(this.#createPage(options.partition), options)
  }

  /** Before there is any view. */
  start(): Promise<void> {
    return this.#pictures.start()
  }

  async end(): Promise<void> {
    this.#pictures.close()
    await Promise.all([...this.#browsers.values()].map((browser) => browser.end()))
  }

  #showWindow(page: ChromiumGuestPage, options: GuestWindowOptions): ChromiumGuestWindow {
    const { width, height } = options
    // The view's place will be "fill", which holds no numbers, so the page gets its first size
    // from the options. The scale of 1 holds until the window reports a size of its own.
    page.resize({ width, height, scale: 1 })
    const window = this.context.windows.create(options)
    // The options must name the partition in which the page was created, or the window is added to
    // another browser.
    this.partition(options.partition).addWindow(window)
    return new ChromiumGuestWindow(window, this.#viewOf(page), options)
  }

  #viewOf(page: ChromiumGuestPage): ChromiumGuestView {
    return new ChromiumGuestView(page, this.#pictures.createFeed())
  }

  #createPage(partition: string): ChromiumGuestPage {
    const browser = this.partition(partition)
    const page = new ChromiumGuestPage(--this.#lastId, {
      binding: this.#binding,
      permissions: browser.permissions,
      // Asked anew each time, so a recolored page gets the present theme.
      isDark: () => this.context.colors.shouldUseDarkColors(),
      showTools: (...shown) => this.#showTools(partition, ...shown),
      open: (url) => browser.open(url),
      closed: (closed) => browser.pages.delete(closed),
    })
    browser.pages.add(page)
    attendToPage(page, this.context, browser.permissions)
    page.on('link-beside', (url) => {
      // Null means that no window opens, undefined that the host has no wish and the defaults
      // apply; otherwise the answer holds the options.
      const answer = page.answerWindowOpen({ url, features: '' })
      if (answer !== null) this.createWindow({ partition, ...(answer ?? UNASKED_WINDOW) }).page.loadURL(url)
    })
    // Comes last, so whoever hears of the page finds it listed in its browser and already attended
    // to.
    this.context.onPageCreated(page)
    return page
  }

  async #showTools(partition: string, page: ChromiumGuestPage, attachment: Attachment): Promise<ToolsWindow> {
    // The server comes first, because its address is part of the URL that the tools' page loads.
    const tools = await serveGuestTools(attachment)
    const shown = this.createWindow({ ...UNASKED_WINDOW, partition, title: 'DevTools' })
    // Either side may go first. When the page is destroyed, the tools' window goes too; when that
    // window closes, the page forgets its tools, the watching stops and the server closes.
    const stopWatching = page.on('destroyed', () => shown.destroy())
    shown.on('closed', () => {
      page.tools = null
      stopWatching()
      tools.close()
    })
    shown.page.loadURL(tools.url)
    return { reveal: (element) => tools.reveal(element), focus: () => shown.window.focus() }
  }

  /** A page has opened a window, which stands still until the host has said what becomes of it. */
  #opened(partition: string, opener: ChromiumGuestPage, attachment: Attachment) {
    const { name, ...request } = opener.wantedWindow
    const opened = new OpenedWindow(attachment)
    // Pages that hold on to each other also wait for each other. A script's tab needs nothing but its address.
    const isScripts = /^(_blank)?$/.test(name) && !/\bno(opener|referrer)\b/.test(request.features)
    // An empty name or "_blank" without noopener or noreferrer counts as a script's tab, and the
    // host is not offered the opened window. A name such as "report", or the feature "noopener",
    // makes it offered.
    const answer = opener.answerWindowOpen({ ...request, wanted: isScripts ? undefined : opened })
    if (answer === null) {
      // By its name, what is sent there next would go to a tab that nobody sees.
      if (opened.isTaken) attachment.session.tell('Runtime.evaluate', { expression: `name = ''` })
      else refusePage(attachment)
      return
    }
    const page = this.#createPage(partition)
    // The partition stands last so that it wins over one in the answer: the page already lives in
    // this one.
    this.#showWindow(page, { ...(answer ?? UNASKED_WINDOW), partition })
    page.loadURL(request.url, opened)
  }
}
