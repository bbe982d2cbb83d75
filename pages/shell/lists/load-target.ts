import { useMemo } from 'react'
import { useAuth } from '@/core/accounts/auth-provider'
import { authState } from '@/core/accounts/auth-state'
import { atomRegistry } from '@/core/atom-registry'
import { socketRegistry, socketStatus } from '@/core/realtime/realtime-socket'
import { useWebSocket } from '@/core/realtime/web-socket-provider'

/**
 * What the lists are loaded for: a workspace, and anew after a lost connection, when events may have been
 * missed.
 */
export interface LoadTarget {
  companyId: string
  lostConnections: number
}

/** The workspace of the latest connection, and the epoch of its first one. */
let connected = { companyId: '', firstEpoch: 0 }
atomRegistry.subscribe(socketStatus, ({ reconnectEpoch }) => {
  const companyId = socketRegistry.activeCompanyId ?? ''
  if (companyId !== connected.companyId) connected = { companyId, firstEpoch: reconnectEpoch }
})

const lostConnectionsOf = (companyId: string, reconnectEpoch: number): number =>
  companyId === connected.companyId ? reconnectEpoch - connected.firstEpoch : 0

/** None without a workspace and while it is being switched. */
export function useLoadTarget(): LoadTarget | null {
  const { activeWorkspaceId: companyId, isSwitchingWorkspace } = useAuth()
  const { reconnectEpoch } = useWebSocket()
  const lostConnections = companyId === null ? 0 : lostConnectionsOf(companyId, reconnectEpoch)
  return useMemo(
    () => (companyId === null || isSwitchingWorkspace ? null : { companyId, lostConnections }),
    [companyId, isSwitchingWorkspace, lostConnections],
  )
}

/** The workspace that the page shows; none while it is being switched. */
export function shownWorkspaceId(): string | null {
  const { activeWorkspaceId, isSwitchingWorkspace } = authState.getState()
  return isSwitchingWorkspace ? null : activeWorkspaceId
}

/** An answer that comes after the workspace or the connection has changed is not shown. */
export const isCurrent = ({ companyId, lostConnections }: LoadTarget): boolean =>
  shownWorkspaceId() === companyId &&
  lostConnectionsOf(companyId, atomRegistry.get(socketStatus).reconnectEpoch) === lostConnections
