/** What other screens ask of the notification inbox. */
import { useCallback } from 'react'
import { useAuth } from '@/core/accounts/auth-provider'
import { queryClient } from '@/core/query/query-cache'
import { queryKeys } from '@/core/query/query-keys'
import { useInboxStore } from './inbox-store'

export const useUnreadCount = (): number => useInboxStore(({ unreadCount }) => unreadCount)

/** A notification that stays unread is no reason to hold anybody up. */
export async function markNotificationRead(id: string): Promise<void> {
  try {
    await useInboxStore.getState().read(id)
  } catch (error) {
    console.error('[notifications] failed to mark as read:', error)
  }
}

/** Has the inbox ask anew how the things stand that its notifications tell of. */
export function useInvalidateNotifications(): () => Promise<void> {
  const { activeWorkspaceId } = useAuth()
  return useCallback(
    () => queryClient.invalidateQueries({ queryKey: queryKeys.notifications.all(activeWorkspaceId) }),
    [activeWorkspaceId],
  )
}
