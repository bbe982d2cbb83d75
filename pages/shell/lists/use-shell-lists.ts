import { useEffect } from 'react'
import { useLocation } from 'react-router'
import { useAuth } from '@/core/accounts/auth-provider'
import type { DashboardOutletContext } from '@/workspace/outlet-context'
import { useOrgDirectory, useProjects, useTopics } from '@/core/data/shared-lists'
import { openConversation } from '@/workspace/open-conversation'
import { showTitle } from '@/workspace/lists/cached-lists'
import { touchThreadActivity, useProjectAgents } from '@/workspace/lists/project-threads'
import { useRunUpdatedInvalidation } from './run-updates'
import {
  clearThreadMarks,
  setThreadPendingApproval,
  setThreadRunning,
  usePendingApprovalThreadIds,
} from '@/workspace/lists/thread-marks'
import { markThreadRead, useLastReadAtByKey, useUnreadByKey } from '@/workspace/lists/unread'
import { useCallEvents } from './use-call-events'
import { useDmsUpkeep } from './use-dms-upkeep'
import { useMissedChanges } from './use-missed-changes'
import { useNewcomers } from './use-newcomers'
import { useThreadEvents } from './use-thread-events'
import { useThreadLoads } from './use-thread-loads'
import { useUnread } from './use-unread'

/** They stay the same for the page's whole life. */
const operations: Pick<
  DashboardOutletContext,
  | 'setThreadRunning'
  | 'setThreadPendingApproval'
  | 'touchThreadActivity'
  | 'updateThreadTitle'
  | 'markThreadRead'
> = {
  setThreadRunning,
  setThreadPendingApproval,
  touchThreadActivity,
  updateThreadTitle: showTitle,
  markThreadRead,
}

/**
 * Loads the lists of the active workspace and keeps them current; the layout runs it once. It never redraws the
 * layout for what happens in a thread.
 */
export function useShellLists(selectedProjectId: string | null) {
  const { activeWorkspaceId: companyId } = useAuth()
  const { dmId } = openConversation(useLocation().pathname)
  useUnread()
  useRunUpdatedInvalidation(companyId)
  useThreadEvents(selectedProjectId)
  useCallEvents()
  useDmsUpkeep(dmId)
  useMissedChanges()
  useNewcomers()
  const loads = useThreadLoads(selectedProjectId)
  useEffect(() => clearThreadMarks, [])
  return { ...operations, ...loads }
}

/**
 * The lists as the routed page gets them. It redraws with every event of the workspace, so only the component
 * that hands them on uses it; rows read their own thread (`useProjectThreads`, `useThreadMarks`,
 * `useUnreadOf`).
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
