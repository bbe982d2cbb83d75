import { useAuth } from '@/core/accounts/auth-provider'
import { userKeyOf } from '@/core/accounts/user-key'
import { conversationDraftKey } from '@/core/stores/drafts'

/** An agent's conversation, as `useDraftKey` knows it. */
export const threadDraftName = (projectId: string, threadId: string): string =>
  `thread:${projectId}:${threadId}`

/** Under which the signed-in user's unsent text for a conversation is kept. */
export function useDraftKey(conversation: string | null): string | null {
  const { dbUser, activeWorkspaceId } = useAuth()
  return conversationDraftKey(userKeyOf(dbUser), activeWorkspaceId, conversation)
}
