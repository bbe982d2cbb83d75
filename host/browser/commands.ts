/** The smaller commands of the browser: find, zoom, developer tools, and the ways out of a tab. */
import type { OperationResult } from '../bridge'
import type { FindOptions, GuestWindow } from '../runtime/guests'
import type { BrowserManager } from './browser-manager'
import { tabNotFound } from './tabs'
import { isNewTabUrl, normalizeNavigateUrl } from './types'

/**
 * setZoom holds every factor between these two, so a request for 5 gives 3 and one for 0.1 gives
 * 0.5.
 */
const MIN_ZOOM = 0.5
const MAX_ZOOM = 3

const invalidUrl = { success: false, error: 'Invalid URL' } as const

export class Commands {
  /**
   * A window is added as it opens and taken out by its own 'closed' event. The manager's dispose
   * destroys those still in here, so a window left out of the set would outlive it.
   */
  readonly popoutWindows = new Set<GuestWindow>()

  constructor(private readonly browser: BrowserManager) {}

  findInPage(
    profileId: string,
    tabId: string,
    text: string,
    { forward = true, findNext = false, matchCase = false }: Partial<FindOptions> = {},
  ): OperationResult<{ requestId: number }> {
    const page = this.browser.tabs.getTab(profileId, tabId)?.view.page
    if (!page) return tabNotFound
    // Blank text counts as the end of the search: the page is told to stop, and the answer carries
    // request id 0 instead of one from the page.
    const wanted = (text ?? '').trim()
    if (wanted) return { success: true, requestId: page.findInPage(wanted, { forward, findNext, matchCase }) }
    page.stopFindInPage()
    return { success: true, requestId: 0 }
  }

  stopFindInPage = (profileId: string, tabId: string): OperationResult =>
    this.browser.tabs.onPage(profileId, tabId, (page) => page.stopFindInPage())

  setZoom(profileId: string, tabId: string, factor: number): OperationResult<{ zoomFactor: number }> {
    const tab = this.browser.tabs.getTab(profileId, tabId)
    if (!tab) return tabNotFound
    // No number at all is the natural size.
    const zoomFactor = Math.min(MAX_ZOOM, Math.max(MIN_ZOOM, factor)) || 1
    // The page and the state have to change together, since adjustZoom starts from the state and
    // never asks the page.
    tab.view.page.setZoomFactor(zoomFactor)
    tab.state.zoomFactor = zoomFactor
    this.browser.tabs.pushTab(tab)
    return { success: true, zoomFactor }
  }

  /**
   * Steps from the stored factor, and setZoom keeps the sum in range: 2.9 with a delta of 0.25
   * makes 3.15, which ends as 3. For a missing tab the 1 is only a filler, as setZoom then answers
   * tabNotFound.
   */
  adjustZoom(profileId: string, tabId: string, delta: number): OperationResult<{ zoomFactor: number }> {
    const zoomFactor = this.browser.tabs.getTab(profileId, tabId)?.state.zoomFactor || 1
    return this.setZoom(profileId, tabId, zoomFactor + delta)
  }

  openDevTools = (profileId: string, tabId: string): OperationResult =>
    this.browser.tabs.onPage(profileId, tabId, (page) => page.openDevTools())

  /** The tab stays as it is: from then on the page is open twice. */
  openTabInWindow(profileId: string, tabId: string): OperationResult {
    const tab = this.browser.tabs.getTab(profileId, tabId)
    const profile = this.browser.profiles.get(profileId)
    if (!tab || !profile) return tabNotFound
    const { url, title } = tab.state
    if (isNewTabUrl(url)) return { success: false, error: 'Nothing to open' }
    const { partition } = profile.record
    // Comes before the window loads anything, so that its downloads and permission requests
    // already meet the profile's rules. For a partition wired earlier this does nothing.
    this.browser.wireSession(profileId, partition)
    const window = this.browser.host.runtime.guests.createWindow({
      partition,
      width: 1100,
      height: 800,
      minWidth: 480,
      minHeight: 360,
      title: title || 'Orvel Browser',
      backgroundColor: '#09090b',
    })
    this.popoutWindows.add(window)
    window.on('closed', () => this.popoutWindows.delete(window))
    window.page.loadURL(url)
    return { success: true }
  }

  openExternalUrl(text: string): OperationResult {
    const url = outsideUrl(text)
    if (!url) return invalidUrl
    this.browser.openInSystemBrowser(url)
    return { success: true }
  }

  /** Always a new tab: the page that the user was on stays open. */
  openUrlInProfile(text: string): OperationResult<{ profileId: string; tabId: string }> {
    const url = outsideUrl(text)
    if (!url) return invalidUrl
    // Narrower than openExternalUrl: another scheme that gets through outsideUrl may go to the
    // system, but not into a tab.
    if (!/^https?:/.test(url)) return { success: false, error: 'Only http(s) URLs are supported' }
    const { profiles, tabs } = this.browser
    const active = profiles.active?.record.id
    const chosen = active ? ({ success: true, profileId: active } as const) : profiles.ensureDefaultProfile()
    if (!chosen.success) return chosen
    const { profileId } = chosen
    // Has to run before createTab. Saved tabs are restored only while the profile has none open,
    // so a tab made first would keep them from coming back.
    const opened = this.browser.openProfile(profileId)
    if (!opened.success) return opened
    const created = tabs.createTab(profileId, url)
    return created.success ? { success: true, profileId, tabId: created.tab.id } : created
  }
}

/**
 * Null stands for whatever has no meaning outside its own tab: text that gives no URL, the new tab
 * page and data: URLs. Both callers turn it into invalidUrl.
 */
function outsideUrl(text: string): string | null {
  const url = normalizeNavigateUrl(text)
  return !url || isNewTabUrl(url) || url.startsWith('data:') ? null : url
}
