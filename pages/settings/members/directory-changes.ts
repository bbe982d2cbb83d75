import { useMemo, useState } from 'react'
import { useAuth } from '@/core/accounts/auth-provider'
import { usersApi } from '@/core/endpoints/users'
import { messageOf } from '@/core/message-of'
import { outdate } from '@/core/query/other-windows'
import { queryClient } from '@/core/query/query-cache'
import { queryKeys } from '@/core/query/query-keys'
import { useRefusal } from '../use-section-query'

/** How members and groups are changed. What couldn't be done stands in place of their list until it is dismissed. */
export function useDirectoryChanges() {
  const { activeWorkspaceId } = useAuth()
  const [failure, setFailure] = useState<string>()
  const noteRefusal = useRefusal()
  const changes = useMemo(() => {
    /** Resolves when the lists show what has changed, in every window. */
    const refresh = () =>
      outdate(queryKeys.org.users(activeWorkspaceId), queryKeys.org.groups(activeWorkspaceId))
    /** As others have left them, for a save that changes nothing of it. */
    const readUsers = () =>
      queryClient.readAgain({ queryKey: queryKeys.org.users(activeWorkspaceId), queryFn: usersApi.list })
    const readGroups = () =>
      queryClient.readAgain({
        queryKey: queryKeys.org.groups(activeWorkspaceId),
        queryFn: usersApi.listGroups,
      })
    /** Answers why it failed, if it did: a dialog that covers the list says so too. */
    const attempt = async (work: () => Promise<unknown>, otherwise: string): Promise<string | undefined> => {
      setFailure(undefined)
      try {
        await work()
        return undefined
      } catch (error) {
        noteRefusal(error)
        // It may be only the answer that was lost.
        void refresh()
        const failure = messageOf(error, otherwise)
        setFailure(failure)
        return failure
      }
    }
    return { refresh, readUsers, readGroups, attempt }
  }, [activeWorkspaceId, noteRefusal])
  return { failure, dismiss: () => setFailure(undefined), changes }
}

export type DirectoryChanges = ReturnType<typeof useDirectoryChanges>['changes']
