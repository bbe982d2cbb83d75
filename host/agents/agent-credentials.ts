/** Keeps running agents supplied with credentials that have not expired. */
import type { AgentApi } from './agent-api'
import type { AgentStdinMessage } from './agent-protocol'
import { type LocalAgentRecord, writeToAgent } from './agent-record'
import { keepOutOfLog } from '../main-log'

type CredentialMessage = Extract<AgentStdinMessage, { type: 'set_workspace_token' | 'set_llm_key' }>

/** An agent whose new credentials are refused too complains again at once, and would flood the backend. */
const REFRESH_SPACING_MS = 1_000

/** `isCurrent` tells whether the record is still its workspace's: a stopped or replaced agent gets nothing. */
export function createAgentCredentials(api: AgentApi, isCurrent: (record: LocalAgentRecord) => boolean) {
  function send(record: LocalAgentRecord, message: CredentialMessage): boolean {
    const { process, workspaceId } = record
    if (!process.stdin || process.stdin.destroyed || !isCurrent(record)) return false
    keepOutOfLog(message.type === 'set_llm_key' ? message.key : message.token)
    try {
      writeToAgent(record, message)
      return true
    } catch (error) {
      const reason = (error as Error).message
      console.warn(`[agent] ${message.type} stdin.write threw workspace=${workspaceId}: ${reason}`)
      return false
    }
  }

  const sendWorkspaceTokenToAgent = (record: LocalAgentRecord, token: string): boolean =>
    send(record, { type: 'set_workspace_token', token })

  /** A key that the agent holds already is not sent again. */
  function sendLlmKeyToAgent(record: LocalAgentRecord, key: string): boolean {
    if (!key || key === record.litellmKey || !send(record, { type: 'set_llm_key', key })) return false
    record.litellmKey = key
    return true
  }

  async function refresh(record: LocalAgentRecord, reason: string): Promise<void> {
    const about = `workspace=${record.workspaceId} reason=${reason}`
    try {
      const rest = record.lastRefreshAt + REFRESH_SPACING_MS - Date.now()
      if (rest > 0 && rest <= REFRESH_SPACING_MS) await new Promise((resolve) => setTimeout(resolve, rest))
      if (!isCurrent(record)) return
      record.lastRefreshAt = Date.now()
      const config = await api.fetchAgentConfig(record.authToken, record.workspaceId)
      record.unmetRefresh = null
      if (sendWorkspaceTokenToAgent(record, config.workspaceToken))
        console.log(`[agent] workspace token refreshed ${about}`)
      if (sendLlmKeyToAgent(record, config.litellmKey))
        console.log(`[agent] llm key refreshed ${about} expires=${config.litellmKeyExpiresAt || 'unknown'}`)
    } catch (error) {
      // The user's own token may be as old, as after a night, and some agents complain only once.
      if (reason !== 'scheduled') record.unmetRefresh = reason
      console.warn(`[agent] credential refresh failed ${about}: ${(error as Error).message}`)
    } finally {
      record.tokenRefreshInFlight = null
    }
  }

  return {
    sendWorkspaceTokenToAgent,
    sendLlmKeyToAgent,
    /** Never fails. Who asks during a refresh gets that one. */
    refreshAgentCredentials: (record: LocalAgentRecord, reason: string): Promise<void> =>
      (record.tokenRefreshInFlight ??= refresh(record, reason)),
  }
}
