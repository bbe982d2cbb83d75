/** One event of the activity log: a line, and all that is known of it below. */
import { ArrowUpRight } from 'lucide-react'
import { memo, type ReactNode } from 'react'
import { Link } from 'react-router'
import type { AuditLogEntry } from '@/core/endpoints/usage-logs'
import { formatDateAndTime, formatDateTime } from '@/core/time-text'
import { UserAvatar } from '@/ui/avatar'
import { cn } from '@/ui/cn'
import {
  actorTypeLabel,
  auditEntryDetails,
  auditEntryLink,
  auditEntrySummary,
  auditEventLabel,
  type ThingNames,
} from './audit-events'

/** Where it is narrow, a picture, two lines and the time take the place of the columns. */
const columnsClass = cn(
  'grid grid-cols-[auto_minmax(0,1fr)_auto] items-center gap-3 px-4',
  '@2xl:grid-cols-[9.25rem_minmax(0,9rem)_minmax(0,12rem)_minmax(0,1fr)]',
)
/**
 * The width meant is that of the surrounding container, not of the window; AuditLogList marks its
 * card as that container.
 */
const wideOnlyClass = 'hidden @2xl:block'

/**
 * Shares columnsClass with the rows, so a width changed there moves headings and cells together.
 * In the narrow layout the headings are gone, as there are no columns to name.
 */
export const AuditLogHeader = () => (
  <div
    aria-hidden
    className={cn(columnsClass, 'hidden h-9 border-b text-xs font-medium text-muted-foreground @2xl:grid')}
  >
    <span>Date</span>
    <span>User</span>
    <span>Event</span>
    <span>Summary</span>
  </div>
)

/**
 * The time of ingestion wins, and the event's own timestamp stands in when that is null or
 * missing.
 */
const timeOf = (entry: AuditLogEntry) => entry.ingested_at ?? entry['@timestamp']

interface AuditLogRowProps {
  id: string
  entry: AuditLogEntry
  names: ThingNames
  expanded: boolean
  /**
   * Gets the row's id, so that one function can serve all rows and needn't be made anew for each,
   * which would defeat the memo below.
   */
  onToggle: (id: string) => void
}

/**
 * Thanks to memo a row is drawn again only when one of its props is a different value or object.
 * Opening one row leaves the others alone as long as the parent passes the same entry, names and
 * onToggle.
 */
export const AuditLogRow = memo(function AuditLogRow({
  id,
  entry,
  names,
  expanded,
  onToggle,
}: AuditLogRowProps) {
  const { actor, event_type, metadata } = entry
  const time = timeOf(entry)
  const moment = formatDateAndTime(time)
  // An empty name counts as missing, hence || and not ??. The id comes next, and 'Unknown' if
  // there is neither.
  const name = actor?.name || actor?.id || 'Unknown'
  const { label } = auditEventLabel(event_type)
  // Two details at most, already shortened. Their keys appear just in the tooltip, while the line
  // itself shows the values, as in 'Mina · admin'.
  const summary = auditEntrySummary(metadata, names)
  const summaryText = summary.map(({ value }) => value).join(' · ')
  // The link is drawn beside the button and laid over it. HTML allows no link inside a button, and
  // this way a click on it doesn't open or close the row as well.
  const link = auditEntryLink(entry)
  // The cells stand in the order of the wide columns. Where it is narrow, the time moves to the
  // end, the name and summary columns vanish, and both texts appear under the label instead. The
  // summary's right padding keeps room for the link's arrow and grows while the row is pointed at,
  // when the link's words appear.
  return (
    <div className="group relative border-b last:border-b-0">
      <button
        type="button"
        aria-expanded={expanded}
        onClick={() => onToggle(id)}
        className={cn(
          columnsClass,
          'min-h-10 w-full py-2 text-left hover:bg-hover focus-visible:-outline-offset-2',
        )}
      >
        <span
          title={formatDateTime(time) || undefined}
          className="truncate text-xs text-muted-foreground tabular-nums @max-2xl:order-last @max-2xl:self-start @max-2xl:pt-0.5"
        >
          {moment.date ? `${moment.date}, ${moment.time}` : '—'}
        </span>
        <span title={`${name} · ${actorTypeLabel(actor?.type)}`} className="flex items-center gap-2">
          <UserAvatar size="2xs" label={name} userId={actor?.id} isBot={actor?.type === 'worker'} />
          <span className={cn('truncate', wideOnlyClass)}>{name}</span>
        </span>
        <span
          title={event_type && event_type !== label ? `${label} (${event_type})` : label}
          className="min-w-0"
        >
          <span className="block truncate font-medium">{label}</span>
          <span className="block truncate text-sm text-muted-foreground @2xl:hidden">
            {[name, summaryText].filter(Boolean).join(' · ')}
          </span>
        </span>
        <span
          title={summary.map(({ key, value }) => `${key}: ${value}`).join(' · ') || undefined}
          className={cn('truncate text-muted-foreground', wideOnlyClass, link && 'pr-6 group-hover:pr-26')}
        >
          {summaryText || <span className="opacity-60">—</span>}
        </span>
      </button>
      {link && (
        <span className={cn('absolute top-2.5 right-4', wideOnlyClass)}>
          <EntryLink {...link} isQuiet />
        </span>
      )}
      {expanded && <AuditLogDetails entry={entry} />}
    </div>
  )
})

