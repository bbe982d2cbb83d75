/** What agents' tools do in the browser: in the very tabs that the user sees, and with the panel in view. */
import type { OperationResult } from '../bridge'
import { failure } from '../failure'
import type { GuestPage, PointerInput } from '../runtime/guests'
import type { ConsoleMessage } from '../runtime/runtime'
import { withinLimit } from '../time-limit'
import type { BrowserManager } from './browser-manager'
import { tabNotFound, titleOf } from './tabs'

/** A page whose script never ends answers nothing any more, and nobody may have to wait for it for good. */
const PAGE_LIMIT_MS = 30_000
/** In which a navigation that has just been started begins to show. */
const LOAD_GRACE_MS = 50

/**
 * url and title are taken when the target is resolved and do not follow a later navigation,
 * whereas page is the live page.
 */
export interface AgentTarget {
  profileId: string
  tabId: string
  page: GuestPage
  url: string
  title: string
}

interface TabLoadResult {
  timedOut: boolean
  url: string
  title: string
  isLoading: boolean
}

interface ConsoleMessageEntry {
  /** -1 for chatter, 0 for information, 1 for a warning, 2 for an error. */
  level: number
  message: string
  line: number
  sourceId: string
}

interface LiveNetworkRequest {
  url: string
  method: string
  type: string
  requestId: string
  source: 'cdp'
}

type MaybeId = string | null | undefined

const levels: Record<ConsoleMessage['level'], number> = { debug: -1, info: 0, warning: 1, error: 2 }

/**
 * Finds pages in two ways. Files, console, network, pictures and evaluateInTab go through
 * resolveAgentTarget, which falls back to the default profile and the active tab and may open
 * them; the pointer and waitForTabLoad go through #pageOf, which takes ids as they are, such as
 * those of an earlier target. Failures come back as values, except from cdpSend, whose errors
 * #onTarget turns into answers.
 */
export class AgentAutomation {
  constructor(private readonly browser: BrowserManager) {}

  /** Opens the profile where it is not open, and always asks the pages to show the browser. */
  resolveAgentTarget(profileId?: string | null, tabId?: string | null): OperationResult<AgentTarget> {
    const { profiles, tabs } = this.browser
    const wanted = (profileId ?? '').trim()
    const id = profiles.get(wanted)?.record.id ?? profiles.resolveProfileId(wanted)
    if (!id)
      return failure(
        wanted && wanted.toLowerCase() !== 'default'
          ? 'Profile not found'
          : 'No browser profile available. Create a browser profile in Orvel first.',
      )
    const profile = profiles.get(id)!
    // openProfile is also needed when tabs are open but another profile is the active one. Its
    // failure is passed on unchanged.
    if (profile.tabs.size === 0 || profiles.activeProfileId !== id) {
      const opened = this.browser.openProfile(id)
      if (!opened.success) return opened
    } else {
      this.browser.requestOpenPanel(id)
    }
    // Read after openProfile, because a list taken before it would miss the tabs that opening
    // brings back.
    const open = [...profile.tabs.values()]
    // An unknown or closed tab id is no error: the active tab takes its place, then the first one.
    // Callers that go on to the pointer must therefore use the tabId of the answer, not the one
    // they asked for.
    let tab = profile.tabs.get((tabId ?? '').trim()) ?? open.find(({ state }) => state.isActive) ?? open[0]
    if (!tab) {
      const created = tabs.createTab(id)
      if (!created.success) return created
      tab = tabs.getTab(id, created.tab.id)
    }
    if (!tab) return failure('No tab available')
    const { page } = tab.view
    if (page.isDestroyed()) return failure('Tab webContents destroyed')
    // The outcome is left aside: scripts need no debugger, and cdpSend tries again and throws if
    // it still fails.
    this.ensureDebuggerAttached(page)
    const { url, title } = tab.state
    return { success: true, profileId: id, tabId: tab.state.id, page, url, title }
  }

