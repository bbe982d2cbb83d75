/**
 * Tells the windows which tokens are already replaced. Local storage reaches another window later than a lock
 * does, so a window whose turn to refresh has come may still read the former token; to use its refresh token a
 * second time would end the whole session. A lock that is named after the former token and never released says
 * so at once.
 */
import { isLockHeld, shareLock } from '../page-locks'

const PATIENCE = 5000

const lockName = (token: string): string => `orvel-auth-replaced:${token.slice(-24)}`

/** Resolves when every window can know it. */
export const markReplaced = (token: string): Promise<void> => shareLock(lockName(token))

/** Resolves once the token that `read` finds is none that another window has replaced. */
export async function awaitReplacement(read: () => string | undefined): Promise<void> {
  const token = read()
  if (token === undefined || !(await isLockHeld(lockName(token)))) return
  await new Promise<void>((resolve) => {
    const listening = new AbortController()
    const stop = () => {
      listening.abort()
      clearTimeout(timer)
      resolve()
    }
    const timer = setTimeout(stop, PATIENCE)
    const check = () => {
      if (read() !== token) stop()
    }
    window.addEventListener('storage', check, listening)
    check()
  })
}
