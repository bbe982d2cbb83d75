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

/** The workspace that the page shows; none while it is being switched. */
export function shownWorkspaceId(): string | null {
  const { activeWorkspaceId, isSwitchingWorkspace } = authState.getState()
  return isSwitchingWorkspace ? null : activeWorkspaceId
}

/** An answer that comes after the workspace or the connection has changed is not shown. */
export const isCurrent = ({ companyId, reconnectEpoch }: LoadTarget): boolean =>
  shownWorkspaceId() === companyId && atomRegistry.get(socketStatus).reconnectEpoch === reconnectEpoch
