import { authState } from '@/core/accounts/auth-state'
import { userKeyOf } from '@/core/accounts/user-key'
import type { AgentThread } from '@/core/records'
import { sendUnseen } from './chat-engine'
import type { InitialMessage } from './engine-contract'
import { keepInitialMessage } from './outgoing-messages'
import { loadThreadHistory } from './thread-history'

function writerOfNow() {
  const { dbUser } = authState.getState()
  return {
    workerId: 'main' as const,
    workerName: 'Orvel',
    currentUserId: userKeyOf(dbUser) ?? undefined,
    currentUserName: dbUser?.name || dbUser?.email,
  }
}

/** Sends the message that a new thread begins with, whether its page opens or not. */
export function sendFirstMessage(thread: AgentThread, message: InitialMessage): void {
  keepInitialMessage(thread.session_id, writerOfNow(), message)
  sendWritten(thread)
}

/** The same for what the user has written there before, also in an earlier run of the page. */
export function sendWritten({
  id: threadId,
  project_id: projectId,
  session_id: sessionId,
}: AgentThread): void {
  sendUnseen({
    sessionId,
    ...writerOfNow(),
    history: {
      enabled: true,
      loadKey: threadId,
      cacheKey: null,
      fetch: (page) => loadThreadHistory({ threadId, projectId, page }),
      resolveUserId: (userId) => userId,
    },
  })
}