  /** The tab of exactly these ids; it opens nothing. */
  #pageOf(profileId: string, tabId: string): OperationResult<{ page: GuestPage }> {
    const page = this.browser.tabs.getTab(profileId, tabId)?.view.page
    if (!page) return tabNotFound
    return page.isDestroyed() ? failure('Tab destroyed') : { success: true, page }
  }

  /** Early: a dialog of the page can only be answered by who was there when it opened. */
  ensureDebuggerAttached(page: GuestPage): OperationResult {
    try {
      // The check makes the call repeatable, so a path can ask for the debugger without knowing
      // who did before. 1.3 is the protocol version.
      if (!page.debugger.isAttached()) page.debugger.attach('1.3')
      return { success: true }
    } catch (error) {
      console.error('[browser] ensureDebuggerAttached failed', error)
      return failure('Failed to attach debugger')
    }
  }

  /** The one operation here that throws: with the protocol's own message. */
  async cdpSend(page: GuestPage, method: string, params: object = {}): Promise<unknown> {
    const attached = this.ensureDebuggerAttached(page)
    if (!attached.success) throw new Error(attached.error)
    return withinLimit(
      page.debugger.sendCommand(method, params),
      PAGE_LIMIT_MS,
      `The page did not answer within ${PAGE_LIMIT_MS / 1000} seconds.`,
    )
  }

  // Waiting

  /** A time-out is an answer, not a failure. */
  async waitForTabLoad(
    profileId: string,
    tabId: string,
    { timeoutMs = 30_000, settleMs = 120 }: { timeoutMs?: number; settleMs?: number } = {},
  ): Promise<OperationResult<TabLoadResult>> {
    const found = this.#pageOf(profileId, tabId)
    if (!found.success) return found
    const { page } = found
    this.ensureDebuggerAttached(page)
    // Fixed once for both waits below, so a page that starts again wins no new time. A timeoutMs
    // of 100 gives 500.
    const deadline = Date.now() + Math.max(500, timeoutMs)
    const settle = Math.max(0, settleMs)
    // Reads the tab anew when called, since address and title may have changed during the wait. A
    // destroyed page is answered before anything else is asked of it.
    const answer = (timedOut: boolean) => {
      const state = this.browser.tabs.getTab(profileId, tabId)?.state
      if (page.isDestroyed())
        return { success: true, timedOut, url: '', title: '', isLoading: false } as const
      const url = page.getURL() || (state?.url ?? '')
      const title = titleOf(page, state?.title)
      return { success: true, timedOut, url, title, isLoading: page.isLoading() } as const
    }

    // A click may have started a navigation that does not show yet, and without this pause the old
    // page would pass for the loaded one.
    if (!page.isLoading()) await pause(LOAD_GRACE_MS)
    if (page.isDestroyed() || !page.isLoading()) {
      await pause(settle)
      return answer(false)
    }
    let hasStopped = await stopOrDeadline(page, deadline)
    // Settling starts after the stop and may end later than the deadline; a second wait then gets
    // 0 ms. With settleMs 0 the second look is skipped.
    if (hasStopped && settle > 0) {
      await pause(settle)
      // Some sites stop and start again at once.
      if (!page.isDestroyed() && page.isLoading()) hasStopped = await stopOrDeadline(page, deadline)
    }
    return answer(!hasStopped)
  }

  // The pointer

  sendTrustedClick(
    profileId: string,
    tabId: string,
    x: number,
    y: number,
    { clickCount = 1, button = 'left' }: { clickCount?: number; button?: PointerInput['button'] } = {},
  ): OperationResult {
    const at = { x: Math.round(x), y: Math.round(y) }
    // The move puts the pointer on the spot before the press. A double click is one press and
    // release with clickCount 2, not two pairs.
    return this.#send(profileId, tabId, 'Trusted click failed', [
      { type: 'mouseMove', ...at },
      { type: 'mouseDown', ...at, button, clickCount },
      { type: 'mouseUp', ...at, button, clickCount },
    ])
  }

  sendTrustedHover(profileId: string, tabId: string, x: number, y: number): OperationResult {
    const move = { type: 'mouseMove', x: Math.round(x), y: Math.round(y) } as const
    return this.#send(profileId, tabId, 'Hover failed', [move])
  }

  sendTrustedDrag(
    profileId: string,
    tabId: string,
    startX: number,
    startY: number,
    endX: number,
    endY: number,
    steps?: number,
  ): OperationResult {
    // The default sits inside the limits: 0, NaN and fractions between 0 and 1 become 12, but a
    // negative number is truthy and is raised to 2.
    const count = Math.min(40, Math.max(2, Math.floor(steps ?? 0) || 12))
    const start = { x: Math.round(startX), y: Math.round(startY) }
    const end = { x: Math.round(endX), y: Math.round(endY) }
    const press = { button: 'left', clickCount: 1 } as const
    const moves = Array.from({ length: count }, (_, index): PointerInput => {
      // Counting from index + 1 leaves out the start, already moved to, and makes the last part
      // exactly 1, so the release happens where the last move ended. From 0 to 100 in 4 steps: 25,
      // 50, 75, 100.
      const part = (index + 1) / count
      return {
        type: 'mouseMove',
        x: Math.round(start.x + (end.x - start.x) * part),
        y: Math.round(start.y + (end.y - start.y) * part),
      }
    })
    return this.#send(profileId, tabId, 'Trusted drag failed', [
      { type: 'mouseMove', ...start },
      { type: 'mouseDown', ...start, ...press },
      ...moves,
      { type: 'mouseUp', ...end, ...press },
    ])
  }

  /**
   * Success means that the events were handed over, not that the page did something with them. If
   * one throws, those before it stay sent. The parameter failure hides the imported function of
   * that name, so failedWith builds the answer.
   */
  #send(profileId: string, tabId: string, failure: string, events: PointerInput[]): OperationResult {
    const found = this.#pageOf(profileId, tabId)
    if (!found.success) return found
    try {
      for (const event of events) found.page.sendInputEvent(event)
      return { success: true }
    } catch (error) {
      return failedWith(error, failure)
    }
  }

  // Files, console, network

  /** What goes wrong on the target's page is answered in its own words, or else in these. */
  async #onTarget<Fields extends object>(
    profileId: MaybeId,
    tabId: MaybeId,
    otherwise: string,
    work: (target: AgentTarget) => Promise<Fields>,
  ): Promise<OperationResult<Fields>> {
    const target = this.resolveAgentTarget(profileId, tabId)
    if (!target.success) return target
    try {
      // The await must be inside the try, or a rejected work would pass by the catch. work returns
      // its fields alone and reports trouble by throwing.
      return { success: true, ...(await work(target)) }
    } catch (error) {
      return failedWith(error, otherwise)
    }
  }

  /** The first file input of the page, where the selector names none. */
  setFileInputFiles(
    profileId: MaybeId,
    tabId: MaybeId,
    selector: string,
    paths: string[],
  ): Promise<OperationResult> {
    return this.#onTarget(profileId, tabId, 'file_upload failed', async ({ page }) => {
      const send = (method: string, params: object) => this.cdpSend(page, method, params)
      // Fetched anew for each call, because node ids hold for the current document; depth 0
      // suffices, as querySelector searches below the root by itself.
      const { root } = (await send('DOM.getDocument', { depth: 0 })) as { root?: { nodeId?: number } }
      if (!root?.nodeId) throw new Error('DOM.getDocument failed')
      const find = async (wanted: string) => {
        const found = await send('DOM.querySelector', { nodeId: root.nodeId, selector: wanted })
        return (found as { nodeId?: number }).nodeId
      }
      // A selector that cannot be read finds nothing.
      const nodeId = (await find(selector).catch(() => 0)) || (await find('input[type="file"]'))
      if (!nodeId) throw new Error('file input not found (ref/selector or input[type=file])')
      await send('DOM.setFileInputFiles', { nodeId, files: paths })
      return {}
    })
  }

  collectConsoleMessages(profileId: MaybeId, tabId: MaybeId, collectMs: number) {
    return this.#onTarget(profileId, tabId, 'console collect failed', async ({ page }) => {
      const messages: ConsoleMessageEntry[] = []
      // Messages from before this call are not in the list. The listener goes before the list is
      // handed over, so the list does not grow later.
      const stop = page.on('console-message', ({ level, message, line, source }) =>
        messages.push({ level: levels[level], message, line, sourceId: source }),
      )
      await pause(collectMs)
      stop()
      return { messages }
    })
  }

  collectNetworkLive(profileId: MaybeId, tabId: MaybeId, collectMs: number) {
    return this.#onTarget(profileId, tabId, 'network collect failed', async ({ page }) => {
      const requests: LiveNetworkRequest[] = []
      // Request events are sent while the Network domain is enabled, so this has to come before
      // the waiting.
      await this.cdpSend(page, 'Network.enable')
      const stop = page.debugger.on('message', (method, params) => {
        // A redirect is reported as another event with the same requestId, so ids in the list can
        // repeat.
        if (method === 'Network.requestWillBeSent' && params)
          requests.push(liveRequest(params as RequestSent))
      })
      await pause(collectMs)
      stop()
      await this.cdpSend(page, 'Network.disable').catch(() => {}) // the page has gone, and its news with it
      return { requests }
    })
  }

  // Pictures and scripts

  async captureTabScreenshot(
    profileId: MaybeId,
    tabId: MaybeId,
    { selector = '', fullPage = false }: { selector?: string; fullPage?: boolean } = {},
  ) {
    const picture = await this.#onTarget(profileId, tabId, 'Screenshot failed', async (target) => {
      let clip: object | undefined
      // Without a selector this is the caller's fullPage; with one, the element alone decides.
      let isOutside = fullPage
      if (selector.trim()) {
        const box = (await outcomeOf(target.page.executeJavaScript(boxScript(selector)))) as Box | null
        // Elements with display: none have an empty box and are answered as not found.
        if (!box || box.width <= 0 || box.height <= 0) throw new Error(`Element not found: ${selector}`)
        const { x, y, width, height, inView } = box
        clip = { x, y, width, height, scale: 1 }
        isOutside = !inView
      }
      const { data: base64 } = (await this.cdpSend(target.page, 'Page.captureScreenshot', {
        format: 'png',
        fromSurface: true,
        captureBeyondViewport: isOutside,
        ...(clip && { clip }),
      })) as { data?: string }
      if (!base64) throw new Error('Screenshot returned no data')
      return { base64, mimeType: 'image/png', profileId: target.profileId, tabId: target.tabId }
    })
    if (!picture.success) console.error('[browser] captureTabScreenshot failed', picture.error)
    return picture
  }

  async evaluateInTab(profileId: MaybeId, tabId: MaybeId, script: string) {
    const target = this.resolveAgentTarget(profileId, tabId)
    return target.success ? this.evaluateInPage(target.page, script) : target
  }

  /** Asks for nothing to be shown: a user who closes the panel meanwhile has reasons. */
  async evaluateInPage(page: GuestPage, script: string): Promise<OperationResult<{ result: unknown }>> {
    try {
      return { success: true, result: await outcomeOf(page.executeJavaScript(script, true)) }
    } catch (error) {
      return failedWith(error, 'evaluate failed')
    }
  }
}

