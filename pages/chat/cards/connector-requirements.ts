/** What stands between a project and the apps that its agent would like to use. */
import type { IntegrationRecord } from '@/core/endpoints/integrations'
import type { ProjectToolsProfile } from '@/core/endpoints/project-tools'
import type { McpServerConfig, NangoCatalogEntry } from '@/core/records'
import { findMcpServer, type McpCatalogEntry } from '@/integrations/mcp-catalog'

/**
 * The next step for one row, told apart by `kind`. A row carries a single action even where
 * several steps lie ahead: after each one the rows are resolved anew and show the next.
 */
export type RequirementAction =
  | { kind: 'active' }
  /** There is a connection, but not for this project. */
  | { kind: 'activate'; connectionId: string }
  | { kind: 'nango'; integration: NangoCatalogEntry }
  | { kind: 'mcp-setup'; entry: McpCatalogEntry; label: 'Set up' | 'Connect' }
  | { kind: 'mcp-sign-in'; server: McpServerConfig; label: 'Connect' }
  | { kind: 'mcp-trust'; server: McpServerConfig }
  | { kind: 'mcp-enable'; server: McpServerConfig }
  /** Somebody else has to do it. */
  | { kind: 'blocked'; note: string }

export interface ConnectorRequirementRow {
  /**
   * The id that was asked for, with the connection's id appended where a row stands for one
   * connection: 'integration:mail' becomes 'integration:mail:a'.
   */
  key: string
  name: string
  /**
   * Set only where several connections of the same app have to be told apart.
   */
  detail?: string
  logo?: string
  action: RequirementAction
}

export interface RequirementContext {
  /** None when the suggestion names no project, or its profile can't be read. */
  profile: ProjectToolsProfile | undefined
  nangoCatalog: readonly NangoCatalogEntry[]
  /**
   * Read only while there is no profile; otherwise the project's own list decides.
   */
  myIntegrations: readonly IntegrationRecord[]
  mcpServers: readonly McpServerConfig[]
  /**
   * Asked only when no server of that name exists yet.
   */
  canAddMcp: boolean
  /**
   * Asked only about a server that is switched off.
   */
  canEditMcp: (server: McpServerConfig) => boolean
}

/**
 * The shape that both sources, the user's list and the project's profile, are brought to.
 */
interface Connection {
  id: string
  label?: string | null
  enabled: boolean
}

/** In a project an app is on unless it was switched off: some services tell of nothing else. */
const connectionsOf = (provider: string, { profile, myIntegrations }: RequirementContext): Connection[] => {
  // Without a project there is no switch to respect, so each connection left by the filter counts
  // as on. This is why 'activate' can't arise without a profile.
  if (!profile) {
    return myIntegrations
      .filter((one) => one.provider === provider && !['none', 'admin'].includes(one.relationship))
      .map(({ id, label }) => ({ id, label, enabled: true }))
  }
  // Only an explicit `false` means off; a missing `enabled` counts as on. Built-in entries are
  // left out, so that they don't pass for a connection.
  return profile.integrations
    .filter((one) => one.provider === provider && one.relationship !== 'builtin')
    .map(({ id, label, enabled }) => ({ id, label, enabled: enabled !== false }))
}

function resolveIntegrationRequirement(
  provider: string,
  key: string,
  context: RequirementContext,
): ConnectorRequirementRow[] {
  // May find nothing even though a connection exists. The provider's key then serves as the name.
  const integration = context.nangoCatalog.find(({ unique_key }) => unique_key === provider)
  const app = {
    key,
    name: integration?.display_name || provider,
    ...(integration?.logo && { logo: integration.logo }),
  }
  const connections = connectionsOf(provider, context)
  // One connection that is on is enough: the others, which are off, get no row.
  if (connections.some(({ enabled }) => enabled)) return [{ ...app, action: { kind: 'active' } }]
  if (connections.length > 0) {
    // All are off, and the user chooses which to switch on, hence a row for each. The key needs
    // the connection's id to stay unique among them.
    return connections.map(({ id, label }) => ({
      ...app,
      key: `${key}:${id}`,
      ...(connections.length > 1 && label && { detail: label }),
      action: { kind: 'activate', connectionId: id },
    }))
  }
  // An empty list is how this tells that the app can't be had here; `hasUnavailableConnector`
  // relies on it.
  return integration ? [{ ...app, action: { kind: 'nango', integration } }] : []
}

