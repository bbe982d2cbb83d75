import { authState } from '@/core/accounts/auth-state'
import { userKeyOf } from '@/core/accounts/user-key'
import type { AgentThread, Topic } from '@/core/records'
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

/** An agent's thread, a channel or a direct message. */
export type WrittenIn = Pick<Topic, 'id' | 'project_id' | 'session_id'> & { isTopic?: boolean }

/** The same for what the user has written there before, also in an earlier run of the page. */
export function sendWritten({ id, project_id, session_id, isTopic }: WrittenIn): void {
  sendUnseen({
    sessionId: session_id ?? null,
    ...writerOfNow(),
    history: {
      enabled: true,
      loadKey: id,
      cacheKey: null,
      fetch: (page) => loadThreadHistory({ threadId: id, projectId: project_id, isTopic, page }),
      resolveUserId: (userId) => userId,
    },
  })
}
