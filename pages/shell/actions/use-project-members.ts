import { useEffect } from 'react'
import { trackEvent } from '@/core/analytics'
import { useWorkspaceQuery } from '@/core/data/workspace-query'
import { type ProjectMembers, projectsApi } from '@/core/endpoints/projects'
import { messageOf } from '@/core/message-of'
import { queryClient } from '@/core/query/query-cache'
import { queryKeys } from '@/core/query/query-keys'
import { useCachedMutation } from '@/core/query/use-cached-mutation'

const NOT_LOADED = "Couldn't load current members yet. Close and reopen to retry."

/** Who is in a project. A change shows at once and is taken back when the backend refuses it. */
export function useProjectMembers(projectId: string) {
  const {
    queryKey,
    data,
    error: loadError,
    refetch,
  } = useWorkspaceQuery({
    queryKey: (companyId) => queryKeys.projects.members(companyId, projectId),
    queryFn: () => projectsApi.getMembers(projectId),
  })
  useEffect(() => void refetch(), [refetch])

  const show = (members: ProjectMembers) => queryClient.patch(queryKey, () => members)
  /** False after a later change, which must not be undone by the answer to this one. */
  const isShown = (members: ProjectMembers) => queryClient.getQueryData(queryKey) === members
  const { mutate, error: saveError } = useCachedMutation({
    mutationFn: (members: ProjectMembers) => {
      if (!data) throw new Error(NOT_LOADED)
      return projectsApi.updateMembers(projectId, members)
    },
    onMutate: (members) => {
      show(members)
      return data
    },
    onSuccess: (answer, members) => {
      trackEvent('project_members_updated', {
        user_count: members.users.length,
        group_count: members.groups.length,
      })
      if (isShown(members)) show(answer)
    },
    onError: (_error, members, before) => {
      if (before && isShown(members)) show(before)
    },
  })

  const error =
    (saveError && messageOf(saveError, 'Failed to update project members')) ??
    (loadError && messageOf(loadError, 'Failed to load project members'))
  return {
    userIds: data?.users.map(({ user_id }) => user_id) ?? [],
    groupIds: data?.groups.map(({ group_id }) => group_id) ?? [],
    isLoading: !data && !loadError,
    error,
    setMembers: (userIds: readonly string[], groupIds: readonly string[]) =>
      mutate({
        users: userIds.map((user_id) => ({ user_id })),
        groups: groupIds.map((group_id) => ({ group_id })),
      }),
  }
}
