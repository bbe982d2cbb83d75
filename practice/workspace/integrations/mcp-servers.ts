/** The MCP servers of a workspace. Signing in to one is each member's own; an own sign-in may be shared. */
import type { Client } from '@modelcontextprotocol/sdk/client/index.js'

import type { McpServerConfig, ShareRecord } from '@/core/records'

import { filled, Refusal, text, withId } from '../http/call'
import type { Caller, CallContext } from '../http/call'
import { omit } from '../fields'
import { accountOf, ownRecords, requireCompany } from '../people/people'
import { withServer } from './tool-client'
import type { ToolSession } from './tool-client'
import { isoNow, newId, stableId, worldPart } from '../world'
import type { World } from '../world'

/**
 * The oauth part is left out because it differs by who looks; mcpServerRecord works it out from
 * signIns, which is keyed by user id.
 */
export interface McpServer extends Omit<McpServerConfig, 'oauth'> {
  company_id: string
  created_by: string
  signIns: Map<string, SignIn>
}

/** A member's own account at a server. */
interface SignIn {
  /**
   * Has to stay this one object: the tool client writes new tokens into it, and signInFor copies
   * the sign-in shallowly, so they land here.
   */
  session: ToolSession
  shares: ShareRecord[]
}

const servers = worldPart((world) => {
  const docs: McpServer = {
    id: stableId('mcp northwind docs'),
    company_id: stableId('workspace northwind'),
    name: 'product_handbook',
    config: { transport: 'remote', url: 'https://handbook.northwind.example/mcp' },
    enabled: true,
    trusted: true,
    created_by: stableId('user yara'),
    created_at: isoNow(world),
    signIns: new Map(),
  }
  return new Map([[docs.id, docs]])
})

export const mcpServersOf = (caller: Caller): McpServer[] => ownRecords(caller, servers(caller.world))

export const requireMcpServer = (context: CallContext, id = context.params.id): McpServer =>
  withId(mcpServersOf(context), id, 'server')

/**
 * The transport decides which field must be filled: command for stdio, url otherwise. A missing
 * config is read as an empty object, so looking at its fields doesn't throw. The config is
 * returned as given, with headers and auth untouched.
 */
export function readConfig(value: unknown): McpServerConfig['config'] {
  const config = (value ?? {}) as McpServerConfig['config']
  const address = config.transport === 'stdio' ? config.command : config.url
  if (!text(address).trim()) throw new Refusal(400, 'The server needs an address or a command.')
  if (config.transport !== 'stdio' && !/^https?:\/\//.test(config.url))
    throw new Refusal(422, 'The address must begin with https://.')
  return config
}

export function addMcpServer(context: CallContext, fields: Record<string, unknown>): McpServer {
  const company_id = requireCompany(context)
  const name = filled(fields.name, 'The server needs a name.')
  if (mcpServersOf(context).some((server) => server.name === name))
    throw new Refusal(409, `There is a server ${name} already.`)
  // A new server starts untrusted, and is enabled by a literal true alone, so usableServers leaves
  // it out until trusted is set. A refusal from readConfig comes while the record is being built,
  // before anything is stored.
  const server: McpServer = {
    id: newId(),
    company_id,
    name,
    config: readConfig(fields.config),
    enabled: fields.enabled === true,
    trusted: false,
    created_by: context.userId,
    created_at: isoNow(context.world),
    signIns: new Map(),
  }
  servers(context.world).set(server.id, server)
  return server
}

export const removeMcpServer = (context: CallContext, server: McpServer): boolean =>
  servers(context.world).delete(server.id)

/** Whose account the person uses there: the own one first, then one that a colleague shares. */
function signInFor(world: World, { signIns }: McpServer, userId: string) {
  const own = signIns.get(userId)
  if (own) return { ownerId: userId, ...own }
  // A share names either a person or a group, and its subject_id is tried as both. An id that is
  // no group gives undefined, which counts as no match.
  const isLent = ({ shares }: SignIn) =>
    shares.some(
      ({ subject_id }) => subject_id === userId || world.groups.get(subject_id)?.user_ids.includes(userId),
    )
  // With several lenders, the one whose sign-in was first put into the map is used, since a Map
  // keeps insertion order.
  const lent = [...signIns].find(([, signIn]) => isLent(signIn))
  return lent && { ownerId: lent[0], ...lent[1] }
}

/** As the caller sees it. */
export function mcpServerRecord({ world, userId }: CallContext, server: McpServer) {
  const record = omit(server, 'company_id', 'signIns')
  if (server.config.transport === 'stdio' || server.config.auth !== 'oauth') return record
  // When Yara has signed in and lends it to Mina, Mina's record says connected, with Yara as
  // owner_id and owner_name and source null. Yara's own says source own and leaves owner_name
  // null. Without a sign-in, connected is false and the rest null.
  const signIn = signInFor(world, server, userId)
  const isOwn = signIn?.ownerId === userId
  return {
    ...record,
    oauth: {
      connected: signIn !== undefined,
      source: isOwn ? 'own' : null,
      owner_id: signIn?.ownerId ?? null,
      owner_name: signIn && !isOwn ? accountOf(world, signIn.ownerId).name : null,
    },
  }
}

/** Refuses where the person can't reach the server. */
export async function askServer<Answer>(
  { world, userId }: Caller,
  server: McpServer,
  ask: (client: Client) => Promise<Answer>,
): Promise<Answer> {
  const { config, company_id } = server
  if (config.transport === 'stdio')
    throw new Refusal(409, 'An agent lists its tools the first time that it uses them.')
  const signIn = signInFor(world, server, userId)
  if (config.auth === 'oauth' && !signIn) throw new Refusal(409, 'Sign in to see the tools.')
  return withServer(world, company_id, config, signIn?.session, ask)
}

/** What the person's agents can reach now. */
export const usableServers = (caller: Caller): McpServer[] =>
  mcpServersOf(caller).filter((server) => {
    // Servers with stdio are left out even when enabled and trusted, and an OAuth server counts
    // once the person has an own or a lent sign-in.
    const { enabled, trusted, config } = server
    if (!enabled || !trusted || config.transport === 'stdio') return false
    return config.auth !== 'oauth' || signInFor(caller.world, server, caller.userId) !== undefined
  })
