/** Lock files that git left when it was killed: nobody would ever remove them, and every later run would fail. */
import { rm, stat } from 'node:fs/promises'
import { resolve } from 'node:path'

/** A run that outlived the application may still be at work for a moment. */
const GRACE_MS = 10_000

const COMPLAINTS = [
  /Unable to create '(.+)\.lock': File exists/,
  /could not lock config file (.+): File exists/,
]

/** Removes the lock that git complains of when it is older than this host. Answers whether it did. */
export async function removeStaleLock(cwd: string, words: string): Promise<boolean> {
  const locked = COMPLAINTS.map((complaint) => complaint.exec(words)?.[1]).find(Boolean)
  if (!locked) return false
  const lock = `${resolve(cwd, locked)}.lock`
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
