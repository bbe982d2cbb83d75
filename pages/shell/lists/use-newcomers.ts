import { useEffect } from 'react'
import { useAuth } from '@/core/accounts/auth-provider'
import { queryClient } from '@/core/query/query-cache'
import { queryKeys } from '@/core/query/query-keys'
import { presenceStore } from '@/core/realtime/presence'

/**
 * Somebody who is online and not on the list has joined since it was read, as a rule by an invitation. The lists are
 * read once for each.
 */
export function useNewcomers(): void {
  const { activeWorkspaceId: companyId } = useAuth()
  useEffect(() => {
    if (!companyId) return undefined
    const met = new Set<string>()
    return presenceStore.subscribe(({ onlineUserIds }) => {
      const users = queryClient.getQueryData(queryKeys.org.users(companyId))
      if (!users) return
      for (const { id, zitadel_user_id } of users) met.add(id).add(zitadel_user_id)
      const hasNewcomer = [...onlineUserIds].some((id) => !met.has(id))
      for (const id of onlineUserIds) met.add(id)
      if (!hasNewcomer) return
      for (const keyOf of [queryKeys.org.users, queryKeys.org.groups, queryKeys.org.invites])
        void queryClient.invalidateQueries({ queryKey: keyOf(companyId), exact: true })
    })
  }, [companyId])
}
