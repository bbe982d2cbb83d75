/*
 * Reads the members of a project and saves edits to them without undoing what others did
 * meanwhile. An edit is kept as a function of the latest members and not as a finished list: the
 * same function gives the preview over the cached data and, when saving, the body of the request.
 * What the backend answers then replaces the cached members.
 */
import { useEffect } from 'react'
import { trackEvent } from '@/core/analytics'
import { useWorkspaceQuery } from '@/core/data/workspace-query'
import { type ProjectMembers, projectsApi } from '@/core/endpoints/projects'
import { outdate } from '@/core/query/other-windows'
import { queryClient } from '@/core/query/query-cache'
import { queryKeys } from '@/core/query/query-keys'
import { joinChoice } from '@/core/shared-edit'
import { useEditSaver } from '@/core/use-edit-saver'

const NOT_LOADED = "Couldn't load current members yet. Close and reopen to retry."

/** Made of what others have made of the members by then. */
type Change = (latest: ProjectMembers) => ProjectMembers

/** Who is in a project. A change shows at once and is taken back when the backend refuses it. */
export function useProjectMembers(projectId: string) {
  const { queryKey, data, ...query } = useWorkspaceQuery({
    queryKey: (companyId) => queryKeys.projects.members(companyId, projectId),
    queryFn: () => projectsApi.getMembers(projectId),
  })
  const { refetch } = query
  // Reads again on mounting, even if the cache has members already. `void` keeps the promise from
  // being returned to React as a cleanup function.
  useEffect(() => void refetch(), [refetch])

  const { draft, failure, edit } = useEditSaver<Change, ProjectMembers>(`project-members:${projectId}`, {
    check: async () => {
      const latest = await projectsApi.getMembers(projectId)
      queryClient.patch(queryKey, () => latest)
      return latest
    },
    // Falls back to the cache when no checked members are passed in. With neither, it throws,
    // since an update built on nothing would drop the existing members.
    save: async (change, known = queryClient.getQueryData(queryKey)) => {
      if (!known) throw new Error(NOT_LOADED)
      const saved = await projectsApi.updateMembers(projectId, change(known))
      trackEvent('project_members_updated', {
        user_count: saved.users.length,
        group_count: saved.groups.length,
      })
      queryClient.patch(queryKey, () => saved)
      void outdate(queryKey)
    },
    unexplained: 'Failed to update project members',
    forgetsRefused: true,
  })
  const members = data && draft ? draft(data) : data
  const userIds = members?.users.map(({ user_id }) => user_id) ?? []
  const groupIds = members?.groups.map(({ group_id }) => group_id) ?? []

  return {
    userIds,
    groupIds,
    query,
    error: failure,
    setMembers: (users: readonly string[], groups: readonly string[]) =>
      edit((latest) => {
        // An edit still pending is applied first, so a second quick change builds on it and
        // doesn't replace it.
        const before = draft?.(latest) ?? latest
        const roles = new Map([
          ...before.users.map((one) => [one.user_id, one.role_id] as const),
          ...before.groups.map((one) => [one.group_id, one.role_id] as const),
        ])
        /** Whoever stays keeps their role. */
        const roleOf = (id: string) => (roles.get(id) ? { role_id: roles.get(id)! } : {})
        const latestUsers = before.users.map(({ user_id }) => user_id)
        const latestGroups = before.groups.map(({ group_id }) => group_id)
        return {
          users: joinChoice(userIds, users, latestUsers).map((id) => ({ user_id: id, ...roleOf(id) })),
          groups: joinChoice(groupIds, groups, latestGroups).map((id) => ({ group_id: id, ...roleOf(id) })),
        }
      }),
  }
}
