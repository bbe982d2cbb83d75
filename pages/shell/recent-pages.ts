/** The pages that were visited last in this browser, of all accounts and workspaces. Each account has a list of its own. */
import { useEffect } from 'react'
import { useLocation, useNavigate } from 'react-router'
import { useAuth } from '@/core/accounts/auth-provider'
import { accountKey } from '@/core/accounts/auth-state'
import { ownKey } from '@/core/accounts/user-key'
import { isFilledText } from '@/core/json-record'
import { readStoredList, storedKeys, writeStoredValue } from '@/core/page-storage'
import { createAtomStore } from '@/core/stores/atom-store'
import { NAV_HISTORY_KEY } from '@/workspace/layout-constants'
import { locationKey } from './navigation-history'
import { type ShellNames, shellPageLabel } from '@/workspace/page-label'
import { shellNames } from '@/workspace/page-names'

const RECENT_PAGES_LIMIT = 12

export interface PageContext {
  /** The account. */
  sessionId: string | null
  companyId: string | null
}

export interface RecentPageEntry extends PageContext {
  /** With its query and fragment. */
  path: string
  label: string
  companyName: string | null
  /** Milliseconds since the epoch. */
  visitedAt: number
}

function readEntry(stored: unknown): RecentPageEntry[] {
  const {
    path,
    label,
    sessionId = null,
    companyId = null,
    companyName = null,
    visitedAt,
  } = (stored ?? {}) as Partial<RecentPageEntry>
  if (!isFilledText(path) || !isFilledText(label)) return []
  return [{ path, label, sessionId, companyId, companyName, visitedAt: visitedAt ?? Date.now() }]
}

export const readRecentPages = (): RecentPageEntry[] =>
  storedKeys('localStorage')
    .filter((key) => key.startsWith(NAV_HISTORY_KEY))
    .flatMap((key) => readStoredList('localStorage', key).flatMap(readEntry))
    .toSorted((one, other) => other.visitedAt - one.visitedAt)
    .slice(0, RECENT_PAGES_LIMIT)

const isSameContext = (a: PageContext, b: PageContext): boolean =>
  a.sessionId === b.sessionId && a.companyId === b.companyId

type Pages = readonly RecentPageEntry[]

export const withVisit = (pages: Pages, visited: RecentPageEntry): Pages =>
  [visited, ...pages.filter((page) => page.path !== visited.path || !isSameContext(page, visited))].slice(
    0,
    RECENT_PAGES_LIMIT,
  )

/** Gives the pages of one workspace the names that are known by now. */
export const withKnownLabels = (pages: Pages, context: PageContext, names: ShellNames): Pages =>
  pages.map((page) => {
    const { label, isKnown } = shellPageLabel(page.path.replace(/[?#].*/, ''), names)
    return isKnown && isSameContext(page, context) ? { ...page, label } : page
  })

const recentPages = createAtomStore<{ pages: Pages }>(() => ({ pages: readRecentPages() }))

/** Changes what is stored, where another window may have recorded pages meanwhile. */
function changeRecentPages(change: (pages: Pages) => Pages): void {
  const key = ownKey(NAV_HISTORY_KEY)
  const pages = change(readRecentPages())
  const own = pages.filter(({ sessionId }) => (sessionId ?? accountKey()) === accountKey())
  writeStoredValue('localStorage', key, own)
  recentPages.setState({ pages })
}

/** Whether the entry can be opened without leaving the present account and workspace. */
export const isEntryContextCurrent = (entry: PageContext, current: PageContext): boolean =>
  (entry.sessionId ?? current.sessionId) === current.sessionId &&
  (entry.companyId ?? current.companyId) === current.companyId

/** Without those of accounts that have signed out, which nobody can open and others needn't see. */
export const openablePages = (pages: Pages, signedInSessionIds: readonly (string | null)[]): Pages =>
  pages.filter(({ sessionId }) => sessionId === null || signedInSessionIds.includes(sessionId))

/** Records each page under the name that it has, and names the others once the lists have loaded. */
export function useRecentPages(label: string, areListsLoaded: boolean) {
  const { company, activeAccountSessionId: sessionId, activeWorkspaceId: companyId, ...auth } = useAuth()
  const path = locationKey(useLocation())
  const navigate = useNavigate()
  const companyName = company?.name ?? null

  useEffect(() => {
    const visited = { path, label, sessionId, companyId, companyName, visitedAt: Date.now() }
    changeRecentPages((pages) => withVisit(pages, visited))
  }, [path, label, sessionId, companyId, companyName])
  useEffect(() => {
    if (areListsLoaded)
      changeRecentPages((pages) => withKnownLabels(pages, { sessionId, companyId }, shellNames()))
  }, [areListsLoaded, sessionId, companyId])

  /** Another account or workspace opens at its own home. */
  const openRecentPage = (entry: RecentPageEntry) => {
    if (isEntryContextCurrent(entry, { sessionId, companyId })) void navigate(entry.path)
    else if (entry.sessionId && entry.sessionId !== sessionId)
      void auth.switchAccountSession(entry.sessionId, entry.companyId ?? undefined)
    else if (entry.companyId) auth.switchWorkspace(entry.companyId)
  }
  const pages = recentPages((state) => state.pages)
  return {
    recentPages: openablePages(pages, [
      sessionId,
      ...auth.accountSessions.map((account) => account.sessionId),
    ]),
    openRecentPage,
    isCurrentPage: (page: RecentPageEntry) =>
      page.path === path && isSameContext(page, { sessionId, companyId }),
  }
}
