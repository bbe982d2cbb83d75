import { useEffect } from 'react'
import { useLatest } from '../use-latest'
import { callBack, type EventCallbacks, type UserEvents } from './event-frames'
import { useWebSocket } from './web-socket-provider'

interface UserEventOptions extends EventCallbacks<UserEvents> {
  companyId: string | null | undefined
  enabled?: boolean
}

/** Tells a screen what appears or vanishes for the signed-in user, which calls ring and what the user asked for. */
export function useUserEvents(options: UserEventOptions): void {
  const { companyId, enabled = true } = options
  const { subscribeUserEvents } = useWebSocket()
  const latest = useLatest(options)
  useEffect(() => {
    if (!enabled || !companyId) return undefined
    return subscribeUserEvents((_text, frame) => callBack(frame, latest()))
  }, [enabled, companyId, subscribeUserEvents, latest])
}
