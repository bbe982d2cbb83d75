import { queryClient } from './query-cache'
import type { QueryKey } from './query-engine'

/** Has the cache hold as much of a record as the code at hand reads. */
export const fillCache = (key: QueryKey, part: unknown): void => void queryClient.setQueryData(key, part)
