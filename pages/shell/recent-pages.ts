/** The pages that were visited last in this browser, of all accounts and workspaces. */
import { useEffect, useState } from 'react'
import { useLocation, useNavigate } from 'react-router'
import { useAuth } from '@/core/accounts/auth-provider'
import { readStored, writeStored } from '@/core/page-storage'
import { NAV_HISTORY_KEY } from './layout-constants'
import { locationKey } from './navigation-history'
import { type PageLabel, pageLabel } from './page-label'
import { shellNames } from './page-names'

export const RECENT_PAGES_LIMIT = 12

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

function readEntry(stored: Partial<RecentPageEntry> | null): RecentPageEntry[] {
  const { path, label, sessionId = null, companyId = null, companyName = null, visitedAt } = stored ?? {}
  if (!path || !label) return []
  return [{ path, label, sessionId, companyId, companyName, visitedAt: visitedAt ?? Date.now() }]
}

export function readRecentPages(): RecentPageEntry[] {
  try {
    const stored: unknown = JSON.parse(readStored('localStorage', NAV_HISTORY_KEY) ?? '[]')
    return Array.isArray(stored) ? stored.flatMap(readEntry) : []
  } catch {
    // Damaged text is worth no more than none.
    return []
  }
}

const isSameContext = (a: PageContext, b: PageContext): boolean =>
  a.sessionId === b.sessionId && a.companyId === b.companyId

/** Puts the visited page first, and gives the others of its workspace the names that are known by now. */
export function withVisit(
  pages: readonly RecentPageEntry[],
  visited: RecentPageEntry,
  labelOf: (path: string) => PageLabel,
): RecentPageEntry[] {
  const others = pages.filter((page) => page.path !== visited.path || !isSameContext(page, visited))
  const renamed = others.map((page) => {
    const { label, isKnown } = labelOf(page.path.replace(/[?#].*/, ''))
    return isKnown && isSameContext(page, visited) ? { ...page, label } : page
  })
  return [visited, ...renamed].slice(0, RECENT_PAGES_LIMIT)
}

/** Whether the entry can be opened without leaving the present account and workspace. */
export const isEntryContextCurrent = (entry: PageContext, current: PageContext): boolean =>
  (entry.sessionId ?? current.sessionId) === current.sessionId &&
  (entry.companyId ?? current.companyId) === current.companyId

/** Records each page under its name, and again when it is known by another or when the lists have loaded. */
export function useRecentPages(label: string, areListsLoaded: boolean) {
  const { company, activeAccountSessionId: sessionId, activeWorkspaceId: companyId, ...auth } = useAuth()
  const path = locationKey(useLocation())
  const navigate = useNavigate()
  const companyName = company?.name ?? null

  const [recentPages, setRecentPages] = useState(readRecentPages)
  useEffect(() => {
    const visited = { path, label, sessionId, companyId, companyName, visitedAt: Date.now() }
    const names = shellNames()
    const pages = withVisit(readRecentPages(), visited, (path) => pageLabel(path, names))
    writeStored('localStorage', NAV_HISTORY_KEY, JSON.stringify(pages))
    setRecentPages(pages)
  }, [path, label, sessionId, companyId, companyName, areListsLoaded])

  /** Another account or workspace opens at its own home. */
  const openRecentPage = (entry: RecentPageEntry) => {
    if (isEntryContextCurrent(entry, { sessionId, companyId })) void navigate(entry.path)
    else if (entry.sessionId && entry.sessionId !== sessionId)
      void auth.switchAccountSession(entry.sessionId, entry.companyId ?? undefined)
    else if (entry.companyId) auth.switchWorkspace(entry.companyId)
  }
  return { recentPages, openRecentPage }
}
