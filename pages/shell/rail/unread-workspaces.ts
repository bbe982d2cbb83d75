import { useEffect, useState } from 'react'
import { useAuth } from '@/core/accounts/auth-provider'
import { getCustomAuthSessions } from '@/core/accounts/sessions'
import { unreadApi } from '@/core/endpoints/unread'
import { useLatest } from '@/core/use-latest'
import type { WorkspaceSwitcherItem } from './workspace-items'

const NONE: ReadonlySet<string> = new Set()

async function hasUnread({ sessionId, companyId }: WorkspaceSwitcherItem, signal: AbortSignal) {
  const sessions = getCustomAuthSessions()
  const token = sessions.find((session) => session.sessionId === sessionId)?.token
  // The account may have signed out meanwhile, and another account's token must not be sent in its place.
  if (sessions.length > 0 && !token) return false
  try {
    return (await unreadApi.totalUnread(companyId, { ...(token && { token }), signal })) > 0
  } catch (error) {
    if (!signal.aborted)
      console.warn(`[Dashboard] Failed to load unread summary for workspace ${companyId}`, error)
    return false
  }
}

/** The ids of those items that have unread messages, the active one aside. Asked once for each set of items. */
export function useUnreadWorkspaces(items: readonly WorkspaceSwitcherItem[]): ReadonlySet<string> {
  const { isSwitchingWorkspace } = useAuth()
  const [unread, setUnread] = useState(NONE)
  const others = items.filter(({ isActive, needsReauth }) => !isActive && !needsReauth)
  const latest = useLatest(others)
  const wanted = others
    .map(({ id }) => id)
    .sort()
    .join()

  useEffect(() => {
    if (isSwitchingWorkspace || !wanted) return undefined
    const asking = new AbortController()
    const { signal } = asking
    const look = async () => {
      const items = latest()
      const answers = await Promise.all(items.map((item) => hasUnread(item, signal)))
      if (!signal.aborted) setUnread(new Set(items.filter((_, at) => answers[at]).map(({ id }) => id)))
    }
    void look()
    return () => asking.abort()
  }, [wanted, isSwitchingWorkspace, latest])
  return unread
}
