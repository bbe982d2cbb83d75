/*
 * Draws one notification as a list item: a button that covers the row and, while something waits
 * for the user, a line of actions beneath it. The texts come from the notification and its
 * details, so the row changes when the details arrive or alter. Pressing it leads to the message,
 * or to the details where there is no path, and the answer button of a question does the same. The
 * actions get their decisions and the jam from hooks, and show a failure of either below the
 * buttons.
 */
import { memo, useLayoutEffect, useRef } from 'react'
import { useNavigate } from 'react-router'
import { useNow } from '@/core/clock'
import type { InboxItemDetails } from '@/core/endpoints/notifications'
import { formatRelativeAge } from '@/core/time-text'
import { Button } from '@/ui/button'
import { cn } from '@/ui/cn'
import { Skeleton } from '@/ui/skeleton'
import { markNotificationRead } from './inbox'
import { ApprovalActions, useInboxDecisions, useJoinJam } from './inbox-decisions'
import { firstArgumentLabel, inboxItemResolutionLabel, isInboxItemActionable } from './inbox-item'
import { InboxRowIcon } from './inbox-row-icon'
import type { InboxNotification } from './notification-body'
import { isRunFailedNotification } from './notification-kinds'
import { notificationMessagePath } from './notification-routes'
import { inboxRowText, type Names } from './notification-texts'
import { useNotificationUiStore } from './notification-ui'
import { FailureLine } from '@/ui/states'

const MINUTE = 60_000

export type InboxVariant = 'page' | 'popover'

interface InboxRowProps {
  notification: InboxNotification
  details: InboxItemDetails | undefined
  names: Names
  variant: InboxVariant
}

/**
 * Nothing waits for the inbox service here, so opening a row is as quick without a connection.
 */
const readIfUnread = ({ id, isRead }: InboxNotification) => {
  if (!isRead) void markNotificationRead(id)
}

/** Goes to the message that a notification tells of, or shows its details. */
function useOpenRow(notification: InboxNotification, variant: InboxVariant): () => void {
  const navigate = useNavigate()
  return () => {
    // The store is read when the row is pressed, not while it is drawn, so rows aren't drawn again
    // when it changes.
    const { setInboxOpen, openDetail } = useNotificationUiStore.getState()
    const path = notificationMessagePath(notification)
    // Without a path the details open over the page or the popover, and the notification isn't
    // marked as read here.
    if (!path) {
      openDetail(notification.id, variant === 'popover')
      return
    }
    readIfUnread(notification)
    setInboxOpen(false)
    void navigate(path)
  }
}

/** What is decided while somebody aims at the rows below stays above them for a moment, as high as it was. */
function useKeptHeight(isActionable: boolean) {
  const row = useRef<HTMLLIElement>(null)
  useLayoutEffect(() => {
    // The height is measured when the row begins to wait for the user. The cleanup runs once it no
    // longer does, when the buttons are already going, and sets the measured height as the least
    // one. It uses the style taken earlier, because on unmount the ref may be empty by then.
    if (!isActionable) return undefined
    const { style, offsetHeight } = row.current!
    return () => void (style.minHeight = `${offsetHeight}px`)
  }, [isActionable])
  return row
}

