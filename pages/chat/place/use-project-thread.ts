/*
 * Reads one agent thread through the workspace's query cache, where it stays fresh for a minute;
 * an id that is no UUID is never asked for.
 */
import { useWorkspaceQuery } from '@/core/data/workspace-query'
import { threadsApi } from '@/core/endpoints/threads'
import { queryKeys } from '@/core/query/query-keys'
import { isUuid } from '@/core/uuid'

/** The agent thread that a message names. */
export function useProjectThread(threadId: string) {
  const query = useWorkspaceQuery({
    queryKey: (workspace) => queryKeys.projects.thread(workspace, threadId),
    queryFn: () => threadsApi.get(threadId),
    enabled: isUuid(threadId),
    staleTime: 60_000,
  })
  return { ...query, thread: query.data }
}
