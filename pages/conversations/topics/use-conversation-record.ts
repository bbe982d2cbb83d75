import { useEffect } from 'react'
import { useLocation, useNavigate } from 'react-router'
import { threadsApi } from '@/core/endpoints/threads'
import { topicsApi } from '@/core/endpoints/topics'
import { queryKeys } from '@/core/query/query-keys'
import type { AgentThread, Topic } from '@/core/records'
import { useOpenedRecord } from '../parts/follow-others'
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
function useOwnPageRedirect(record: ConversationRecord | null): boolean {
  const navigate = useNavigate()
  const { search } = useLocation()
  const { id, thread_type: type } = record ?? {}
  const page = type === 'topic' || type === 'dm' ? `/${type}s/${id}` : null
  useEffect(() => {
    if (page) void navigate(page + search, { replace: true })
  }, [page, search, navigate])
  return page !== null
}

export function useConversationRecord(kind: 'topic' | 'thread', id: string) {
  const isTopic = kind === 'topic'
  const { record, error } = useOpenedRecord<ConversationRecord>(id, {
    queryKey: (company) =>
      isTopic ? queryKeys.discuss.topic(company, id) : queryKeys.projects.thread(company, id),
    queryFn: (): Promise<Topic | AgentThread> => (isTopic ? topicsApi.get(id) : threadsApi.get(id)),
    failure: '[ThreadChat] Failed to load conversation:',
    listKey: isTopic ? queryKeys.discuss.topics : undefined,
  })
  const isDiscussion = useDiscussionRedirect(record)
  const isElsewhere = useOwnPageRedirect(isTopic ? null : record)
  return { record: isDiscussion || isElsewhere ? null : record, error }
}
