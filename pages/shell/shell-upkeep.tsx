import { useProjects } from '@/core/data/shared-lists'
import { useUnreadCount } from '@/notifications/inbox'
import { useDesktopTrayBridge } from './desktop-bridges'
import { useProjectAgents } from '@/workspace/lists/project-threads'
import { usePinnedThreadsUpkeep } from '@/workspace/lists/pinned-threads'

interface ShellUpkeepProps {
  workspaceName: string
  areThreadsLoaded: boolean
}

/** Follows every event of the workspace, and draws nothing: the layout need not be redrawn with it. */
export function ShellUpkeep({ workspaceName, areThreadsLoaded }: ShellUpkeepProps) {
  usePinnedThreadsUpkeep(areThreadsLoaded)
  useDesktopTrayBridge({
    projects: useProjects().projects,
    projectAgentsByProjectId: useProjectAgents(),
    workspaceName,
    unreadCount: useUnreadCount(),
  })
  return null
}
