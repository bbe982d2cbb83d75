import type { AgentThread } from '@/core/records'
import { isStaleEmptyThread, sortThreadsByActivity } from '@/core/threads'

/**
 * The threads that a project's list shows. Pinned ones have a place of their own; one that was opened and never
 * used vanishes after a while, unless it is open.
 */
export const buildVisibleThreadList = ({
  projectThreads,
  activeThreadId,
  pinnedThreadIds,
}: {
  projectThreads: readonly AgentThread[]
  activeThreadId: string | null
  pinnedThreadIds: ReadonlySet<string>
}): AgentThread[] =>
  sortThreadsByActivity(
    projectThreads.filter(
      (thread) =>
        !pinnedThreadIds.has(thread.id) && (thread.id === activeThreadId || !isStaleEmptyThread(thread)),
    ),
  )
