/**
 * What the names of configured tool servers and of their tools mean. The first server of a catalog row bears the
 * row's id, a further one "<id>_<label>", and agents call a tool by "mcp_<server>_<tool>".
 */
import { capitalize } from '../capitalize'
import { findMcpListing, type McpListing, mcpDirectory } from './mcp-directory'

/** The provider under which configured servers stand among the integration connections. */
export const MCP_PROVIDER = 'mcp'
export const MCP_TOOL_PREFIX = 'mcp_'

/** Grows while the page shows its workspace: a tool of a server that is gone keeps its name in old messages. */
const registeredMcpServerNames = new Set<string>()

export const registerMcpServerNames = (names: readonly string[]): void => {
  for (const name of names) registeredMcpServerNames.add(name)
}

export const forgetMcpServerNames = (): void => registeredMcpServerNames.clear()

/** The longest of the names that "<name>_" begins the text with. */
const longestPrefix = (text: string, names: Iterable<string>): string | undefined => {
  let longest: string | undefined
  for (const name of names)
    if (text.startsWith(`${name}_`) && name.length > (longest ?? '').length) longest = name
  return longest
}

const catalogIds = mcpDirectory.map(({ id }) => id)

export const findMcpServerByPrefix = (name: string): McpListing | undefined =>
  findMcpListing(longestPrefix(name, catalogIds))

const humanizeToolName = (name: string): string => capitalize(name.replaceAll(/[_-]+/g, ' ').trim())

export const mcpServerDisplayName = (name: string): string => {
  const named = findMcpListing(name)
  if (named) return named.name
  const row = findMcpServerByPrefix(name)
  return row ? `${row.name} (${name.slice(row.id.length + 1)})` : humanizeToolName(name) || 'MCP server'
}

export const mcpServerLogo = (name: string): string | undefined =>
  (findMcpListing(name) ?? findMcpServerByPrefix(name))?.logo || undefined

/** What tells the first connection of a row from further ones. */
export const DEFAULT_MCP_INSTANCE = 'default'

/** The name of a further connection; none for a label without a letter or a digit. */
export const mcpInstanceName = (catalogId: string, label: string): string | undefined => {
  const slug = label
    .trim()
    .toLowerCase()
    .replaceAll(/[^a-z0-9]+/g, '_')
    .replaceAll(/^_|_$/g, '')
  return slug ? `${catalogId}_${slug}` : undefined
}

interface McpToolName {
  /** Absent when no server of this name is known. */
  server?: string
  tool: string
}

export const parseMcpToolName = (name: string | null | undefined): McpToolName | null => {
  const trimmed = name?.trim() ?? ''
  if (!trimmed.startsWith(MCP_TOOL_PREFIX)) return null
  const rest = trimmed.slice(MCP_TOOL_PREFIX.length)
  const server = longestPrefix(rest, [...catalogIds, ...registeredMcpServerNames])
  return server === undefined ? { tool: rest } : { server, tool: rest.slice(server.length + 1) }
}

export const mcpToolDisplayLabel = (name: string | null | undefined): string | null => {
  const parsed = parseMcpToolName(name)
  if (!parsed) return null
  const tool = humanizeToolName(parsed.tool) || 'Tool'
  return `${parsed.server === undefined ? 'MCP' : mcpServerDisplayName(parsed.server)}: ${tool}`
}

/** A further connection of a row has no logo here. */
export const mcpToolLogo = (name: string | null | undefined): string | undefined =>
  findMcpListing(parseMcpToolName(name)?.server)?.logo || undefined
