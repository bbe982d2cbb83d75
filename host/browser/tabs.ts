/** The live tabs of the profiles, and what their pages tell of themselves. */
import { randomUUID } from 'node:crypto'

import type { BrowserTabState, OperationResult } from '../bridge'
import type {
  GuestPage,
  GuestWindowOptions,
  KeyInput,
  WantedWindow,
  WindowOpenRequest,
} from '../runtime/guests'
import type { BrowserManager } from './browser-manager'
import { profileNotFound } from './profiles'
import {
  type BrowserLiveTab,
  isNewTabUrl,
  MAX_TABS_PER_PROFILE,
  NEW_TAB_TITLE,
  NEW_TAB_URL,
  normalizeNavigateUrl,
} from './types'

/**
 * Opens, closes, activates and steers the tabs of each profile, and keeps a state record per tab
 * in step with its page. The public methods answer with a result object, while the internal ones
 * change the profile's tab map and the active mark and push the news. Page events flow into one
 * update function, which refreshes the shared state and pushes it at a limited rate. Views are
 * placed according to the active mark, so the mark has to be moved before visibility is applied.
 */
export const tabNotFound = { success: false, error: 'Tab not found' } as const

/** Tells a sized pop-up by the features that it is opened with. */
const POPUP_FEATURE_RE = /(^|,)\s*(width|height|popup)\s*=/i

const CHILD_WINDOW = {
  width: 520,
  height: 720,
  minWidth: 360,
  minHeight: 400,
  autoHideMenuBar: true,
  backgroundColor: '#09090b',
}

const ZOOM_STEP = 0.1

/** A system that shuts down may end the pages well before it tells the application. */
const QUIT_NEWS_MS = 500

/** A site may have news all the time, and each push carries its address and its icon, which may be megabytes long. */
const NEWS_MS = 100

/** A page without a title goes by its address, and that of the new-tab page is the whole page. */
export const titleOf = (page: GuestPage, known = ''): string => {
  const title = page.getTitle() || known
  return title.startsWith('data:text/html') ? NEW_TAB_TITLE : title
}

export class Tabs {
  constructor(private readonly browser: BrowserManager) {}

  getTab(profileId: string, tabId: string): BrowserLiveTab | undefined {
    return this.browser.profiles.get(profileId)?.tabs.get(tabId)
  }

  listTabs(profileId: string): BrowserTabState[] {
    // The states are copied, so a caller cannot change a live tab through the list. The order is
    // that of the map, which is the order of insertion.
    return [...(this.browser.profiles.get(profileId)?.tabs.values() ?? [])].map(({ state }) => ({ ...state }))
  }

  createTab(
    profileId: string,
    url?: string,
    wanted?: WantedWindow,
  ): OperationResult<{ tab: BrowserTabState; tabs: BrowserTabState[] }> {
    const profile = this.browser.profiles.get(profileId)
    if (!profile) return profileNotFound
    if (profile.tabs.size >= MAX_TABS_PER_PROFILE)
      return { success: false, error: `Maximum of ${MAX_TABS_PER_PROFILE} tabs per browser` }
    // Text that yields no address opens the new-tab page here, whereas navigate reports it as an
    // invalid URL.
    const tab = this.createTabInternal(profileId, {
      url: normalizeNavigateUrl(url) ?? NEW_TAB_URL,
      activate: true,
      wanted,
    })
    if (!tab) return { success: false, error: 'Failed to create tab' }
    return { ...this.#settled(profileId), tab: { ...tab.state } }
  }

  closeTab(profileId: string, tabId: string): OperationResult<{ tabs: BrowserTabState[] }> {
    const profile = this.browser.profiles.get(profileId)
    if (!profile) return profileNotFound
    const tab = profile.tabs.get(tabId)
    if (!tab) return tabNotFound
    this.browser.viewport.destroyTabView(tab)
    // Once the tab is out of the map, the delayed 'destroyed' handler no longer finds it and does
    // not close it a second time.
    profile.tabs.delete(tabId)
    this.browser.push('browser.onTabClosed', { profileId, tabId })
    // Read after the deletion, so it names a tab that remains. With a, b and c open and b active,
    // closing b activates c; closing an inactive tab leaves the active one alone. Closing the sole
    // tab opens a new-tab page in its place.
    const last = [...profile.tabs.keys()].at(-1)
    if (!last) this.createTabInternal(profileId, { activate: true })
    else if (tab.state.isActive) this.activateTabInternal(profileId, last)
    return this.#settled(profileId)
  }

  activateTab(profileId: string, tabId: string): OperationResult<{ tabs: BrowserTabState[] }> {
    if (!this.browser.profiles.get(profileId)) return profileNotFound
    if (!this.getTab(profileId, tabId)) return tabNotFound
    this.activateTabInternal(profileId, tabId)
    return this.#settled(profileId)
  }

  #settled(profileId: string) {
    this.browser.viewport.applyVisibility()
    this.browser.profiles.schedulePersist()
    return { success: true, tabs: this.listTabs(profileId) } as const
  }

