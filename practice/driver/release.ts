/** The practice driver as its project would publish it: an archive for each kind of machine, and their checksums. */
import { execFileSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import { chmodSync, copyFileSync, existsSync, mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'

import { Refusal, Reply } from '@practice/workspace/http/call'

const ASSETS = ['darwin-universal', 'linux-arm64', 'linux-x86_64'].map(
  (machine) => `cua-driver-rs-0.28.1-${machine}-binary.tar.gz`,
)

/** Beside this file, or in the sources that the built workspace was made of. */
const folder = [import.meta.dirname, resolve(import.meta.dirname, '../practice/driver')].find((path) =>
  existsSync(join(path, 'sdk.mjs')),
)

/** What the environment of a desktop host says, for it to find this driver. */
export const driverSettings = (releaseUrl: string): Record<string, string> => ({
  ORVEL_CUA_RELEASE_BASE: releaseUrl,
  ...(folder && { ORVEL_CUA_SDK: join(folder, 'sdk.mjs') }),
})

let archive: Buffer | undefined

export function answerRelease(file: string): Reply {
  if (!folder) throw new Refusal(404, 'The practice driver lies in the sources alone.')
  archive ??= packDriver(join(folder, 'cua-driver.cjs'))
  if (ASSETS.includes(file)) return new Reply(200, archive)
  if (file !== 'checksums.txt') throw new Refusal(404, 'The release has no such file.')
  const digest = createHash('sha256').update(archive).digest('hex')
  return new Reply(200, ASSETS.map((asset) => `${digest}  ${asset}\n`).join(''))
}

function packDriver(program: string): Buffer {
  const work = mkdtempSync(join(tmpdir(), 'practice-driver-'))
  try {
    copyFileSync(program, join(work, 'cua-driver'))
    chmodSync(join(work, 'cua-driver'), 0o755)
    execFileSync('tar', ['-czf', join(work, 'archive'), '-C', work, 'cua-driver'])
    return readFileSync(join(work, 'archive'))
  } finally {
    rmSync(work, { recursive: true, force: true })
  }
}
