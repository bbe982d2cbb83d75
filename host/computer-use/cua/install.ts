/**
 * The program that drives the user's computer, pinned to one release. A packaged application carries it;
 * otherwise it is downloaded when the user asks for it, and checked before anything of it runs.
 */
import { createHash } from 'node:crypto'
import {
  chmodSync,
  copyFileSync,
  existsSync,
  lstatSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

import type { OperationResult } from '../../bridge'
import type { Host } from '../../host'
import { writePrivateFile } from '../../private-file'
import { runProcess } from '../../run-process'
import type { ApplicationFacts } from '../../runtime/runtime'
import { CUA_DRIVER_VERSION, cuaReleaseBase } from '../../settings'

/** The archive has tens of megabytes, and connections may be slow. */
const DOWNLOAD_LIMIT_MS = 30 * 60_000
const TELEMETRY_SWITCH_LIMIT_MS = 15_000

interface CuaInstallMeta {
  package: 'cua-driver-rs'
  version: string
  platform: string
  arch: string
  installedAt: string
  binaryPath: string
  /** Of the downloaded archive. */
  sha256: string
}

interface CuaBinaryInfo {
  path: string
  source: 'bundled' | 'downloaded'
  /** None when no record tells it. */
  version: string | null
}

type CuaInstallResult = OperationResult<{ meta: CuaInstallMeta | null; binary: CuaBinaryInfo }>

export type CuaInstall = ReturnType<typeof createCuaInstall>

export function createCuaInstall({ runtime, env }: Pick<Host, 'runtime' | 'env'>) {
  const { facts, system } = runtime
  const installDir = cuaInstallDir(facts)
  const installedPath = join(installDir, 'bin', 'cua-driver')
  const metaPath = join(installDir, '.install-meta.json')
  let installing: Promise<CuaInstallResult> | null = null

  function readCuaInstallMeta(): CuaInstallMeta | null {
    try {
      return JSON.parse(readFileSync(metaPath, 'utf8'))
    } catch {
      return null // Without a readable record the version counts as unknown.
    }
  }

  /** Looks anew each time: the user may remove the program while the application runs. */
  function resolveCuaBinary(): CuaBinaryInfo | null {
    const bundled = join(facts.resourcesPath, 'cua-driver', 'cua-driver')
    // In a development run the resources are those of the runtime itself.
    if (!facts.launcher && existsSync(bundled))
      return { path: bundled, source: 'bundled', version: CUA_DRIVER_VERSION }
    if (!existsSync(installedPath)) return null
    return { path: installedPath, source: 'downloaded', version: readCuaInstallMeta()?.version ?? null }
  }

  async function install(): Promise<CuaInstallResult> {
    const present = resolveCuaBinary()
    if (present?.version === CUA_DRIVER_VERSION)
      return { success: true, meta: readCuaInstallMeta(), binary: present }
    const asset = releaseAssetName(facts)
    if (!asset)
      return {
        success: false,
        error: `Computer Use is not available for ${facts.platform}/${facts.arch} yet`,
      }
    const workFolder = join(tmpdir(), `orvel-cua-install-${process.pid}-${Date.now()}`)
    try {
      // Fails when somebody else has made the folder, who could then change what is in it.
      mkdirSync(workFolder, { mode: 0o700 })
    } catch (error) {
      return { success: false, error: (error as Error).message }
    }
    try {
      const archive = join(workFolder, asset)
      const sha256 = await downloadChecked(archive, asset)
      place(await extract(archive, join(workFolder, 'extract')))
      await runProcess(installedPath, ['telemetry', 'disable'], { env, timeoutMs: TELEMETRY_SWITCH_LIMIT_MS })
      // Last: an install that was cut off before it is done again.
      const meta = record(sha256)
      return {
        success: true,
        meta,
        binary: { path: installedPath, source: 'downloaded', version: CUA_DRIVER_VERSION },
      }
    } catch (error) {
      return { success: false, error: (error as Error).message }
    } finally {
      rmSync(workFolder, { recursive: true, force: true })
    }
  }

  /** Answers the archive's digest, which is the one that the release names. */
  async function downloadChecked(archive: string, asset: string): Promise<string> {
    const base = cuaReleaseBase(env)
    const end = new AbortController()
    const signal = AbortSignal.any([end.signal, AbortSignal.timeout(DOWNLOAD_LIMIT_MS)])

    async function fetchChecksums(): Promise<string> {
      const response = await system.fetch(`${base}/checksums.txt`, { signal })
      if (!response.ok) throw new Error(`Could not fetch release checksums (${response.status})`)
      return response.text()
    }
    /** Answers its digest. */
    async function fetchArchive(): Promise<string> {
      const url = `${base}/${asset}`
      const response = await system.fetch(url, { signal })
      if (!response.ok || !response.body) throw new Error(`Download failed (${response.status}) for ${url}`)
      const content = Buffer.from(await response.arrayBuffer())
      writeFileSync(archive, content)
      return createHash('sha256').update(content).digest('hex')
    }

    const both = [fetchChecksums(), fetchArchive()] as const
    const [checksums, actual] = await Promise.all(both).catch(async (error) => {
      end.abort()
      await Promise.allSettled(both) // or the other would write into a folder that is being removed
      throw error
    })
    const expected = expectedChecksum(checksums, asset)
    if (!expected) throw new Error(`Release checksums do not list ${asset}`)
    if (actual !== expected)
      throw new Error(
        `Checksum mismatch for ${asset} (expected ${expected}, got ${actual}); refusing to install`,
      )
    return actual
  }

  async function extract(archive: string, folder: string): Promise<string> {
    mkdirSync(folder)
    const { code, stderr } = await runProcess('tar', ['-xzf', archive, '-C', folder], { env })
    if (code !== 0) throw new Error(stderr.trim() || 'Failed to extract cua-driver archive')
    const found = findBinary(folder)
    if (!found) throw new Error('Archive did not contain a cua-driver binary')
    return found
  }

  /** The old program works until the new one is whole, and goes on working for whoever runs it. */
  function place(program: string): void {
    mkdirSync(join(installDir, 'bin'), { recursive: true })
    const arriving = `${installedPath}.new`
    rmSync(arriving, { recursive: true, force: true })
    copyFileSync(program, arriving)
    chmodSync(arriving, 0o755)
    renameSync(arriving, installedPath)
    // Earlier releases were an application of their own.
    rmSync(join(installDir, 'CuaDriver.app'), { recursive: true, force: true })
  }

  function record(sha256: string): CuaInstallMeta {
    const meta: CuaInstallMeta = {
      package: 'cua-driver-rs',
      version: CUA_DRIVER_VERSION,
      platform: facts.platform,
      arch: facts.arch,
      installedAt: new Date().toISOString(),
      binaryPath: installedPath,
      sha256,
    }
    writePrivateFile(metaPath, JSON.stringify(meta, null, 2))
    return meta
  }

  return {
    resolveCuaBinary,
    isCuaInstalled: () => resolveCuaBinary() !== null,
    isCuaUpdateRequired() {
      const binary = resolveCuaBinary()
      return binary !== null && binary.version !== CUA_DRIVER_VERSION
    },
    installCuaDriver(): Promise<CuaInstallResult> {
      installing ??= install().finally(() => (installing = null))
      return installing
    },
    uninstallCuaDriver(): OperationResult {
      try {
        rmSync(installDir, { recursive: true, force: true })
        return { success: true }
      } catch (error) {
        return { success: false, error: (error as Error).message }
      }
    },
  }
}

const cuaInstallDir = ({ homePath }: ApplicationFacts): string => join(homePath, '.orvel', 'cua-driver')

/** The release's archive for this machine; none when there is none. */
export function releaseAssetName({
  platform,
  arch,
}: Pick<ApplicationFacts, 'platform' | 'arch'>): string | null {
  const name = (machine: string) => `cua-driver-rs-${CUA_DRIVER_VERSION}-${machine}-binary.tar.gz`
  if (platform === 'darwin') return name('darwin-universal')
  if (platform !== 'linux') return null
  if (arch === 'arm64') return name('linux-arm64')
  return arch === 'x64' ? name('linux-x86_64') : null
}

/** The digest that a checksum list gives for the file, in lower case. */
export function expectedChecksum(text: string, asset: string): string | null {
  for (const line of text.split('\n')) {
    const [, digest, name] = /^([0-9a-f]{64})\s+\*?(\S+)$/i.exec(line.trim()) ?? []
    if (digest && name === asset) return digest.toLowerCase()
  }
  return null
}

/** The program itself, or the one in a folder of the archive. */
function findBinary(folder: string): string | null {
  const places = [folder, ...readdirSync(folder).map((entry) => join(folder, entry))]
  const isFile = (path: string) => lstatSync(path, { throwIfNoEntry: false })?.isFile() ?? false
  return places.map((place) => join(place, 'cua-driver')).find(isFile) ?? null
}
