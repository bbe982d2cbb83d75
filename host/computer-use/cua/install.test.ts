/*
 * Runs the installer against a throwaway folder that holds its home, resources and work folders,
 * with a fake fetch in place of the network but real archives, unpacked by the real tar. The
 * packed program is a small shell script that notes how it was called, which shows that an install
 * runs it. Each test describes a release as file names with their contents, then checks both the
 * answer and what is left on disk. The pinned version is spelled out here, so a new pin needs new
 * literals too.
 */
import { execFileSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'

import { beforeEach, describe, expect, test, vi } from 'vitest'

import { testHost } from '../../testing'
import { createCuaInstall, expectedChecksum, releaseAssetName } from './install'

const ASSET = 'cua-driver-rs-0.28.1-linux-x86_64-binary.tar.gz'
let folder = ''
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'orvel-install-'))
  // Node reads TMPDIR at each call on POSIX systems, so the installer's work folder lands in here,
  // where workFolders can find it.
  vi.stubEnv('TMPDIR', folder)
  // Vitest runs a function returned from beforeEach after the test.
  return () => {
    vi.unstubAllEnvs()
    rmSync(folder, { recursive: true })
  }
})

function write(path: string, text: string, mode = 0o644) {
  mkdirSync(dirname(path), { recursive: true })
  writeFileSync(path, text, { mode })
}

/** An archive that holds the program at this place. */
function pack(place: string): Buffer {
  const files = mkdtempSync(join(folder, 'files-'))
  // The script writes its arguments to a file beside itself, so the place of that file tells from
  // where it was run.
  write(join(files, place), '#!/bin/sh\necho "$@" > "$0.ran"\n', 0o755)
  const archive = join(folder, 'archive')
  execFileSync('tar', ['-czf', archive, '-C', files, '.'])
  return readFileSync(archive)
}

const digest = (data: Buffer) => createHash('sha256').update(data).digest('hex')

async function machine(release: Record<string, string | Buffer> = {}, facts = {}) {
  const host = await testHost({
    facts: { homePath: join(folder, 'home'), resourcesPath: join(folder, 'resources'), ...facts },
    env: { PATH: process.env.PATH, ORVEL_CUA_RELEASE_BASE: 'https://releases.example/v1/' },
  })
  const asked: string[] = []
  host.runtime.system.fetch = async (url) => {
    asked.push(url)
    // The installer puts a slash of its own after the base, so a key matches only if
    // cuaReleaseBase has dropped the trailing one.
    const file = release[url.replace('https://releases.example/v1/', '')]
    return file === undefined
      ? new Response(null, { status: 404 })
      : new Response(new Uint8Array(Buffer.from(file)))
  }
  return { ...createCuaInstall(host), asked }
}

const driverFolder = () => join(folder, 'home', '.orvel', 'cua-driver')
const installed = (name: string) => readFileSync(join(driverFolder(), name), 'utf8')
const workFolders = () => readdirSync(folder).filter((name) => name.startsWith('orvel-cua-install-'))

test('installs a checked release over an old one, and switches its telemetry off', async () => {
  write(join(driverFolder(), 'bin', 'cua-driver'), 'old')
  write(join(driverFolder(), '.install-meta.json'), '{"version":"0.27.0"}')
  write(join(driverFolder(), 'CuaDriver.app', 'old'), '')
  const archive = pack('cua-driver-0.28.1/cua-driver')
  // Upper case, the asterisk and the CRLF endings must all be tolerated: the line is trimmed, and
  // the digest is lowered before it is compared.
  const list = `${'0'.repeat(64)}  other\r\n${digest(archive).toUpperCase()} *${ASSET}\r\n`
  const install = await machine({ 'checksums.txt': list, [ASSET]: archive })
  expect(install.isCuaUpdateRequired()).toBe(true)

  const path = join(driverFolder(), 'bin', 'cua-driver')
  const result = await install.installCuaDriver()
  expect(result).toMatchObject({
    success: true,
    meta: { package: 'cua-driver-rs', version: '0.28.1', binaryPath: path, sha256: digest(archive) },
    binary: { path, source: 'downloaded', version: '0.28.1' },
  })
  expect(JSON.parse(installed('.install-meta.json'))).toEqual(result.success && result.meta)
  expect(statSync(join(driverFolder(), '.install-meta.json')).mode & 0o777).toBe(0o600)
  expect(statSync(path).mode & 0o777).toBe(0o755)
  expect(installed('bin/cua-driver.ran')).toBe('telemetry disable\n')
  expect(readdirSync(driverFolder()).sort()).toEqual(['.install-meta.json', 'bin'])
  expect(install.isCuaUpdateRequired()).toBe(false)

  // Emptied in place, because the fake fetch goes on pushing into this same array.
  install.asked.length = 0
  expect(await install.installCuaDriver()).toMatchObject({ success: true })
  expect(install.asked).toEqual([])
  expect(install.uninstallCuaDriver()).toEqual({ success: true })
  // A folder that is already gone counts as removed.
  expect(install.uninstallCuaDriver()).toEqual({ success: true })
  expect(install.isCuaInstalled()).toBe(false)
})

