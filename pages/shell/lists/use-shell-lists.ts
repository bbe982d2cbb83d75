import type { DashboardOutletContext } from '@/core/data/outlet-context'
import { useOrgDirectory, useProjects, useTopics } from '@/core/data/shared-lists'
import { useProjectAgents } from './project-threads'
import { usePendingApprovalThreadIds } from './thread-marks'
import { useLastReadAtByKey, useUnreadByKey } from './unread'

/** The same functions for the page's whole life. */
export type ShellLists = Pick<
  DashboardOutletContext,
  | 'setThreadRunning'
  | 'setThreadPendingApproval'
  | 'touchThreadActivity'
  | 'updateThreadTitle'
  | 'markThreadRead'
>

/**
 * The lists as the routed page gets them. It redraws with every event of the workspace, so only the component
 * that hands them on uses it; rows read their own thread (`useProjectThreads`, `useThreadMarks`,
 * `useUnreadCount`).
 */
export function useOutletLists(): Pick<
  DashboardOutletContext,
  | 'projects'
  | 'isLoadingProjects'
  | 'projectAgentsByProjectId'
  | 'pendingApprovalThreadIds'
  | 'companyTopics'
  | 'isLoadingTopics'
  | 'orgUsers'
  | 'orgGroups'
  | 'unreadByKey'
  | 'lastReadAtByKey'
> {
  const { projects, isLoading: isLoadingProjects } = useProjects()
  const { topics: companyTopics, isLoading: isLoadingTopics } = useTopics()
  const { users: orgUsers, groups: orgGroups } = useOrgDirectory()
  return {
    projects,
    isLoadingProjects,
    projectAgentsByProjectId: useProjectAgents(),
    pendingApprovalThreadIds: usePendingApprovalThreadIds(),
    companyTopics,
    isLoadingTopics,
    orgUsers,
    orgGroups,
    unreadByKey: useUnreadByKey(),
    lastReadAtByKey: useLastReadAtByKey(),
  }
}
