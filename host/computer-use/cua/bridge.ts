/**
 * The only way by which agents reach the computer-use driver: a loopback server that lets through what the
 * policy allows. It keeps its address and its token for the whole run, whatever becomes of the driver.
 */
import { mkdirSync, rmSync } from 'node:fs'
import type { IncomingMessage, Server, ServerResponse } from 'node:http'
import { join } from 'node:path'

import { hasLoopbackToken, newLoopbackToken } from '../../loopback-auth'
import { listenOnLoopback, mcpUrl, pathOf, readBody, sendJson } from '../../loopback-server'
import { writePrivateFile } from '../../private-file'
import {
  evaluateCall,
  resolveCallTarget,
  sanitizeArguments,
  type CallTarget,
  type PolicyDecision,
  type RunningApp,
  type SelfIdentity,
  type ToolArguments,
} from '../policy'
import type { CuaDriverHost } from './driver-host'

/** How old the list of running apps may be, to look up a process or to tell the app in front. */
const APPS_TTL_MS = 5_000
const FRONTMOST_TTL_MS = 750
const POLICY_REFUSAL_CODE = -32001
const NOT_READY_CODE = -32002
const POLICY_CHECK_METHOD = 'orvel/checkPolicy'
const DRIVER_METHODS = ['tools/list', 'tools/call', POLICY_CHECK_METHOD]

export interface ComputerMcpInfo {
  url: string
  token: string
  port: number
}

interface ComputerBridgeOptions {
  /** The first one that is tried. */
  port: number
  homePath: string
  self: SelfIdentity
  /** Why computer use cannot work now, in a sentence for the agent. */
  readiness(): Promise<string | null>
}

type Driver = Pick<CuaDriverHost, 'status' | 'listTools' | 'callTool' | 'onGenerationChange'>

interface RpcRequest {
  id?: unknown
  method?: unknown
  params?: unknown
}

type RpcOutcome = { result: unknown } | { error: { code: number; message: string; data?: { code: string } } }

export class ComputerBridge {
  readonly #token = newLoopbackToken()
  #server: Server | null = null
  #info: ComputerMcpInfo | null = null
  #listening: Promise<ComputerMcpInfo> | null = null
  #isClosed = false
  #apps: { list: RunningApp[]; fetchedAt: number } | null = null

  constructor(
    private readonly driver: Driver,
    private readonly options: ComputerBridgeOptions,
  ) {
    driver.onGenerationChange(() => (this.#apps = null))
  }

  getInfo(): ComputerMcpInfo | null {
    return this.#info
  }

  async listen(): Promise<ComputerMcpInfo> {
    if (this.#info) return this.#info
    this.#listening ??= this.#bind().finally(() => (this.#listening = null))
    return this.#listening
  }

  async #bind(): Promise<ComputerMcpInfo> {
    const { server, port } = await listenOnLoopback(this.options.port, (request, response) =>
      this.#handle(request, response),
    )
    if (this.#isClosed) {
      server.close()
      throw new Error('The Computer Use bridge was closed')
    }
    this.#server = server
    this.#info = { url: mcpUrl(port), token: this.#token, port }
    this.#writeStateFile(this.#info)
    console.log(`[computer-bridge] listening on ${this.#info.url}`)
    return this.#info
  }

  /** Requests that are open run to their end. */
  close(): void {
    this.#isClosed = true
    this.#server?.close()
    this.#server = null
    if (!this.#info) return
    this.#info = null
    try {
      rmSync(this.#stateFile(), { force: true })
    } catch {
      // The next run writes it anew.
    }
  }

  #stateFile = (): string => join(this.options.homePath, '.orvel', 'computer-mcp.json')

  #writeStateFile(info: ComputerMcpInfo): void {
    const state = { ...info, backend: 'cua', pid: process.pid, updatedAt: Date.now() }
    try {
      mkdirSync(join(this.options.homePath, '.orvel'), { recursive: true, mode: 0o700 })
      writePrivateFile(this.#stateFile(), JSON.stringify(state, null, 2))
    } catch (error) {
      console.warn('[computer-bridge] failed to write state file', error)
    }
  }

  async #handle(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const path = pathOf(request)
    const isAuthorized = hasLoopbackToken(request, this.#token, 'x-orvel-computer-mcp-token')
    if (path === '/health') sendJson(response, 200, await this.#health(isAuthorized))
    else if (path !== '/mcp' && path !== '/') sendJson(response, 404, { error: 'not found' })
    else if (!isAuthorized) sendJson(response, 401, { error: 'unauthorized' })
    else if (request.method !== 'POST') sendJson(response, 405, { error: 'method not allowed' })
    else await this.#handleMessage(request, response)
  }

  async #handleMessage(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const caller = new AbortController()
    response.once('close', () => caller.abort())
    let message: RpcRequest | null
    try {
      message = JSON.parse(await readBody(request))
    } catch {
      const error = { code: -32700, message: 'Parse error' }
      sendJson(response, 400, { jsonrpc: '2.0', id: null, error })
      return
    }
    const { id = null, method: given, params } = message ?? {}
    const method = typeof given === 'string' ? given : ''
    if (method.startsWith('notifications/')) {
      response.writeHead(204).end()
      return
    }
    const outcome = await this.#answer(method, params, caller.signal).catch((error) => ({
      error: { code: -32000, message: error instanceof Error ? error.message : String(error) },
    }))
    sendJson(response, 200, { jsonrpc: '2.0', id, ...outcome })
  }

  async #health(isAuthorized: boolean): Promise<object> {
    const { state, generation, driverVersion } = this.driver.status()
    const health = { ok: state === 'ready', state }
    if (!isAuthorized) return health
    return { ...health, generation, driverVersion, notReady: await this.options.readiness() }
  }

