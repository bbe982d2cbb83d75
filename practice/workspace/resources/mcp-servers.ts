/*
 * Answers the calls by which a workspace lists, adds, tests, changes, trusts and removes its MCP
 * servers, and by which people sign in to them. A sign-in takes two requests: the start stores its
 * session under a fresh state and returns the address to visit, and the completion finds the
 * session by that state and files it in the server's signIns under the user's id. Shares hang on
 * that personal sign-in, so they need it first and go when it is deleted. Trust belongs to one
 * exact configuration and is dropped when that changes.
 */
import type { McpServerTools } from '@/core/endpoints/mcp-servers'
import type { McpServerConfig, ShareRecord } from '@/core/records'

import { del, get, post, publicGet, put, Refusal, Reply, text } from '../http/call'
import type { CallContext } from '../http/call'
import {
  addMcpServer,
  askServer,
  mcpServerRecord,
  mcpServersOf,
  readConfig,
  removeMcpServer,
  requireMcpServer,
} from '../integrations/mcp-servers'
import type { McpServer } from '../integrations/mcp-servers'
import { addShare, removeShare } from '../integrations/shares'
import { isAdmin } from '../people/people'
import {
  answerOutside,
  beginToolSignIn,
  endToolSignIn,
  listTools,
  withServer,
} from '../integrations/tool-client'
import type { RemoteConfig, ToolSession } from '../integrations/tool-client'
import { newId, worldPart } from '../world'
import type { World } from '../world'
import { withSecretValues } from './keys'

const CALLBACK = '/app/integrations/mcp/callback'

/**
 * Ties a state to the person and the server it was issued for, so that the completion can check
 * the one and look up the other.
 */
interface BegunSignIn {
  userId: string
  serverId: string
  session: ToolSession
}

/** Sign-ins under way, by the state that goes out and has to come back. */
const begunSignIns = worldPart(() => new Map<string, BegunSignIn>())

/**
 * Start and completion both build the address here, because OAuth expects the same redirect
 * address when the code is exchanged as when it was asked for.
 */
const callbackOf = ({ world }: CallContext): string => world.pagesUrl + CALLBACK

/**
 * Shared by the start for an existing server and by startNewSignIn. The refusal of stdio also
 * narrows the config to a remote one, which ownClient and beginToolSignIn take.
 */
async function startSignIn(context: CallContext, server: McpServer) {
  const { world, userId, companyId, headers, query } = context
  if (server.config.transport === 'stdio') throw new Refusal(400, 'Nobody signs in to a local command.')
  // A desktop client gets a state such as desktop.<id>, any other just the id. The whole string,
  // prefix included, is the key in begunSignIns, so it has to come back unaltered.
  const state = (query.get('client') === 'desktop' ? 'desktop.' : '') + newId()
  const session = ownClient(world, companyId, server.config)
  const step = { redirectUrl: callbackOf(context), state }
  const authorize_url = await beginToolSignIn(world, server.config, session, step, `http://${headers.host}`)
  // Remembered only once beginToolSignIn has succeeded, so a failed start leaves no entry behind.
  // It is the same session object that was handed to that call.
  begunSignIns(world).set(state, { userId, serverId: server.id, session })
  return { authorize_url }
}

/** The workspace may have registered with the service itself. */
function ownClient(world: World, companyId: string, config: RemoteConfig): ToolSession {
  const { oauth_client_id: client_id, oauth_client_secret = '' } = config
  // Without a client id of its own the session starts out empty.
  if (!client_id) return {}
  // The configured secret passes through withSecretValues first, so what goes into the session is
  // the value that comes back, not necessarily the text in the config.
  const { client_secret = '' } = withSecretValues(world, companyId, { client_secret: oauth_client_secret })
  // Spreading an empty string adds nothing, so a client without a secret becomes { client_id }
  // with no client_secret property at all.
  return { client: { client_id, ...(client_secret && { client_secret }) } }
}

/** A server whose sign-in can't even begin isn't kept. */
async function startNewSignIn(context: CallContext) {
  // enabled comes after the spread and so wins over whatever the body says.
  const server = addMcpServer(context, { ...context.body, enabled: true })
  try {
    // The await matters: without it a rejected promise would leave this function past the catch,
    // and the new server would stay.
    return await startSignIn(context, server)
  } catch (failure) {
    // The original failure is thrown on after the removal, so the caller still learns why the
    // sign-in could not begin.
    removeMcpServer(context, server)
    throw failure
  }
}

/**
 * A server that can't be reached or refuses doesn't fail the request: the answer has empty lists
 * and the reason in unavailable. Whether the server exists is checked by the route before this, so
 * that refusal still goes out as an error.
 */
async function toolsOf(context: CallContext, server: McpServer): Promise<McpServerTools> {
  try {
    return await askServer(context, server, listTools)
  } catch (failure) {
    return { tools: [], skills: [], unavailable: (failure as Error).message }
  }
}

/**
 * Guards changing, removing and trusting. Reading the tools, signing in and sharing use
 * requireMcpServer alone, since these concern the caller's own use.
 */
