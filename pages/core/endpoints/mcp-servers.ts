/*
 * Manages MCP servers: their configuration, the tools they offer, and the OAuth sign-in with its
 * shares. A saved server signs in through startOAuth by its id, an unsaved one through
 * startNewOAuth with its whole configuration. Both answer with an authorize_url, and completeOAuth
 * then takes a state, code and issuer. Only the server list and the tools answer are reshaped
 * here.
 */
import type { McpServerConfig, ShareRecord } from '../records'
import { soundMcpServer } from '../sound-records'
import type { NewShare } from './integrations'
import { at, clientMarker, del, get, post, put } from './operation'

type Config = McpServerConfig['config']

export interface McpServerTools {
  tools: { name: string; title?: string; description?: string; read_only?: boolean | null }[]
  skills?: { uri: string; name: string; description?: string }[]
  /** A sentence, when the tools cannot be listed yet. */
  unavailable?: string
}

export const mcpServersApi = {
  list: async () => soundMcpServer.list(await get(at`/mcp-servers`)),
  // An answer that gives just the reason in unavailable may lack its tools; the empty array lets
  // callers loop without a check. The skills are passed on untouched and can still be undefined.
  tools: async (serverId: string): Promise<McpServerTools> => {
    const answer = await get<McpServerTools>(at`/mcp-servers/${serverId}/tools`)
    return { ...answer, tools: answer.tools ?? [] }
  },
  // A new server is sent as disabled unless the caller says otherwise, unlike startNewOAuth, which
  // sends enabled: true.
  create: (name: string, config: Config, enabled = false) =>
    post<McpServerConfig>(at`/mcp-servers`, { name, config, enabled }),
  test: (name: string, config: Config) => post(at`/mcp-servers/test`, { name, config }),
  // Takes the members apart so that a full record can be passed in: the id goes into the path, and
  // nothing beyond name, config and enabled reaches the body.
  update: ({ id, name, config, enabled }: Pick<McpServerConfig, 'id' | 'name' | 'config' | 'enabled'>) =>
    put<McpServerConfig>(at`/mcp-servers/${id}`, { name, config, enabled }),
  remove: (serverId: string) => del(at`/mcp-servers/${serverId}`),
  trust: ({ id, name, config }: Pick<McpServerConfig, 'id' | 'name' | 'config'>) =>
    post(at`/mcp-servers/${id}/trust`, { name, config }),

  oauthRedirectUri: () => get<{ redirect_uri: string }>(at`/mcp-servers/oauth/redirect-uri`),
  // The undefined holds the place of the body, since the options come third; without it the query
  // would be sent as JSON. The marker is worked out at each call and is empty outside the desktop
  // app.
  startOAuth: (serverId: string) =>
    post<{ authorize_url: string }>(at`/mcp-servers/${serverId}/oauth/start`, undefined, {
      query: clientMarker(),
    }),
  /** For a server that isn't saved yet. */
  startNewOAuth: (name: string, config: Config) =>
    post<{ authorize_url: string }>(
      at`/mcp-servers/oauth/start`,
      { name, config, enabled: true },
      { query: clientMarker() },
    ),
  // The issuer goes out under the name iss. No server id is passed, so state, code and iss are all
  // that this request tells about the sign-in.
  completeOAuth: (state: string, code: string, issuer: string) =>
    post(at`/mcp-oauth/complete`, { state, code, iss: issuer }),
  // Addresses the sign-in below the server, while remove addresses the server itself.
  disconnectOAuth: (serverId: string) => del(at`/mcp-servers/${serverId}/oauth`),
  listOAuthShares: (serverId: string) => get<ShareRecord[]>(at`/mcp-servers/${serverId}/oauth/shares`),
  createOAuthShare: (serverId: string, share: NewShare) =>
    post(at`/mcp-servers/${serverId}/oauth/shares`, share),
  revokeOAuthShare: (serverId: string, shareId: string) =>
    del(at`/mcp-servers/${serverId}/oauth/shares/${shareId}`),
}
