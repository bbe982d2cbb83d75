import { useAuth } from '@/core/accounts/auth-provider'
import { threadsApi } from '@/core/endpoints/threads'
import { queryKeys } from '@/core/query/query-keys'
import { useCachedQuery } from '@/core/query/use-cached-query'
import { isUuid } from '@/core/uuid'

/** The agent thread that a message names. */
export function useProjectThread(threadId: string) {
  const { activeWorkspaceId } = useAuth()
  const query = useCachedQuery({
    queryKey: queryKeys.projects.thread(activeWorkspaceId, threadId),
    queryFn: () => threadsApi.get(threadId),
    enabled: Boolean(activeWorkspaceId) && isUuid(threadId),
    staleTime: 60_000,
  })
  return { ...query, thread: query.data }
}
