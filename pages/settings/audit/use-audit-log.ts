import { useCallback, useMemo, useState } from 'react'
import { type AuditSearch, auditLogsApi } from '@/core/endpoints/usage-logs'
import { messageOf } from '@/core/message-of'
import { useCachedMutation } from '@/core/query/use-cached-mutation'
import { useKeptForm } from '@/core/stores/kept-form'
import { KeyedStore } from '@/core/stores/keyed-store'
import { fromTimeField } from '@/core/time-text'
import { useRefusal } from '../use-section-query'
import { type AuditFilters, EMPTY_AUDIT_FILTERS } from './audit-filter-bar'
import { NOTHING_READ, type ReadEvent } from './read-events'
import { useAuditPipeline } from './use-audit-pipeline'
import { AUDIT_PAGE_SIZE, useReadEvents } from './use-read-events'

/** So many events more a search looks at by itself. */
const LOOKED_AT = 1000

const DAY_END_MS = 59_999

/** A moment of a day as the user's own clock shows it, like the rows. Nothing where the field names no day. */
const momentOf = (day: string, time: string, later = 0): string | undefined =>
  new Date(fromTimeField(`${day}T${time}`).getTime() + later).toJSON() ?? undefined

const searchOf = ({ eventType, actorType, dateFrom, dateTo }: AuditFilters): AuditSearch => ({
  event_type: eventType || undefined,
  actor_type: actorType || undefined,
  since: momentOf(dateFrom, '00:00'),
  until: momentOf(dateTo, '23:59', DAY_END_MS),
})

/** The service can't search for names. */
function eventsOf(events: readonly ReadEvent[], userQuery: string): readonly ReadEvent[] {
  const wanted = userQuery.trim().toLowerCase()
  const isNamed = ({ entry: { actor } }: ReadEvent) =>
    [actor?.name, actor?.id].some((text) => text?.toLowerCase().includes(wanted))
  return wanted ? events.filter(isNamed) : events
}

interface AuditLogOptions {
  /** It shows one page after the other, unless a user is searched: else more and more in one list. */
  isPaged?: boolean
  /** What the log is called where it fails: "Failed to load logs". */
  name: string
  /** Marks the lines in the console. */
  tag: string
}

/** By the name of the log: whoever follows an event to its place finds them again. */
const keptFilters = new KeyedStore<AuditFilters>()

/** The activity log of the workspace as a view pages through it. */
export function useAuditLog({ isPaged = false, name, tag }: AuditLogOptions) {
  const { form: filters = EMPTY_AUDIT_FILTERS, setForm: setFilters } = useKeptForm(keptFilters, name)
  const { userQuery } = filters
  const hasPages = isPaged && userQuery.trim() === ''
  /** So many rows the view wants, and looks so far down the log for them. */
  const first = { rows: hasPages ? AUDIT_PAGE_SIZE : 1, upTo: LOOKED_AT, filters }
  const [asked, setAsked] = useState(first)
  if (asked.filters !== filters) setAsked(first)

  const { read, query, retry, ...reading } = useReadEvents({
    search: searchOf(filters),
    tag,
    isEnough: ({ events, depth }) => depth >= asked.upTo || eventsOf(events, userQuery).length >= asked.rows,
  })
  const pipeline = useAuditPipeline(tag)
  // What it has to say stands above the events, and would push them down.
  const isReady = !pipeline.isAwaited
  const { events, total, depth } = isReady ? read : NOTHING_READ
  const found = useMemo(() => eventsOf(events, userQuery), [events, userQuery])
  const refresh = () => {
    pipeline.check()
    reading.refresh()
  }
  const ask = (rows: number) => {
    retry()
    setAsked({ rows, upTo: depth + LOOKED_AT, filters })
  }
  const lastPage = Math.max(0, Math.ceil(events.length / AUDIT_PAGE_SIZE) - 1)
  const page = Math.min(asked.rows / AUDIT_PAGE_SIZE - 1, lastPage)

  const [expanded, setExpanded] = useState<ReadonlySet<string>>(new Set())
  const toggle = useCallback(
    (key: string) =>
      setExpanded((expanded) => {
        const next = new Set(expanded)
        if (!next.delete(key)) next.add(key)
        return next
      }),
    [],
  )

  const noteRefusal = useRefusal()
  const exporting = useCachedMutation({
    mutationFn: () => auditLogsApi.exportCsv(searchOf(filters)),
    onError: noteRefusal,
    unexplained: `Failed to export ${name}`,
  })
  return {
    ...reading,
    pipeline,
    refresh,
    /** The events alone. */
    search: reading.refresh,
    name,
    filters,
    setFilters,
    /** None is said to be there before the search has looked for one. */
    query: {
      ...query,
      ...((reading.isReadingOn || !isReady) && { status: 'pending' as const }),
      // What was away has kept the state of the pipeline from being read, too.
      refetch: async () => refresh(),
    },
    rows: hasPages ? found.slice(page * AUDIT_PAGE_SIZE, (page + 1) * AUDIT_PAGE_SIZE) : found,
    total,
    depth,
    readAt: isReady ? query.dataUpdatedAt : 0,
    /** Beside what is known. */
    error:
      exporting.failure ??
      (reading.error && query.status !== 'error' && messageOf(reading.error, `Failed to load ${name}`)),
    pages: hasPages && {
      page,
      count: Math.max(1, Math.ceil(total / AUDIT_PAGE_SIZE)),
      turnTo: (page: number) => ask((page + 1) * AUDIT_PAGE_SIZE),
    },
    more: () => ask(found.length + 1),
    expanded,
    toggle,
    exporting: exporting.isPending,
    exportCsv: () => exporting.mutate(undefined),
  }
}

export type AuditLog = ReturnType<typeof useAuditLog>
