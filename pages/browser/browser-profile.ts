/**
 * The pages' copy of one browser profile, and their only way to its host. The host knows what is true: its answers and
 * pushes replace what stands here, and a request that it refuses changes nothing.
 */
import type {
  BrowserBookmark,
  BrowserDownloadState,
  BrowserPermissionDecision,
  BrowserPermissionDecisions,
  BrowserPermissionKey,
  BrowserTabState,
} from '@host/bridge'
import { useBrowserPanelStore } from '@/core/browser-panel'
import { desktopBridge, type PageBridge } from '@/core/desktop/bridge'
import { createAtomStore } from '@/core/stores/atom-store'
import { tellFailure } from '@/ui/tell-failure'
import { isOverlayOpen, watchOverlayOpen } from './overlay-watch'

interface BrowserProfileState {
  tabs: readonly BrowserTabState[]
  /** The newest first, as are the downloads. */
  bookmarks: readonly BrowserBookmark[]
  downloads: readonly BrowserDownloadState[]
  permissions: Partial<BrowserPermissionDecisions>
  /** Whether the host has opened the profile. */
  ready: boolean
  /** Why it did not. */
  error: string | null
  findOpen: boolean
  /** How often the find bar was asked for, also while it was open. */
  findRequests: number
  findQuery: string
  findMatches: { active: number; total: number }
  /** A picture of the page, shown in its place while an overlay is open. */
  overlayFreezeUrl: string | null
}

export interface FindOptions {
  forward?: boolean
  /** A step to the next match, not a new search. */
  findNext: boolean
}

interface Bounds {
  x: number
  y: number
  width: number
  height: number
}

type BrowserBridge = NonNullable<PageBridge['browser']>
type Answer =
  | ({ success: true } & Partial<Pick<BrowserProfileState, 'tabs' | 'bookmarks' | 'permissions'>>)
  | { success: false }

