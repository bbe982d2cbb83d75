/*
 * Shows the bell of the title bar and, in a popover, the list of notifications. The open state
 * lives in the notification store, not here, so other code that uses the store can read or change
 * it. The number of notifications in the needs section goes before the plain unread dot, both on
 * the icon and in its label.
 */
import { Bell } from 'lucide-react'
import { later } from '@/ui/later'
import { useInvalidateNotifications } from '@/notifications/inbox'
import { useInboxSections } from '@/notifications/inbox-sections'
import { useNotificationUiStore } from '@/notifications/notification-ui'
import { CountMark } from '@/ui/badge'
import { IconButton } from '@/ui/icon-button'
import { Popover } from '@/ui/popover'
import { ListSkeleton } from '@/ui/skeleton'
import { PageBoundary } from '../page-boundary'

/**
 * The dynamic import keeps the list out of this module's own imports; the boundary below has a
 * skeleton to show while it loads.
 */
const NotificationsList = later(() => import('@/notifications/notifications-list'), 'NotificationsList')

interface NotificationBellProps {
  /** The notifications have a page, and it shows. */
  active: boolean
  hasUnread: boolean
}

/**
 * With 2 in need and others unread the label is "Notifications, 2 need you"; unread is mentioned
 * only when the count is 0.
 */
function bellLabel(needCount: number, hasUnread: boolean): string {
  if (needCount > 0) return `Notifications, ${needCount} need you`
  return hasUnread ? 'Notifications, unread' : 'Notifications'
}

export function NotificationBell({ active, hasUnread }: NotificationBellProps) {
  const { inboxOpen, returnedFrom, setInboxOpen } = useNotificationUiStore()
  const needCount = useInboxSections().needs.length
  const invalidate = useInvalidateNotifications()
  return (
    <Popover
      label="Notifications"
      open={inboxOpen}
      onOpenChange={(open) => {
        setInboxOpen(open)
        // Only opening marks the notifications as outdated; closing leaves them as they are.
        if (open) void invalidate()
      }}
      onOpenAutoFocus={(event) => {
        const list = event.currentTarget as HTMLElement
        // The id is escaped because it stands inside a quoted attribute selector, where a quote or
        // backslash would break the query.
        const row = returnedFrom && list.querySelector(`[data-notification="${CSS.escape(returnedFrom)}"]`)
        // Without an id to return to, or when its row isn't in the list at this moment, the
        // popover's usual focus handling goes on.
        if (!(row instanceof HTMLElement)) return
        // Keeps the default focus handling from competing with the row that gets the focus next.
        event.preventDefault()
        row.focus()
      }}
      sideOffset={8}
      className="max-h-[min(42rem,calc(100vh-4rem))] w-[min(27.5rem,calc(100vw-1rem))] p-0"
      trigger={
        <IconButton
          label={bellLabel(needCount, hasUnread)}
          tooltip="Notifications"
          pressed={active || undefined}
          className="relative"
        >
          <Bell />
          {needCount > 0 ? (
            // Grows away from the bell.
            <span className="absolute -top-0.5 left-[52%] flex origin-left scale-85 rounded-full ring-2 ring-surface-chrome">
              <CountMark count={needCount} />
            </span>
          ) : (
            hasUnread && (
              <span className="absolute top-1 right-1 size-2 rounded-full bg-primary ring-2 ring-surface-chrome" />
            )
          )}
        </IconButton>
      }
    >
      <PageBoundary
        loading={
          <div className="p-2">
            <ListSkeleton label="Loading notifications" />
          </div>
        }
      >
        <NotificationsList variant="popover" />
      </PageBoundary>
    </Popover>
  )
}
