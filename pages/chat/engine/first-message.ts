import { authState } from '@/core/accounts/auth-state'
import { userKeyOf } from '@/core/accounts/user-key'
import type { AgentThread } from '@/core/records'
import { sendUnseen } from './chat-engine'
import type { InitialMessage } from './engine-contract'
import { keepInitialMessage } from './outgoing-messages'
import { loadThreadHistory } from './thread-history'

/** Sends the message that a new thread begins with, whether its page opens or not. */
export function sendFirstMessage(
  { id: threadId, project_id: projectId, session_id: sessionId }: AgentThread,
  message: InitialMessage,
): void {
  const { dbUser } = authState.getState()
  const writer = {
    workerId: 'main' as const,
    workerName: 'Orvel',
    currentUserId: userKeyOf(dbUser) ?? undefined,
    currentUserName: dbUser?.name || dbUser?.email,
  }
  keepInitialMessage(sessionId, writer, message)
  sendUnseen({
    sessionId,
    ...writer,
    history: {
      enabled: true,
      loadKey: threadId,
      cacheKey: null,
      fetch: (page) => loadThreadHistory({ threadId, projectId, page }),
      resolveUserId: (userId) => userId,
    },
  })
}
