/**
 * Owns the driver that operates the user's computer: its daemon, which the driver's library runs as a child
 * of this process, and the tool server through which calls reach it. Nothing runs before it is needed.
 */
import { spawn } from 'node:child_process'

import type { Host } from '../../host'
import { CUA_DRIVER_VERSION } from '../../settings'
import { withinLimit } from '../../time-limit'
import { READ_ONLY_TOOLS, type ToolArguments } from '../policy'
import type { CuaInstall } from './install'
import { describeSdkError, type CuaSdk, type DriverConnection, type EmbeddedDriver } from './sdk'
import { McpTransportError, StdioMcpClient, type RequestOptions } from './stdio-mcp'

const MCP_PROTOCOL_VERSION = '2025-06-18'
const INITIALIZE_TIMEOUT_MS = 20_000
const TOOL_LIST_TIMEOUT_MS = 15_000
const HEALTH_REPORT_TIMEOUT_MS = 15_000
const TOOL_TIMEOUT_MS = 90_000
/** The library itself knows no limits. */
const START_STEP_LIMIT_MS = 60_000
const STOP_LIMIT_MS = 10_000
/** In which the daemon ends by itself. The application waits little longer before it quits. */
const STOP_PATIENCE_MS = 1_500

interface CuaDriverHostStatus {
  state: 'ready' | 'starting' | 'failed' | 'stopped'
  generation: number | null
  driverVersion: string | null
  daemonPid: number | null
  /** Does macOS take the driver for a part of this application? */
  bundleIdentity: 'pass' | 'fail' | 'unknown'
  error: string | null
}

/** A tool's own failure is a result too. */
export interface DriverToolResult {
  isError?: boolean
  structuredContent?: Record<string, unknown>
}

/** The outcome of one step of a start, unless the driver was stopped since the start began. */
type UnlessStopped = <Outcome>(step: Promise<Outcome>) => Promise<Outcome>

type GenerationListener = (generation: number | null) => void

export interface CuaDriverHostContext extends Pick<Host, 'runtime' | 'env'> {
  /** A driver started now would outlive the application. */
  isQuitting: () => boolean
  install: Pick<CuaInstall, 'resolveCuaBinary'>
  loadCuaSdk: () => Promise<CuaSdk>
}

export class CuaDriverHost {
  /** Kept from the first start until `dispose`: the program and the identity are fixed with it. */
  #embedded: EmbeddedDriver | null = null
  /** The daemon's present run, called a generation. */
  #connection: DriverConnection | null = null
  #client: StdioMcpClient | null = null
  #starting: Promise<void> | null = null
  #restarting: Promise<void> | null = null
  #stopping: Promise<void> | null = null
  /** Counts the stops: a start that began before one is void. */
  #stops = 0
  #bundleIdentity: CuaDriverHostStatus['bundleIdentity'] = 'unknown'
  #lastError: string | null = null
  readonly #generationListeners = new Set<GenerationListener>()

  constructor(private readonly context: CuaDriverHostContext) {}

  isReady(): boolean {
    return this.#connection !== null && this.#client !== null && !this.#client.isClosed()
  }

  status(): CuaDriverHostStatus {
    const idle = this.#lastError ? 'failed' : 'stopped'
    return {
      state: this.isReady() ? 'ready' : this.#starting ? 'starting' : idle,
      generation: this.#connection?.generation ?? null,
      driverVersion: this.#connection?.driverVersion ?? null,
      daemonPid: this.#connection?.pid ?? null,
      bundleIdentity: this.#bundleIdentity,
      error: this.#lastError,
    }
  }

  onGenerationChange(listener: GenerationListener): () => void {
    this.#generationListeners.add(listener)
    return () => void this.#generationListeners.delete(listener)
  }

