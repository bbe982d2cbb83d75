import { useEffect } from 'react'
import { useAuth } from '@/core/accounts/auth-provider'
import { Forbidden } from '@/core/api/errors'
import { useWorkspaceQuery } from '@/core/data/workspace-query'

/**
 * What a section shows of the service, read each time that it opens. A refusal may mean that the viewer has lost a
 * right meanwhile; then the page learns of it, and shows what is left.
 */
export function useSectionQuery<Data>(options: Parameters<typeof useWorkspaceQuery<Data>>[0]) {
  const query = useWorkspaceQuery<Data>({ staleTime: 0, ...options })
  const { refreshUserData } = useAuth()
  const isRefused = query.error instanceof Forbidden
  useEffect(() => {
    if (isRefused) void refreshUserData()
  }, [isRefused, refreshUserData])
  return query
}
