/*
 * Subscribes a component to the company channel for as long as it is mounted, enabled and has a
 * company, and passes each frame to the matching callback of its current options.
 */
import { useEffect } from 'react'
import { useLatest } from '../use-latest'
import { callBack, type CompanyEvents, type EventCallbacks } from './event-frames'
import type { RealtimeListener } from './socket-registry'
import { useWebSocket } from './web-socket-provider'

interface CompanyEventOptions extends EventCallbacks<CompanyEvents> {
  companyId: string | null | undefined
  /** Also listens to what concerns this project alone. */
  projectId?: string | null
  enabled?: boolean
}

/** Tells a screen what happens in its workspace. New callbacks cost no subscription. */
export function useCompanyEvents(options: CompanyEventOptions): { isConnected: boolean } {
  const { companyId, projectId, enabled = true } = options
  const { subscribe, isConnected } = useWebSocket()
  const latest = useLatest(options)
  useEffect(() => {
    if (!enabled || !companyId) return undefined
    const listener: RealtimeListener = (_text, frame) => callBack(frame, latest())
    // The key '' is that of frames without a project. A frame is routed to one of the two keys, so
    // none is heard twice.
    const removals = (projectId ? [projectId, ''] : ['']).map((key) => subscribe('company', key, listener))
    return () => {
      for (const remove of removals) remove()
    }
  }, [enabled, companyId, projectId, subscribe, latest])
  return { isConnected }
}
