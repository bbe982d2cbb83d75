import { useEffect } from 'react'
import { useProjects } from '@/core/data/shared-lists'
import { fetchExpected } from '@/core/later'
import { useUnreadCount } from '@/notifications/inbox'
import { useActiveAgentHosts } from './active-agent-hosts'
import { useDesktopTrayBridge } from './desktop-bridges'
import { useRunsElsewhere } from './lists/use-runs-elsewhere'
import { useOrgName } from './org-name'
import { useProjectAgents } from '@/workspace/lists/project-threads'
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

/** Follows every event of the workspace, and draws nothing: the layout need not be redrawn with it. */
export function ShellUpkeep({ areThreadsLoaded }: { areThreadsLoaded: boolean }) {
  usePinnedThreadsUpkeep(areThreadsLoaded)
  useRunsElsewhere()
  useActiveAgentHosts()
  useCodeAhead(areThreadsLoaded)
  useDesktopTrayBridge({
    projects: useProjects().projects,
    projectAgentsByProjectId: useProjectAgents(),
    workspaceName: useOrgName(),
    unreadCount: useUnreadCount(),
  })
  return null
}
