/*
 * Shows the inbox either as a full page or as a popover, both fed by the same sections of
 * notifications. The list holds the choice between all and unread, which narrows the updates but
 * leaves what needs the user untouched. From there one of three things shows: placeholders, an
 * empty state or the filled sections. Filled sections keep rows in their places while each row
 * takes its content from the latest data. Reading everything and fetching older items go through
 * the inbox store, while closing the popover goes through the store for the notification UI.
 */
import { ArrowRight, BellOff, CheckCheck, Settings2 } from 'lucide-react'
import { type ReactNode, useRef, useState } from 'react'
import { Link } from 'react-router'
import { useMentionDisplayLookups } from '@/chat/mentions/mention-lookups'
import { useNow } from '@/core/clock'
import { ROUTES } from '@/core/paths'
import { useCachedMutation } from '@/core/query/use-cached-mutation'
import { formatDate } from '@/core/time-text'
import { Button } from '@/ui/button'
import { cn } from '@/ui/cn'
import { IconLink } from '@/ui/icon-button'
import { useKeptFocus } from '@/ui/kept-focus'
import { PageHeader } from '@/ui/page-header'
import { skipSecondPress } from '@/ui/second-press'
import { EmptyState } from '@/ui/states'
import { showAnswered, SteadyArea, useSteadyPlaces } from '@/ui/steady-area'
import { Tab, TabList, TabPanel, Tabs } from '@/ui/tabs'
import { tellFailure } from '@/ui/tell-failure'
import { settingsPath } from '@/workspace/settings-sections'
import { InboxAway } from './inbox-away'
import { InboxRow, InboxRowSkeleton, type InboxVariant } from './inbox-row'
import { type InboxSections, useInboxSections } from './inbox-sections'
import { useInboxStore } from './inbox-store'
import type { InboxNotification } from './notification-body'
import { useNotificationUiStore } from './notification-ui'

/**
 * Caps the placeholders, however many items are being checked.
 */
const MOST_PLACEHOLDERS = 3

type Filter = 'all' | 'unread'
type List = readonly InboxNotification[]

/** By the user's own day, as the times beside them are shown. */
function splitTodayEarlier(list: List, now: number): { today: List; earlier: List } {
  const day = formatDate(now)
  // `now` may lag behind the newest items. If it still says 23:59 and an item came at 00:00, the
  // days differ, and the second test keeps that item under Today. A missing `createdAt` parses to
  // NaN, which is not greater than `now`.
  const isToday = ({ createdAt }: InboxNotification) =>
    formatDate(createdAt) === day || Date.parse(createdAt ?? '') > now
  return { today: list.filter(isToday), earlier: list.filter((one) => !isToday(one)) }
}

/**
 * Reads the store at the moment of the click, without subscribing a component to it.
 * `setInboxOpen` also clears `returnedFrom`, so the next opening doesn't go on at an earlier item.
 */
const closeInbox = () => useNotificationUiStore.getState().setInboxOpen(false)

function HeaderActions({ unreadCount }: { unreadCount: number }) {
  const readAll = useCachedMutation({
    mutationFn: () => useInboxStore.getState().readAll(),
    onSuccess: showAnswered,
    onError: (error) => tellFailure("Couldn't mark everything as read", error),
  })
  return (
    <>
      {/* Where there is nothing to read it leaves its room free. */}
      <Button
        size="sm"
        variant="ghost"
        icon={<CheckCheck />}
        busy={readAll.isPending}
        className={unreadCount === 0 ? 'invisible' : ''}
        onClick={() => readAll.mutate(undefined)}
      >
        Mark all read
      </Button>
      <IconLink label="Notification preferences" to={settingsPath('notifications')} onClick={closeInbox}>
        <Settings2 />
      </IconLink>
    </>
  )
}

interface SectionProps {
  title: string
  count?: number
  variant: InboxVariant
  className?: string | undefined
  children: ReactNode
}

/**
 * The capture handler sits on the list, so `skipSecondPress` sees a click before the handlers
 * inside the rows do. A `count` of 0, the default, shows no badge.
 */
