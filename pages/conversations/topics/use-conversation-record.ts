import { useEffect } from 'react'
import { useLocation, useNavigate } from 'react-router'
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

/**
 * A link may name a channel or a direct message by its id alone. It is opened on its own page: as a thread, the agent
 * would answer whatever people write to each other.
 */
function useOwnPageRedirect(record: ConversationRecord | undefined): boolean {
  const navigate = useNavigate()
  const { search } = useLocation()
  const { id, thread_type: type } = record ?? {}
  const page = type === 'topic' || type === 'dm' ? `/${type}s/${id}` : null
  useEffect(() => {
    if (page) void navigate(page + search, { replace: true })
  }, [page, search, navigate])
  return page !== null
}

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
  const isElsewhere = useOwnPageRedirect(isTopic ? undefined : data)
  const listed = isTopic
    ? queryClient.getQueryData(queryKeys.discuss.topics(companyId))?.find((topic) => topic.id === id)
    : undefined
  const record = data ?? (conversationErrorReason(error) ? null : (listed ?? null))
  return { record: isDiscussion || isElsewhere ? null : record, error, isLoading: query.isLoading }
}
