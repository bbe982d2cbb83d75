import { useAuth } from '@/core/accounts/auth-provider'
import { userKeyOf } from '@/core/accounts/user-key'
import { conversationDraftKey } from '@/core/stores/drafts'

/** Under which the signed-in user's unsent text for a conversation is kept. */
export function useDraftKey(conversation: string | null): string | null {
  const { dbUser, activeWorkspaceId } = useAuth()
  return conversationDraftKey(userKeyOf(dbUser), activeWorkspaceId, conversation)
}