/**
 * x and y count from the corner of the document, but inView is judged by the window. Scrolled down
 * by 500, an element 20 below the top edge of the window has y 520.
 */
interface Box {
  x: number
  y: number
  width: number
  height: number
  /** Whole: what is not in view would be white. */
  inView: boolean
}

/**
 * Clips are counted from the corner of the document, not of what is seen of it. The picture has no scrollbars,
 * and the page more room: so it is measured without them too.
 */
const boxScript = (selector: string) => `(() => {
  const element = document.querySelector(${JSON.stringify(selector)})
  if (!element) return null
  const { style } = document.documentElement
  const { scrollbarWidth } = style
  style.scrollbarWidth = 'none'
  const { left, top, right, bottom, width, height } = element.getBoundingClientRect()
  const { pageLeft, pageTop } = visualViewport
  const inView = left >= 0 && top >= 0 && right <= innerWidth && bottom <= innerHeight
  style.scrollbarWidth = scrollbarWidth
  return { x: left + pageLeft, y: top + pageTop, width, height, inView }
})()`

/**
 * The part of the event that is read here. It is cast, not checked, so all but the id is optional
 * and liveRequest fills the gaps with empty strings.
 */
interface RequestSent {
  requestId: string
  type?: string
  documentURL?: string
  request?: { url?: string; method?: string }
}

