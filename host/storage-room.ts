/** A browser that can't open its storage replaces it with an empty one: nobody would be signed in any more. */
import { mkdirSync, rmSync, statfsSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'

/** What the browser needs to open its databases, and some more for a day's work. */
const LEAST_ROOM = 32 * 1024 * 1024
const PROBE_BYTES = 256 * 1024

const freeBytes = (folder: string): number => {
  const { bavail, bsize } = statfsSync(folder)
  return bavail * bsize
}

/** Why the application can't start on this folder, as a sentence for the user; null when it can. */
export function storageProblem(folder: string, roomIn = freeBytes): string | null {
  const fullDisk = `The disk is full: Orvel needs ${LEAST_ROOM / 1024 / 1024} MB free at ${folder}. Make some room and start it again. Nothing was changed.`
  const probe = join(folder, `.room-${process.pid}`)
  try {
    mkdirSync(folder, { recursive: true })
    if (roomIn(folder) < LEAST_ROOM) return fullDisk
    // A quota shows only when something is written.
    writeFileSync(probe, Buffer.alloc(PROBE_BYTES))
    rmSync(probe)
    return null
  } catch (error) {
    const { code, message } = error as NodeJS.ErrnoException
    rmSyncQuietly(probe)
    if (code === 'ENOSPC' || code === 'EDQUOT') return fullDisk
    return `Orvel can't write to its own folder ${folder} (${code ?? message}). Make it writable and start Orvel again.`
  }
}

function rmSyncQuietly(path: string): void {
  try {
    rmSync(path, { force: true })
  } catch {
    // The folder takes no change at all.
  }
}