  /** The load is started, not finished: its end is told by the tab's state alone. */
  navigate(profileId: string, tabId: string, text: string): OperationResult {
    const tab = this.getTab(profileId, tabId)
    if (!tab) return tabNotFound
    const url = normalizeNavigateUrl(text)
    if (!url) return { success: false, error: 'Invalid URL' }
    // Set before the load starts, and cleared when the page stops loading. Going to the new-tab
    // page does not count as leaving.
    tab.isLeaving = !isNewTabUrl(url)
    tab.view.page.loadURL(url)
    return { success: true }
  }

  /**
   * Success means that the tab was found, not that the act had an effect: going back without a
   * history also succeeds.
   */
  onPage(profileId: string, tabId: string, act: (page: GuestPage) => void): OperationResult {
    const page = this.getTab(profileId, tabId)?.view.page
    if (!page) return tabNotFound
    act(page)
    return { success: true }
  }

  goBack = (profileId: string, tabId: string): OperationResult =>
    this.onPage(profileId, tabId, (page) => page.canGoBack() && page.goBack())

  goForward = (profileId: string, tabId: string): OperationResult =>
    this.onPage(profileId, tabId, (page) => page.canGoForward() && page.goForward())

  reload = (profileId: string, tabId: string): OperationResult =>
    this.onPage(profileId, tabId, (page) => page.reload())

  getTabPageState(
    profileId: string,
    tabId: string,
  ): OperationResult<{ url: string; title: string; isLoading: boolean }> {
    const tab = this.getTab(profileId, tabId)
    if (!tab) return tabNotFound
    const { page } = tab.view
    if (page.isDestroyed()) return { success: false, error: 'Tab destroyed' }
    return {
      success: true,
      url: page.getURL() || tab.state.url,
      title: titleOf(page, tab.state.title),
      isLoading: page.isLoading(),
    }
  }

  /** Checks no limit, shows no view and saves nothing: that is the caller's part. */
  createTabInternal(
    profileId: string,
    {
      url,
      id,
      title,
      activate,
      wanted,
    }: { url?: string; id?: string; title?: string; activate: boolean; wanted?: WantedWindow },
  ): BrowserLiveTab | null {
    const profile = this.browser.profiles.get(profileId)
    if (!profile) return null
    const { partition } = profile.record
    // The session is wired before the view is made, so that no page of this tab loads ahead of it.
    this.browser.wireSession(profileId, partition)
    const view = this.browser.host.runtime.guests.createView({ partition })
    const address = !url || isNewTabUrl(url) ? this.browser.newTab.newTabUrlForProfile(profileId) : url
    const state: BrowserTabState = {
      id: id || randomUUID(),
      profileId,
      url: address,
      title: title || NEW_TAB_TITLE,
      favicon: null,
      isActive: false,
      isLoading: true,
      isAudible: false,
      canGoBack: false,
      canGoForward: false,
      zoomFactor: 1,
    }
    const tab = { state, view }
    // The tab is in the map and its events are wired before the load starts, because the handlers
    // compare themselves with the map's entry.
    profile.tabs.set(state.id, tab)
    this.#wireTabEvents(profileId, tab)
    view.page.loadURL(address, wanted)
    // This copy still says that the tab is inactive; the activation follows as an update of its
    // own.
    this.browser.push('browser.onTabCreated', { profileId, tab: { ...state } })
    if (activate) this.activateTabInternal(profileId, state.id)
    return tab
  }

  /** The pages clear the marks of the others themselves. */
  activateTabInternal(profileId: string, tabId: string): void {
    // Marking the whole map leaves at most one tab active. The views do not move here: the caller
    // applies the visibility afterwards.
    for (const { state } of this.browser.profiles.get(profileId)?.tabs.values() ?? [])
      state.isActive = state.id === tabId
    const tab = this.getTab(profileId, tabId)
    if (tab) this.pushTab(tab)
  }

  pushTab({ state }: BrowserLiveTab): void {
    this.browser.push('browser.onTabUpdated', { profileId: state.profileId, tab: { ...state } })
  }