interface EntryLinkProps {
  href: string
  label: string
  /** An arrow, until the row is pointed at. */
  isQuiet?: boolean
}

/**
 * While quiet, the words are hidden from sight but remain for screen readers, so the link doesn't
 * lose its name. They show when the row is pointed at or the link gets the keyboard focus. In the
 * opened details the link isn't quiet and shows in full.
 */
const EntryLink = ({ href, label, isQuiet = false }: EntryLinkProps) => (
  <Link
    to={href}
    className={cn(
      'group/link inline-flex items-center gap-1 text-sm text-primary hover:underline',
      isQuiet && 'not-group-hover:not-focus-visible:text-faint-foreground',
    )}
  >
    <span className={cn(isQuiet && 'not-group-hover:not-group-focus-visible/link:sr-only')}>{label}</span>
    <ArrowUpRight className="size-3.5" />
  </Link>
)

/**
 * Drawn only while the row is open. Here values stand uncut and ids are included, both of which
 * the summary leaves out.
 */
function AuditLogDetails({ entry }: { entry: AuditLogEntry }) {
  const { event_type, actor, session_id, metadata } = entry
  const time = timeOf(entry)
  const { label } = auditEventLabel(event_type)
  const link = auditEntryLink(entry)
  // Null, undefined and empty values are already gone from this list. If nothing remains, the
  // heading 'Details' is left out too.
  const details = auditEntryDetails(metadata)
  // The raw event type is noted under the label unless the two are the same, and a missing session
  // or time shows as a dash.
  return (
    <div className="flex flex-col gap-4 border-t bg-muted px-4 py-3.5">
      {link && (
        <span>
          <EntryLink {...link} />
        </span>
      )}
      <dl className="grid gap-x-6 gap-y-3 @md:grid-cols-2">
        <DetailField label="Event" note={event_type && event_type !== label && <Mono>{event_type}</Mono>}>
          {label}
        </DetailField>
        <DetailField
          label="User"
          note={
            <>
              {actorTypeLabel(actor?.type)}
              {actor?.id && (
                <>
                  {' · '}
                  <Mono>{actor.id}</Mono>
                </>
              )}
            </>
          }
        >
          {actor?.name || actor?.id || 'system'}
        </DetailField>
        <DetailField label="Session">{session_id ? <Mono>{session_id}</Mono> : '—'}</DetailField>
        <DetailField label="Ingested">{formatDateTime(time) || '—'}</DetailField>
      </dl>
      {details.length > 0 && (
        <div>
          <h3 className="text-xs font-medium text-muted-foreground">Details</h3>
          <dl className="mt-1 grid grid-cols-[minmax(5rem,auto)_1fr] gap-x-4 gap-y-0.5">
            {details.map(({ key, value }) => (
              <div key={key} className="contents">
                <dt className="text-muted-foreground">{key}</dt>
                <dd className="min-w-0 wrap-anywhere whitespace-pre-wrap">{value}</dd>
              </div>
            ))}
          </dl>
        </div>
      )}
    </div>
  )
}

/**
 * Ids have no spaces to break at, so they may wrap at any character rather than widen the panel.
 */
const Mono = ({ children }: { children: ReactNode }) => (
  <span className="font-mono text-xs wrap-anywhere">{children}</span>
)

/**
 * A note that is undefined, false or empty adds no second line, so callers can pass the result of
 * a condition as it is.
 */
const DetailField = ({ label, note, children }: { label: string; note?: ReactNode; children: ReactNode }) => (
  <div className="min-w-0">
    <dt className="text-xs font-medium text-muted-foreground">{label}</dt>
    <dd className="wrap-anywhere">{children}</dd>
    {note && <dd className="text-sm text-muted-foreground">{note}</dd>}
  </div>
)
