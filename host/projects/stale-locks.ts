/** Lock files that git left when it was killed: nobody would ever remove them, and every later run would fail. */
import { rm, stat } from 'node:fs/promises'
import { resolve } from 'node:path'

/** A run that outlived the application may still be at work for a moment. */
const GRACE_MS = 10_000
/** Far longer than any run takes: who keeps the application open for days need not start it again for a lock. */
const LONGEST_RUN_MS = 30 * 60_000

const COMPLAINTS = [
  /Unable to create '(.+)\.lock': File exists/,
  /could not lock config file (.+): File exists/,
]

/** Removes the lock that git complains of when it is older than this host, or than any run. Answers whether it did. */
export async function removeStaleLock(cwd: string, words: string): Promise<boolean> {
  const locked = COMPLAINTS.map((complaint) => complaint.exec(words)?.[1]).find(Boolean)
  if (!locked) return false
  const lock = `${resolve(cwd, locked)}.lock`
  try {
    const { mtimeMs } = await stat(lock)
    const now = Date.now()
    if (mtimeMs > Math.max(Math.min(performance.timeOrigin, now - GRACE_MS), now - LONGEST_RUN_MS))
      return false
    await rm(lock)
    console.warn(`[project-git] removed the lock of a git that was killed: ${lock}`)
  } catch {
    // It is gone by now: the next try will tell.
  }
  return true
}