  /** Whoever asks while a start is under way shares its outcome. */
  async ensureStarted(): Promise<void> {
    while (this.#stopping) await this.#stopping
    const underWay = this.#starting ?? this.#restarting
    if (underWay) return underWay
    if (this.isReady()) return
    this.#starting = this.#bringUp((unlessStopped) => this.#start(unlessStopped))
      .catch((error: Error) => {
        console.warn('[cua-host] start failed:', error.message)
        throw error
      })
      .finally(() => (this.#starting = null))
    return this.#starting
  }

  /** A new generation, for example to see a new grant. */
  async restart(): Promise<void> {
    await (this.#starting ?? this.#restarting)?.catch(() => {}) // told to whoever asked for it
    const embedded = this.#embedded
    if (!embedded || !this.#connection) return this.ensureStarted()
    // Forgotten first, so that the end of the old generation is no surprise.
    void this.#dropClient()
    this.#connection = null
    this.#restarting = this.#bringUp(async (unlessStopped) =>
      this.#adopt(await unlessStopped(embedded.restart()), unlessStopped),
    ).finally(() => (this.#restarting = null))
    return this.#restarting
  }

  /** Once it has answered, nothing of the driver runs. It never fails. */
  stop(): Promise<void> {
    this.#stops++
    this.#stopping ??= this.#stop().finally(() => (this.#stopping = null))
    return this.#stopping
  }

  async #stop(): Promise<void> {
    await this.#teardownGeneration()
    // A start under way notices the stop, and ends what it has begun.
    await (this.#starting ?? this.#restarting)?.catch(() => {})
  }

  /** The next start takes the program and the identity of that moment. */
  async dispose(): Promise<void> {
    await this.stop()
    try {
      this.#embedded?.uniffiDestroy?.()
    } catch {
      // Released or not, it is not used again.
    }
    this.#embedded = null
    this.#bundleIdentity = 'unknown'
  }

  async listTools(signal?: AbortSignal): Promise<unknown> {
    const ask = () => this.#send('tools/list', {}, { timeoutMs: TOOL_LIST_TIMEOUT_MS, signal })
    await this.ensureStarted()
    try {
      return await ask()
    } catch (error) {
      if (!(error instanceof McpTransportError) || signal?.aborted) throw error
      await this.ensureStarted()
      return ask()
    }
  }

  async callTool(
    name: string,
    args: ToolArguments,
    { signal }: { signal?: AbortSignal } = {},
  ): Promise<DriverToolResult> {
    const call = () => this.#rawCall(name, args, { timeoutMs: TOOL_TIMEOUT_MS, signal })
    await this.ensureStarted()
    try {
      return await call()
    } catch (error) {
      if (!(error instanceof McpTransportError) || signal?.aborted) throw error
      // Repeated, a click could act twice.
      if (!READ_ONLY_TOOLS.has(name))
        throw new Error(
          `Computer Use lost its driver connection while running ${name}; whether it took effect is unknown. ` +
            `Observe the window again (get_window_state) before deciding to retry. (${error.message})`,
          { cause: error },
        )
      console.warn(`[cua-host] transport error on read-only ${name}; retrying once:`, error.message)
      await this.ensureStarted()
      return call()
    }
  }

  async #rawCall(name: string, args: ToolArguments, options: RequestOptions): Promise<DriverToolResult> {
    return (await this.#send('tools/call', { name, arguments: args }, options)) as DriverToolResult
  }

  async #send(method: string, params: object, options: RequestOptions): Promise<unknown> {
    if (!this.#client) throw new McpTransportError('cua-driver MCP proxy is not running')
    return this.#client.request(method, params, options)
  }

  /** After a failure nothing of the driver is left, and the reason is kept. */
  async #bringUp(steps: (unlessStopped: UnlessStopped) => Promise<void>): Promise<void> {
    const stops = this.#stops
    try {
      if (this.context.isQuitting()) throw new Error('Orvel is quitting')
      await steps(async (step) => {
        const outcome = await withinLimit(
          step,
          START_STEP_LIMIT_MS,
          'The Computer Use driver did not start in time',
        )
        if (stops !== this.#stops) throw new Error('Computer Use was stopped while it was starting')
        return outcome
      })
    } catch (error) {
      const text = describeSdkError(error)
      if (stops === this.#stops) this.#lastError = text
      await this.#teardownGeneration()
      throw new Error(text, { cause: error })
    }
  }

  async #start(unlessStopped: UnlessStopped): Promise<void> {
    const { install, loadCuaSdk } = this.context
    // The daemon still runs, and only the tool server has gone.
    const running = this.#connection
    if (running && this.#embedded?.connection()?.generation === running.generation) {
      await unlessStopped(this.#attachProxy(running))
      return
    }

    const binary = install.resolveCuaBinary()
    if (!binary) throw new Error('Computer Use is not installed (Cua Driver binary missing)')
    const sdk = await unlessStopped(loadCuaSdk())
    this.#embedded ??= this.#embed(sdk, binary.path)
    const begun = performance.now()
    const connection = await unlessStopped(this.#embedded.start())
    const { driverVersion, generation } = connection
    console.log(
      `[cua-host] daemon ready in ${Math.round(performance.now() - begun)}ms ` +
        `(v${driverVersion}, generation ${generation}, binary ${binary.source})`,
    )
    if (driverVersion !== CUA_DRIVER_VERSION)
      console.warn(`[cua-host] driver v${driverVersion} differs from pinned v${CUA_DRIVER_VERSION}`)
    await this.#adopt(connection, unlessStopped)
  }

  #embed(sdk: CuaSdk, binaryPath: string): EmbeddedDriver {
    const { runtime, env } = this.context
    return sdk.EmbeddedCuaDriverHost.withOptions(
      sdk.EmbeddedDriverHostOptions.create({
        binaryPath,
        hostBundleId: orvelHostBundleId({ runtime, env }),
        permissionMode: sdk.EmbeddedPermissionMode.Standard,
        // What agents may do is decided before a call comes here.
        approveSessionPolicy: false,
        dangerouslyBypassApprovals: false,
        environment: [],
        inheritStderr: !runtime.facts.isPackaged,
      }),
    )
  }

  /** Makes a new generation the present one. */
  async #adopt(connection: DriverConnection, unlessStopped: UnlessStopped): Promise<void> {
    this.#connection = connection
    void this.#watchExit(connection.generation)
    await unlessStopped(this.#attachProxy(connection))
    await unlessStopped(this.#checkBundleIdentity())
    if (this.#connection !== connection)
      throw new Error('The Computer Use driver ended while it was starting')
    this.#lastError = null
    this.#emitGeneration(connection.generation)
  }

  async #attachProxy({ mcp }: DriverConnection): Promise<void> {
    const { runtime, env } = this.context
    void this.#dropClient()
    const added = Object.fromEntries(mcp.environment.map(({ name, value }) => [name, value]))
    const client = new StdioMcpClient(
      spawn(mcp.command, mcp.args, { env: { ...env, ...added }, stdio: 'pipe', windowsHide: true }),
      'cua-mcp',
    )
    this.#client = client
    await client.request(
      'initialize',
      {
        protocolVersion: MCP_PROTOCOL_VERSION,
        capabilities: {},
        clientInfo: { name: 'orvel-desktop', version: runtime.facts.version },
      },
      { timeoutMs: INITIALIZE_TIMEOUT_MS },
    )
    client.notify('notifications/initialized')
  }

  async #watchExit(generation: number): Promise<void> {
    let exit
    try {
      exit = await this.#embedded?.waitForExit(generation)
    } catch {
      return // It says nothing of the daemon: the next call finds out.
    }
    // A generation that was stopped or replaced on purpose is no longer the present one.
    if (this.#connection?.generation !== generation) return
    console.warn(
      `[cua-host] daemon generation ${generation} exited (code ${exit?.code ?? '?'}); restarting on next use`,
    )
    void this.#dropClient()
    this.#connection = null
    this.#emitGeneration(null)
  }

  /** Only macOS ties the user's grants to an identity. The driver works on whatever comes out. */
  async #checkBundleIdentity(): Promise<void> {
    if (this.context.runtime.facts.platform !== 'darwin') {
      this.#bundleIdentity = 'pass'
      return
    }
    this.#bundleIdentity = 'unknown'
    try {
      const report = await this.#rawCall(
        'health_report',
        { include: ['bundle_identity'] },
        { timeoutMs: HEALTH_REPORT_TIMEOUT_MS },
      )
      const checks = report?.structuredContent?.checks
      const check = Array.isArray(checks) && checks.find((one) => one?.name === 'bundle_identity')
      if (!check) return
      this.#bundleIdentity = check.status === 'pass' ? 'pass' : 'fail'
      if (check.status !== 'pass')
        console.warn(`[cua-host] bundle identity check failed: ${check.message || 'no detail'}`)
    } catch (error) {
      console.warn('[cua-host] health_report failed:', describeSdkError(error))
    }
  }

  async #teardownGeneration(): Promise<void> {
    const clientEnded = this.#dropClient()
    const wasRunning = this.#connection !== null
    this.#connection = null
    await Promise.all([clientEnded, this.#stopDaemon()])
    if (wasRunning) this.#emitGeneration(null)
  }

  async #stopDaemon(): Promise<void> {
    let force: NodeJS.Timeout | undefined
    try {
      const pid = this.#embedded?.connection()?.pid
      // One that hangs would outlive the application.
      if (pid) force = setTimeout(endByForce, STOP_PATIENCE_MS, pid)
      if (this.#embedded) await withinLimit(this.#embedded.stop(), STOP_LIMIT_MS, 'It does not end')
    } catch {
      // Nothing ran, or it ends by itself.
    } finally {
      clearTimeout(force)
    }
  }

  #dropClient(): Promise<void> | undefined {
    const ended = this.#client?.end()
    this.#client = null
    return ended
  }

  #emitGeneration(generation: number | null): void {
    for (const listener of this.#generationListeners) {
      try {
        listener(generation)
      } catch (error) {
        console.warn('[cua-host] generation listener failed', error)
      }
    }
  }
}

function endByForce(pid: number): void {
  try {
    process.kill(pid, 'SIGKILL')
  } catch {
    // It has ended in this moment.
  }
}

/** The application as which macOS knows this process, and so its driver. */
export function orvelHostBundleId({ runtime, env }: Pick<Host, 'runtime' | 'env'>): string {
  if (env.ORVEL_CUA_HOST_BUNDLE_ID) return env.ORVEL_CUA_HOST_BUNDLE_ID
  return runtime.facts.launcher ? 'com.github.Electron' : 'com.orvel.app'
}
