/*
 * Joins a conversation among people to the panel beside it and to the workspace's live events.
 * useTalk points the artifact panel at the conversation, opens its engine through useConversation,
 * and hands that engine to the hook that watches its runs. For direct messages and topics it also
 * reloads the history when somebody else has written.
 */
import { artifactThreadKey } from '@/core/artifacts'
import { useAuth } from '@/core/accounts/auth-provider'
import { useCompanyEvents } from '@/core/realtime/company-events'
import type { Topic } from '@/core/records'
import { type OpenConversation, useConversation } from '@/chat/conversation/use-conversation'
import { useArtifactSlot } from './use-artifact-slot'
import { useArtifactsOfNextRun } from './use-run-end'

type TalkOptions = Pick<
  Parameters<typeof useConversation>[0],
  'projectId' | 'initialMessage' | 'onInitialMessageConsumed' | 'onPendingApprovalChange' | 'onFileWritten'
>

/** The conversation of a page on which people write, with what the agent makes in it beside the page. */
export function useTalk(
  kind: 'dm' | 'topic' | 'thread',
  id: string,
  record: Pick<Topic, 'session_id'> | null,
  options: TalkOptions,
): OpenConversation {
  const { activeWorkspaceId: companyId } = useAuth()
  useArtifactSlot(companyId, artifactThreadKey(kind, id))
  // Until the record is there, threadId is null. An empty session_id becomes null as well.
  const conversation = useConversation({
    ...options,
    threadId: record && id,
    sessionId: record?.session_id || null,
    isTopic: kind === 'topic',
    cacheName: `${kind}/${id}`,
    workerId: kind === 'dm' ? 'dm' : 'thread',
    analyticsSurface: kind === 'dm' ? 'dm' : 'topic',
    requireSessionReadyToSend: true,
    timeoutMs: 120_000,
  })
  const { engine, currentUserId } = conversation
  useArtifactsOfNextRun(engine)
  useCompanyEvents({
    companyId,
    projectId: conversation.projectId,
    enabled: kind !== 'thread',
    onThreadActivity: ({ thread_key, sender_user_id, message_id }) => {
      // The user's own messages ask for no reload.
      if (thread_key !== id || sender_user_id?.trim() === currentUserId) return
      const messageId = message_id?.trim()
      // A message that the engine already holds needs no reload either; an event without a message
      // id matches none and loads the history.
      const isKnown = engine.getSnapshot().messages.some((message) => message.id === messageId)
      if (!isKnown) void engine.operations.reloadHistory('load')
    },
  })
  return conversation
}
