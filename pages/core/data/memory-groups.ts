/** Projects whose agents search each other's memory. */
import { useWorkspaceQuery } from './workspace-query'
import { memoryGroupsApi } from '@/core/endpoints/memory'
import { queryClient } from '@/core/query/query-cache'
import { queryKeys } from '@/core/query/query-keys'
import { useCachedMutation } from '@/core/query/use-cached-mutation'

export function useMemoryGroups() {
  const query = useWorkspaceQuery({
    queryKey: queryKeys.memory.groups,
    queryFn: async () =>
      (await memoryGroupsApi.list()).map((group) => ({ ...group, projects: group.projects ?? [] })),
  })
  return { ...query, groups: query.data ?? [] }
}

interface Membership {
  groupId: string
  projectId: string
}

export function useMemoryGroupMutations() {
  const { queryKey } = useMemoryGroups()
  const onSuccess = () => queryClient.invalidateQueries({ queryKey })
  return {
    addProject: useCachedMutation({
      mutationFn: ({ groupId, projectId }: Membership) => memoryGroupsApi.addProject(groupId, projectId),
      onSuccess,
    }),
    removeProject: useCachedMutation({
      mutationFn: ({ groupId, projectId }: Membership) => memoryGroupsApi.removeProject(groupId, projectId),
      onSuccess,
    }),
  }
}
