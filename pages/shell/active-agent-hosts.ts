import { Predicate } from 'effect'
import { useCallback, useEffect, useState } from 'react'
import { useAuth } from '@/core/accounts/auth-provider'
import { useInterval } from '@/core/clock'
import type { RealtimeFrame } from '@/core/realtime/frame-routes'
import type { RealtimeListener } from '@/core/realtime/socket-registry'
import { useWebSocket } from '@/core/realtime/web-socket-provider'

const ASK_AGAIN_MS = 60_000

export interface AgentHosts {
  activeUserIds: readonly string[]
  /** Whether the server has said anything about this workspace yet. */
  hasLoaded: boolean
}

export const NO_AGENT_HOSTS: AgentHosts = { activeUserIds: [], hasLoaded: false }

const haveSameIds = (a: readonly string[], b: readonly string[]): boolean =>
  a.toSorted().join('\n') === b.toSorted().join('\n')

/** The hosts after a frame. A failed answer tells nothing new, but it is an answer. */
export function afterFrame(hosts: AgentHosts, frame: RealtimeFrame, companyId: string): AgentHosts {
  const { type, company_id = companyId, user_ids, error } = frame
  if (type !== 'agent_active' || company_id !== companyId) return hosts
  const ids = !error && Array.isArray(user_ids) ? user_ids.filter(Predicate.isString) : hosts.activeUserIds
  const isSame = haveSameIds(ids, hosts.activeUserIds)
  if (isSame && hosts.hasLoaded) return hosts
  return { activeUserIds: isSame ? hosts.activeUserIds : ids, hasLoaded: true }
}

/** Who of the workspace runs a desktop on which local agents can work. */
export function useActiveAgentHosts() {
  const { activeWorkspaceId: companyId } = useAuth()
  const { subscribe, subscribeUserEvents, sendRaw, isConnected } = useWebSocket()
  const [hosts, setHosts] = useState(NO_AGENT_HOSTS)

  useEffect(() => {
    if (!companyId) return undefined
    const listen: RealtimeListener = (_text, frame) =>
      setHosts((hosts) => afterFrame(hosts, frame, companyId))
    const stops = [subscribeUserEvents(listen), subscribe('company', '', listen)]
    return () => {
      for (const stop of stops) stop()
      setHosts(NO_AGENT_HOSTS)
    }
  }, [companyId, subscribe, subscribeUserEvents])

  const refresh = useCallback(() => {
    if (companyId) sendRaw({ type: 'agent_active' })
  }, [companyId, sendRaw])
  useEffect(() => {
    if (!isConnected) return undefined
    refresh()
    window.addEventListener('focus', refresh)
    return () => window.removeEventListener('focus', refresh)
  }, [isConnected, refresh])
  useInterval(refresh, ASK_AGAIN_MS, { enabled: isConnected })

  return {
    ...hosts,
    hasActiveHost: hosts.activeUserIds.length > 0,
    isLoading: companyId !== null && !hosts.hasLoaded,
    refresh,
  }
}
