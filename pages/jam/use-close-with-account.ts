import { useEffect } from 'react'
import { authState } from '@/core/accounts/auth-state'
import { useLatest } from '@/core/use-latest'

const holder = (): string => {
  const { hasStoredSession, activeAccountSessionId, activeWorkspaceId } = authState.getState()
  return JSON.stringify([hasStoredSession, activeAccountSessionId, activeWorkspaceId])
}

/** A call belongs to the account and the workspace in which its window has opened, and nobody goes on with it as another. */
export function useCloseWithAccount(close: () => void): void {
  const latest = useLatest(close)
  useEffect(() => {
    const opened = holder()
    return authState.subscribe(() => {
      if (holder() !== opened) latest()()
    })
  }, [latest])
}
