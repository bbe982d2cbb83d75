import { useMemo, useSyncExternalStore } from 'react'
import { outboxOf } from './outbox'

const NOTHING = { subscribe: () => () => {}, hasUnstored: () => false }

/** Whether something that was written here would be lost if the page closed now. */
export function useUnkeptMessage(sessionId: string | null, userId: string): boolean {
  const { subscribe, hasUnstored } = useMemo(
    () => (sessionId ? outboxOf(sessionId, userId) : NOTHING),
    [sessionId, userId],
  )
  return useSyncExternalStore(subscribe, hasUnstored)
}
