/** The records, limits and defaults of the in-app browser. */
import type {
  BrowserBookmark,
  BrowserPermissionDecisions,
  BrowserProfileSummary,
  BrowserTabState,
} from '../bridge'
import { parseUrl } from '../renderer-protocol'
import type { GuestView } from '../runtime/guests'
import { WEB_SEARCH } from '../settings'
import { buildNewTabUrl } from './new-tab'

export const MAX_PROFILES = 1
export const MAX_TABS_PER_PROFILE = 20
export const MAX_BOOKMARKS_PER_PROFILE = 100
/** A home address that means the new-tab page. */
export const DEFAULT_HOME_URL = 'about:blank'
export const DEFAULT_COLORS = [
  '#6366f1',
  '#ec4899',
  '#14b8a6',
  '#f59e0b',
  '#8b5cf6',
  '#22c55e',
  '#ef4444',
  '#06b6d4',
]
/** The plain new-tab page; it also stands for "the profile's own new-tab page". */
export const NEW_TAB_URL = buildNewTabUrl({ theme: 'dark', bookmarks: [], logoDataUrl: '' })
export const NEW_TAB_TITLE = 'New Tab'
/** How a new-tab page is stored: its own address carries the whole page. */
export const STORED_NEW_TAB = 'orvel:newtab'

interface SavedTabRecord {
  id: string
  url: string
  title: string
  isActive: boolean
}

/** What is stored of a profile. Its cookies and site storage live in the partition. */
export interface BrowserProfileRecord extends Omit<BrowserProfileSummary, 'bookmarkCount'> {
  /** Whose it is. None in a store of an earlier version, and where nobody is signed in. */
  account?: string | undefined
  /** Its account has left, and what its sites have kept is still to be removed. */
  isRemoved?: true
  savedTabs: SavedTabRecord[]
  bookmarks: BrowserBookmark[]
  /** A key may be missing: its default holds. */
  permissions: Partial<BrowserPermissionDecisions>
}

export interface BrowserLiveTab {
  readonly state: BrowserTabState
  readonly view: GuestView
  /** On its way to another page, though it still shows the one before. */
  isLeaving?: boolean
}

export interface BrowserLiveProfile {
  readonly record: BrowserProfileRecord
  /** In the order of the tab strip; empty while the profile is closed. */
  readonly tabs: Map<string, BrowserLiveTab>
  /** Whether the active tab may be seen at all. */
  viewportVisible: boolean
}

export const partitionForProfile = (id: string): string => `persist:orvel-browser-${id}`

export const isNewTabUrl = (url: string | null | undefined): boolean =>
  !url || url === 'about:blank' || url.startsWith('data:text/html')

export const defaultPermissions = (): BrowserPermissionDecisions => ({
  media: 'ask',
  notifications: 'deny',
  geolocation: 'deny',
  midiSysex: 'deny',
  pointerLock: 'ask',
  fullscreen: 'allow',
  openExternal: 'ask',
})

const HAS_SCHEME = /^[a-z][a-z0-9+.-]*:/i

/** The address for what somebody typed into the address bar, or none. */
export function normalizeNavigateUrl(text: string | null | undefined): string | null {
  const typed = (text ?? '').trim()
  if (!typed) return null
  if (typed === 'about:blank' || typed === STORED_NEW_TAB) return NEW_TAB_URL
  const hasScheme = HAS_SCHEME.test(typed)
  if (!hasScheme && (/\s/.test(typed) || !typed.includes('.'))) return searchUrl(typed)
  const candidate = hasScheme ? typed : `https://${typed}`
  const url = parseUrl(candidate)
  if (!url) return null
  if (isWebProtocol(url)) return url.href
  if (url.protocol === 'about:' && url.pathname === 'blank') return NEW_TAB_URL
  return url.protocol === 'data:' ? candidate : null
}

const isWebProtocol = ({ protocol }: URL) => protocol === 'http:' || protocol === 'https:'

export const searchUrl = (text: string): string => WEB_SEARCH.url + encodeURIComponent(text)
