import { useMemo } from 'react'
import { useAuth } from '@/core/accounts/auth-provider'
import { authState } from '@/core/accounts/auth-state'
import { atomRegistry } from '@/core/atom-registry'
import { socketStatus } from '@/core/realtime/realtime-socket'
import { useWebSocket } from '@/core/realtime/web-socket-provider'

/**
 * What the lists are loaded for: a workspace, and anew after a lost connection, when events may have been
 * missed.
 */
export interface LoadTarget {
  companyId: string
  reconnectEpoch: number
}

/** None without a workspace and while it is being switched. */
export function useLoadTarget(): LoadTarget | null {
  const { activeWorkspaceId: companyId, isSwitchingWorkspace } = useAuth()
  const { reconnectEpoch } = useWebSocket()
  return useMemo(
    () => (companyId === null || isSwitchingWorkspace ? null : { companyId, reconnectEpoch }),
    [companyId, isSwitchingWorkspace, reconnectEpoch],
  )
}

export function currentLoadTarget(): LoadTarget | null {
  const { activeWorkspaceId: companyId, isSwitchingWorkspace } = authState.getState()
  if (companyId === null || isSwitchingWorkspace) return null
  return { companyId, reconnectEpoch: atomRegistry.get(socketStatus).reconnectEpoch }
}

/** An answer that comes after the workspace or the connection has changed is not shown. */
export function isCurrent({ companyId, reconnectEpoch }: LoadTarget): boolean {
  const current = currentLoadTarget()
  return current?.companyId === companyId && current.reconnectEpoch === reconnectEpoch
}
