/*
 * Speaks the Model Context Protocol to agents over loopback HTTP: JSON-RPC methods end up in
 * answer, which lists the service's tools or has the service run one. Requests and info that need
 * no special treatment here go to the base class. An account can have a token of its own, kept in
 * the inherited ownTokens from the first getInfo for it until forget, and tool calls pass the
 * account on to the service.
 */
import type { IncomingMessage, ServerResponse } from 'node:http'

import type { BrowserMcpInfo } from '../../bridge'
import { LoopbackServer, type RpcOutcome, sendJson } from '../../loopback-server'
import { CATALOG_VERSION } from './answers'
import { newLoopbackToken } from '../../loopback-auth'
import type { BrowserAgentService } from './service'

const SERVER_NAME = 'orvel-browser-mcp'
const MCP_PROTOCOL_VERSION = '2024-11-05'

/** The server through which agents reach the browser tools. */
export class BrowserMcpServer extends LoopbackServer {
  constructor(
    /** Stands also where no port was free: the pages still tell it which tab the user means. */
    readonly service: BrowserAgentService,
    homePath: string,
  ) {
    super({
      tokenHeader: 'x-orvel-browser-mcp-token',
      stateFile: 'browser-mcp.json',
      about: { catalogVersion: CATALOG_VERSION },
      notWritten: '[browser-mcp] failed to write state file',
      homePath,
    })
  }

  /** With the token of an account, its agents work on its own sites, whomever the application shows. */
  override getInfo(account?: string): BrowserMcpInfo | null {
    const info = super.getInfo()
    if (!info) return null
    // Repeated calls for one account give the same token, so handing out the info again does not
    // invalidate what was handed out before. After forget, the next call makes a new one.
    const token = account === undefined ? info.token : (this.ownTokens.get(account) ?? newLoopbackToken())
    if (account !== undefined) this.ownTokens.set(account, token)
    return { ...info, token, catalogVersion: CATALOG_VERSION }
  }

  /** The account is signed out. */
  forget(account: string): void {
    this.ownTokens.delete(account)
    this.service.forget(account)
  }

  protected health(): object {
    return { ok: true, catalogVersion: CATALOG_VERSION }
  }

  protected override async handle(request: IncomingMessage, response: ServerResponse): Promise<void> {
    if (request.method === 'OPTIONS') response.writeHead(204).end()
    else await super.handle(request, response)
  }

  protected override async handleAuthorized(
    request: IncomingMessage,
    response: ServerResponse,
  ): Promise<void> {
    // A plain GET describes the server with the bare tool names; descriptions and input schemas
    // come only through tools/list.
    if (request.method === 'GET')
      sendJson(response, 200, {
        name: SERVER_NAME,
        version: CATALOG_VERSION,
        transport: 'http-jsonrpc',
        tools: this.service.listTools().map(({ name }) => name),
      })
    else await super.handleAuthorized(request, response)
  }

  protected async answer(
    method: string,
    params: unknown,
    _: AbortSignal,
    account?: string,
  ): Promise<RpcOutcome> {
    switch (method) {
      case 'initialize':
        return {
          result: {
            protocolVersion: MCP_PROTOCOL_VERSION,
            capabilities: { tools: {} },
            serverInfo: { name: SERVER_NAME, version: CATALOG_VERSION },
          },
        }
      // Nothing is remembered of the handshake, so answer takes tools/list and tools/call also
      // without an initialize before them.
      case 'notifications/initialized':
      case 'ping':
        return { result: {} }
      case 'tools/list': {
        const tools = this.service
          .listTools()
          .map(({ name, description, parameters }) => ({ name, description, inputSchema: parameters }))
        return { result: { tools } }
      }
      case 'tools/call': {
        // The cast checks nothing. Missing or null params and a missing name reach the service as
        // the empty name.
        const call = params as { name?: string; arguments?: unknown } | null | undefined
        return { result: await this.service.callTool(call?.name || '', call?.arguments, account) }
      }
      default:
        // The JSON-RPC code for an unknown method, returned as a value rather than thrown.
        return { error: { code: -32601, message: `Method not found: ${method}` } }
    }
  }
}
