import { useAtomValue } from '@effect/atom-react'
import { Atom } from 'effect/reactivity'
import { useMemo } from 'react'
import { useAuth } from '@/core/accounts/auth-provider'
import { authState } from '@/core/accounts/auth-state'
import { errorStatus, isAbortError } from '@/core/api/errors'
import { atomRegistry } from '@/core/atom-registry'
import { socketRegistry, socketStatus } from '@/core/realtime/realtime-socket'
import { useWebSocket } from '@/core/realtime/web-socket-provider'

/**
 * What the lists are loaded for: a workspace, and anew after a lost or late connection, when events may have been
 * missed, or after a load that failed.
 */
export interface LoadTarget {
  companyId: string
  lostConnections: number
  retry: number
}

/** Since when the page can load the lists of its workspace. */
let readySince = Date.now()
authState.subscribe((now, before) => {
  if (now.activeWorkspaceId !== before.activeWorkspaceId || now.isLoading !== before.isLoading)
    readySince = Date.now()
})

const PROMPT_MS = 1000

/** The workspace of the latest connection, and the epoch in which nothing of it had been missed. */
let connected = { companyId: '', firstEpoch: 0 }
atomRegistry.subscribe(socketStatus, ({ reconnectEpoch }) => {
  const companyId = socketRegistry.activeCompanyId ?? ''
  if (companyId === connected.companyId) return
  const isPrompt = Date.now() - readySince < PROMPT_MS
  connected = { companyId, firstEpoch: isPrompt ? reconnectEpoch : reconnectEpoch - 1 }
})

const lostConnectionsOf = (companyId: string, reconnectEpoch: number): number =>
  companyId === connected.companyId ? reconnectEpoch - connected.firstEpoch : 0

const RETRY_MS = 30_000
const retries = Atom.make(0).pipe(Atom.keepAlive)
let nextRetry: ReturnType<typeof setTimeout> | undefined

/** After a load that failed without a refusal. What was shown before stays meanwhile. */
export function loadAgainSoon(error: unknown): void {
  const status = errorStatus(error)
  if (isAbortError(error) || (status && status < 500)) return
  clearTimeout(nextRetry)
  nextRetry = setTimeout(() => atomRegistry.update(retries, (count) => count + 1), RETRY_MS)
}

/** None without a workspace and while it is being switched. A new one means to load once more. */
export function useLoadTarget(): LoadTarget | null {
  const { activeWorkspaceId: companyId, isSwitchingWorkspace } = useAuth()
  const { reconnectEpoch } = useWebSocket()
  const lostConnections = companyId === null ? 0 : lostConnectionsOf(companyId, reconnectEpoch)
  const retry = useAtomValue(retries)
  return useMemo(
    () => (companyId === null || isSwitchingWorkspace ? null : { companyId, lostConnections, retry }),
    [companyId, isSwitchingWorkspace, lostConnections, retry],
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