describe('a release that cannot be used', () => {
  // A function, as the table is built before beforeEach has made the folder.
  const archive = () => pack('cua-driver')
  test.each([
    [
      'is not listed',
      () => ({ 'checksums.txt': '', [ASSET]: archive() }),
      `Release checksums do not list ${ASSET}`,
    ],
    [
      'is missing',
      () => ({ 'checksums.txt': '' }),
      `Download failed (404) for https://releases.example/v1/${ASSET}`,
    ],
    ['has no list', () => ({ [ASSET]: archive() }), 'Could not fetch release checksums (404)'],
    [
      'is another than the list says',
      () => ({ 'checksums.txt': `${'a'.repeat(64)}  ${ASSET}`, [ASSET]: archive() }),
      /^Checksum mismatch for \S+ \(expected a{64}, got [0-9a-f]{64}\); refusing to install$/,
    ],
    [
      'hides the program',
      () => {
        // The search covers the top of the archive and the folders directly in it, so a/b is one
        // level too deep. Packed once, so that the listed digest belongs to the very bytes served.
        const deep = pack('a/b/cua-driver')
        return { 'checksums.txt': `${digest(deep)}  ${ASSET}`, [ASSET]: deep }
      },
      'Archive did not contain a cua-driver binary',
    ],
    [
      'is no archive',
      () => ({ 'checksums.txt': `${digest(Buffer.from('x'))}  ${ASSET}`, [ASSET]: 'x' }),
      /gzip|tar/,
    ],
  ])('because it %s leaves the old program as it was', async (_, release, message) => {
    // With no record beside it, its version is unknown, so the installer does not stop early at
    // the program present.
    write(join(driverFolder(), 'bin', 'cua-driver'), 'old')
    const result = await (await machine(release())).installCuaDriver()
    expect(!result.success && result.error).toMatch(message)
    expect(installed('bin/cua-driver')).toBe('old')
    expect(workFolders()).toEqual([])
  })
})

test('a packaged program needs no download, but a development run has none', async () => {
  // Both runs see this file, but a launcher makes the installer ignore it, and then win32 has no
  // release to download.
  write(join(folder, 'resources', 'cua-driver', 'cua-driver'), '')
  const packaged = await machine({}, { platform: 'win32' })
  expect(await packaged.installCuaDriver()).toMatchObject({ success: true, binary: { source: 'bundled' } })
  const launcher = { executable: '/bin/launcher', script: '/app/start.js' }
  const development = await machine({}, { platform: 'win32', arch: 'x64', launcher })
  expect(await development.installCuaDriver()).toEqual({
    success: false,
    error: 'Computer Use is not available for win32/x64 yet',
  })
})

test.each([
  ['darwin', 'x64', 'darwin-universal'],
  ['darwin', 'arm64', 'darwin-universal'],
  ['linux', 'arm64', 'linux-arm64'],
  ['linux', 'x64', 'linux-x86_64'],
  ['linux', 'ia32', null],
  ['win32', 'x64', null],
] as const)('%s on %s downloads %s', (platform, arch, machineName) => {
  const asset = machineName && `cua-driver-rs-0.28.1-${machineName}-binary.tar.gz`
  expect(releaseAssetName({ platform, arch })).toBe(asset)
})

test('a checksum counts only for exactly this name, and the first one wins', () => {
  const [a, b] = ['a'.repeat(64), 'b'.repeat(64)]
  // The first two digests have 65 and 63 digits and the third name differs in case, so the fourth
  // line is the first to count; the fifth would give the other digest.
  const list = [`${a}0  x.gz`, `${a.slice(1)}  x.gz`, `${a}  X.gz`, `${b}  x.gz`, `${a}  x.gz`].join('\n')
  expect(expectedChecksum(list, 'x.gz')).toBe(b)
  expect(expectedChecksum(list, 'y.gz')).toBeNull()
})
