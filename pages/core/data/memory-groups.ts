/** Projects whose agents search each other's memory. */
import { type MemoryGroupText, memoryGroupsApi } from '@/core/endpoints/memory'
import { outdate } from '@/core/query/other-windows'
import { queryClient } from '@/core/query/query-cache'
import { queryKeys } from '@/core/query/query-keys'
import { useCachedMutation } from '@/core/query/use-cached-mutation'
import { useWorkspaceList } from './shared-lists'

export const useMemoryGroups = () => useWorkspaceList('groups', queryKeys.memory.groups, memoryGroupsApi.list)

/**
 * A mutation takes a single argument, so both ids travel in one object.
 */
interface Membership {
  groupId: string
  projectId: string
}

/** Nothing changes in the lists before the service has it. */
export function useMemoryGroupMutations() {
  // The key is taken from the list's own hook, so the mutations outdate exactly the entry that the
  // list is read from. Using this hook therefore also makes the component a reader of the list.
  const { queryKey } = useMemoryGroups()
  // Shared by all the mutations below: each one has the groups read again after it succeeds, and a
  // failed one leaves the cached list untouched.
  const onSuccess = () => outdate(queryKey)
  return {
    /** As others have left them. */
    read: () => queryClient.readAgain({ queryKey, queryFn: memoryGroupsApi.list }),
    create: useCachedMutation({ mutationFn: memoryGroupsApi.create, onSuccess }),
    update: useCachedMutation({
      // The id goes into the request's path argument and the text into its body argument; they are
      // joined here only because the mutation accepts one value.
      mutationFn: ({ id, data }: { id: string; data: MemoryGroupText }) => memoryGroupsApi.update(id, data),
      onSuccess,
    }),
    remove: useCachedMutation({ mutationFn: memoryGroupsApi.delete, onSuccess }),
    addProject: useCachedMutation({
      mutationFn: ({ groupId, projectId }: Membership) => memoryGroupsApi.addProject(groupId, projectId),
      onSuccess,
      unexplained: "Couldn't add the project. Try again.",
    }),
    removeProject: useCachedMutation({
      mutationFn: ({ groupId, projectId }: Membership) => memoryGroupsApi.removeProject(groupId, projectId),
      onSuccess,
      unexplained: "Couldn't remove the project. Try again.",
    }),
  }
}
