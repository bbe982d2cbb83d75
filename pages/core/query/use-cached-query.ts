/*
 * Shows one entry of the query cache in a component and keeps it fresh. The options give a key
 * text; the state under it is read from an atom, overlaid with initial data while nothing is
 * cached, and passed through `select` into a memoized result. Effects do the rest after the
 * render: initial data is written to the cache, then the key is observed and fetched if stale,
 * then polling starts. They reach the current options through `latest`, so new callbacks restart
 * none of them.
 */
import { useAtomValue } from '@effect/atom-react'
import { useCallback, useEffect, useLayoutEffect, useMemo, useState } from 'react'
import { useLatest } from '../use-latest'
import { queryCache } from './query-cache'
import { type FetchOptions, type QueryKey, type QueryState, stableKeyText } from './query-engine'

export interface QueryOptions<Data = unknown, Selected = Data> extends FetchOptions<Data> {
  /** false: the screen shows what is cached and fetches nothing. */
  enabled?: boolean
  /** Shown until something is cached. */
  initialData?: Data | (() => Data | undefined)
  initialDataUpdatedAt?: number | (() => number | undefined)
  /** Milliseconds between polls; none or 0 polls never. */
  refetchInterval?: number | ((query: { state: QueryState<Data>; queryKey: QueryKey }) => number | undefined)
  refetchIntervalInBackground?: boolean
  /** Runs when the data changes, not when the function does. */
  select?: (data: Data) => Selected
}

export interface QueryResult<Data> {
  data: Data | undefined
  /** Not an `Error`, so that no screen shows its message past `messageOf`. */
  error: object | null
  status: QueryState['status']
  isPending: boolean
  /**
   * Nothing to show yet, but a fetch runs or is about to; a disabled query that has nothing is
   * pending without loading.
   */
  isLoading: boolean
  isFetching: boolean
  isRefetching: boolean
  isError: boolean
  isSuccess: boolean
  dataUpdatedAt: number
  /** Fetches now and never fails. */
  refetch: () => Promise<{ data: Data | undefined; error: object | null }>
}

/**
 * A function is always called, so data that is itself a function needs another one around it.
 */
const valueOf = <Value>(value: Value | (() => Value)): Value =>
  typeof value === 'function' ? (value as () => Value)() : value

const selected = <Data, Selected>(data: Data | undefined, select?: (data: Data) => Selected) =>
  (data === undefined || !select ? data : select(data)) as Selected | undefined

/** A key as a screen began to show it, with the initial data of that moment. */
function showKey<Data, Selected>(text: string, options: QueryOptions<Data, Selected>) {
  const { queryKey, initialData, initialDataUpdatedAt } = options
  const data = valueOf(initialData)
  const dataUpdatedAt = valueOf(initialDataUpdatedAt) ?? Date.now()
  return { text, queryKey, initial: data === undefined ? undefined : { data, dataUpdatedAt } }
}

/** Reads one cached query and keeps it fresh while the screen shows it. */
export function useCachedQuery<Data, Selected = Data>(
  options: QueryOptions<Data, Selected>,
): QueryResult<Selected> {
  const { queryKey, enabled = true, refetchInterval } = options
  const latest = useLatest(options)
  const text = stableKeyText(queryKey)
  const [shown, setShown] = useState(() => showKey(text, options))
  // Set during the render: React repeats it at once with the new key, before any effect runs for
  // the old one.
  if (shown.text !== text) setShown(showKey(text, options))
  const { initial } = shown

  const cached = useAtomValue(queryCache.stateAtom(text)) as QueryState<Data>
  const state = useMemo<QueryState<Data>>(
    () => (initial && cached.data === undefined ? { ...cached, ...initial, status: 'success' } : cached),
    [cached, initial],
  )
  // Layout effects run before the plain ones of a commit, so `fetchIfStale` below already finds
  // the initial data and its age. What is cached goes before it.
  useLayoutEffect(() => {
    const { queryKey, initial } = shown
    if (initial && queryCache.getData(queryKey) === undefined) {
      queryCache.setData(queryKey, initial.data, initial.dataUpdatedAt)
    }
  }, [shown])

  useEffect(() => {
    if (!enabled) return undefined
    const stopObserving = queryCache.observe(shown.queryKey, { options: latest })
    queryCache.fetchIfStale(latest())
    return stopObserving
  }, [shown, enabled, latest])

  // Asked in each render with the state the screen shows; a new function that gives the same
  // number leaves the timer alone.
  const interval =
    typeof refetchInterval === 'function' ? refetchInterval({ state, queryKey }) : refetchInterval
  useEffect(() => {
    if (!enabled || !interval || interval < 0) return undefined
    const timer = setInterval(() => {
      const isAway = document.hidden && !latest().refetchIntervalInBackground
      // A fetch slower than the interval is not joined by a second one.
      if (!isAway && !queryCache.inflight.has(shown.text)) void queryCache.fetch(latest())
    }, interval)
    return () => clearInterval(timer)
  }, [shown, enabled, interval, latest])

  const refetch = useCallback(async () => {
    // Key and `select` are taken before the wait: if the screen turns to another key meanwhile,
    // the answer is still for the one asked about.
    const { queryKey, select } = latest()
    await Promise.allSettled([queryCache.fetch(latest())])
    const { data, error } = queryCache.getState(queryKey)
    return { data: selected(data as Data | undefined, select), error }
  }, [latest])

  const { data: whole, error, status, isFetching, dataUpdatedAt } = state
  // oxlint-disable-next-line react/exhaustive-deps, react/memo-dependencies -- `select` runs for new data only
  const data = useMemo(() => selected(whole, options.select), [whole])
  return useMemo(() => {
    const isPending = status === 'pending'
    return {
      data,
      error,
      status,
      isPending,
      isLoading: isPending && (isFetching || (enabled && dataUpdatedAt === 0 && error === null)),
      isFetching,
      isRefetching: isFetching && !isPending,
      isError: status === 'error',
      isSuccess: status === 'success',
      dataUpdatedAt,
      refetch,
    }
  }, [data, error, status, isFetching, dataUpdatedAt, enabled, refetch])
}
