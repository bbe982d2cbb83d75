import type { QueryResult } from './use-cached-query'

/** How far a read has come: only one that has succeeded can tell that there is nothing. */
export interface ReadState extends Pick<QueryResult<unknown>, 'status' | 'error' | 'isFetching'> {
  refetch: () => Promise<unknown>
}

/** Several reads as one, for what needs them all. */
export function joinReads(...reads: readonly ReadState[]): ReadState {
  const failed = reads.filter(({ status }) => status === 'error')
  const isRead = reads.every(({ status }) => status === 'success')
  return {
    status: failed.length > 0 ? 'error' : isRead ? 'success' : 'pending',
    error: failed[0]?.error ?? null,
    isFetching: reads.some(({ isFetching }) => isFetching),
    refetch: () => Promise.all((failed.length > 0 ? failed : reads).map(({ refetch }) => refetch())),
  }
}
