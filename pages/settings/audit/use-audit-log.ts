import { useCallback, useEffect, useMemo, useState } from 'react'
import { useWorkspaceQuery } from '@/core/data/workspace-query'
import {
  type AuditLogEntry,
  type AuditPipelineStatus,
  type AuditSearch,
  auditLogsApi,
} from '@/core/endpoints/usage-logs'
import { isAbortError } from '@/core/api/errors'
import { messageOf } from '@/core/message-of'
import { queryKeys } from '@/core/query/query-keys'
import { auditEventTypeOptions } from './audit-events'
import { type AuditFilters, EMPTY_AUDIT_FILTERS } from './audit-filter-bar'
import { useRefusal } from '../use-section-query'

const AUDIT_PAGE_SIZE = 50

/** The days are whole ones of UTC, wherever the viewer is. */
const searchOf = ({ eventType, actorType, dateFrom, dateTo }: AuditFilters): AuditSearch => ({
  event_type: eventType || undefined,
  actor_type: actorType || undefined,
  since: dateFrom && `${dateFrom}T00:00:00Z`,
  until: dateTo && `${dateTo}T23:59:59Z`,
})

/** One request for a page of the log; asking again makes a new one. */
interface Request {
  /** What the service filters by, and whether a user is searched for, as a text. */
  scope: string
  page: number
}

interface Answer {
  to?: Request
  entries: readonly AuditLogEntry[]
  total: number
  /** How many pages the entries are. */
  pages: number
  refreshedAt?: number
  error?: string | undefined
}

const NOTHING: Answer = { entries: [], total: 0, pages: 0 }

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

/** The activity log of the workspace as a view pages through it. Only the answer to its newest request shows. */
export function useAuditLog({ grows, name, tag }: AuditLogOptions) {
  const [filters, setFilters] = useState(EMPTY_AUDIT_FILTERS)
  const userQuery = filters.userQuery.trim().toLowerCase()
  const scope = JSON.stringify([searchOf(filters), userQuery !== ''])
  const [request, setRequest] = useState<Request>({ scope, page: 0 })
  if (request.scope !== scope) setRequest({ scope, page: 0 })
  const [answer, setAnswer] = useState(NOTHING)
  const [eventTypeOptions] = useState(auditEventTypeOptions)
  const [exporting, setExporting] = useState(false)
  const isLoading = answer.to !== request
  const noteRefusal = useRefusal()

  useEffect(() => {
    let isWanted = true
    const [search] = JSON.parse(request.scope) as [AuditSearch]
    const { page } = request
    const load = async () => {
      const from = page * AUDIT_PAGE_SIZE
      const found = await auditLogsApi.search({ ...search, size: AUDIT_PAGE_SIZE, from })
      if (!isWanted) return
      const hits = found?.hits ?? []
      const isNext = grows && page > 0
      setAnswer(({ entries }) => ({
        to: request,
        entries: isNext ? [...entries, ...withoutRepeated(entries, hits)] : hits,
        total: found?.total ?? 0,
        pages: page + 1,
        refreshedAt: Date.now(),
      }))
    }
    load().catch((thrown: unknown) => {
      if (!isWanted || isAbortError(thrown)) return
      console.error(`${tag} search error`, thrown)
      noteRefusal(thrown)
      const error = messageOf(thrown, `Failed to load ${name}`)
      setAnswer((last) => ({ ...(grows && page === 0 ? NOTHING : last), to: request, error }))
    })
    return () => {
      isWanted = false
    }
  }, [request, grows, name, tag, noteRefusal])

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

  const exportCsv = async () => {
    setExporting(true)
    setAnswer((last) => ({ ...last, error: undefined }))
    try {
      await auditLogsApi.exportCsv(searchOf(filters))
    } catch (thrown) {
      noteRefusal(thrown)
      setAnswer((last) => ({ ...last, error: messageOf(thrown, `Failed to export ${name}`) }))
    }
    setExporting(false)
  }

  const { entries, total, pages, refreshedAt, error } = answer
  return {
    filters,
    setFilters,
    /** Those of the searched user, as far as they are loaded. */
    rows: useMemo(
      () => (userQuery ? entries.filter((entry) => names(entry, userQuery)) : entries),
      [entries, userQuery],
    ),
    total,
    /** The last one that was loaded. */
    page: Math.max(0, pages - 1),
    hasMore: pages * AUDIT_PAGE_SIZE < total,
    pageCount: Math.max(1, Math.ceil(total / AUDIT_PAGE_SIZE)),
    refreshedAt,
    error: isLoading ? undefined : error,
    isLoading,
    load: (page: number) => setRequest({ scope, page }),
    expanded,
    toggle,
    exporting,
    exportCsv,
    eventTypeOptions,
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
