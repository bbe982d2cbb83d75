import { useMemo } from 'react'
import { useAuth } from '@/core/accounts/auth-provider'
import { authState } from '@/core/accounts/auth-state'
import { isAbortError, mayPass } from '@/core/api/errors'
import { atomRegistry } from '@/core/atom-registry'
import { queryClient } from '@/core/query/query-cache'
import { socketConfirmedVersion, socketRegistry, socketStatus } from '@/core/realtime/realtime-socket'
import { createAtomStore } from '@/core/stores/atom-store'

/** The lists are loaded once for each target. `attempt` rises when a load failed or events may have been missed. */
export interface LoadTarget {
  companyId: string
  attempt: number
}

const loads = createAtomStore(() => ({ attempt: 0 }))
export function loadAgain(): void {
  // What else has failed is tried again, too.
  queryClient.refetchStale()
  loads.setState(({ attempt }) => ({ attempt: attempt + 1 }))
}

const RETRY_MS = 30_000
let nextRetry: ReturnType<typeof setTimeout> | undefined

/** For a load that failed. One that the backend refused is not tried again. */
export function loadAgainSoon(error: unknown): void {
  if (isAbortError(error) || !mayPass(error)) return
  clearTimeout(nextRetry)
  nextRetry = setTimeout(loadAgain, RETRY_MS)
}

/** Since when the page can load the lists of its workspace. */
let readySince = Date.now()
authState.subscribe((now, before) => {
  if (now.activeWorkspaceId !== before.activeWorkspaceId || now.isLoading !== before.isLoading)
    readySince = Date.now()
})

const PROMPT_MS = 1500
/** A connection that lasts this long holds. */
const STEADY_MS = 5000
let connectedTo: string | null = null
let connectedAt = 0
let isSteady = true
/** Events were missed, and the lists have not been read since. */
let isBehind = false
let steadyTimer: ReturnType<typeof setTimeout> | undefined

function catchUp(): void {
  isBehind = false
  queryClient.ageQueries()
  loadAgain()
}

/** The page may have been connected before this code came. */
const FROM_NOW = { immediate: true }

/** Events may have been missed before any connection but the first, and before a first one that came late. */
atomRegistry.subscribe(
  socketStatus,
  ({ connected }) => {
    const companyId = socketRegistry.activeCompanyId
    const isInTime = companyId !== connectedTo && Date.now() - readySince < PROMPT_MS
    connectedTo = companyId
    clearTimeout(steadyTimer)
    if (!connected) {
      // On a line that drops all the time, every reading would be outdated by the next drop.
      // One that the page itself has ended says nothing about the line.
      if (companyId === null) isSteady = true
      else if (connectedAt > 0) isSteady = Date.now() - connectedAt >= STEADY_MS
      connectedAt = 0
      return
    }
    connectedAt = Date.now()
    isBehind ||= !isInTime
    if (!isBehind) return
    if (isSteady) catchUp()
    else steadyTimer = setTimeout(catchUp, STEADY_MS)
  },
  FROM_NOW,
)

let isListening = false
/** Nobody has told what happened on this connection until then. */
atomRegistry.subscribe(
  socketConfirmedVersion,
  () => {
    const wasListening = isListening
    isListening = socketRegistry.isConfirmed('company', '')
    if (isListening && !wasListening && Date.now() - connectedAt > PROMPT_MS) catchUp()
  },
  FROM_NOW,
)

/** None without a workspace and while it is being switched. */
export function useLoadTarget(): LoadTarget | null {
  const { activeWorkspaceId: companyId, isSwitchingWorkspace } = useAuth()
  const { attempt } = loads()
  return useMemo(
    () => (companyId === null || isSwitchingWorkspace ? null : { companyId, attempt }),
    [companyId, isSwitchingWorkspace, attempt],
  )
}

/** The workspace that the page shows; none while it is being switched. */
export function shownWorkspaceId(): string | null {
  const { activeWorkspaceId, isSwitchingWorkspace } = authState.getState()
  return isSwitchingWorkspace ? null : activeWorkspaceId
}

/** An answer that comes after the workspace has changed, or the next attempt has begun, is not shown. */
export const isCurrent = ({ companyId, attempt }: LoadTarget): boolean =>
  shownWorkspaceId() === companyId && loads.getState().attempt === attempt
