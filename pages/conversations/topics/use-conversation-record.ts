import { useWorkspaceQuery } from '@/core/data/workspace-query'
import { threadsApi } from '@/core/endpoints/threads'
import { topicsApi } from '@/core/endpoints/topics'
import { queryClient } from '@/core/query/query-cache'
import { queryKeys } from '@/core/query/query-keys'
import type { AgentThread, Topic } from '@/core/records'
import { conversationErrorReason } from '@/chat/place/message-links'
import { useRetryWhenConnected } from '../parts/follow-others'
import { useDiscussionRedirect } from '../threads/thread-records'

/** What the page reads of either. */
export type ConversationRecord = Pick<
  Topic,
  'id' | 'title' | 'description' | 'project_id' | 'session_id' | 'thread_type'
> &
  Partial<Pick<AgentThread, 'reuse_git_session_id'>>

/** A channel as the sidebar lists it shows at once; it is read anew all the same. */
export function useConversationRecord(kind: 'topic' | 'thread', id: string) {
  const isTopic = kind === 'topic'
  const query = useWorkspaceQuery<ConversationRecord>({
    queryKey: (company) =>
      isTopic ? queryKeys.discuss.topic(company, id) : queryKeys.projects.thread(company, id),
    queryFn: (): Promise<Topic | AgentThread> => (isTopic ? topicsApi.get(id) : threadsApi.get(id)),
    retry: false,
  })
  const { companyId, data, error } = query
  useRetryWhenConnected(query)
  const isDiscussion = useDiscussionRedirect(data)
  const listed = isTopic
    ? queryClient.getQueryData<Topic[]>(queryKeys.discuss.topics(companyId))?.find((topic) => topic.id === id)
    : undefined
  const record = data ?? (conversationErrorReason(error) ? null : (listed ?? null))
  return { record: isDiscussion ? null : record, error, isLoading: query.isLoading }
}
