import { useAuth } from '@/core/accounts/auth-provider'
import { queryClient } from '@/core/query/query-cache'
import { queryKeys } from '@/core/query/query-keys'
import { useCompanyEvents } from '@/core/realtime/company-events'
import { useDiscussions } from '@/chat/place/discussions'
import { activeThreads } from '@/workspace/lists/project-threads'

/** Whether it is a thread, a channel or a direct message of the sidebar. Discussions are in none of its lists. */
const isListed = (companyId: string | null, id: string): boolean =>
  activeThreads.projectOf(id) !== undefined ||
  [queryKeys.discuss.topics, queryKeys.discuss.dms].some((keyOf) =>
    queryClient.getQueryData<{ id: string }[]>(keyOf(companyId))?.some((one) => one.id === id),
  )

/** How many replies each message has, read anew when somebody may have written one. */
export function useDiscussionCounts(projectId: string, threadId: string): ReadonlyMap<string, number> {
  const { activeWorkspaceId: companyId } = useAuth()
  useCompanyEvents({
    companyId,
    projectId,
    onThreadActivity: ({ thread_key = '' }) => {
      if (thread_key !== threadId && !isListed(companyId, thread_key))
        void queryClient.invalidateQueries({ queryKey: queryKeys.discuss.discussions(companyId, threadId) })
    },
  })
  return useDiscussions(threadId)
}
