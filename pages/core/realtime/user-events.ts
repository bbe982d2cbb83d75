import { useEffect } from 'react'
import { useLatest } from '../use-latest'
import { callerOf, type EventCallbacks, type UserEvents } from './event-frames'
import { useWebSocket } from './web-socket-provider'

interface UserEventOptions extends EventCallbacks<UserEvents> {
  companyId: string | null | undefined
  enabled?: boolean
}

const FRAME_TYPES: Record<keyof UserEvents, string> = {
  onProjectAdded: 'project_added',
  onProjectRemoved: 'project_removed',
  onThreadAdded: 'thread_added',
  onTopicAdded: 'topic_added',
  onTopicRemoved: 'topic_removed',
  onDmAdded: 'dm_added',
  onJamUpdate: 'jam_update',
  onJamDeclined: 'jam_declined',
  onJamRing: 'jam_ring',
  onAgentActive: 'agent_active',
  onChromeExecutorStatus: 'chrome_executor_status',
}

const callBack = callerOf<UserEvents>(FRAME_TYPES)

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
