import { useEffect } from 'react'
import { useLatest } from '../use-latest'
import {
  callBack,
  type JamDeclinedEvent,
  type JamRingEvent,
  type JamUpdateEvent,
  type ProjectAddedEvent,
  type ProjectRemovedEvent,
  type ThreadEvent,
  type TopicAddedEvent,
  type TopicRemovedEvent,
} from './event-frames'
import { useWebSocket } from './web-socket-provider'

export interface UserEventOptions {
  companyId: string | null | undefined
  enabled?: boolean
  onProjectAdded?: (event: ProjectAddedEvent) => void
  onProjectRemoved?: (event: ProjectRemovedEvent) => void
  onThreadAdded?: (event: ThreadEvent) => void
  onTopicAdded?: (event: TopicAddedEvent) => void
  onTopicRemoved?: (event: TopicRemovedEvent) => void
  onJamUpdate?: (event: JamUpdateEvent) => void
  onJamDeclined?: (event: JamDeclinedEvent) => void
  onJamRing?: (event: JamRingEvent) => void
}

const CALLBACKS = {
  project_added: 'onProjectAdded',
  project_removed: 'onProjectRemoved',
  thread_added: 'onThreadAdded',
  topic_added: 'onTopicAdded',
  topic_removed: 'onTopicRemoved',
  jam_update: 'onJamUpdate',
  jam_declined: 'onJamDeclined',
  jam_ring: 'onJamRing',
} as const

/** Tells a screen what appears or vanishes for the signed-in user, and which calls ring. */
export function useUserEvents(options: UserEventOptions): void {
  const { companyId, enabled = true } = options
  const { subscribeUserEvents } = useWebSocket()
  const latest = useLatest(options)
  useEffect(() => {
    if (!enabled || !companyId) return undefined
    return subscribeUserEvents((_text, frame) => callBack(frame, latest(), CALLBACKS))
  }, [enabled, companyId, subscribeUserEvents, latest])
}
