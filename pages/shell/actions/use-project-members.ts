/*
 * Loads the members of a project and lets a caller replace the whole lists of users and groups. An
 * edit becomes a draft that takes precedence over the loaded data, while `useEditSaver` runs the
 * save; the backend's reply then goes into the query cache under the same key.
 */
import { useEffect } from 'react'
import { trackEvent } from '@/core/analytics'
import { useWorkspaceQuery } from '@/core/data/workspace-query'
import { type ProjectMembers, projectsApi } from '@/core/endpoints/projects'
import { messageOf } from '@/core/message-of'
import { queryClient } from '@/core/query/query-cache'
import { queryKeys } from '@/core/query/query-keys'
import { useEditSaver } from '@/core/use-edit-saver'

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
  // Asks again on mount, even if the cache already holds members, because edits take their roles
  // from this data.
  useEffect(() => void refetch(), [refetch])

  const { draft, failure, edit } = useEditSaver<ProjectMembers>(`project-members:${projectId}`, {
    save: async (members) => {
      // Roles are copied from the loaded members, so saving before they are there would send
      // everybody without a role. Throwing here stops that before the request.
      if (!queryClient.getQueryData(queryKey)) throw new Error(NOT_LOADED)
      const saved = await projectsApi.updateMembers(projectId, members)
      trackEvent('project_members_updated', {
        user_count: members.users.length,
        group_count: members.groups.length,
      })
      queryClient.patch(queryKey, () => saved)
    },
    unexplained: 'Failed to update project members',
    forgetsRefused: true,
  })
  const members = draft ?? data

  return {
    userIds: members?.users.map(({ user_id }) => user_id) ?? [],
    groupIds: members?.groups.map(({ group_id }) => group_id) ?? [],
    isLoading: !data && !loadError,
    error: failure ?? (loadError && messageOf(loadError, 'Failed to load project members')),
    /** Whoever stays keeps their role. */
    setMembers: (userIds: readonly string[], groupIds: readonly string[]) =>
      edit({
        users: userIds.map((id) => {
          // With u1 loaded as role r1, `setMembers(['u1', 'u2'], [])` sends u1 with r1, u2 without
          // a `role_id` key, and no groups.
          const role_id = members?.users.find(({ user_id }) => user_id === id)?.role_id
          return { user_id: id, ...(role_id && { role_id }) }
        }),
        groups: groupIds.map((id) => {
          const role_id = members?.groups.find(({ group_id }) => group_id === id)?.role_id
          return { group_id: id, ...(role_id && { role_id }) }
        }),
      }),
  }
}
