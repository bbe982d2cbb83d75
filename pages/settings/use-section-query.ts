import { useCallback, useEffect } from 'react'
import { useAuth } from '@/core/accounts/auth-provider'
import { Forbidden } from '@/core/api/errors'
import { useWorkspaceQuery } from '@/core/data/workspace-query'

/** A refusal may mean that the viewer has lost a right while the page was open; then it shows what is left. */
export function useRefusal(): (error: unknown) => void {
  const { refreshUserData } = useAuth()
  return useCallback(
    (error) => {
      if (error instanceof Forbidden) void refreshUserData()
    },
    [refreshUserData],
  )
}

/** What a section shows of the service, read each time that it opens. */
export function useSectionQuery<Data>(options: Parameters<typeof useWorkspaceQuery<Data>>[0]) {
  const query = useWorkspaceQuery<Data>({ staleTime: 0, ...options })
  const noteRefusal = useRefusal()
  useEffect(() => noteRefusal(query.error), [noteRefusal, query.error])
  return query
}
