/** Of several tabs with one inbox, those in the background keep still while the user looks at another. */
import { useEffect } from 'react'

const lockOf = (subscriberId: string | null) => `orvel.inbox-on-screen ${subscriberId}`

/** Missing outside secure pages: each tab then speaks for itself. */
const pageLocks = () => navigator.locks as LockManager | null | undefined

const warn = (error: unknown) => console.warn('[notifications] the other tabs could not be asked', error)

/** Tells the other tabs that the user sees here what comes in. The browser takes it back if this one crashes. */
export function useWatchedHere(subscriberId: string | null, isWatched: boolean): void {
  useEffect(() => {
    if (!isWatched) return undefined
    const ending = new AbortController()
    const untilEnd = new Promise<void>((end) => ending.signal.addEventListener('abort', () => end()))
    pageLocks()
      ?.request(lockOf(subscriberId), { mode: 'shared' }, () => untilEnd)
      .catch(warn)
    return () => ending.abort()
  }, [subscriberId, isWatched])
}

export async function isWatchedElsewhere(subscriberId: string | null): Promise<boolean> {
  try {
    const held = (await pageLocks()?.query())?.held ?? []
    return held.some(({ name }) => name === lockOf(subscriberId))
  } catch (error) {
    warn(error)
    return false
  }
}