function requireEditable(context: CallContext): McpServer {
  const server = requireMcpServer(context)
  if (server.created_by !== context.userId && !isAdmin(context))
    throw new Refusal(403, 'Only its maker and admins can change this server.')
  return server
}

/**
 * Returns the list held by the caller's sign-in, for addShare and removeShare to work on. Reading
 * the shares doesn't come through here: without a sign-in that route answers with an empty list
 * instead of 409.
 */
function ownShares(context: CallContext) {
  const signIn = requireMcpServer(context).signIns.get(context.userId)
  if (!signIn) throw new Refusal(409, 'Sign in to this server first.')
  return signIn.shares
}

export const mcpServers = [
  get<McpServerConfig[]>('/mcp-servers', (context) =>
    mcpServersOf(context).map((server) => mcpServerRecord(context, server)),
  ),
  post<McpServerConfig>('/mcp-servers', (context) =>
    mcpServerRecord(context, addMcpServer(context, context.body)),
  ),
  post('/mcp-servers/test', async ({ world, companyId, body }) => {
    const config = readConfig(body.config)
    // A local command is not started for a test; being readable as a configuration is enough for
    // an ok, and no tool count is given.
    if (config.transport === 'stdio') return { ok: true }
    const { tools } = await withServer(world, companyId, config, undefined, listTools)
    return { ok: true, tools: tools.length }
  }),

  get<{ redirect_uri: string }>('/mcp-servers/oauth/redirect-uri', (context) => ({
    redirect_uri: callbackOf(context),
  })),
  post<{ authorize_url: string }>('/mcp-servers/oauth/start', startNewSignIn),

  put<McpServerConfig>('/mcp-servers/:id', (context) => {
    const server = requireEditable(context)
    const { name, config, enabled } = context.body
    // Read before anything is assigned, so a config that readConfig rejects leaves the server as
    // it was.
    const changedConfig = readConfig(config)
    // What was trusted was this very configuration.
    if (JSON.stringify(changedConfig) !== JSON.stringify(server.config)) server.trusted = false
    // A blank name keeps the old one, and anything but a literal true in enabled switches the
    // server off, a missing value included.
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
    // The client sends back the configuration it showed, and trust is given only if that is still
    // the stored one. The comparison is of JSON text, so the order of properties counts too.
    if (JSON.stringify(context.body.config) !== JSON.stringify(server.config))
      throw new Refusal(409, 'The server was changed meanwhile. Review it again.')
    server.trusted = true
    return mcpServerRecord(context, server)
  }),

  get<McpServerTools>('/mcp-servers/:id/tools', (context) => toolsOf(context, requireMcpServer(context))),

  post<{ authorize_url: string }>('/mcp-servers/:id/oauth/start', (context) =>
    startSignIn(context, requireMcpServer(context)),
  ),
  del('/mcp-servers/:id/oauth', (context) => void requireMcpServer(context).signIns.delete(context.userId)),
  get<ShareRecord[]>(
    '/mcp-servers/:id/oauth/shares',
    (context) => requireMcpServer(context).signIns.get(context.userId)?.shares ?? [],
  ),
  post('/mcp-servers/:id/oauth/shares', (context) =>
    addShare(context.world, ownShares(context), context.body.subject_type, context.body.subject_id),
  ),
  del('/mcp-servers/:id/oauth/shares/:shareId', (context) =>
    removeShare(ownShares(context), context.params.shareId),
  ),

  /** The pages on which people sign in to outside servers, which only the stand-in has. */
  publicGet('/outside/:host/*path', async ({ world, params, query }) => {
    // Rebuilds the address that the outside host would have been asked for, so that answerOutside
    // sees an ordinary request; its status, body and headers are then passed on.
    const answer = await answerOutside(world)(
      new Request(`https://${params.host}/${params.path}?${query.toString()}`),
    )
    return new Reply(answer.status, await answer.text(), Object.fromEntries(answer.headers))
  }),
  post('/mcp-oauth/complete', async (context) => {
    const { world, userId, body } = context
    const begun = begunSignIns(world).get(text(body.state))
    // One refusal covers an unknown or used state, a state begun by someone else and a missing
    // code.
    if (!begun || begun.userId !== userId || !text(body.code))
      throw new Refusal(400, 'This sign-in has expired. Start it again.')
    // Removed before the exchange, so a state works once: if a later step fails, the sign-in has
    // to be started anew.
    begunSignIns(world).delete(text(body.state))
    const server = requireMcpServer(context, begun.serverId)
    // The config may have been edited to a local command while the person was away signing in.
    if (server.config.transport === 'stdio') throw new Refusal(409, 'The server was changed meanwhile.')
    await endToolSignIn(world, server.config, begun.session, callbackOf(context), text(body.code))
    // Signing in again replaces the earlier entry, and the shares start empty.
    server.signIns.set(userId, { session: begun.session, shares: [] })
    // Whoever signs in to a server wants agents to use it.
    server.trusted = true
    return mcpServerRecord(context, server)
  }),
]