/** What stands before a colon counts as a scheme to the host. */
const HOST_WITH_PORT = /^(?:localhost|[\w-]+(?:\.[\w-]+)+):\d+(?=[/?#]|$)/i

const NO_SEARCH = { findQuery: '', findMatches: { active: 0, total: 0 } }

export const activeTabOf = (tabs: readonly BrowserTabState[]): BrowserTabState | undefined =>
  tabs.find(({ isActive }) => isActive) ?? tabs[0]

/** An older host sends no zoom. */
const withZoom = (tab: BrowserTabState): BrowserTabState => ({ ...tab, zoomFactor: tab.zoomFactor ?? 1 })

/** There is one active tab at most. */
const yieldTo = (tab: BrowserTabState, tabs: readonly BrowserTabState[]) =>
  tab.isActive ? tabs.map((other) => (other.isActive ? { ...other, isActive: false } : other)) : tabs

async function answerOf<Answer>(request: Promise<Answer> | undefined): Promise<Answer | undefined> {
  try {
    return await request
  } catch (error) {
    console.warn('[browser] The desktop did not answer:', error)
    return undefined
  }
}

export function createBrowserProfile() {
  const store = createAtomStore<BrowserProfileState>(() => ({
    tabs: [],
    bookmarks: [],
    downloads: [],
    permissions: {},
    ready: false,
    error: null,
    findOpen: false,
    findRequests: 0,
    ...NO_SEARCH,
    overlayFreezeUrl: null,
  }))
  const { getState, setState } = store
  /** The newest that was asked for; empty when none is shown. */
  let profileId = ''
  /** Counts how often that has changed. */
  let showing = 0
  /** Asked when something is requested, it answers a question for the answer: whether the profile is still shown. */
  const stillShown = () => {
    const asked = showing
    return () => asked === showing
  }
  const show = (id: string) => {
    profileId = id
    showing += 1
  }
  const browser = (): BrowserBridge | undefined => desktopBridge()?.browser

  /** Asks something of the profile that is shown, and takes over the answer unless another one is shown by then. */
  async function take(ask: (browser: BrowserBridge) => Promise<Answer> | undefined) {
    const bridge = browser()
    if (!bridge || !profileId) return
    const isCurrent = stillShown()
    const answer = await answerOf(ask(bridge))
    if (!answer?.success || !isCurrent()) return
    const { tabs, bookmarks, permissions } = { ...getState(), ...answer }
    setState({ tabs: tabs.map(withZoom), bookmarks, permissions })
  }

  const activeTab = () => {
    const tab = profileId ? activeTabOf(getState().tabs) : undefined
    return tab && { profileId, tabId: tab.id }
  }
  async function withTab(
    run: (browser: BrowserBridge, tab: { profileId: string; tabId: string }) => unknown,
  ) {
    const [bridge, tab] = [browser(), activeTab()]
    if (bridge && tab) await answerOf(Promise.resolve(run(bridge, tab)))
  }

  const setFindOpen = (findOpen: boolean) =>
    setState(({ findRequests }) => ({ findOpen, findRequests: findRequests + Number(findOpen) }))

  // Opening

  function listen(bridge: BrowserBridge): () => void {
    const ofProfile =
      <Event extends { profileId: string }>(apply: (event: Event) => void) =>
      (event: Event) => {
        if (event.profileId === profileId) apply(event)
      }
    const removers = [
      bridge.onTabUpdated?.(
        ofProfile(({ tab }) =>
          setState(({ tabs }) =>
            tabs.some(({ id }) => id === tab.id)
              ? { tabs: yieldTo(tab, tabs).map((other) => (other.id === tab.id ? withZoom(tab) : other)) }
              : {},
          ),
        ),
      ),
      bridge.onTabCreated?.(
        ofProfile(({ tab }) =>
          setState(({ tabs }) =>
            tabs.some(({ id }) => id === tab.id) ? {} : { tabs: [...yieldTo(tab, tabs), withZoom(tab)] },
          ),
        ),
      ),
      bridge.onTabClosed?.(
        ofProfile(({ tabId }) => setState(({ tabs }) => ({ tabs: tabs.filter(({ id }) => id !== tabId) }))),
      ),
      bridge.onDownloadUpdated?.(({ download }) => {
        if (download.profileId !== profileId) return
        setState(({ downloads }) => ({
          downloads: downloads.some(({ id }) => id === download.id)
            ? downloads.map((other) => (other.id === download.id ? download : other))
            : [download, ...downloads],
        }))
      }),
      bridge.onBookmarksUpdated?.(ofProfile(({ bookmarks }) => setState({ bookmarks }))),
      bridge.onFindResult?.(
        ofProfile(({ finalUpdate, activeMatchOrdinal, matches }) => {
          if (finalUpdate) setState({ findMatches: { active: activeMatchOrdinal, total: matches } })
        }),
      ),
      bridge.onFindRequested?.(ofProfile(() => setFindOpen(true))),
    ]
    return () => removers.forEach((remove) => remove?.())
  }

  async function load(bridge: BrowserBridge) {
    const isCurrent = stillShown()
    const answer = await answerOf(bridge.openProfile?.({ profileId }))
    if (!answer || !isCurrent()) return
    if (!answer.success) {
      setState({ error: answer.error })
      return
    }
    setState({ tabs: answer.tabs.map(withZoom), ready: true })
    // Each is taken over as it comes: kept back for the others it could undo a newer push.
    const list = async <Answer>(request: Promise<Answer> | undefined, put: (answer?: Answer) => void) => {
      const listed = await answerOf(request)
      if (isCurrent()) put(listed)
    }
    await Promise.all([
      list(bridge.listBookmarks?.({ profileId }), (bookmarks = []) => setState({ bookmarks })),
      list(bridge.listDownloads?.({ profileId }), (downloads = []) => setState({ downloads })),
      list(bridge.getPermissions?.({ profileId }), (permissions) =>
        setState({ permissions: permissions ?? {} }),
      ),
    ])
  }

  /** Shows a profile until the answered function is called. */
  function open(id: string): (() => void) | undefined {
    show(id)
    if (!id) return undefined
    const bridge = browser()
    if (!bridge) {
      setState({ ready: false, error: 'Browser profiles are only available in the Orvel desktop app.' })
      return undefined
    }
    setState({ ready: false, error: null })
    void load(bridge)
    const stopListening = listen(bridge)
    return () => {
      show('')
      stopListening()
      void answerOf(bridge.hideViewport?.({ profileId: id }))
    }
  }

  // Overlays

  let overlayHolds = 0
  let overlayQueue: Promise<unknown> = Promise.resolve()

  async function changeOverlayHolds(isSuppressed: boolean) {
    const setOverlaySuppressed = browser()?.setOverlaySuppressed
    if (!setOverlaySuppressed || (!isSuppressed && overlayHolds === 0)) return
    overlayHolds += isSuppressed ? 1 : -1
    const answer = await answerOf(setOverlaySuppressed({ suppressed: isSuppressed }))
    if (isSuppressed) {
      if (answer?.success && answer.freezeDataUrl) setState({ overlayFreezeUrl: answer.freezeDataUrl })
      return
    }
    if (overlayHolds > 0) return
    setState({ overlayFreezeUrl: null })
    // The host forgets a wish to show the page that came while an overlay was open.
    if (profileId && useBrowserPanelStore.getState().open) await answerOf(browser()?.showViewport?.())
  }

  /** Counted: the page comes back with the last release. The host's answers keep the order of the calls. */
  const setBrowserOverlaySuppressed = (isSuppressed: boolean): Promise<void> => {
    const step = overlayQueue.then(() => changeOverlayHolds(isSuppressed))
    overlayQueue = step
    return step
  }

  /** Shows the site, and holds one suppression for as long as an overlay of the pages is open. */
  function followOverlays(): (() => void) | undefined {
    const { setOverlaySuppressed, showViewport } = browser() ?? {}
    // It would stand above an overlay for a moment, and comes when that has gone.
    if (!setOverlaySuppressed || !isOverlayOpen()) void answerOf(showViewport?.())
    if (!setOverlaySuppressed) return undefined
    let isHolding = false
    const hold = (isOpen: boolean) => {
      if (isOpen === isHolding) return
      isHolding = isOpen
      void setBrowserOverlaySuppressed(isOpen)
    }
    const stop = watchOverlayOpen(hold)
    return () => {
      stop()
      hold(false)
    }
  }

  // What the panel's controls do

  const createTab = (url?: string) =>
    take((bridge) => bridge.createTab?.({ profileId, ...(url === undefined ? {} : { url }) }))

  const operations = {
    setViewportBounds: (bounds: Bounds) => void answerOf(browser()?.setViewportBounds?.(bounds)),
    createTab,
    openBookmark: createTab,
    closeTab: (tabId: string) => take((bridge) => bridge.closeTab?.({ profileId, tabId })),
    activateTab: (tabId: string) => take((bridge) => bridge.activateTab?.({ profileId, tabId })),
    navigate: (text: string) =>
      withTab(async (bridge, tab) => {
        const answer = await bridge.navigate?.({
          ...tab,
          url: HOST_WITH_PORT.test(text) ? `http://${text}` : text,
        })
        if (answer?.success === false) tellFailure("Couldn't open the address", new Error(answer.error))
      }),
    goBack: () => withTab((bridge, tab) => bridge.goBack?.(tab)),
    goForward: () => withTab((bridge, tab) => bridge.goForward?.(tab)),
    reload: () => withTab((bridge, tab) => bridge.reload?.(tab)),
    findInPage: (text: string, options: FindOptions) =>
      withTab((bridge, tab) => bridge.findInPage?.({ ...tab, text, ...options })),
    stopFind: () =>
      withTab(async (bridge, tab) => {
        await bridge.stopFindInPage?.(tab)
        setState({ findOpen: false, ...NO_SEARCH })
      }),
    setFindOpen,
    setFindQuery: (findQuery: string) => setState({ findQuery }),
    adjustZoom: (delta: number) => withTab((bridge, tab) => bridge.adjustZoom?.({ ...tab, delta })),
    resetZoom: () => withTab((bridge, tab) => bridge.setZoom?.({ ...tab, factor: 1 })),
    openDevTools: () => withTab((bridge, tab) => bridge.openDevTools?.(tab)),
    popOutTab: () => withTab((bridge, tab) => bridge.openTabInWindow?.(tab)),
    openExternal: async () => {
      const url = activeTabOf(getState().tabs)?.url
      if (url) await answerOf(browser()?.openExternalUrl?.({ url }))
    },
    /** The host takes the address and the title from the active tab. */
    addBookmark: () => take((bridge) => bridge.addBookmark?.({ profileId })),
    removeBookmark: (bookmarkId: string) =>
      take((bridge) => bridge.removeBookmark?.({ profileId, bookmarkId })),
    setPermission: (key: BrowserPermissionKey, decision: BrowserPermissionDecision) =>
      take((bridge) => bridge.setPermission?.({ profileId, key, decision })),
    cancelDownload: (downloadId: string) => void answerOf(browser()?.cancelDownload?.({ downloadId })),
    showDownloadInFolder: (downloadId: string) =>
      void answerOf(browser()?.showDownloadInFolder?.({ downloadId })),
    openDownload: (downloadId: string) => void answerOf(browser()?.openDownload?.({ downloadId })),
    clearCompletedDownloads: async () => {
      const isCurrent = stillShown()
      if (!profileId || !(await answerOf(browser()?.clearCompletedDownloads?.({ profileId })))) return
      if (isCurrent())
        setState(({ downloads }) => ({ downloads: downloads.filter(({ state }) => state === 'progressing') }))
    },
    setBrowserOverlaySuppressed,
  }

  return { store, open, followOverlays, operations }
}
