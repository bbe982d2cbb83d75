/*
 * Shows the notification whose id the store holds in a dialog, and nothing while that id is null.
 * Closing clears the store and, on a notification's own path, also changes the route.
 */
import { useLocation, useNavigate } from 'react-router'
import { ROUTES } from '@/core/paths'
import { later } from '@/ui/later'
import { useNotificationUiStore } from '@/notifications/notification-ui'
import { BareDialog } from '@/ui/dialog'
import { Skeleton } from '@/ui/skeleton'
import { PageBoundary } from '../page-boundary'

const NotificationDetail = later(() => import('@/notifications/notification-detail'), 'NotificationDetail')

/** Shows one notification over whatever page shows. */
export function NotificationDetailDialog() {
  const { detailId, closeDetail } = useNotificationUiStore()
  const { pathname } = useLocation()
  const navigate = useNavigate()
  const close = () => {
    closeDetail()
    // The slash limits this to paths below the notifications page. Replacing the history entry
    // keeps Back from returning to the path of the notification just closed.
    if (pathname.startsWith(`${ROUTES.NOTIFICATIONS}/`))
      void navigate(ROUTES.NOTIFICATIONS, { replace: true })
  }
  // Stands after the hooks, which have to run in the same order on every render.
  if (detailId === null) return null
  return (
    <BareDialog open onOpenChange={close} title="Notification" className="max-h-[85vh] max-w-[36rem]">
      <PageBoundary
        loading={
          <div className="flex flex-col gap-3 p-6">
            <output className="sr-only">Loading</output>
            <Skeleton className="h-5 w-2/5" />
            <Skeleton className="h-4 w-4/5" />
          </div>
        }
      >
        <NotificationDetail notificationId={detailId} onLeave={() => closeDetail({ leaving: true })} />
      </PageBoundary>
    </BareDialog>
  )
}
