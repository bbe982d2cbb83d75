/**
 * The only way by which agents reach the computer-use driver: a loopback server that lets through what the
 * policy allows. It keeps its address and its token for the whole run, whatever becomes of the driver.
 */
import { LoopbackServer, type RpcOutcome } from '../../loopback-server'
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

interface ComputerBridgeOptions {
  homePath: string
  self: SelfIdentity
  /** Why computer use cannot work now, in a sentence for the agent. */
  readiness(): Promise<string | null>
}

type Driver = Pick<CuaDriverHost, 'status' | 'listTools' | 'callTool' | 'onGenerationChange'>

export class ComputerBridge extends LoopbackServer {
  #apps: { list: RunningApp[]; fetchedAt: number } | null = null

  constructor(
    private readonly driver: Driver,
    private readonly options: ComputerBridgeOptions,
  ) {
    super({
      tokenHeader: 'x-orvel-computer-mcp-token',
      stateFile: 'computer-mcp.json',
      about: { backend: 'cua' },
      notWritten: '[computer-bridge] failed to write state file',
      homePath: options.homePath,
    })
    driver.onGenerationChange(() => (this.#apps = null))
  }

  protected async health(isAuthorized: boolean): Promise<object> {
    const { state, generation, driverVersion } = this.driver.status()
    const health = { ok: state === 'ready', state }
    if (!isAuthorized) return health
    return { ...health, generation, driverVersion, notReady: await this.options.readiness() }
  }

  protected async answer(method: string, params: unknown, signal: AbortSignal): Promise<RpcOutcome | null> {
    if (method.startsWith('notifications/')) return null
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