const Section = ({ title, count = 0, variant, className, children }: SectionProps) => (
  <section aria-label={title} className="flex flex-col gap-2">
    <h2
      className={cn(
        'flex items-center gap-1.5 text-xs font-semibold text-muted-foreground',
        variant === 'popover' && 'px-4 pt-3',
      )}
    >
      {title}
      {count > 0 && (
        <span className="rounded-full bg-primary-soft px-1.5 text-primary tabular-nums">{count}</span>
      )}
    </h2>
    <ul
      onClickCapture={skipSecondPress}
      className={cn(
        'divide-y divide-border',
        variant === 'page' && 'overflow-hidden rounded-lg border bg-surface-raised',
        className,
      )}
    >
      {children}
    </ul>
  </section>
)

interface SectionsProps {
  inbox: InboxSections
  filter: Filter
  variant: InboxVariant
}

/**
 * A count of 7 gives three skeletons. They are alike and never reordered, so the position will do
 * as their key.
 */
const placeholders = (count: number, mayWait?: boolean) =>
  Array.from({ length: Math.min(count, MOST_PLACEHOLDERS) }, (_, place) => (
    <InboxRowSkeleton key={place} mayWait={mayWait} />
  ))

function Sections({ inbox, filter, variant }: SectionsProps) {
  const isOff = useInboxStore(({ status }) => status === 'off')
  const { isLoading, needs, updates, checkingCount } = inbox
  // Narrows the updates alone; `needs` shows under either filter.
  const shown = filter === 'unread' ? updates.filter(({ isRead }) => !isRead) : updates
  // Has to come before the test for emptiness, or an inbox that is still loading would claim that
  // the user is all caught up.
  if (isLoading)
    return (
      <ul aria-busy aria-label="Loading notifications">
        {placeholders(MOST_PLACEHOLDERS)}
      </ul>
    )
  // Items still being checked count as content, so the empty state doesn't flash up before they
  // arrive. The filtered wording needs updates that the filter hides: four read ones under Unread
  // give "No unread notifications", while none at all give "All caught up".
  if (needs.length + shown.length + checkingCount === 0)
    return isOff ? <InboxAway /> : <EmptyInbox isFiltered={filter === 'unread' && updates.length > 0} />
  return <FilledSections inbox={inbox} shown={shown} variant={variant} />
}

/** Nobody has aimed at anything in here before it shows. */
function FilledSections({
  inbox,
  shown: latestShown,
  variant,
}: Omit<SectionsProps, 'filter'> & { shown: List }) {
  const names = useMentionDisplayLookups()
  const now = useNow(60_000)
  const { updates, details } = inbox
  const places = { needs: inbox.needs, checkingCount: inbox.checkingCount, shown: latestShown }
  // Holds which rows show and where. Their content is looked up separately below, so a held row
  // needn't look outdated.
  const held = useSteadyPlaces(places)
  // What is on its way comes into the place that is kept for it.
  const { needs, checkingCount, shown } = held.checkingCount > 0 ? places : held
  // Built from all updates, not just the shown ones. Under Unread, a held row that has just been
  // read is still found here and shows its new state. A held item that has left the inbox falls
  // back to the copy that was held.
  const latest = new Map([...inbox.needs, ...updates].map((one) => [one.id, one]))
  const rows = (list: List) =>
    list.map((one) => (
      <InboxRow
        key={one.id}
        notification={latest.get(one.id) ?? one}
        details={details.get(one.id)}
        names={names}
        variant={variant}
      />
    ))
  const { today, earlier } = splitTodayEarlier(shown, now)
  // The popover is too small for days and puts everything under one title. `Object.entries` keeps
  // the order written here, so Today comes before Earlier.
  const groups = variant === 'popover' ? { Updates: shown } : { Today: today, Earlier: earlier }
  // The badge counts what needs the user at this moment, whereas the rows below it may still be
  // the held ones.
  return (
    <>
      {needs.length + checkingCount > 0 && (
        <Section
          title="Needs you"
          count={inbox.needs.length}
          variant={variant}
          className={variant === 'page' ? 'border-primary/50 shadow-raised' : 'border-b'}
        >
          {rows(needs)}
          {placeholders(checkingCount, true)}
        </Section>
      )}
      {Object.entries(groups).map(
        ([title, list]) =>
          list.length > 0 && (
            <Section key={title} title={title} variant={variant}>
              {rows(list)}
            </Section>
          ),
      )}
    </>
  )
}

