import { useCallback } from 'react'
import { useNavigate } from 'react-router'
import { notificationsApi } from '@/core/endpoints/notifications'
import { ROUTES } from '@/core/paths'
import { markNotificationRead } from './inbox'
import { useInboxStore } from './inbox-store'
import { type InboxNotification, isRunNotification } from './notification-body'
import { notificationMessagePath, notificationRunPath, threadPath } from './notification-routes'
import { useNotificationUiStore } from './notification-ui'

/** Where a run that names no conversation has taken place. */
async function findRunThread({ transactionId }: InboxNotification): Promise<string | null> {
  if (!transactionId) return null
  try {
    const { run } = await notificationsApi.getApprovalDetails(transactionId)
    return threadPath(run?.project_id, run?.thread_id)
  } catch (error) {
    console.warn('[notifications] the run of a notification could not be found', error)
    return null
  }
}

/** Opens what a notification tells of: its conversation where it has one, else its details. */
export function useOpenNotification(): (id?: string) => void {
  const navigate = useNavigate()
  return useCallback(
    (id) => {
      const go = (path: string) => void navigate(path)
      if (!id) {
        go(ROUTES.NOTIFICATIONS)
        return
      }
      void markNotificationRead(id)
      const { openDetail } = useNotificationUiStore.getState()
      const notification = useInboxStore.getState().notifications.find((one) => one.id === id)
      const path =
        notification && (notificationMessagePath(notification) ?? notificationRunPath(notification))
      if (path) go(path)
      else if (notification && isRunNotification(notification))
        void findRunThread(notification).then((found) => (found ? go(found) : openDetail(id)))
      else openDetail(id)
    },
    [navigate],
  )
}