function mcpAction(
  name: string,
  entry: McpCatalogEntry | undefined,
  server: McpServerConfig | undefined,
  { profile, canAddMcp, canEditMcp }: RequirementContext,
): RequirementAction {
  // The project's switch comes first, before the state of the server itself. No profile, no entry
  // and an entry without `enabled` all pass on to the checks below.
  const listed = profile?.mcp_servers.find((one) => one.name === name)
  if (listed?.enabled === false) return { kind: 'activate', connectionId: listed.id }
  if (!server) {
    // The caller has made sure that a missing server has a catalog entry, so in practice
    // `canAddMcp` decides between setting up and asking an admin.
    return entry && canAddMcp
      ? { kind: 'mcp-setup', entry, label: entry.setup ? 'Set up' : 'Connect' }
      : { kind: 'blocked', note: 'Ask an admin to set this up' }
  }
  // Being off comes before trust and sign-in: a server that is off, untrusted and signed out first
  // asks to be turned on.
  if (!server.enabled) {
    return canEditMcp(server)
      ? { kind: 'mcp-enable', server }
      : { kind: 'blocked', note: 'Ask whoever added it or an admin to turn this on' }
  }
  if (!server.trusted) return { kind: 'mcp-trust', server }
  // A server without `oauth` needs no sign-in and so is ready at this point.
  const isSignedOut = server.oauth && !server.oauth.connected
  return isSignedOut ? { kind: 'mcp-sign-in', server, label: 'Connect' } : { kind: 'active' }
}

function resolveMcpRequirement(
  name: string,
  key: string,
  context: RequirementContext,
): ConnectorRequirementRow[] {
  const server = context.mcpServers.find((one) => one.name === name)
  const entry = findMcpServer(name)
  // Either one will do: a server added by hand may be in no catalog, and a catalog entry may not
  // be set up yet.
  if (!server && !entry) return []
  const action = mcpAction(name, entry, server, context)
  return [{ key, name: entry?.name ?? name, ...(entry?.logo && { logo: entry.logo }), action }]
}

/**
 * Cuts the prefix off to choose the resolver, but hands the whole id on as the row's key. An id
 * with any other prefix gives no rows.
 */
const rowsOf = (id: string, context: RequirementContext): ConnectorRequirementRow[] => {
  if (id.startsWith('integration:'))
    return resolveIntegrationRequirement(id.slice('integration:'.length), id, context)
  return id.startsWith('mcp:') ? resolveMcpRequirement(id.slice('mcp:'.length), id, context) : []
}

type Rows = readonly ConnectorRequirementRow[]

/**
 * Keeps the order of the ids. As an id may give no row or several, rows and ids don't match by
 * position.
 */
export const resolveConnectorRequirements = (
  ids: readonly string[],
  context: RequirementContext,
): ConnectorRequirementRow[] => ids.flatMap((id) => rowsOf(id, context))

/**
 * False for no rows at all, which keeps `shouldAutoContinueConnectors` false there, since `every`
 * alone would let an empty list pass.
 */
export const hasReadyConnector = (rows: Rows): boolean => rows.some(({ action }) => action.kind === 'active')

/**
 * Goes by the ids and not by finished rows, because the joined list no longer shows which id gave
 * nothing.
 */
export const hasUnavailableConnector = (ids: readonly string[], context: RequirementContext): boolean =>
  ids.some((id) => rowsOf(id, context).length === 0)

/** After the user has done something, and nothing is left that they could do. */
export const shouldAutoContinueConnectors = (rows: Rows, hasActed: boolean): boolean =>
  hasActed &&
  hasReadyConnector(rows) &&
  rows.every(({ action }) => action.kind === 'active' || action.kind === 'blocked')
