import { runApi } from '../api/fetch'
import { atomRegistry } from '../atom-registry'
import {
  type DataChange,
  type DataUpdate,
  type FetchOptions,
  type KeyOf,
  QueryCache,
  type QueryFilters,
  type QueryKey,
} from './query-engine'

export const queryCache = new QueryCache(atomRegistry, runApi)

/** Refetches what went stale while the user or the network was away. */
function refetchOnReturn(cache: QueryCache): void {
  const onFocus = () => {
    if (document.visibilityState === 'visible') cache.refetchObserved('focus')
  }
  document.addEventListener('visibilitychange', onFocus)
  window.addEventListener('focus', onFocus)
  window.addEventListener('online', () => cache.refetchObserved('reconnect'))
}

if (typeof window !== 'undefined') refetchOnReturn(queryCache)

type KeyFilters = { queryKey?: QueryKey; exact?: boolean }

/** The cache as event handlers, writes and account switches use it. */
export const queryClient = {
  invalidateQueries: (filters: KeyFilters & QueryFilters = {}) =>
    queryCache.invalidate(filters.queryKey, filters),
  /** How events and writes change what is cached. */
  patch: <Data>(key: KeyOf<Data>, change: DataChange<NoInfer<Data>>) => queryCache.patch(key, change),
  setQueryData: <Data>(key: KeyOf<Data>, value: DataUpdate<NoInfer<Data>>) => queryCache.setData(key, value),
  getQueryData: <Data>(key: KeyOf<Data>) => queryCache.getData<Data>(key),
  cancelQueries: (filters: KeyFilters = {}) => queryCache.cancel(filters.queryKey, filters.exact),
  removeQueries: (filters: KeyFilters = {}) => queryCache.remove(filters.queryKey, filters.exact),
  /** For when changes may have been missed. */
  ageQueries: () => queryCache.age(),
  refetchStale: () => queryCache.refetchObserved('reconnect'),
  resetQueries: () => queryCache.reset(),
  fetchQuery: <Data>(options: FetchOptions<Data>) => queryCache.ensure(options),
  readAgain: <Data>(options: FetchOptions<Data>) => queryCache.readAgain(options),
}