/** One notification, with what the user can do about it while it waits for them. */
export const InboxRow = memo(function InboxRow({ notification, details, names, variant }: InboxRowProps) {
  const { title, line } = inboxRowText(notification, details, names)
  const isActionable = isInboxItemActionable(details)
  const resolution = inboxItemResolutionLabel(details)
  // The line of a question says that it needs an answer.
  const isResolvedAsk = resolution !== null && details?.kind === 'ask'
  // An approved call in the thread "Shop" reads "Approved · Shop", and an answered question just
  // "Answered". Whatever is null, false or empty drops out together with its dot.
  const second = [resolution, !isResolvedAsk && line].filter(Boolean).join(' · ')
  // What an agent asks with are records of its questions, which say nothing in one line.
  const parameters =
    isActionable &&
    details?.kind !== 'ask' &&
    firstArgumentLabel(details?.snapshot?.arguments_canonical || details?.payload?.arguments)
  // The clock ticks once a minute, which redraws the row even though it is memoized and its props
  // are the same.
  const age = formatRelativeAge(notification.createdAt, useNow(MINUTE))
  const open = useOpenRow(notification, variant)
  const row = useKeptHeight(isActionable)
  const { isRead } = notification
  // What still waits for the user is never quiet, even after it has been read.
  const isQuiet = isRead && !isActionable
  return (
    <li
      ref={row}
      className={cn(
        'relative flex flex-col gap-2 px-4 transition-colors has-[>button:hover]:bg-hover',
        isQuiet ? 'py-2' : 'py-3',
      )}
    >
      <button
        type="button"
        data-notification={notification.id}
        onClick={open}
        // All of the row can be pressed, but for the buttons in it.
        className="flex min-w-0 items-start gap-3 text-left outline-none after:absolute after:inset-0 focus-visible:after:outline-2 focus-visible:after:-outline-offset-2 focus-visible:after:outline-ring"
      >
        <span className="grid w-9 shrink-0 place-items-center">
          <InboxRowIcon notification={notification} names={names} isQuiet={isQuiet} />
        </span>
        <span className="min-w-0 flex-1">
          <span className="flex items-baseline gap-2">
            <span
              className={cn(
                'min-w-0 flex-1',
                isActionable ? 'line-clamp-2 wrap-anywhere' : 'truncate',
                !isQuiet && 'font-semibold',
              )}
            >
              {title}
            </span>
            {!isRead && (
              <span className="size-2 shrink-0 rounded-full bg-primary">
                <span className="sr-only">Unread</span>
              </span>
            )}
            <time
              dateTime={notification.createdAt}
              title={age?.full}
              className="min-w-7 shrink-0 text-right text-xs text-muted-foreground tabular-nums"
            >
              {age?.compact}
            </time>
          </span>
          {second && (
            <span
              className={cn(
                'block text-sm',
                isRunFailedNotification(notification) ? 'text-danger' : 'text-muted-foreground',
                variant === 'popover' || isQuiet ? 'truncate' : 'line-clamp-4 wrap-anywhere',
              )}
            >
              {second}
            </span>
          )}
          {parameters && (
            <span className="mt-1 block truncate font-mono text-xs text-muted-foreground">{parameters}</span>
          )}
        </span>
      </button>
      {isActionable && details && (
        <RowActions notification={notification} details={details} onAnswer={open} />
      )}
    </li>
  )
})

interface RowActionsProps {
  notification: InboxNotification
  details: InboxItemDetails
  onAnswer: () => void
}

function RowActions({ notification, details, onAnswer }: RowActionsProps) {
  // What remains after the decisions and the error goes on to the buttons unchanged.
  const { decisions, error, ...deciding } = useInboxDecisions(notification.id, details)
  const jam = useJoinJam(details, () => readIfUnread(notification))
  // Allowing something for good isn't offered in a row. The rest get short names and the reverse
  // order; `toReversed` works on a new array, so the decisions of the hook keep theirs.
  const offered = decisions
    .filter(({ action }) => action !== 'allow_always')
    .map((decision) => ({ ...decision, text: decision.action === 'approve' ? 'Approve' : 'Deny' }))
    .toReversed()
  // The pressable area of the row lies over all of it. Being positioned and later in the document,
  // this line lies above that area; without `relative`, presses on its buttons would open the row.
  // The padding of 12 is the icon's width of 9 plus the gap of 3, so the buttons begin below the
  // title.
  return (
    <div className="relative flex flex-wrap items-center gap-2 pl-12">
      {details.kind === 'ask' && (
        <Button size="sm" variant="primary" onClick={onAnswer}>
          Answer
        </Button>
      )}
      {jam.join && (
        <Button size="sm" variant="primary" onClick={jam.join}>
          Join jam
        </Button>
      )}
      <ApprovalActions size="sm" decisions={offered} {...deciding} />
      {(error || jam.error) && (
        <FailureLine>{error ? "Couldn't save that. Try again." : jam.error}</FailureLine>
      )}
    </div>
  )
}

/** Holds the place of a notification that is still on its way, and of the buttons of one that may wait for the user. */
export const InboxRowSkeleton = ({ mayWait = false }) => (
  <li className={cn('flex gap-3 px-4 py-3', !mayWait && 'items-center')}>
    <Skeleton className="size-9 rounded-full" />
    <div className="flex flex-1 flex-col gap-2">
      <Skeleton className="h-3 w-2/5" />
      <Skeleton className="h-2.5 w-4/5" />
      {mayWait && <Skeleton className="mt-3 h-6 w-30" />}
    </div>
  </li>
)
