/** Lock files that git left when it was killed: nobody would ever remove them, and every later run would fail. */
import { rm, stat } from 'node:fs/promises'

/** A run that outlived the application may still be at work for a moment. */
const GRACE_MS = 10_000

/** Removes the lock that git complains of when it is older than this host. Answers whether it did. */
export async function removeStaleLock(complaint: string): Promise<boolean> {
  const lock = /Unable to create '(\/.+\.lock|\w:.+\.lock)': File exists/.exec(complaint)?.[1]
  if (!lock) return false
  try {
    const { mtimeMs } = await stat(lock)
    if (mtimeMs > Math.min(performance.timeOrigin, Date.now() - GRACE_MS)) return false
    await rm(lock)
    console.warn(`[project-git] removed the lock of a git that was killed: ${lock}`)
  } catch {
    // It is gone by now: the next try will tell.
  }
  return true
}
