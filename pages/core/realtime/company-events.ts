import { useEffect } from 'react'
import { useLatest } from '../use-latest'
import {
  callBack,
  type JamTranscriptEvent,
  type JamUpdateEvent,
  type ThreadActivityEvent,
  type ThreadEvent,
  type ThreadPendingApprovalEvent,
  type ThreadReadEvent,
  type ThreadRenamedEvent,
} from './event-frames'
import type { RealtimeListener } from './socket-registry'
import { useWebSocket } from './web-socket-provider'

export interface CompanyEventOptions {
  companyId: string | null | undefined
  /** Also listens to what concerns this project alone. */
  projectId?: string | null
  enabled?: boolean
  onThreadActivity?: (event: ThreadActivityEvent) => void
  onThreadRead?: (event: ThreadReadEvent) => void
  onThreadRenamed?: (event: ThreadRenamedEvent) => void
  onThreadCreated?: (event: ThreadEvent) => void
  onThreadArchived?: (event: ThreadEvent) => void
  onThreadRestored?: (event: ThreadEvent) => void
  onThreadPendingApproval?: (event: ThreadPendingApprovalEvent) => void
  onJamUpdate?: (event: JamUpdateEvent) => void
  onJamTranscript?: (event: JamTranscriptEvent) => void
}

const CALLBACKS = {
  thread_activity: 'onThreadActivity',
  thread_read: 'onThreadRead',
  thread_renamed: 'onThreadRenamed',
  thread_created: 'onThreadCreated',
  thread_archived: 'onThreadArchived',
  thread_restored: 'onThreadRestored',
  thread_pending_approval: 'onThreadPendingApproval',
  jam_update: 'onJamUpdate',
  jam_transcript: 'onJamTranscript',
} as const

/** Tells a screen what happens to the threads and calls of its workspace. New callbacks cost no subscription. */
export function useCompanyEvents(options: CompanyEventOptions): { isConnected: boolean } {
  const { companyId, projectId, enabled = true } = options
  const { subscribe, isConnected } = useWebSocket()
  const latest = useLatest(options)
  useEffect(() => {
    if (!enabled || !companyId) return undefined
    const listener: RealtimeListener = (_text, frame) => callBack(frame, latest(), CALLBACKS)
    const removals = (projectId ? [projectId, ''] : ['']).map((key) => subscribe('company', key, listener))
    return () => {
      for (const remove of removals) remove()
    }
  }, [enabled, companyId, projectId, subscribe, latest])
  return { isConnected }
}
