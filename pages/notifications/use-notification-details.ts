import { useAuth } from '@/core/accounts/auth-provider'
import { isNewerPolicy } from '@/chat/engine/message/policy'
import { useProjects } from '@/core/data/shared-lists'
import { useWorkspaceQuery } from '@/core/data/workspace-query'
import type { InboxItemDetails } from '@/core/endpoints/notifications'
import { projectsApi } from '@/core/endpoints/projects'
import { threadsApi } from '@/core/endpoints/threads'
import { queryClient } from '@/core/query/query-cache'
import { queryKeys } from '@/core/query/query-keys'
import { useInvalidateNotifications } from './inbox'
import { fetchDetails } from './inbox-sections'
import type { InboxNotification } from './notification-body'

export type Told = Pick<InboxItemDetails, 'snapshot' | 'access_request'>

/** What a decision has answered is newer than details that don't know of it. */
function withTold(details: InboxItemDetails, { snapshot, access_request }: Told = {}): InboxItemDetails {
  const isNewer = snapshot && isNewerPolicy(details.snapshot, snapshot)
  const isDecided = access_request && access_request.status !== 'pending'
  return { ...details, ...(isNewer && { snapshot }), ...(isDecided && { access_request }) }
}

/** Takes what a decision has answered, and has the inbox ask anew how things stand. */
export function useTellDetails(notificationId: string): (news: Told) => Promise<void> {
  const { activeWorkspaceId } = useAuth()
  const invalidate = useInvalidateNotifications()
  return (news) => {
    const queryKey = queryKeys.notifications.item(activeWorkspaceId, notificationId)
    queryClient.patch(queryKey, (known) => withTold(known, news))
    return invalidate()
  }
}

/** How the thing stands that a notification tells of, with what the user's own decisions have made of it. */
export function useNotificationDetails(notification: InboxNotification) {
  const { activeWorkspaceId } = useAuth()
  const queryKey = queryKeys.notifications.item(activeWorkspaceId, notification.id)
  const { data: details = {}, isLoading } = useWorkspaceQuery({
    queryKey: () => queryKey,
    // One that the workspace can't know has no details, like one whose details can't be read.
    queryFn: async () =>
      withTold((await fetchDetails(notification)) ?? {}, queryClient.getQueryData(queryKey)),
    staleTime: 0,
  })
  return { details, isLoading }
}

/** The names of the project and the thread to which a notification belongs, as far as they can be read. */
export function useDetailPlace({ thread_id, run, payload }: InboxItemDetails) {
  const threadId = thread_id || run?.thread_id
  const { data: thread } = useWorkspaceQuery({
    queryKey: (workspace) => queryKeys.projects.thread(workspace, threadId),
    queryFn: () => threadsApi.get(threadId!),
    enabled: Boolean(threadId),
  })
  const projectId = payload?.project_id || run?.project_id || thread?.project_id
  const { projects } = useProjects()
  const listed = projects.find(({ id }) => id === projectId)
  const { data: project } = useWorkspaceQuery({
    queryKey: (workspace) => queryKeys.projects.detail(workspace, projectId),
    queryFn: () => projectsApi.get(projectId!),
    enabled: Boolean(projectId) && !listed,
  })
  return { projectId, projectName: (listed ?? project)?.name, threadTitle: thread?.title }
}
