/*
 * Shows the replies to one message as a conversation in a panel. `useConversation` gets the
 * thread, project and session of the discussion, `Conversation` draws the result, and `send`
 * passes on what was typed. Failures land in the error state of that same conversation, and a sent
 * reply also marks the list of discussions as outdated.
 */
import { MessagesSquare } from 'lucide-react'
import { invokesAgent } from '@/chat/composer/invokes-agent'
import { usePersistedModelType } from '@/chat/composer/model-type'
import { Conversation } from '@/chat/conversation/conversation'
import { sendConversationMessage } from '@/chat/conversation/send-message'
import { useConversation } from '@/chat/conversation/use-conversation'
import { useAuth } from '@/core/accounts/auth-provider'
import type { MessageDiscussion } from '@/core/endpoints/discussions'
import { queryClient } from '@/core/query/query-cache'
import { queryKeys } from '@/core/query/query-keys'
import { EmptyState } from '@/ui/states'

/** The replies, on an engine of their own: nothing of it is the thread's beside it. */
export function DiscussionConversation({ discussion }: { discussion: MessageDiscussion }) {
  const { thread_id: threadId, project_id: projectId, session_id: sessionId } = discussion
  const { activeWorkspaceId: companyId } = useAuth()
  const [modelType] = usePersistedModelType()
  const conversation = useConversation({
    threadId,
    projectId,
    sessionId,
    cacheName: `thread/${threadId}`,
    workerId: 'discussion',
    requireSessionReadyToSend: true,
    analyticsSurface: 'topic',
  })
  const { setError } = conversation.engine.operations

  const send = async (text: string, files: File[]): Promise<boolean> => {
    // Clears the failure of an earlier attempt, which would otherwise still show during this one.
    setError(null)
    const isSent = await sendConversationMessage(conversation, {
      text,
      files,
      modelType,
      invokesAgent: invokesAgent(text),
      tellFailure: (reason) => setError(`Failed to send: ${reason}`),
    })
    // The thread beside it tells how many replies there are.
    const queryKey = queryKeys.discuss.discussions(companyId, discussion.anchor_thread_id)
    // The key is built from the anchor thread, not from the discussion's own. `exact` spares
    // queries whose longer keys begin the same way, and nothing waits for the reload, so `send`
    // can answer at once.
    if (isSent) void queryClient.invalidateQueries({ queryKey, exact: true })
    // Tells `Conversation` whether the message went out.
    return isSent
  }
  return (
    <Conversation
      conversation={conversation}
      draftName={`discussion:${threadId}`}
      onSend={send}
      isPanel
      isAmongPeople
      emptyState={
        <EmptyState
          icon={<MessagesSquare />}
          title="Discuss this message"
          description="Talk it over with your team. The agent only answers when you mention @orvel."
        />
      }
      composer={{
        placeholder: 'Reply… @orvel to ask the agent',
        enableSkillSuggestions: false,
        mentions: { groups: true },
        hideProjectMode: true,
      }}
    />
  )
}
