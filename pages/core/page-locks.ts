/**
 * Locks that all windows of this browser share. A browser has none outside secure pages, and may refuse them: then the
 * callers within this page wait for each other alone.
 */
const browserLocks = () => globalThis.navigator?.locks as LockManager | null | undefined

const warn = (error: unknown) => console.warn('[locks] the other windows could not be asked', error)

/** The last work under each name, where the browser has no locks. */
const turns = new Map<string, Promise<unknown>>()

function withinPage<Result>(name: string, work: () => Promise<Result>): Promise<Result> {
  const turn = turns.get(name)?.then(work, work) ?? work()
  const end = () => {
    if (turns.get(name) === turn) turns.delete(name)
  }
  turns.set(name, turn)
  turn.then(end, end)
  return turn
}

/** Works as soon as nobody else does under this name. */
export async function withLock<Result>(name: string, work: () => Promise<Result>): Promise<Result> {
  let begun: Promise<Result> | undefined
  try {
    const locks = browserLocks()
    if (locks) return await locks.request(name, () => (begun = work()))
  } catch (error) {
    if (!begun) warn(error)
  }
  return begun ?? withinPage(name, work)
}

/** Has `isLockHeld` tell all windows of this name until the end, or until the page's. Resolves when they can know it. */
export function shareLock(name: string, ending?: AbortSignal): Promise<void> {
  const end = new Promise<void>((resolve) => ending?.addEventListener('abort', () => resolve()))
  return new Promise((resolve) => {
    const hold = () => {
      resolve()
      return end
    }
    const held = browserLocks()?.request(name, { mode: 'shared' }, hold)
    if (!held) resolve()
    held?.catch((error: unknown) => {
      warn(error)
      resolve()
    })
  })
}

export async function isLockHeld(name: string): Promise<boolean> {
  try {
    return ((await browserLocks()?.query())?.held ?? []).some((lock) => lock.name === name)
  } catch (error) {
    warn(error)
    return false
  }
}
