/**
 * Lets local agents operate the user's computer: whether that is possible now, and if not, why; the driver's
 * install, start and end; and the one bridge through which agents reach it.
 */
import type { ComputerUsePermissions, ComputerUseStatus, OperationResult } from '../bridge'
import { messageOf } from '../failure'
import type { Host } from '../host'
import type { LoopbackInfo } from '../loopback-server'
import { CUA_DRIVER_VERSION, toolServerPort } from '../settings'
import { ComputerBridge } from './cua/bridge'
import { CuaDriverHost, orvelHostBundleId } from './cua/driver-host'
import { createCuaInstall } from './cua/install'
import { createCuaSdkLoader } from './cua/sdk'
import {
  permissionsGranted,
  readComputerUsePermissions,
  removeLegacyComputerUseHelperApps,
  requestComputerUsePermissions,
  type PermissionRequestOutcome,
} from './permissions'
import type { SelfIdentity } from './policy'

const PERMISSIONS_TTL_MS = 2_000
/** The release, its test build, and the application under its former id: one may run beside this one. */
const OWN_BUNDLE_IDS = ['com.orvel.app', 'com.orvel.app-uat', 'com.orvel.crewharbor']

type WithStatus = { status: ComputerUseStatus }

/** What a new agent is told. */
interface AgentComputerMcpInfo extends LoopbackInfo {
  version: string
  backend: 'cua'
}

export class ComputerUse {
  readonly #install
  readonly #loadCuaSdk
  #host: CuaDriverHost | null = null
  #bridge: ComputerBridge | null = null
  /** macOS is asked for the grants at most every two seconds, however many calls come. */
  #permissions: { value: ComputerUsePermissions; readAt: number } | null = null
  #permissionsError: string | null = null

  constructor(private readonly application: Host) {
    this.#install = createCuaInstall(application)
    this.#loadCuaSdk = createCuaSdkLoader(application)
  }

