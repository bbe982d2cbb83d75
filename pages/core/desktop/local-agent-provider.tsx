/*
 * Gives the screens the state and the controls of the active workspace's agent. One `LocalAgents`
 * lasts as long as the provider and hands its map of statuses to React state, from which the
 * context takes the active workspace's entry. Effects pass it the host's announcements and the
 * workspace to follow, while an interval keeps the host's token fresh.
 */
import { createContext, type ReactNode, useEffect, useMemo, useState } from 'react'
import { getPageAccessToken } from '../accounts/auth-state'
import { useAsyncInterval } from '../clock'
import { useProvided } from '../provided'
import { mainWindowBridge } from './bridge'
import { LocalAgents, type LocalAgentStatus, type LocalAgentStatuses, STOPPED } from './local-agents'

interface LocalAgentContextValue
  extends LocalAgentStatus, Pick<LocalAgents, 'startAgent' | 'stopAgent' | 'sendPing'> {
  isDesktopEnv: boolean
}

const LocalAgentContext = createContext<LocalAgentContextValue | null>(null)

/** The active workspace's agent on this machine. */
export const useLocalAgent = (): LocalAgentContextValue =>
  useProvided(LocalAgentContext, 'useLocalAgent must be used within a LocalAgentProvider')

const TOKEN_INTERVAL = 5 * 60_000

interface LocalAgentProviderProps {
  activeWorkspaceId: string | null
  isAuthenticated: boolean
  children?: ReactNode
}

export function LocalAgentProvider({
  activeWorkspaceId,
  isAuthenticated,
  children,
}: LocalAgentProviderProps) {
  // Read once, so a later change of the hash doesn't swap the bridge under `agents`.
  const [bridge] = useState(mainWindowBridge)
  const [statuses, setStatuses] = useState<LocalAgentStatuses>(new Map())
  const [agents] = useState(() => new LocalAgents(bridge, getPageAccessToken, setStatuses))
  const isDesktopEnv = bridge !== undefined

  // Subscribed before the next effect follows a workspace, so that news of that start finds a
  // listener.
  useEffect(() => bridge?.onAgentStatus?.(agents.receive), [bridge, agents])
  useEffect(() => {
    void agents.follow(isAuthenticated ? activeWorkspaceId : null)
    // Runs before each change of workspace or sign-in too, not only on unmounting.
    return () => void agents.follow(null)
  }, [agents, isAuthenticated, activeWorkspaceId])

  const pushToken = async () => {
    try {
      const token = await getPageAccessToken()
      if (token) await bridge?.agentSetAuthToken?.(token)
    } catch (error) {
      console.warn('[agent] token push failed', error)
    }
  }
  useAsyncInterval(pushToken, TOKEN_INTERVAL, {
    enabled: isDesktopEnv && isAuthenticated,
    immediate: true,
    runInBackground: true,
  })

  const { status, error } = (activeWorkspaceId && statuses.get(activeWorkspaceId)) || STOPPED
  const value = useMemo(() => {
    // Taken off the instance, so these must work without being called on it.
    const { startAgent, stopAgent, sendPing } = agents
    return { status, error, isDesktopEnv, startAgent, stopAgent, sendPing }
  }, [agents, status, error, isDesktopEnv])
  return <LocalAgentContext value={value}>{children}</LocalAgentContext>
}
