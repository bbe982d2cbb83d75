import { useCallback, useState } from 'react'
import { isNewerPolicy } from '@/chat/engine/message/policy'
import { useWorkspaceQuery } from '@/core/data/workspace-query'
import type { InboxItemAccessRequest, InboxItemDetails } from '@/core/endpoints/notifications'
import type { Sparse } from '@/core/endpoints/operation'
import { projectsApi } from '@/core/endpoints/projects'
import { threadsApi } from '@/core/endpoints/threads'
import { queryKeys } from '@/core/query/query-keys'
import type { ToolCallPolicy } from '@/core/records'
import { useInvalidateNotifications } from './inbox'
import { fetchDetails } from './inbox-sections'
import type { InboxNotification } from './notification-body'

interface Told {
  snapshot?: ToolCallPolicy
  access_request?: Sparse<InboxItemAccessRequest> | undefined
}

/** What a decision has answered is newer than details that were asked for before it. */
function withTold(details: InboxItemDetails | undefined, { snapshot, access_request }: Told) {
  if (!snapshot && !access_request) return details
  const known = details?.snapshot
  const isNewer = snapshot && isNewerPolicy(known, snapshot)
  return {
    ...details,
    snapshot: isNewer ? snapshot : known,
    access_request: access_request ?? details?.access_request,
  }
}

/** How the thing stands that a notification tells of, and what the user's own decisions have made of it. */
export function useNotificationDetails(notification: InboxNotification) {
  const invalidate = useInvalidateNotifications()
  const { data, isLoading } = useWorkspaceQuery({
    queryKey: (workspace) => queryKeys.notifications.item(workspace, notification.id),
    // One that the workspace can't know has no details, like one whose details can't be read.
    queryFn: async () => (await fetchDetails(notification)) ?? {},
    staleTime: 0,
  })
  const [told, setTold] = useState<Told>({})
  const details = withTold(data, told) ?? {}
  const tell = useCallback(
    (news: Told) => {
      setTold((before) => ({ ...before, ...news }))
      return invalidate()
    },
    [invalidate],
  )
  return { details, isLoading, tell }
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
  const { data: project } = useWorkspaceQuery({
    queryKey: (workspace) => queryKeys.projects.detail(workspace, projectId),
    queryFn: () => projectsApi.get(projectId!),
    enabled: Boolean(projectId),
  })
  return { projectId, projectName: project?.name, threadTitle: thread?.title }
}
