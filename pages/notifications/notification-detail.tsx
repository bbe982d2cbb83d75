/*
 * Shows one inbox notification in full and marks it read when it is opened. The notification is
 * looked up by id in the inbox store; where it isn't found, the store's status chooses between
 * loading bars, the notice that the inbox is off and the one that the item is unavailable. Once
 * found, its details are loaded, and the kind read from them supplies the panel, the badge and a
 * fallback subject, so header and body agree. Decisions and joining a jam work from the same
 * details, and their errors are shown together in the panel.
 */
import { BellOff } from 'lucide-react'
import { useEffect } from 'react'
import { Link } from 'react-router'
import { useNow } from '@/core/clock'
import type { InboxItemDetails } from '@/core/endpoints/notifications'
import { formatDateTime } from '@/core/time-text'
import { Button, buttonClass } from '@/ui/button'
import { EmptyState } from '@/ui/states'
import { textValue } from '@/core/json-record'
import { detailKindOf } from './detail-panels'
import { LoadingBars, idBeginning, UserChip } from './detail-parts'
import { detailLink } from './detail-texts'
import { markNotificationRead } from './inbox'
import { InboxAway } from './inbox-away'
import { ApprovalActions, useInboxDecisions, useJoinJam } from './inbox-decisions'
import { knownNotifications, useInboxStore } from './inbox-store'
import type { InboxNotification } from './notification-body'
import { useDetailPlace, useNotificationDetails, useTellDetails } from './use-notification-details'

interface NotificationDetailProps {
  notificationId: string
  /** The user goes on to what the notification is about. */
  onLeave: () => void
}

/** One notification in full, in which the user can finish what it asks for. */
export function NotificationDetail({ notificationId, onLeave }: NotificationDetailProps) {
  const notification = useInboxStore((inbox) =>
    knownNotifications(inbox).find(({ id }) => id === notificationId),
  )
  const status = useInboxStore((inbox) => inbox.status)
  // A known notification is shown whatever the inbox's status, so losing the connection doesn't
  // take it from view. The key remounts the component for another id, so that no hook carries its
  // state from one notification to the next.
  if (notification)
    return <KnownNotification key={notificationId} notification={notification} onLeave={onLeave} />
  if (status === 'loading')
    return (
      <div className="p-6">
        <output className="sr-only">Loading</output>
        <LoadingBars />
      </div>
    )
  // Any status other than "loading" and "off" ends at the last notice: the inbox is there but
  // doesn't know this id.
  return status === 'off' ? <InboxAway /> : <NotificationUnavailable />
}

const NotificationUnavailable = () => (
  <EmptyState
    icon={<BellOff />}
    title="Notification unavailable"
    description="This notification isn't in your recent inbox."
  />
)

interface KnownNotificationProps extends Pick<NotificationDetailProps, 'onLeave'> {
  notification: InboxNotification
}

function KnownNotification({ notification, onLeave }: KnownNotificationProps) {
  const { id, isRead } = notification
  const { details, isLoading } = useNotificationDetails(notification)
  const tell = useTellDetails(id)
  const place = useDetailPlace(details)
  // Runs on opening, and again if the notification turns unread while it is still open, because
  // isRead is a dependency.
  useEffect(() => {
    if (!isRead) void markNotificationRead(id)
  }, [id, isRead])

  // The error is split off for the panel, so that the rest can be spread onto ApprovalActions as
  // it is.
  const { error, ...decisions } = useInboxDecisions(id, details)
  const jam = useJoinJam(details)
  const { Panel } = detailKindOf(details)
  const link = detailLink(details, place.projectId)
  // While decisions are pending, the link moves to the left and loses its primary look, leaving
  // the emphasis to them. A jam that can be joined takes the link's place altogether.
  const isOpen = decisions.decisions.length > 0
  return (
    <div className="flex flex-col gap-5 p-6">
      <NotificationDetailHeader notification={notification} details={details} place={place} />
      {isLoading ? (
        <LoadingBars />
      ) : (
        <Panel
          notification={notification}
          details={details}
          error={error || jam.error}
          onToolCallUpdated={(snapshot) => void tell({ snapshot })}
        />
      )}
      {(link || jam.join || isOpen) && (
        <footer className="flex flex-wrap items-center gap-2 border-t pt-4">
          <div className={isOpen ? 'mr-auto' : 'ml-auto'}>
            {jam.join ? (
              <Button variant="primary" onClick={jam.join}>
                Join jam
              </Button>
            ) : (
              link && (
                <Link
                  to={link.path}
                  onClick={onLeave}
                  className={buttonClass({ variant: isOpen ? 'ghost' : 'primary' })}
                >
                  {link.label}
                </Link>
              )
            )}
          </div>
          <ApprovalActions {...decisions} />
        </footer>
      )}
    </div>
  )
}

interface NotificationDetailHeaderProps {
  notification: InboxNotification
  details: InboxItemDetails
  place: ReturnType<typeof useDetailPlace>
}

function NotificationDetailHeader({ notification, details, place }: NotificationDetailHeaderProps) {
  const { kind, snapshot, payload, access_request: request } = details
  const { subject: subjectOf, Badge, isFromSomebody } = detailKindOf(details)
  const subject = textValue(notification.subject) ?? textValue(payload?.thread_title) ?? subjectOf(details)
  const project = place.projectName ?? (place.projectId && idBeginning(place.projectId))
  // An empty session id counts as missing here, so the run's own is tried next.
  const sessionId = payload?.session_id || details.run?.session_id
  const thread = place.threadTitle || payload?.thread_title || (sessionId && idBeginning(sessionId))
  // The thread is left out where it already is the heading. Project "Atlas" and thread "Invoices"
  // give "Atlas / Invoices", but only "Atlas" under the subject "Invoices".
  const where = [project, thread === subject ? null : thread].filter(Boolean).join(' / ')
  // The hook has to be called on every render, though its time is used only where neither the
  // snapshot nor the notification has one.
  const now = new Date(useNow(0, false)).toISOString()
  const when = snapshot?.created_at ?? notification.createdAt ?? now

  // This may end up false, empty or undefined, and then no user is shown. Approvals that aren't
  // from somebody never name a requester.
  const actor = isFromSomebody
    ? request?.requester_id || payload?.actor_user_id
    : kind !== 'approval' && snapshot?.requested_by_user_id
  return (
    <header className="flex flex-col gap-1.5 pr-8">
      <div className="flex flex-wrap items-center gap-x-2 gap-y-1">
        <h2 className="min-w-0 text-lg font-semibold wrap-anywhere">{subject}</h2>
        {Badge && <Badge details={details} />}
      </div>
      <p className="flex flex-wrap items-center gap-x-1.5 text-sm text-muted-foreground">
        {where && (
          <>
            <span className="min-w-0 truncate">{where}</span>
            <span aria-hidden>·</span>
          </>
        )}
        <time dateTime={when} title={when}>
          {formatDateTime(when)}
        </time>
        {actor && (
          <>
            <span aria-hidden>·</span>
            {isFromSomebody ? 'from' : 'requested by'}
            <UserChip userId={actor} />
          </>
        )}
      </p>
    </header>
  )
}
