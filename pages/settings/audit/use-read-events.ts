import { useEffect, useState } from 'react'
import { isAbortError } from '@/core/api/errors'
import { type AuditSearch, auditLogsApi } from '@/core/endpoints/usage-logs'
import { queryKeys } from '@/core/query/query-keys'
import { useLatest } from '@/core/use-latest'
import { useSectionQuery } from '../use-section-query'
import { type AuditAnswer, NOTHING_READ, type ReadEvents, withNewest, withOlder } from './read-events'

export const AUDIT_PAGE_SIZE = 50

interface ReadEventsOptions {
  search: AuditSearch
  /** Marks the lines in the console. */
  tag: string
  /** Whether the view needs no more than has been read. */
  isEnough: (read: ReadEvents) => boolean
}

interface State {
  read: ReadEvents
  /** The workspace and the search whose events those are. */
  place?: string
  /** The newest events as they were read last. */
  newest?: AuditAnswer
  /** Why the next page could not be read. */
  failure?: object | undefined
}

/** Reads each page of the log once, and keeps it for as long as the view is there. The newest events are read again. */
export function useReadEvents({ search, tag, isEnough }: ReadEventsOptions) {
  const scope = JSON.stringify(search)
  const readPage = useLatest(async (from: number): Promise<AuditAnswer> => {
    try {
      const answer = await auditLogsApi.search({ ...search, size: AUDIT_PAGE_SIZE, from })
      return { hits: answer?.hits ?? [], total: answer?.total ?? 0 }
    } catch (thrown) {
      if (!isAbortError(thrown)) console.error(`${tag} search error`, thrown)
      throw thrown
    }
  })
  const newest = useSectionQuery({
    queryKey: (workspace) => queryKeys.audit.newest(workspace, scope),
    queryFn: () => readPage()(0),
  })
  const { data, companyId, error, isFetching, refetch } = newest

  // Until the first answer for other filters, the events of those before stay in view.
  const place = `${companyId} ${scope}`
  const [{ read, failure, ...state }, setState] = useState<State>({ read: NOTHING_READ })
  const isCurrent = state.place === place
  if (data && !(isCurrent && state.newest === data))
    setState({ read: withNewest(isCurrent ? read : NOTHING_READ, data), place, newest: data })

  const { depth, total } = read
  const isReadingOn = isCurrent && !failure && depth < total && !isEnough(read)
  useEffect(() => {
    if (!isReadingOn) return undefined
    let isAwaited = true
    const change = (changes: (state: State) => Partial<State>) =>
      isAwaited && setState((state) => (state.place === place ? { ...state, ...changes(state) } : state))
    readPage()(depth).then(
      (page) => change(({ read }) => ({ read: withOlder(read, page) })),
      (failure: object) => change(() => ({ failure })),
    )
    return () => {
      isAwaited = false
    }
  }, [isReadingOn, place, depth, readPage])

  return {
    read: newest.isError ? NOTHING_READ : read,
    query: newest,
    error: failure ?? (isFetching ? null : error),
    isReadingOn,
    isReading: isFetching || isReadingOn,
    refresh: () => void refetch(),
    /** After a failure nothing more is read until somebody asks for it. */
    retry: () => setState((state) => ({ ...state, failure: undefined })),
  }
}
