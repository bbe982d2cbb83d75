import { useEffect } from 'react'
import { useLatest } from '../use-latest'
import { callerOf, type CompanyEvents, type EventCallbacks } from './event-frames'
import type { RealtimeListener } from './socket-registry'
import { useWebSocket } from './web-socket-provider'

interface CompanyEventOptions extends EventCallbacks<CompanyEvents> {
  companyId: string | null | undefined
  /** Also listens to what concerns this project alone. */
  projectId?: string | null
  enabled?: boolean
}

const FRAME_TYPES: Record<keyof CompanyEvents, string> = {
  onThreadActivity: 'thread_activity',
  onThreadRead: 'thread_read',
  onThreadRenamed: 'thread_renamed',
  onThreadCreated: 'thread_created',
  onThreadArchived: 'thread_archived',
  onThreadRestored: 'thread_restored',
  onThreadPendingApproval: 'thread_pending_approval',
  onJamUpdate: 'jam_update',
  onJamTranscript: 'jam_transcript',
  onRunUpdated: 'run_updated',
  onAgentActive: 'agent_active',
}

const callBack = callerOf<CompanyEvents>(FRAME_TYPES)

/** Tells a screen what happens in its workspace. New callbacks cost no subscription. */
export function useCompanyEvents(options: CompanyEventOptions): { isConnected: boolean } {
  const { companyId, projectId, enabled = true } = options
  const { subscribe, isConnected } = useWebSocket()
  const latest = useLatest(options)
  useEffect(() => {
    if (!enabled || !companyId) return undefined
    const listener: RealtimeListener = (_text, frame) => callBack(frame, latest())
    const removals = (projectId ? [projectId, ''] : ['']).map((key) => subscribe('company', key, listener))
    return () => {
      for (const remove of removals) remove()
    }
  }, [enabled, companyId, projectId, subscribe, latest])
  return { isConnected }
}
