import { useAuth } from '../accounts/auth-provider'
import type { KeyOf } from '../query/query-engine'
import { type QueryOptions, type QueryResult, useCachedQuery } from '../query/use-cached-query'

interface WorkspaceQueryOptions<Data, Selected> extends Omit<QueryOptions<Data, Selected>, 'queryKey'> {
  /** One of `queryKeys` for the workspace with this id. */
  queryKey: (companyId: string) => KeyOf<Data>
}

interface WorkspaceQueryResult<Data, Selected> extends QueryResult<Selected> {
  companyId: string | null
  queryKey: KeyOf<Data>
}

/**
 * Reads something that belongs to the active workspace. Nothing is fetched without a workspace, nor while it is being
 * switched: the answer would be the other one's.
 */
export function useWorkspaceQuery<Data, Selected = Data>({
  queryKey: keyOf,
  enabled = true,
  ...options
}: WorkspaceQueryOptions<Data, Selected>): WorkspaceQueryResult<Data, Selected> {
  const { activeWorkspaceId: companyId, isSwitchingWorkspace } = useAuth()
  const queryKey = keyOf(companyId ?? '')
  const query = useCachedQuery<Data, Selected>({
    ...options,
    queryKey,
    enabled: enabled && companyId !== null && !isSwitchingWorkspace,
  })
  return { ...query, companyId, queryKey }
}
