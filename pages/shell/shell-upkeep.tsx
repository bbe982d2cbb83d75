import { useEffect } from 'react'
import type { WrittenIn } from '@/chat/engine/first-message'
import { authState } from '@/core/accounts/auth-state'
import { userKeyOf } from '@/core/accounts/user-key'
import { useDMs, useProjects, useTopics } from '@/core/data/shared-lists'
import { fetchExpected } from '@/ui/later'
import { unsentNow } from '@/core/stores/drafts'
import { useLatest } from '@/core/use-latest'
import { useUnreadCount } from '@/notifications/inbox'
import { untilFetched } from '@/core/until-fetched'
import { useActiveAgentHosts } from './active-agent-hosts'
import { useDesktopTrayBridge } from './desktop-bridges'
import { useRunsElsewhere } from './lists/use-runs-elsewhere'
import { useWaitingThreads } from './lists/use-waiting-threads'
import { useOrgName } from './org-name'
import { activeThreads, useProjectAgents } from '@/workspace/lists/project-threads'
import { usePinnedThreadsUpkeep } from '@/workspace/lists/pinned-threads'

/** What people open all day is there before somebody asks for it, and after what they see at first. */
function useCodeAhead(areThreadsLoaded: boolean): void {
  useEffect(() => {
    if (!areThreadsLoaded || !('requestIdleCallback' in window)) return undefined
    const idle = requestIdleCallback(() =>
      fetchExpected().catch(() => {
        // Opening a page loads its code again, and says so when it can't.
      }),
    )
    return () => cancelIdleCallback(idle)
  }, [areThreadsLoaded])
}

/** What was written before the application was closed goes out, though nobody opens its conversation. */
function useUnsentMessages(areListed: boolean, listed: () => readonly WrittenIn[]): void {
  const latest = useLatest(listed)
  useEffect(() => {
    if (!areListed) return
    const isUnsent = unsentNow(userKeyOf(authState.getState().dbUser))
    const conversations = latest()().filter(({ session_id: id }) => isUnsent(id))
    if (conversations.length === 0) return
    void untilFetched(() => import('@/chat/engine/first-message')).then(({ sendWritten }) =>
      conversations.forEach(sendWritten),
    )
  }, [areListed, latest])
}

/** Follows every event of the workspace, and draws nothing: the layout need not be redrawn with it. */
export function ShellUpkeep({ areThreadsLoaded }: { areThreadsLoaded: boolean }) {
  usePinnedThreadsUpkeep(areThreadsLoaded)
  useRunsElsewhere()
  useWaitingThreads(areThreadsLoaded)
  useActiveAgentHosts()
  useCodeAhead(areThreadsLoaded)
  const { topics, isSuccess: areTopicsLoaded } = useTopics()
  const { dms, isSuccess: areDmsLoaded } = useDMs({ poll: false })
  useUnsentMessages(areThreadsLoaded, () => Object.values(activeThreads.store.all()).flat())
  useUnsentMessages(areThreadsLoaded && areDmsLoaded, () => dms)
  useUnsentMessages(areThreadsLoaded && areTopicsLoaded, () =>
    topics.map((topic) => ({ ...topic, isTopic: true })),
  )
  useDesktopTrayBridge({
    projects: useProjects().projects,
    projectAgentsByProjectId: useProjectAgents(),
    workspaceName: useOrgName(),
    unreadCount: useUnreadCount(),
  })
  return null
}
