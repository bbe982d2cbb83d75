import { createContext, useCallback, useContext } from 'react'
import { useAuth } from '@/core/accounts/auth-provider'
import { queryClient } from '@/core/query/query-cache'
import { queryKeys } from '@/core/query/query-keys'

export interface InboxNotification {
  id: string
}

interface Inbox {
  unreadCount: number
  /** What still needs the user. */
  needs: readonly InboxNotification[]
}

/** Empty until a provider has opened the user's inbox. */
export const InboxContext = createContext<Inbox>({ unreadCount: 0, needs: [] })

export const useUnreadCount = (): number => useContext(InboxContext).unreadCount

export const useInboxSections = () => ({ needs: useContext(InboxContext).needs })

/** Has the inbox read its notifications anew. */
export function useInvalidateNotifications(): () => void {
  const { activeWorkspaceId } = useAuth()
  return useCallback(
    () => void queryClient.invalidateQueries({ queryKey: queryKeys.notifications.all(activeWorkspaceId) }),
    [activeWorkspaceId],
  )
}
