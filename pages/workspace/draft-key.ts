import { useAuth } from '@/core/accounts/auth-provider'
import { authState } from '@/core/accounts/auth-state'
import { userKeyOf } from '@/core/accounts/user-key'
import { projectIdFromPath, ROUTES } from '@/core/paths'
import { conversationDraftKey, newAgentDraftKey } from '@/core/stores/drafts'
import { isNewThreadId } from '@/core/threads'
import { openConversation } from './open-conversation'

/** An agent's conversation, as `useDraftKey` knows it. */
export const threadDraftName = (projectId: string, threadId: string): string =>
  `thread:${projectId}:${threadId}`

/** Under which the signed-in user's unsent text for a conversation is kept. */
export function useDraftKey(conversation: string | null): string | null {
  const { dbUser, activeWorkspaceId } = useAuth()
  return conversationDraftKey(userKeyOf(dbUser), activeWorkspaceId, conversation)
}

const draftNameOfPage = (path: string): string | null => {
  const { topicId, dmId, threadId } = openConversation(path)
  const projectId = projectIdFromPath(path)
  if (topicId) return `topic:${topicId}`
  if (dmId) return `dm:${dmId}`
  return projectId && threadId && threadDraftName(projectId, threadId)
}

/** For what is written at home while the projects aren't known yet. */
export const homeDraftKey = (scopeId: string | null): string | null => newAgentDraftKey(scopeId, 'home')

/** The same for the conversation that a path shows, also for one that doesn't exist yet. */
export function pageDraftKey(path: string): string | null {
  const { dbUser, activeWorkspaceId } = authState.getState()
  const key = conversationDraftKey(userKeyOf(dbUser), activeWorkspaceId, draftNameOfPage(path))
  if (path === ROUTES.DASHBOARD) return homeDraftKey(activeWorkspaceId)
  const isNew = isNewThreadId(openConversation(path).threadId ?? undefined)
  return isNew ? newAgentDraftKey(activeWorkspaceId, projectIdFromPath(path)) : key
}
