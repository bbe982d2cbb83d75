/** What screens say about a configured tool server, and about a row of the catalogue. */
import type { McpServerConfig } from '@/core/records'
import { type McpCatalogEntry, matchMcpCatalogEntry, mcpInstanceSuffix } from '../mcp-catalog'

/** Agents can use it now. */
export const isMcpServerReady = ({ enabled, trusted, oauth }: McpServerConfig): boolean =>
  enabled && trusted && (!oauth || oauth.connected)

export function mcpConnectionName(server: McpServerConfig): string {
  const entry = matchMcpCatalogEntry(server)
  if (!entry) return server.name || 'MCP server'
  const instance = server.name === entry.id ? undefined : mcpInstanceSuffix(server)
  return instance ? `${entry.name} (${instance})` : entry.name
}

/** Of the dot that stands before the status. */
export const MCP_STATUS_TONES = {
  ok: 'bg-success',
  warn: 'bg-warning',
  off: 'bg-muted-foreground opacity-40',
}

interface McpConnectionStatus {
  label: string
  tone: keyof typeof MCP_STATUS_TONES
}

export function mcpConnectionStatus(server: McpServerConfig): McpConnectionStatus {
  const { enabled, oauth } = server
  if (!enabled) return { label: 'Off', tone: 'off' }
  if (!isMcpServerReady(server)) return { label: 'Not connected', tone: 'warn' }
  if (!oauth) return { label: 'Ready', tone: 'ok' }
  const via = oauth.source === 'own' ? '' : ` via ${oauth.owner_name?.trim() || 'a teammate'}`
  return { label: `Connected${via}`, tone: 'ok' }
}

/** What is left to do with one that agents can use: it may be a colleague's account that they use there. */
export const connectAgainLabel = (server: McpServerConfig | undefined): string =>
  server?.oauth && server.oauth.source !== 'own' ? 'Use my account' : 'Add connection'

/** Nobody signs in: it works with the keys that the workspace keeps, or without any. */
export const isKeyedCatalogEntry = ({ auth, setup }: McpCatalogEntry): boolean =>
  auth === 'none' || setup?.kind === 'stdio' || (setup?.kind === 'fields' && !setup.oauth)

/** By the server that bears the row's own id. */
export const isCatalogEntryConnected = (
  entry: McpCatalogEntry,
  server: McpServerConfig | undefined,
): boolean =>
  server !== undefined && isMcpServerReady(server) && (Boolean(server.oauth) || isKeyedCatalogEntry(entry))

export const needsCatalogSetup = ({ setup }: McpCatalogEntry, server: McpServerConfig | undefined): boolean =>
  setup !== undefined && !server
