import type { McpServerTools } from '@/core/endpoints/mcp-servers'
import type { McpServerConfig, ShareRecord } from '@/core/records'

import { del, get, post, publicGet, put, Refusal, Reply, text } from '../call'
import type { CallContext } from '../call'
import {
  addMcpServer,
  mcpServerRecord,
  mcpServersOf,
  readConfig,
  removeMcpServer,
  requireMcpServer,
} from '../mcp-servers'
import type { McpServer } from '../mcp-servers'
import { addShare, removeShare } from '../shares'
import { memberOf } from '../people'
import { newId, worldPart } from '../world'

const CALLBACK = '/app/integrations/mcp/callback'

/** Sign-ins under way: the state that goes out, and for whom it must come back. */
const signIns = worldPart(() => new Map<string, { userId: string; serverId: string }>())

function startSignIn(context: CallContext, server: McpServer) {
  const prefix = context.query.get('client') === 'desktop' ? 'desktop.' : ''
  const state = prefix + newId()
  signIns(context.world).set(state, { userId: context.userId, serverId: server.id })
  return { authorize_url: `http://${context.headers.host}/api/mcp-oauth/authorize?state=${state}` }
}

function requireEditable(context: CallContext): McpServer {
  const server = requireMcpServer(context)
  const role = memberOf(context.world, context.companyId, context.userId)?.role
  if (server.created_by !== context.userId && role !== 'admin' && role !== 'owner')
    throw new Refusal(403, 'Only its maker and admins can change this server.')
  return server
}

function ownShares(context: CallContext) {
  const shares = requireMcpServer(context).signedIn.get(context.userId)
  if (!shares) throw new Refusal(409, 'Sign in to this server first.')
  return shares
}

export const mcpServers = [
  get<McpServerConfig[]>('/mcp-servers', (context) =>
    mcpServersOf(context).map((server) => mcpServerRecord(context, server)),
  ),
  post<McpServerConfig>('/mcp-servers', (context) =>
    mcpServerRecord(context, addMcpServer(context, context.body)),
  ),
  /** A name in the address that nobody answers to fails the test, as it would outside. */
  post('/mcp-servers/test', ({ body }) => {
    const config = readConfig(body.config)
    if (config.transport === 'remote' && !URL.canParse(config.url))
      throw new Refusal(422, 'The server could not be reached at this address.')
    return { ok: true, tools: 3 }
  }),

  get<{ redirect_uri: string }>('/mcp-servers/oauth/redirect-uri', ({ world }) => ({
    redirect_uri: world.pagesUrl + CALLBACK,
  })),
  post<{ authorize_url: string }>('/mcp-servers/oauth/start', (context) =>
    startSignIn(context, addMcpServer(context, { ...context.body, enabled: true })),
  ),

  put<McpServerConfig>('/mcp-servers/:id', (context) => {
    const server = requireEditable(context)
    const { name, config, enabled } = context.body
    const changedConfig = readConfig(config)
    // What was trusted was this very configuration.
    if (JSON.stringify(changedConfig) !== JSON.stringify(server.config)) server.trusted = false
    Object.assign(server, {
      name: text(name).trim() || server.name,
      config: changedConfig,
      enabled: enabled === true,
    })
    return mcpServerRecord(context, server)
  }),
  del('/mcp-servers/:id', (context) => void removeMcpServer(context, requireEditable(context))),

  post('/mcp-servers/:id/trust', (context) => {
    const server = requireEditable(context)
    if (JSON.stringify(context.body.config) !== JSON.stringify(server.config))
      throw new Refusal(409, 'The server was changed meanwhile. Review it again.')
    server.trusted = true
    return mcpServerRecord(context, server)
  }),

  get<McpServerTools>('/mcp-servers/:id/tools', (context) => {
    const server = requireMcpServer(context)
    const { oauth } = mcpServerRecord(context, server) as { oauth?: { connected: boolean } }
    if (oauth && !oauth.connected) return { tools: [], skills: [], unavailable: 'Sign in to see the tools.' }
    return {
      tools: [
        { name: 'search', title: 'Search', description: `Searches ${server.name}.`, read_only: true },
        { name: 'read_page', title: 'Read page', description: 'Reads one page.', read_only: true },
        { name: 'add_note', title: 'Add note', description: 'Adds a note to a page.', read_only: false },
      ],
      skills: [],
    }
  }),

  post<{ authorize_url: string }>('/mcp-servers/:id/oauth/start', (context) =>
    startSignIn(context, requireMcpServer(context)),
  ),
  del('/mcp-servers/:id/oauth', (context) => void requireMcpServer(context).signedIn.delete(context.userId)),
  get<ShareRecord[]>(
    '/mcp-servers/:id/oauth/shares',
    (context) => requireMcpServer(context).signedIn.get(context.userId) ?? [],
  ),
  post('/mcp-servers/:id/oauth/shares', (context) =>
    addShare(context.world, ownShares(context), context.body.subject_type, context.body.subject_id),
  ),
  del('/mcp-servers/:id/oauth/shares/:shareId', (context) =>
    removeShare(ownShares(context), context.params.shareId),
  ),

  /** Stands for the server's own sign-in page, which sends people back at once. */
  publicGet('/mcp-oauth/authorize', ({ world, query }) => {
    const back = new URLSearchParams({
      code: newId(),
      state: query.get('state') ?? '',
      iss: 'https://sign-in.example',
    })
    return new Reply(302, undefined, { Location: `${world.pagesUrl}${CALLBACK}?${back}` })
  }),
  post('/mcp-oauth/complete', (context) => {
    const state = text(context.body.state)
    const signIn = signIns(context.world).get(state)
    if (!signIn || signIn.userId !== context.userId || !text(context.body.code))
      throw new Refusal(400, 'This sign-in has expired. Start it again.')
    signIns(context.world).delete(state)
    const server = requireMcpServer(context, signIn.serverId)
    server.signedIn.set(context.userId, [])
    // Whoever signs in to a server wants agents to use it.
    server.trusted = true
    return mcpServerRecord(context, server)
  }),
]