  async #answer(method: string, params: unknown, signal: AbortSignal): Promise<RpcOutcome> {
    if (method === 'ping') return { result: {} }
    if (!DRIVER_METHODS.includes(method))
      return rpcError(-32601, `Method not supported by the Orvel bridge: ${method}`)
    const notReady = await this.options.readiness()
    if (notReady) return rpcError(NOT_READY_CODE, notReady, 'computer_use_not_ready')
    if (method === 'tools/list') return { result: await this.driver.listTools(signal) }

    const { name: givenName, arguments: givenArguments } = asRecord(params)
    const name = typeof givenName === 'string' ? givenName : ''
    const { args, stripped } = sanitizeArguments(name, asRecord(givenArguments))
    if (method === POLICY_CHECK_METHOD) return { result: await this.#decide(name, args, signal) }

    if (stripped.length > 0)
      console.warn(`[computer-bridge] stripped host-only arguments from ${name}: ${stripped.join(', ')}`)
    if (!name) return rpcError(-32602, 'tools/call requires a tool name')
    const decision = await this.#decide(name, args, signal)
    if (!decision.allowed) {
      console.warn(`[computer-bridge] refused ${name}: ${decision.code}`)
      return rpcError(POLICY_REFUSAL_CODE, decision.message, decision.code)
    }
    return { result: await this.driver.callTool(name, args, { signal }) }
  }

  async #decide(tool: string, args: ToolArguments, signal: AbortSignal): Promise<PolicyDecision> {
    const target = resolveCallTarget(tool, args)
    const list = await this.#appsFor(target, signal)
    const apps = list ?? []
    const decision = evaluateCall(tool, target, {
      self: this.options.self,
      lookupApp: (pid) => apps.find((app) => app.pid === pid),
      frontmost: apps.find((app) => app.active),
    })
    // Input to an unknown app is refused, but a look at it is not: it could be a blocked one.
    if (!list && decision.allowed)
      throw new Error(
        'Computer Use could not tell which apps are running, so it cannot tell whose window this is.',
      )
    return decision
  }

  /** None when the driver cannot tell, and the call is judged by what runs. */
  async #appsFor(target: CallTarget, signal: AbortSignal): Promise<RunningApp[] | null> {
    if (target.kind === 'none' || target.kind === 'screen') return []
    if (target.kind === 'frontmost') return this.#appList(FRONTMOST_TTL_MS, signal)
    const apps = await this.#appList(APPS_TTL_MS, signal)
    // A launch is judged by the name that it gives, whatever runs.
    if (target.pid === undefined) return apps ?? []
    if (!apps || apps.some(({ pid }) => pid === target.pid)) return apps
    // The app may have been started since.
    return this.#appList(0, signal)
  }

  /** None when the driver cannot tell. */
  async #appList(oldest: number, signal: AbortSignal): Promise<RunningApp[] | null> {
    // A clock that was set back must not have an old list pass for a new one.
    if (this.#apps && Math.abs(Date.now() - this.#apps.fetchedAt) <= oldest) return this.#apps.list
    const answer = await this.driver.callTool('list_apps', {}, { signal })
    const rows = answer?.structuredContent?.apps
    if (answer?.isError || !Array.isArray(rows)) return null
    const list = rows.filter((row) => typeof row?.pid === 'number' && row.running !== false).map(readApp)
    this.#apps = { list, fetchedAt: Date.now() }
    return list
  }
}

const readApp = ({ pid, bundle_id, name, active }: Record<string, unknown>): RunningApp => ({
  pid: pid as number,
  bundle_id: typeof bundle_id === 'string' ? bundle_id : null,
  name: typeof name === 'string' ? name : null,
  active: active === true,
})

const rpcError = (code: number, message: string, reason?: string): RpcOutcome => ({
  error: { code, message, ...(reason && { data: { code: reason } }) },
})

const asRecord = (value: unknown): Record<string, unknown> =>
  typeof value === 'object' && value !== null && !Array.isArray(value) ? { ...value } : {}
