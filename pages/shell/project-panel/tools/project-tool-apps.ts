/** The apps of a project's tools tab: what the workspace has connected, each with its tools. */
import { groupToolsByConnection, isEnabledByDefault, type ToolGroup } from './project-tools'
import {
  BROWSER_USE_TOOL_ID,
  COMPUTER_USE_TOOL_ID,
  type ProjectTool,
  type ProjectToolsProfile,
} from '@/core/endpoints/project-tools'
import { mcpServerDisplayName, mcpServerLogo } from '@/core/integrations/mcp-names'

/**
 * One shape for both kinds of app, so the list and the detail view can treat them alike and look
 * at kind only where they differ.
 */
export interface ProjectToolApp {
  /**
   * The panel remembers the opened app by this key and looks it up again on each render, so it has
   * to stay the same when the profile is read anew.
   */
  key: string
  kind: 'integration' | 'mcp'
  name: string
  /** The service, where the connection has a name of its own. */
  provider?: string | undefined
  logo?: string | undefined
  /**
   * A connection without an enabled field counts as on.
   */
  enabled: boolean
  /** Absent for tools whose service nobody has connected. */
  connectionId?: string | undefined
  /**
   * Set for MCP servers: their id without the leading "mcp:", so 'mcp:1' gives '1'. connectionId
   * keeps the prefix, as the switch needs the full id.
   */
  serverId?: string
  /**
   * Empty for MCP servers, whose tools the detail view loads by serverId.
   */
  tools: readonly ProjectTool[]
  summary: string
}

/** How outside services look and what they are called. */
interface Services {
  getLogo: (provider?: string | null, connectionId?: string | null) => string | undefined
  getName: (provider: string) => string | undefined
}

/**
 * These sit among a profile's integrations but aren't apps, so connectionsOf drops them.
 */
const CAPABILITIES = new Set([BROWSER_USE_TOOL_ID, COMPUTER_USE_TOOL_ID])

/**
 * The query must already be in lower case, since only the text is converted. An empty query
 * matches any text that is present; null and undefined never match.
 */
const has = (text: string | null | undefined, query: string): boolean =>
  text?.toLowerCase().includes(query) ?? false

export const connectionsOf = ({ integrations }: ProjectToolsProfile) =>
  integrations.filter(({ id }) => !CAPABILITIES.has(id))

/**
 * Searches the raw name as well as the display name, so either spelling finds the server.
 */
export const mcpServersMatching = ({ mcp_servers }: ProjectToolsProfile, query: string) =>
  mcp_servers.filter(({ name }) => has(name, query) || has(mcpServerDisplayName(name), query))

/**
 * A blocked tool counts towards the total but not as allowed, even if pre-approved. Example:
 * send_message pre-approved and delete_channel disabled give "2 tools · 1 always allowed".
 */
function summaryOf(tools: readonly ProjectTool[]): string {
  const count = `${tools.length} ${tools.length === 1 ? 'tool' : 'tools'}`
  const allowed = tools.filter(({ pre_approved, disabled }) => pre_approved && !disabled).length
  return allowed > 0 ? `${count} · ${allowed} always allowed` : count
}

/** Those that match the query, which is in lower case, by name. */
export function projectToolApps(
  profile: ProjectToolsProfile,
  query: string,
  { getLogo, getName }: Services,
): ProjectToolApp[] {
  // One matching tool name is enough to keep a group, and the group keeps all its tools. Searching
  // "send" finds Slack through send_message, and delete_channel still comes with it.
  const isWanted = ({ provider, connection, tools }: ToolGroup) =>
    has(provider, query) || has(connection?.label, query) || tools.some(({ name }) => has(name, query))
  const groups = groupToolsByConnection(connectionsOf(profile), profile.pool)
  const services = groups.filter(isWanted).map(({ id, provider, connection, tools }): ProjectToolApp => {
    const label = connection?.label?.trim()
    // A label that merely repeats the provider, whatever its case, is no name of its own. "Team
    // chat" on slack becomes the name with the service as provider; "Notion" on notion leaves
    // provider undefined and uses the service's name, or the id if that is unknown.
    const isNamed = label && label.toLowerCase() !== provider.toLowerCase()
    return {
      key: id,
      kind: 'integration',
      name: isNamed ? label : (getName(provider) ?? provider),
      provider: isNamed ? (getName(provider) ?? provider) : undefined,
      logo: getLogo(provider),
      enabled: isEnabledByDefault(connection?.enabled),
      connectionId: connection?.id,
      tools,
      summary: summaryOf(tools),
    }
  })
  const servers = mcpServersMatching(profile, query).map(({ id, name, enabled }): ProjectToolApp => ({
    key: id,
    kind: 'mcp',
    name: mcpServerDisplayName(name),
    logo: mcpServerLogo(name),
    enabled: isEnabledByDefault(enabled),
    connectionId: id,
    serverId: id.replace(/^mcp:/, ''),
    tools: [],
    summary: 'Runs without asking',
  }))
  // Sorted after joining, so both kinds mix in one alphabetical list.
  return [...services, ...servers].sort((a, b) => a.name.localeCompare(b.name))
}
