/** Of several tabs with one inbox, those in the background keep still while the user looks at another. */
import { useEffect } from 'react'
import { isLockHeld, shareLock } from '@/core/page-locks'

const lockOf = (subscriberId: string | null) => `orvel.inbox-on-screen ${subscriberId}`

/** Tells the other tabs that the user sees here what comes in. The browser takes it back if this one crashes. */
export function useWatchedHere(subscriberId: string | null, isWatched: boolean): void {
  useEffect(() => {
    if (!isWatched) return undefined
    const ending = new AbortController()
    void shareLock(lockOf(subscriberId), ending.signal)
    return () => ending.abort()
  }, [subscriberId, isWatched])
}

export const isWatchedElsewhere = (subscriberId: string | null): Promise<boolean> =>
  isLockHeld(lockOf(subscriberId))
