import type { ConversationRef } from '@/chat/engine/thread-history'

/** Reads a conversation's newest messages before it opens. Opening it asks again for what can't be had now. */
export function prefetchHistory(conversation: ConversationRef): void {
  import('@/chat/engine/thread-history').then(
    ({ prefetchThreadHistory }) => prefetchThreadHistory(conversation),
    () => {},
  )
}

/** Warms an agent thread's page before it opens: its code and its newest messages. */
export function prefetchAgentChat(projectId: string, threadId: string): void {
  import('./project-thread').catch(() => {
    // Opening the page loads the code again, and says so when it can't.
  })
  prefetchHistory({ threadId, projectId })
}
