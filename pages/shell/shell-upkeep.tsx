import { useEffect } from 'react'
import { useProjects } from '@/core/data/shared-lists'
import { useUnreadCount } from '@/notifications/inbox'
import { useDesktopTrayBridge } from './desktop-bridges'
import { useRunsElsewhere } from './lists/use-runs-elsewhere'
import { useProjectAgents } from '@/workspace/lists/project-threads'
import { usePinnedThreadsUpkeep } from '@/workspace/lists/pinned-threads'

interface ShellUpkeepProps {
  workspaceName: string
  areThreadsLoaded: boolean
}

/** The pages that people open all day are there before somebody asks for them. */
function useConversationPagesAhead(): void {
  useEffect(() => {
    if (!('requestIdleCallback' in window)) return undefined
    const pages = [
      () => import('@/conversations/agent-chat'),
      () => import('@/conversations/thread-chat'),
      () => import('@/conversations/dm-chat'),
    ]
    const idle = requestIdleCallback(() =>
      Promise.all(pages.map((load) => load())).catch(() => {
        // Opening a page loads its code again, and says so when it can't.
      }),
    )
    return () => cancelIdleCallback(idle)
  }, [])
}

/** Follows every event of the workspace, and draws nothing: the layout need not be redrawn with it. */
export function ShellUpkeep({ workspaceName, areThreadsLoaded }: ShellUpkeepProps) {
  usePinnedThreadsUpkeep(areThreadsLoaded)
  useRunsElsewhere()
  useConversationPagesAhead()
  useDesktopTrayBridge({
    projects: useProjects().projects,
    projectAgentsByProjectId: useProjectAgents(),
    workspaceName,
    unreadCount: useUnreadCount(),
  })
  return null
}
