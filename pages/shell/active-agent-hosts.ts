import { useCallback, useEffect } from 'react'
import { useAuth } from '@/core/accounts/auth-provider'
import { useInterval } from '@/core/clock'
import { useCompanyEvents } from '@/core/realtime/company-events'
import type { AgentActiveEvent } from '@/core/realtime/event-frames'
import { useUserEvents } from '@/core/realtime/user-events'
import { useWebSocket } from '@/core/realtime/web-socket-provider'
import { createAtomStore } from '@/core/stores/atom-store'
import { useWindowEvent } from '@/core/use-window-event'

const ASK_AGAIN_MS = 60_000

interface AgentHosts {
  activeUserIds: readonly string[]
  /** Whether the server has said anything about this workspace yet. */
  hasLoaded: boolean
}

export const NO_AGENT_HOSTS: AgentHosts = { activeUserIds: [], hasLoaded: false }

/** The hosts after an answer. One that failed tells nothing new, but it is an answer. */
export const afterAnswer = (
  { activeUserIds }: AgentHosts,
  { user_ids, error }: AgentActiveEvent,
): AgentHosts => ({
  activeUserIds:
    !error && Array.isArray(user_ids) ? user_ids.filter((id) => typeof id === 'string') : activeUserIds,
  hasLoaded: true,
})

const agentHosts = createAtomStore<AgentHosts>(() => NO_AGENT_HOSTS)

/** Unless it is, agents on people's own computers can't answer. It counts as online until the server has told. */
export const useLocalAgentHostOnline = (): boolean =>
  agentHosts(({ activeUserIds, hasLoaded }) => {
    const hasActiveHost = activeUserIds.length > 0
    return hasActiveHost || !hasLoaded
  })

/** Keeps in mind who of the workspace runs a desktop on which local agents can work. */
export function useActiveAgentHosts(): void {
  const { activeWorkspaceId: companyId } = useAuth()
  const { sendRaw, isConnected } = useWebSocket()

  const onAgentActive = (answer: AgentActiveEvent) =>
    agentHosts.setState((hosts) => afterAnswer(hosts, answer))
  useCompanyEvents({ companyId, onAgentActive })
  useUserEvents({ companyId, onAgentActive })
  useEffect(() => (companyId ? () => agentHosts.setState(NO_AGENT_HOSTS) : undefined), [companyId])

  const refresh = useCallback(() => {
    if (companyId) sendRaw({ type: 'agent_active' })
  }, [companyId, sendRaw])
  useEffect(() => {
    if (isConnected) refresh()
  }, [isConnected, refresh])
  useWindowEvent('focus', refresh, isConnected)
  useInterval(refresh, ASK_AGAIN_MS, { enabled: isConnected })
}
