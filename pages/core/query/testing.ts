import { queryClient } from './query-cache'
import type { QueryKey } from './query-engine'
import type { ReadState } from './read-state'

/** Has the cache hold as much of a record as the code at hand reads. */
export const fillCache = (key: QueryKey, part: unknown): void => void queryClient.setQueryData(key, part)

/** A read that has come as far as `status` says, and gets no further. */
export const playRead = (status: ReadState['status'] = 'success'): ReadState => ({
  status,
  error: status === 'error' ? new Error('Away') : null,
  isFetching: false,
  refetch: async () => {},
})