const liveRequest = ({ requestId, type, documentURL, request }: RequestSent): LiveNetworkRequest => ({
  url: request?.url ?? documentURL ?? '',
  method: request?.method ?? '',
  type: type ?? '',
  requestId,
  source: 'cdp',
})

/**
 * Something thrown that is no Error, or an Error with an empty message, gets the fallback text.
 */
const failedWith = (error: unknown, otherwise: string) =>
  failure((error instanceof Error && error.message) || otherwise)

/**
 * For 0 or less no timer is set, and the caller goes on without giving timers or events a turn.
 */
const pause = (ms: number) =>
  ms > 0 ? new Promise<void>((resolve) => setTimeout(resolve, ms)) : Promise.resolve()

/** Whether the page has stopped loading before the deadline, and before it asked something that holds it up. */
function stopOrDeadline(page: GuestPage, deadline: number): Promise<boolean> {
  // A page that is idle already would send no further stop, and the wait would last until the
  // deadline.
  if (page.isDestroyed() || !page.isLoading()) return Promise.resolve(true)
  return new Promise((resolve) => {
    // Whatever comes first drops all three listeners and the timer through end. Destruction counts
    // as a stop, and waitForTabLoad then answers with empty fields.
    const removes = [
      page.on('did-stop-loading', () => end(true)),
      page.on('destroyed', () => end(true)),
      page.debugger.on('message', (method) => {
        if (method === 'Page.javascriptDialogOpening') end(false)
      }),
    ]
    // end clears this timer, so it has to exist before an event arrives. A deadline that has
    // passed gives 0, not a negative delay.
    const timer = setTimeout(() => end(false), Math.max(0, deadline - Date.now()))
    function end(hasStopped: boolean) {
      clearTimeout(timer)
      for (const remove of removes) remove()
      resolve(hasStopped)
    }
  })
}

/**
 * An open dialog stops the page's script and would leave this promise pending, hence the hint in
 * the message.
 */
const outcomeOf = (script: Promise<unknown>) =>
  withinLimit(
    script,
    PAGE_LIMIT_MS,
    `The script did not end within ${PAGE_LIMIT_MS / 1000} seconds. ` +
      'If a dialog of the page is open, answer it with handle_dialog first.',
  )
