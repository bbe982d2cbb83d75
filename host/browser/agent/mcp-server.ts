/** The loopback server through which agents reach the browser tools, and nobody without its token. */
import { mkdirSync, rmSync } from 'node:fs'
import type { IncomingMessage, Server, ServerResponse } from 'node:http'
import { join } from 'node:path'

import type { BrowserMcpInfo } from '../../bridge'
import { hasLoopbackToken, newLoopbackToken } from '../../loopback-auth'
import { listenOnLoopback, mcpUrl, pathOf, readBody, sendJson } from '../../loopback-server'
import { writePrivateFile } from '../../private-file'
import type { BrowserAgentService } from './service'
import { CATALOG_VERSION } from './answers'

const SERVER_NAME = 'orvel-browser-mcp'
const MCP_PROTOCOL_VERSION = '2024-11-05'

type RpcOutcome = { result: object } | { error: { code: number; message: string } }

interface RpcRequest {
  id?: unknown
  method?: unknown
  params?: { name?: string; arguments?: unknown }
}

export class BrowserMcpServer {
  #server: Server | null = null
  #info: BrowserMcpInfo | null = null
  #isStopped = false

  constructor(
    private readonly service: BrowserAgentService,
    private readonly homePath: string,
  ) {}

  getInfo(): BrowserMcpInfo | null {
    return this.#info
  }

  async start(preferredPort: number): Promise<BrowserMcpInfo> {
    if (this.#info) return this.#info
    this.#isStopped = false
    const token = newLoopbackToken()
    const { server, port } = await listenOnLoopback(preferredPort, (request, response) =>
      this.#handle(request, response, token),
    )
    if (this.#isStopped) {
      server.close()
      throw new Error('The browser tool server was stopped')
    }
    this.#server = server
    this.#info = { url: mcpUrl(port), token, port, catalogVersion: CATALOG_VERSION }
    console.log(`[browser-mcp] listening on ${this.#info.url} (catalog v${CATALOG_VERSION})`)
    this.#writeStateFile(this.#info)
    return this.#info
  }

  stop(): void {
    this.#isStopped = true
    this.#server?.close()
    this.#server = null
    this.#info = null
    try {
      rmSync(this.#stateFile(), { force: true })
    } catch {
      // The next run writes it anew.
    }
  }

  #stateFile = (): string => join(this.homePath, '.orvel', 'browser-mcp.json')

  #writeStateFile(info: BrowserMcpInfo): void {
    try {
      mkdirSync(join(this.homePath, '.orvel'), { recursive: true })
      const state = { ...info, pid: process.pid, updatedAt: Date.now() }
      writePrivateFile(this.#stateFile(), JSON.stringify(state, null, 2))
    } catch (error) {
      console.warn('[browser-mcp] failed to write state file', error)
    }
  }

  async #handle(request: IncomingMessage, response: ServerResponse, token: string): Promise<void> {
    const { method } = request
    const path = pathOf(request)
    if (method === 'OPTIONS') response.writeHead(204).end()
    else if (path === '/health') sendJson(response, 200, { ok: true, catalogVersion: CATALOG_VERSION })
    else if (path !== '/mcp' && path !== '/') sendJson(response, 404, { error: 'not found' })
    else if (!hasLoopbackToken(request, token, 'x-orvel-browser-mcp-token'))
      sendJson(response, 401, { error: 'unauthorized' })
    else if (method === 'GET')
      sendJson(response, 200, {
        name: SERVER_NAME,
        version: CATALOG_VERSION,
        transport: 'http-jsonrpc',
        tools: this.service.listTools().map(({ name }) => name),
      })
    else if (method !== 'POST') sendJson(response, 405, { error: 'method not allowed' })
    else await this.#handleMessage(request, response)
  }

  async #handleMessage(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const body = await readBody(request).catch(() => null)
    if (body === null) {
      sendJson(response, 400, { error: 'bad body' })
      return
    }
    let message: RpcRequest | null
    try {
      message = JSON.parse(body)
    } catch {
      sendJson(response, 400, { jsonrpc: '2.0', id: null, error: { code: -32700, message: 'Parse error' } })
      return
    }
    const { id = null } = message ?? {}
    const outcome = await this.#answer(message ?? {}).catch((error: Error) => ({
      error: { code: -32000, message: error.message },
    }))
    sendJson(response, 200, { jsonrpc: '2.0', id, ...outcome })
  }

  async #answer({ method, params }: RpcRequest): Promise<RpcOutcome> {
    switch (method) {
      case 'initialize':
        return {
          result: {
            protocolVersion: MCP_PROTOCOL_VERSION,
            capabilities: { tools: {} },
            serverInfo: { name: SERVER_NAME, version: CATALOG_VERSION },
          },
        }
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
        const { content, isError } = await this.service.callTool(params?.name || '', params?.arguments)
        return { result: { content, isError } }
      }
      default:
        return {
          error: { code: -32601, message: `Method not found: ${typeof method === 'string' ? method : ''}` },
        }
    }
  }
}
