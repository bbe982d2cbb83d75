/** The driver project's own library: it runs the driver, and asks macOS for the user's grants. */
import { isAbsolute } from 'node:path'
import { pathToFileURL } from 'node:url'

import { messageOf } from '../../failure'
import type { Host } from '../../host'
import { cuaSdkModule } from '../../settings'

interface MacOsGrants {
  accessibility: boolean
  screenRecording: boolean
}

/** One run of the driver's daemon. */
export interface DriverConnection {
  generation: number
  driverVersion: string
  pid: number
  /** The program that offers the tools of this run. */
  mcp: { command: string; args: string[]; environment: { name: string; value: string }[] }
}

export interface EmbeddedDriver {
  start(): Promise<DriverConnection>
  connection(): DriverConnection | null | undefined
  waitForExit(generation: number): Promise<{ code?: number | null }>
  restart(): Promise<DriverConnection>
  stop(): Promise<void>
  /** Releases what the library holds outside the script's memory. */
  uniffiDestroy?(): void
}

interface EmbeddedDriverOptions {
  binaryPath: string
  hostBundleId: string
  permissionMode: unknown
  approveSessionPolicy: boolean
  dangerouslyBypassApprovals: boolean
  environment: { name: string; value: string }[]
  inheritStderr: boolean
}

export interface CuaSdk {
  EmbeddedPermissionMode: { Standard: unknown }
  EmbeddedDriverHostOptions: { create(options: EmbeddedDriverOptions): unknown }
  EmbeddedCuaDriverHost: { withOptions(options: unknown): EmbeddedDriver }
  currentMacOsPermissionStatus(): MacOsGrants
  requestMacOsPermissions(): MacOsGrants
  openMacOsScreenRecordingSettings(): void
}

/** Loads the library once. After a failure the next call tries again. */
export function createCuaSdkLoader({ runtime, env }: Pick<Host, 'runtime' | 'env'>): () => Promise<CuaSdk> {
  const { platform, arch } = runtime.facts
  const name = cuaSdkModule(env)
  let loading: Promise<CuaSdk> | null = null

  async function load(): Promise<CuaSdk> {
    try {
      const loaded = await import(/* @vite-ignore */ isAbsolute(name) ? pathToFileURL(name).href : name)
      return loaded.EmbeddedCuaDriverHost ? loaded : loaded.default
    } catch (error) {
      loading = null
      throw new Error(`Cua Driver SDK failed to load on ${platform}/${arch}: ${messageOf(error)}`, {
        cause: error,
      })
    }
  }
  return function loadCuaSdk() {
    return (loading ??= load())
  }
}

/** The library's own errors have a tag, and perhaps a reason. */
export function describeSdkError(error: unknown): string {
  if (typeof error !== 'object' || error === null) return String(error)
  const { tag, inner, message } = error as { tag?: unknown; inner?: { reason?: unknown }; message?: unknown }
  if (typeof tag === 'string') return typeof inner?.reason === 'string' ? `${tag}: ${inner.reason}` : tag
  return typeof message === 'string' ? message : Object.prototype.toString.call(error)
}
