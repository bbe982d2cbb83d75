import { prefetchThreadHistory } from '@/chat/engine/thread-history'

/** Warms an agent thread's page before it opens: its code and its newest messages. */
export function prefetchAgentChat(projectId: string, threadId: string): void {
  import('./agent-chat').catch(() => {
    // Opening the page loads the code again, and says so when it can't.
  })
  prefetchThreadHistory({ threadId, projectId })
}