const EmptyInbox = ({ isFiltered }: { isFiltered: boolean }) => (
  <EmptyState
    icon={<BellOff />}
    title={isFiltered ? 'No unread notifications' : 'All caught up'}
    description={
      isFiltered
        ? "Switch to All to see what you've already read."
        : 'Mentions, messages, approvals, agent runs, and jam invites appear here.'
    }
  />
)

/**
 * Used by the page alone; the popover links to the page instead.
 */
function LoadOlder() {
  const hasMore = useInboxStore((inbox) => inbox.hasMore)
  const { mutate, isPending } = useCachedMutation({
    mutationFn: () => useInboxStore.getState().fetchMore(),
    onSuccess: showAnswered,
    onError: (error) => tellFailure("Couldn't load older notifications", error),
  })
  // Stands after the hooks, since React needs them to run in the same order on each render.
  if (!hasMore) return null
  return (
    <Button className="self-center" busy={isPending} onClick={() => mutate(undefined)}>
      Load older
    </Button>
  )
}

export function NotificationsList({ variant }: { variant: InboxVariant }) {
  const inbox = useInboxSections({ previews: true })
  // Belongs to the mounted list, so a newly opened one starts with All.
  const [filter, setFilter] = useState<Filter>('all')
  const { unreadCount } = inbox
  const panel = useRef<HTMLDivElement>(null)
  // Gives the focus a place in the panel. `preventScroll` keeps the list from jumping when that
  // happens.
  const tabsProps = {
    ...useKeptFocus(() => panel.current?.focus({ preventScroll: true })),
    value: filter,
    onValueChange: setFilter,
  }
  const tabs = (
    <TabList label="Notifications">
      <Tab value="all">All</Tab>
      <Tab value="unread">{unreadCount > 0 ? `Unread ${unreadCount}` : 'Unread'}</Tab>
    </TabList>
  )
  // A single panel takes the chosen filter as its value, so the same element serves both tabs.
  // `contents` removes the box of `SteadyArea` from the layout, which lets the gap of the panel
  // fall between the sections.
  if (variant === 'page')
    return (
      <Tabs {...tabsProps} className="gap-5">
        <PageHeader title="Notifications" actions={<HeaderActions unreadCount={unreadCount} />} />
        {tabs}
        <TabPanel ref={panel} value={filter} className="flex flex-col gap-6">
          <SteadyArea className="contents">
            <Sections inbox={inbox} filter={filter} variant={variant} />
          </SteadyArea>
          <LoadOlder />
        </TabPanel>
      </Tabs>
    )
  // The inherited maximum height limits the whole popover. Header, tabs and link refuse to shrink,
  // which leaves the panel as the part that scrolls.
  return (
    <Tabs {...tabsProps} className="max-h-[inherit]">
      <header className="flex shrink-0 items-center gap-1 border-b px-4 py-2">
        <h2 className="flex-1 font-semibold">Notifications</h2>
        <HeaderActions unreadCount={unreadCount} />
      </header>
      <div className="shrink-0 px-2 py-2">{tabs}</div>
      <TabPanel ref={panel} value={filter} className="overflow-y-auto border-t">
        <SteadyArea>
          <Sections inbox={inbox} filter={filter} variant={variant} />
        </SteadyArea>
      </TabPanel>
      <Link
        to={ROUTES.NOTIFICATIONS}
        onClick={closeInbox}
        className="flex shrink-0 items-center justify-center gap-1.5 border-t px-4 py-2.5 text-sm font-medium text-muted-foreground hover:bg-hover hover:text-foreground"
      >
        View all activity
        <ArrowRight className="size-3.5" />
      </Link>
    </Tabs>
  )
}
