import { useCallback, useMemo, useState } from 'react'
import { useAuth } from '@/core/accounts/auth-provider'
import { useWorkspaceQuery } from '@/core/data/workspace-query'
import {
  type AuditLogEntry,
  type AuditPage,
  type AuditPipelineStatus,
  type AuditSearch,
  auditLogsApi,
} from '@/core/endpoints/usage-logs'
import { isAbortError } from '@/core/api/errors'
import { messageOf } from '@/core/message-of'
import { queryClient } from '@/core/query/query-cache'
import { queryKeys } from '@/core/query/query-keys'
import { useCachedMutation } from '@/core/query/use-cached-mutation'
import { useLastAnswer } from '@/core/query/use-last-answer'
import { useKeptForm } from '@/core/stores/kept-form'
import { KeyedStore } from '@/core/stores/keyed-store'
import { fromTimeField } from '@/core/time-text'
import { auditEventTypeOptions } from './audit-events'
import { type AuditFilters, EMPTY_AUDIT_FILTERS } from './audit-filter-bar'
import { useRefusal, useSectionQuery } from '../use-section-query'

const AUDIT_PAGE_SIZE = 50

const NOTHING: AuditPage = { entries: [], total: 0, page: 0, readAt: 0 }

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

/** While people read the log, what happens moves its last rows onto the next page. */
function withoutRepeated(held: readonly AuditLogEntry[], next: readonly AuditLogEntry[]): AuditLogEntry[] {
  const known = new Set(held.slice(-AUDIT_PAGE_SIZE).map((entry) => JSON.stringify(entry)))
  return next.filter((entry) => !known.has(JSON.stringify(entry)))
}

const names = ({ actor }: AuditLogEntry, query: string): boolean =>
  [actor?.name, actor?.id].some((text) => text?.toLowerCase().includes(query))

interface AuditLogOptions {
  /** Each page is added to those before, in place of following them. */
  grows: boolean
  /** What the log is called where it fails: "Failed to load logs". */
  name: string
  /** Marks the lines in the console. */
  tag: string
}

/** By the name of the log: whoever follows an event to its place finds them again. */
const keptFilters = new KeyedStore<AuditFilters>()

/** The activity log of the workspace as a view pages through it. */
export function useAuditLog({ grows, name, tag }: AuditLogOptions) {
  const { activeWorkspaceId } = useAuth()
  const { form: filters = EMPTY_AUDIT_FILTERS, setForm: setFilters } = useKeptForm(keptFilters, name)
  const userQuery = filters.userQuery.trim().toLowerCase()
  const search = searchOf(filters)
  // A search for a user begins at the first page too.
  const scope = JSON.stringify([search, userQuery !== ''])
  const [place, setPlace] = useState({ scope, page: 0 })
  if (place.scope !== scope) setPlace({ scope, page: 0 })
  const keyOf = (workspace: string | null, page: number) => queryKeys.audit.page(workspace, name, scope, page)

  const query = useSectionQuery<AuditPage>({
    queryKey: (workspace) => keyOf(workspace, place.page),
    async queryFn() {
      const { page } = place
      const before =
        grows && page > 0 ? queryClient.getQueryData(keyOf(activeWorkspaceId, page - 1)) : undefined
      const held = before?.entries ?? []
      try {
        const found = await auditLogsApi.search({
          ...search,
          size: AUDIT_PAGE_SIZE,
          from: page * AUDIT_PAGE_SIZE,
        })
        const hits = found?.hits ?? []
        return {
          entries: [...held, ...withoutRepeated(held, hits)],
          total: found?.total ?? 0,
          page,
          readAt: Date.now(),
        }
      } catch (thrown) {
        if (!isAbortError(thrown)) console.error(`${tag} search error`, thrown)
        throw thrown
      }
    },
  })
  const { isFetching, isError, error, refetch } = query
  // What was read stays where the next page can't be; a list that grows can't begin anew without its first.
  const isKept = isError && !(grows && place.page === 0)
  const answer = useLastAnswer({ ...query, isLoading: query.isLoading || isKept })
  const { entries, total, page, readAt } = (isError && !isKept ? undefined : answer) ?? NOTHING

  const [expanded, setExpanded] = useState<ReadonlySet<AuditLogEntry>>(new Set())
  const toggle = useCallback(
    (entry: AuditLogEntry) =>
      setExpanded((expanded) => {
        const next = new Set(expanded)
        if (!next.delete(entry)) next.add(entry)
        return next
      }),
    [],
  )

  const noteRefusal = useRefusal()
  const exporting = useCachedMutation({
    mutationFn: () => auditLogsApi.exportCsv(search),
    onError: noteRefusal,
    unexplained: `Failed to export ${name}`,
  })
  const failure = isFetching ? null : error
  return {
    filters,
    setFilters,
    /** Those of the searched user, as far as they are loaded. */
    rows: useMemo(
      () => (userQuery ? entries.filter((entry) => names(entry, userQuery)) : entries),
      [entries, userQuery],
    ),
    total,
    page,
    hasMore: (page + 1) * AUDIT_PAGE_SIZE < total,
    pageCount: Math.max(1, Math.ceil(total / AUDIT_PAGE_SIZE)),
    readAt,
    error: (failure && messageOf(failure, `Failed to load ${name}`)) ?? exporting.failure,
    isLoading: isFetching,
    load: (page: number) => (page === place.page ? void refetch() : setPlace({ scope, page })),
    expanded,
    toggle,
    exporting: exporting.isPending,
    exportCsv: () => exporting.mutate(undefined),
    eventTypeOptions: useMemo(() => auditEventTypeOptions(), []),
  }
}

export type AuditLog = ReturnType<typeof useAuditLog>

const asText = (thrown: unknown) => messageOf(thrown, 'Could not reach backend to check audit log pipeline.')

export function useAuditPipeline(tag: string) {
  const { data, isFetching, refetch } = useWorkspaceQuery({
    queryKey: queryKeys.audit.pipeline,
    queryFn: async (): Promise<AuditPipelineStatus> => {
      try {
        return await auditLogsApi.status()
      } catch (error) {
        if (isAbortError(error)) throw error
        console.warn(`${tag} status check failed`, error)
        return { opensearch_configured: false, healthy: false, problem: asText(error) }
      }
    },
    staleTime: 0,
  })
  return { status: data, isChecking: isFetching, check: () => void refetch() }
}
