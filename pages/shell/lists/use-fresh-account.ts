import { useAuth } from '@/core/accounts/auth-provider'
import { useWorkspaceQuery } from '@/core/data/workspace-query'
import { queryKeys } from '@/core/query/query-keys'

/** What the user may do, and what their workspaces are called, grows old like all that others change. */
export function useFreshAccount(): void {
  const { refreshUserData } = useAuth()
  useWorkspaceQuery({
    queryKey: queryKeys.account.rights,
    queryFn: async () => {
      if (!(await refreshUserData())) throw new Error('The account could not be read.')
      return true as const
    },
    // The start has just read it.
    initialData: true as const,
  })
}
