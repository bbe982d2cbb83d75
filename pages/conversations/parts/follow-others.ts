import { isAbortError } from '@/core/api/errors'
import { useWorkspaceQuery } from '@/core/data/workspace-query'
import { queryClient } from '@/core/query/query-cache'
import type { KeyOf } from '@/core/query/query-engine'
import { useRetry } from '@/core/use-retry'
import { useWebSocket } from '@/core/realtime/web-socket-provider'
import { useChange } from '@/core/use-change'
import { conversationErrorReason } from '@/chat/place/message-links'

/**
 * Reads a record that could not be read again, as soon as the connection is back. One that isn't there stays away, unless
 * it is listed.
 */
export function useRetryWhenConnected(
  { error, refetch }: { error: object | null; refetch: () => unknown },
  isListed = false,
) {
  const { reconnectEpoch } = useWebSocket()
  const mayCome = error !== null && (isListed || conversationErrorReason(error) === null)
  useChange(reconnectEpoch, () => mayCome && refetch())
  useRetry(mayCome, refetch)
}

interface RecordSource<Record> {
  queryKey: (companyId: string) => KeyOf<Record>
  queryFn: () => Promise<Record>
  /** What the log says where it can't be read. */
  failure: string
  /** The list in which the sidebar shows it. */
  listKey?: ((companyId: string) => KeyOf<Record[]>) | undefined
}

/** What a page stands on. As the sidebar lists it, it shows at once; it is read anew all the same. */
export function useOpenedRecord<Record extends { id: string }>(
  id: string,
  { queryKey, queryFn, failure, listKey }: RecordSource<Record>,
): { record: Record | null; error: object | null } {
  const query = useWorkspaceQuery({
    queryKey,
    queryFn: () =>
      queryFn().catch((error: unknown) => {
        if (!isAbortError(error)) console.error(failure, error)
        throw error
      }),
    retry: false,
  })
  const { data, error, companyId } = query
  const list = listKey && companyId ? queryClient.getQueryData(listKey(companyId)) : undefined
  const listed = list?.find((one) => one.id === id) ?? null
  useRetryWhenConnected(query, listed !== null)
  const reason = conversationErrorReason(error)
  // A gateway may refuse what is still listed, and what is new may not be found at once.
  const isClosed = reason !== null && list !== undefined && !listed
  return { record: isClosed ? null : (data ?? (reason === 'denied' ? null : listed)), error }
}
