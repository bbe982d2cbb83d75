/** What other screens ask of the notification inbox. */
import { useAuth } from '@/core/accounts/auth-provider'
import { queryClient } from '@/core/query/query-cache'
import { queryKeys } from '@/core/query/query-keys'
import { useInboxStore } from './inbox-store'

export const useUnreadCount = (): number => useInboxStore(({ unreadCount }) => unreadCount)

/** Answers whether it succeeded. A notification that stays unread is no reason to hold anybody up. */
export async function markNotificationRead(id: string): Promise<boolean> {
  try {
    await useInboxStore.getState().read(id)
    return true
  } catch (error) {
    console.error('[notifications] failed to mark as read:', error)
    return false
  }
}

/** Has the inbox ask anew how the things stand that its notifications tell of. */
export function useInvalidateNotifications(): () => Promise<void> {
  const { activeWorkspaceId } = useAuth()
  return () => queryClient.invalidateQueries({ queryKey: queryKeys.notifications.all(activeWorkspaceId) })
}
