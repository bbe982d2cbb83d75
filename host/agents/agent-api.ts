/** The backend calls that the host makes on behalf of a workspace's agent. */
import { fetchWhileHeard } from '../fetch-while-heard'
import type { AgentCredentials } from './agent-environment'
import type { Host } from '../host'
import { getApiBaseUrl } from '../settings'

interface AgentConfig extends AgentCredentials {
  /** Text for the log; empty when the backend gave none. */
  litellmKeyExpiresAt: string
}

/**
 * Taken from the function below, so the type follows when a method there changes.
 */
export type AgentApi = ReturnType<typeof createAgentApi>

const agentApiHeaders = (accessToken: string, companyId: string) => ({
  Authorization: `Bearer ${accessToken}`,
  'Content-Type': 'application/json',
  'X-Orvel-Company-Id': companyId,
})

export function createAgentApi(host: Pick<Host, 'isDev' | 'env'>) {
  // The base address is looked up at each call and not kept. It isn't checked here, so each method
  // has to do that before it calls.
  const call = (path: string, init: RequestInit) =>
    fetchWhileHeard(`${getApiBaseUrl(host)}/api/agent/${path}`, init)

  const heartbeat = (method: 'POST' | 'DELETE', accessToken: string, companyId: string) =>
    call('heartbeat', { method, headers: agentApiHeaders(accessToken, companyId) })

  return {
    async fetchAgentConfig(accessToken: string, companyId: string): Promise<AgentConfig> {
      // Callers can't go on without a configuration, so this throws where the heartbeats only
      // return.
      if (!getApiBaseUrl(host)) throw new Error('API base URL not configured')
      const response = await call('config', {
        // Protocol 2: the host replaces the model key while the agent runs, so a short-lived one will do.
        headers: { ...agentApiHeaders(accessToken, companyId), 'X-Orvel-Agent-Protocol': '2' },
      })
      if (!response.ok) {
        // An error page that isn't JSON counts as an empty object. The message then falls back to
        // the status text, as in '502 Bad Gateway', while a body with an error gives '403 no
        // seat'.
        const body = await response.json().catch(() => ({}))
        console.error('[ERROR:agent]', body)
        throw new Error(
          `Failed to fetch agent config: ${response.status} ${body?.error ?? response.statusText}`,
        )
      }
      const config = await response.json()
      // A good status isn't enough: a body of null, or an empty token, fails here too.
      if (!config?.workspace_token) throw new Error('No workspace_token in response')
      // A missing model key is no failure. It becomes an empty string, so callers get strings and
      // not undefined.
      return {
        workspaceToken: config.workspace_token,
        litellmKey: config.litellm_api_key ?? '',
        litellmKeyExpiresAt: config.litellm_api_key_expires_at ?? '',
      }
    },

    /** Tells the backend that the workspace's agent is alive. Never fails. */
    async postAgentHeartbeat(accessToken: string, companyId: string): Promise<void> {
      if (!getApiBaseUrl(host)) {
        console.warn('[agent] heartbeat skipped: API base URL not configured')
        return
      }
      // Catches failures of the network, while a bad status arrives as a normal answer and is
      // logged above the catch.
      try {
        const { ok, status, statusText } = await heartbeat('POST', accessToken, companyId)
        if (!ok) console.warn(`[agent] heartbeat returned ${status} ${statusText}`)
      } catch (error) {
        console.warn(`[agent] heartbeat fetch failed: ${(error as Error).message}`)
      }
    },

    /** Takes that back. Never fails. */
    async deleteAgentHeartbeat(accessToken: string, companyId: string): Promise<void> {
      // Without a backend no heartbeat was sent, so there is nothing to take back or to log.
      if (!getApiBaseUrl(host)) return
      try {
        const { ok, status, statusText } = await heartbeat('DELETE', accessToken, companyId)
        // A 404 means that the backend has no such heartbeat, which is the state that was wanted.
        if (!ok && status !== 404) console.warn(`[agent] heartbeat delete returned ${status} ${statusText}`)
      } catch (error) {
        console.warn(`[agent] heartbeat delete failed: ${(error as Error).message}`)
      }
    },
  }
}