  #wireTabEvents(profileId: string, tab: BrowserLiveTab) {
    const { state, view } = tab
    const { page } = view
    const tabId = state.id
    let untold: NodeJS.Timeout | undefined
    /** What the event said first, and then what the page itself says. */
    const update = (told: Partial<BrowserTabState> = {}) => {
      // What the page answers below overrides what the event told, so isLoading ends up as the
      // page has it. The favicon is not read again and rests on the event alone. For a destroyed
      // page the told values are kept, but nothing is pushed or saved from here.
      Object.assign(state, told)
      if (page.isDestroyed()) return
      state.url = page.getURL() || state.url
      state.title = titleOf(page, state.title)
      state.canGoBack = page.canGoBack()
      state.canGoForward = page.canGoForward()
      state.isLoading = page.isLoading()
      state.isAudible = readOr(state.isAudible, () => page.isCurrentlyAudible())
      state.zoomFactor = readOr(state.zoomFactor, () => page.getZoomFactor())
      // The first change starts the timer and later ones only alter the state: changes at 0, 30
      // and 90 ms make one push at about 100 ms, with the latest values. Constant news therefore
      // cannot put the push off for good.
      untold ??= setTimeout(() => {
        untold = undefined
        // The tab itself is compared, not just its id, so a tab closed in the meantime is not
        // announced again.
        if (this.getTab(profileId, tabId) === tab) this.pushTab(tab)
      }, NEWS_MS)
      this.browser.profiles.schedulePersist()
    }
    page.on('page-title-updated', (title) => update({ title: title || NEW_TAB_TITLE }))
    page.on('page-favicon-updated', ([favicon = null]) => update({ favicon }))
    page.on('audio-state-changed', () => update())
    page.on('did-start-loading', () => update({ isLoading: true }))
    page.on('did-stop-loading', () => {
      // A stop may be reported while another load is already running, and then the tab is still on
      // its way.
      if (!page.isLoading()) tab.isLeaving = false
      update({ isLoading: false })
    })
    page.on('did-navigate', (url) => update({ url }))
    page.on('did-navigate-in-page', (url) => update({ url }))
    page.on('did-fail-load', ({ isMainFrame, url }) => {
      // A frame inside the page may fail without touching the tab's state. An empty address is
      // left out, so that it does not wipe the known one.
      if (isMainFrame) update({ isLoading: false, ...(url && { url }) })
    })
    page.on('destroyed', () => {
      const hasClosedItself = () => !this.browser.host.isQuitting && this.getTab(profileId, tabId) === tab
      // Both conditions are tested after the delay, when a quit has had time to be told and an
      // ordinary close has emptied the map entry. The timer is unreferenced, so it does not keep
      // the process alive.
      setTimeout(() => hasClosedItself() && this.closeTab(profileId, tabId), QUIT_NEWS_MS).unref()
    })
    page.on('found-in-page', ({ requestId, activeMatchOrdinal, matches, finalUpdate }) =>
      this.browser.push('browser.onFindResult', {
        profileId,
        tabId,
        requestId,
        activeMatchOrdinal,
        matches,
        finalUpdate,
      }),
    )
    page.on('context-menu', (context) => this.browser.menus.showContextMenu(profileId, tab, context))
    page.on('before-input-event', (event, key) => {
      // The lookup returns the act without running it, so the page is denied the key first, and
      // keys without a command reach it untouched.
      const act = this.#keyCommand(tab, key)
      if (!act) return
      event.preventDefault()
      act()
    })
    page.setWindowOpenHandler((request) => this.#answerWindowOpen(profileId, request))
  }

  /** The keys that are the browser's own; every other one is the page's. */
  #keyCommand(
    { state: { profileId, id: tabId } }: BrowserLiveTab,
    { type, key, meta, control, alt }: KeyInput,
  ): (() => void) | null {
    // Either Control or Meta will do, on whatever platform. Combinations with Alt stay with the
    // page.
    if (type !== 'keyDown' || alt || !(meta || control)) return null
    const { commands } = this.browser
    switch (key) {
      case 'f':
      // With Shift or Caps Lock the key arrives as a capital letter.
      case 'F':
        return () => this.browser.push('browser.onFindRequested', { profileId, tabId })
      case '=':
      case '+':
        return () => commands.adjustZoom(profileId, tabId, ZOOM_STEP)
      case '-':
        return () => commands.adjustZoom(profileId, tabId, -ZOOM_STEP)
      case '0':
        return () => commands.setZoom(profileId, tabId, 1)
      default:
        return null
    }
  }

  /** Sign-in pop-ups of sites keep their opener; whatever else asks for a window becomes a tab. */
  #answerWindowOpen(
    profileId: string,
    { url, features, wanted }: WindowOpenRequest,
  ): GuestWindowOptions | null {
    const profile = this.browser.profiles.get(profileId)
    if (!profile) return null
    const isBlank = !url || url.startsWith('about:')
    // A feature name must stand at the start or after a comma: 'width=500,height=600' matches,
    // 'noopener' does not. Such a window shares the profile's partition, and with it the cookies.
    if (isBlank || POPUP_FEATURE_RE.test(features))
      return { ...CHILD_WINDOW, partition: profile.record.partition }
    // Other schemes than http and https are not passed on; they lead to a plain new tab. The null
    // below refuses the window itself, and at the tab limit no tab opens either.
    if (/^https?:\/\//.test(url)) this.createTab(profileId, url, wanted)
    else this.createTab(profileId)
    return null
  }
}

/**
 * Keeps one failing read from breaking off the whole update: the last known value stays in the
 * state.
 */
function readOr<Value>(known: Value, read: () => Value): Value {
  try {
    return read()
  } catch {
    return known // a page on its way out need not answer
  }
}
