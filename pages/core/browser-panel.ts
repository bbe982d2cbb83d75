/** The in-app browser's side panel: whether it is open, on which profile, and how wide. */
import { useEffect } from 'react'
import { accountKey, authState } from './accounts/auth-state'
import { showSitesOf } from './desktop/account-sites'
import { desktopBridge } from './desktop/bridge'
import { readStored, writeStored } from './page-storage'
import { createAtomStore } from './stores/atom-store'
import { isPanelInUse } from './writing-place'

const WIDTH_KEY = 'orvel:browser-panel-width'
export const BROWSER_PANEL_MIN_WIDTH = 360
export const BROWSER_PANEL_MAX_WIDTH = 960
const BROWSER_PANEL_DEFAULT_WIDTH = 520

export const readBrowserPanelWidth = (): number => {
  const width = Number.parseInt(readStored('localStorage', WIDTH_KEY) ?? '', 10)
  return width >= BROWSER_PANEL_MIN_WIDTH && width <= BROWSER_PANEL_MAX_WIDTH
    ? width
    : BROWSER_PANEL_DEFAULT_WIDTH
}

interface BrowserPanelState {
  open: boolean
  /** Closing the panel keeps it. */
  profileId: string | null
  width: number
  openProfile: (profileId: string) => void
  toggleBrowser: () => Promise<void>
  close: () => void
  /** For the running page only: the handle calls it while it moves. */
  setWidth: (width: number) => void
  persistWidth: (width: number) => void
}

export const useBrowserPanelStore = createAtomStore<BrowserPanelState>((set, get) => ({
  open: false,
  profileId: null,
  width: readBrowserPanelWidth(),
  openProfile: (profileId) => set({ open: true, profileId }),
  toggleBrowser: async () => {
    const { open, profileId, openProfile, close } = get()
    if (open) close()
    else if (profileId) openProfile(profileId)
    else {
      try {
        const answer = await desktopBridge()?.browser?.ensureDefaultProfile?.()
        if (answer?.success) openProfile(answer.profileId)
      } catch {
        // The panel stays closed: without a profile there is nothing to show.
      }
    }
  },
  close: () => set({ open: false }),
  setWidth: (width) => set({ width }),
  persistWidth: (width) => {
    set({ width })
    writeStored('localStorage', WIDTH_KEY, String(width))
  },
}))

/** Who is signed in to this page; undefined before it knows. */
const signedInAccount = ({ hasStoredSession, user, isLoading }: ReturnType<typeof authState.getState>) => {
  if (hasStoredSession || user) return accountKey()
  return isLoading ? undefined : null
}

/** The panel closes with its account: the next one has sites of its own. */
export function useBrowserAccount(): void {
  const account = authState(signedInAccount)
  useEffect(() => {
    if (account === undefined) return undefined
    showSitesOf(account ?? undefined)
    return () => useBrowserPanelStore.setState({ open: false, profileId: null })
  }, [account])
}

/** Opens the panel when the host asks for it, as when an agent opens a page. */
export const useBrowserPanelOpenListener = (): void =>
  useEffect(
    () =>
      desktopBridge()?.browser?.onOpenPanel?.(({ profileId }) => {
        const id = profileId.trim()
        // The host asks again at each step of an agent.
        if (id && !isPanelInUse()) useBrowserPanelStore.getState().openProfile(id)
      }),
    [],
  )
