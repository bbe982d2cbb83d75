import { useEffect, useRef, useState } from 'react'
import { useAuth } from '@/core/accounts/auth-provider'
import { userKeyOf } from '@/core/accounts/user-key'
import { trackEvent } from '@/core/analytics'
import { useWorkspaceQuery } from '@/core/data/workspace-query'
import { searchApi } from '@/core/endpoints/search'
import { queryKeys } from '@/core/query/query-keys'
import { useLastAnswer } from '@/core/query/use-last-answer'
import type { RecentSearch } from './recent-searches'
import { NO_FILTERS, searchOptions } from './search-filters'

const MIN_LENGTH = 2
const TYPING_PAUSE = 200
const FRESH_TIME = 30_000

/** Searches the workspace for what is being typed. What was found last stays until there is an answer to more. */
export function useSearch() {
  const currentUserId = userKeyOf(useAuth().dbUser)
  const [text, setText] = useState('')
  const [query, setQuery] = useState('')
  const [filters, setFilters] = useState(NO_FILTERS)
  const typed = text.trim()
  useEffect(() => {
    const pause = setTimeout(() => setQuery(typed), TYPING_PAUSE)
    return () => clearTimeout(pause)
  }, [typed])

  const found = useWorkspaceQuery({
    queryKey: (companyId) => queryKeys.search.global(companyId, query, filters),
    queryFn: () => searchApi.global(query, searchOptions(filters, currentUserId, new Date())),
    enabled: query.length >= MIN_LENGTH,
    staleTime: FRESH_TIME,
  })
  const { data, isError, isFetching } = found
  const answer = useLastAnswer(found)
  const isAnswered = typed === query && !found.isLoading
  const waiting = useRef<(() => void)[]>([])
  useEffect(() => {
    const end = () => {
      for (const goOn of waiting.current.splice(0)) goOn()
    }
    if (isAnswered) end()
    return end
  }, [isAnswered])
  useSearchReport(data?.data.total)

  const statusLine = () => {
    if (typed.length === 1) return `Type at least ${MIN_LENGTH} characters to search.`
    if (isError || data?.degraded) return 'Search is unavailable right now.'
    return data && !isFetching ? `No matches for “${query}”.` : 'Searching…'
  }
  return {
    text,
    setText,
    query,
    filters,
    setFilters,
    currentUserId,
    isFetching,
    /** Whether the results are those of the typed text. */
    isAnswered,
    /** Asks without a pause. Ends with the answer, or when the search closes. */
    awaitAnswer: () => {
      setQuery(typed)
      return new Promise<void>((resolve) => waiting.current.push(resolve))
    },
    /** Nothing is being looked for. */
    isIdle: typed === '' && !isFetching,
    results: answer?.degraded ? undefined : answer?.data,
    /** Says why there are no results. */
    status: statusLine(),
    repeat: (search: RecentSearch) => {
      setFilters(search.filters)
      setText(search.query)
      setQuery(search.query)
    },
  }
}

/** Reports the last answer, once the search is over. */
function useSearchReport(total: number | undefined) {
  const lastTotal = useRef<number>(undefined)
  useEffect(() => {
    if (total !== undefined) lastTotal.current = total
  }, [total])
  useEffect(
    () => () => {
      const count = lastTotal.current
      if (count !== undefined) trackEvent('search_performed', { result_count: count, has_results: count > 0 })
    },
    [],
  )
}
