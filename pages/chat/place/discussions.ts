/** The discussions that hang off messages: threads of their own, shown beside the conversation. */
import { useWorkspaceQuery } from '@/core/data/workspace-query'
import { discussionsApi, type MessageDiscussion } from '@/core/endpoints/discussions'
import { projectThreadPath } from '@/core/paths'
import { queryKeys } from '@/core/query/query-keys'
import { useDiscussionPanelStore } from './discussion-panel'

const replyCounts = (discussions: readonly MessageDiscussion[]): ReadonlyMap<string, number> =>
  new Map(
    discussions
      .filter((discussion) => discussion.anchor_message_id && discussion.reply_count > 0)
      .map((discussion) => [discussion.anchor_message_id, discussion.reply_count]),
  )

const NO_DISCUSSIONS: ReadonlyMap<string, number> = new Map()

/** How many replies the discussion of each message of the thread has. */
export function useDiscussions(threadId?: string | null): ReadonlyMap<string, number> {
  const { data = NO_DISCUSSIONS } = useWorkspaceQuery({
    queryKey: (company) => queryKeys.discuss.discussions(company, threadId),
    queryFn: () => discussionsApi.listForThread(threadId!),
    select: replyCounts,
    enabled: Boolean(threadId),
  })
  return data
}

/** The discussion of a message, begun when there is none yet. */
export const useDiscussion = (messageId?: string | null) =>
  useWorkspaceQuery<MessageDiscussion>({
    queryKey: (company) => queryKeys.discuss.discussion(company, messageId),
    queryFn: () => discussionsApi.open(messageId!),
    enabled: Boolean(messageId),
    staleTime: Infinity,
  })

/** Goes to the message that a discussion is about, with the discussion open beside it. */
export async function openDiscussionThread(
  discussionThreadId: string,
  navigate: (path: string, options: { replace: boolean }) => unknown,
): Promise<void> {
  const discussion = await discussionsApi.get(discussionThreadId)
  const { project_id: projectId, anchor_thread_id: threadId, anchor_message_id: messageId } = discussion
  if (messageId) useDiscussionPanelStore.getState().open(threadId, messageId)
  const query = messageId ? `?messageId=${encodeURIComponent(messageId)}` : ''
  navigate(projectThreadPath(projectId, threadId) + query, { replace: true })
}