  get #facts() {
    return this.application.runtime.facts
  }

  isComputerUsePlatformSupported(): boolean {
    return this.#facts.platform === 'darwin' || this.#facts.platform === 'linux'
  }

  async initComputerUse(): Promise<void> {
    if (!this.isComputerUsePlatformSupported()) return
    removeLegacyComputerUseHelperApps(this.#facts)
    const host = this.#getHost()
    this.#bridge = new ComputerBridge(host, {
      homePath: this.#facts.homePath,
      self: this.#selfIdentity(),
      readiness: () => this.#notReadyReason(),
    })
    try {
      const { url } = await this.#bridge.start(toolServerPort(this.application.env) + 1)
      console.log(`[computer-bridge] listening on ${url}`)
    } catch (error) {
      console.warn('[computer-use] bridge failed to bind', error)
      return
    }
    // The driver host tells and keeps the reason of a failed start.
    if ((await this.#notReadyReason()) === null) host.ensureStarted().catch(() => {})
  }

  #getHost(): CuaDriverHost {
    this.#host ??= new CuaDriverHost({
      runtime: this.application.runtime,
      env: this.application.env,
      isQuitting: () => this.application.isQuitting,
      install: this.#install,
      loadCuaSdk: this.#loadCuaSdk,
    })
    return this.#host
  }

  #selfIdentity(): SelfIdentity {
    const { app } = this.application.runtime
    return {
      /** The windows belong to the browser's process, which an agent could otherwise make approve its own calls. */
      get pids() {
        return new Set([process.pid, ...app.windowProcessIds()])
      },
      bundleIds: new Set([orvelHostBundleId(this.application), ...OWN_BUNDLE_IDS]),
    }
  }

  /** What the user has to do before agents can use the computer, said to the agent; none when they can. */
  async #notReadyReason(): Promise<string | null> {
    if (!this.isComputerUsePlatformSupported())
      return `Computer Use is not available on ${this.#facts.platform} yet.`
    if (!this.#install.isCuaInstalled())
      return "Computer Use is not installed. Ask the user to install it from the project's Tools settings in Orvel desktop."
    if (this.#install.isCuaUpdateRequired())
      return "Computer Use needs an update. Ask the user to reinstall it from the project's Tools settings in Orvel desktop."
    const grants = await this.#currentPermissions()
    if (!grants)
      return `Computer Use is unavailable: ${this.#permissionsError ?? 'permission status unknown'}`
    if (permissionsGranted(grants)) return null
    const missing = [!grants.accessibility && 'Accessibility', !grants.screenRecording && 'Screen Recording']
    return (
      `Orvel is missing macOS ${missing.filter(Boolean).join(' and ')} permission. ` +
      "Ask the user to grant it in the project's Tools settings (Computer Use)."
    )
  }

  async #currentPermissions(): Promise<ComputerUsePermissions | null> {
    const cached = this.#permissions
    // The clock may have been set back.
    const isFresh = cached && Math.abs(Date.now() - cached.readAt) <= PERMISSIONS_TTL_MS
    return isFresh ? cached.value : this.#readPermissions()
  }

  /** None when they cannot be read. */
  async #readPermissions(): Promise<ComputerUsePermissions | null> {
    try {
      const value = await readComputerUsePermissions(this.#facts, this.#loadCuaSdk)
      this.#permissions = { value, readAt: Date.now() }
      this.#permissionsError = null
      return value
    } catch (error) {
      this.#permissionsError = messageOf(error)
      return null
    }
  }

  async getComputerUseStatus(): Promise<ComputerUseStatus> {
    const binary = this.#install.resolveCuaBinary()
    const driver = this.#host?.status()
    const platformSupported = this.isComputerUsePlatformSupported()
    const permissions = platformSupported ? await this.#currentPermissions() : null
    const notReadyReason = await this.#notReadyReason()
    const error = driver?.error ?? this.#permissionsError
    return {
      platformSupported,
      installed: binary !== null,
      updateRequired: this.#install.isCuaUpdateRequired(),
      version: CUA_DRIVER_VERSION,
      binarySource: binary?.source ?? null,
      running: driver?.state === 'ready',
      state: driver?.state ?? 'stopped',
      bundleIdentity: driver?.bundleIdentity ?? 'unknown',
      permissions,
      notReadyReason,
      backend: 'cua',
      ...(error && { error }),
    }
  }

  async installComputerUsePackage(): Promise<OperationResult<WithStatus>> {
    if (!this.isComputerUsePlatformSupported())
      return { success: false, error: `Computer Use is not yet supported on ${this.#facts.platform}` }
    if (this.#install.isCuaUpdateRequired()) await this.#host?.dispose()
    const installed = await this.#install.installCuaDriver()
    if (!installed.success) return { success: false, error: installed.error }
    if ((await this.#notReadyReason()) === null)
      await this.#getHost()
        .ensureStarted()
        .catch((error) => console.warn('[computer-use] start after install failed:', error))
    return { success: true, status: await this.getComputerUseStatus() }
  }

  async uninstallComputerUsePackage(): Promise<OperationResult<WithStatus>> {
    await this.#host?.dispose()
    const removed = this.#install.uninstallCuaDriver()
    return removed.success ? { success: true, status: await this.getComputerUseStatus() } : removed
  }

  async startComputerUseHost(): Promise<{ success: boolean; error?: string } & WithStatus> {
    const error =
      (await this.#notReadyReason()) ??
      (await this.#getHost()
        .ensureStarted()
        .then(() => null, messageOf))
    const status = await this.getComputerUseStatus()
    return error === null ? { success: true, status } : { success: false, error, status }
  }

  /** The next call of an agent starts the driver again. */
  async stopComputerUseHost(): Promise<{ success: true } & WithStatus> {
    await this.#host?.stop()
    return { success: true, status: await this.getComputerUseStatus() }
  }

  /** The user may have come back from the system's settings: a running driver sees a new grant only after a restart. */
  async refreshComputerUsePermissions(): Promise<ComputerUsePermissions | null> {
    if (!this.isComputerUsePlatformSupported()) return null
    const before = this.#permissions?.value
    const now = await this.#readPermissions()
    if (!now) return null
    const hasGained =
      before &&
      ((now.accessibility && !before.accessibility) || (now.screenRecording && !before.screenRecording))
    if (hasGained && permissionsGranted(now) && this.#install.isCuaInstalled()) {
      const host = this.#getHost()
      await (host.isReady() ? host.restart() : host.ensureStarted()).catch((error) =>
        console.warn('[computer-use] restart after grant failed:', error),
      )
    }
    return now
  }

  async requestComputerUsePermissionsAndRefresh(): Promise<PermissionRequestOutcome> {
    const outcome = await requestComputerUsePermissions(
      this.#facts,
      this.application.runtime.system,
      this.#loadCuaSdk,
    )
    this.#permissions = { value: outcome.permissions, readAt: Date.now() }
    return outcome
  }

  /** A new grant for recording the screen often holds for new processes alone. */
  relaunchForComputerUsePermissions(): void {
    const { app } = this.application.runtime
    app.relaunch()
    app.quit()
  }

  /**
   * Where agents reach computer use, also before its driver is installed: an agent that runs by then learns of no other
   * place, and the answers from there tell what the user has to do.
   */
  getComputerMcpInfo(): AgentComputerMcpInfo | null {
    const info = this.#bridge?.getInfo()
    return info ? { ...info, version: CUA_DRIVER_VERSION, backend: 'cua' } : null
  }

  async shutdownComputerUse(): Promise<void> {
    this.#bridge?.stop()
    this.#bridge = null
    await this.#host?.dispose()
    this.#host = null
  }
}
