import { useEffect } from 'react'
import { queryClient } from '@/core/query/query-cache'
import type { QueryKey } from '@/core/query/query-engine'
import { queryKeys } from '@/core/query/query-keys'
import type { RealtimeFrame } from '@/core/realtime/frame-routes'
import { useWebSocket } from '@/core/realtime/web-socket-provider'

interface Invalidation {
  queryKey: QueryKey
  exact?: boolean
}

/** The cached reads that a run of a flow or a schedule has made outdated. */
export function runUpdatedInvalidations(frame: RealtimeFrame, companyId: string): Invalidation[] {
  const { type, company_id, parent_id: parent, kind } = frame
  if (type !== 'run_updated' || company_id !== companyId || typeof parent !== 'string' || !parent) return []
  if (kind === 'flow') {
    return [
      { queryKey: queryKeys.flows.runs(companyId, parent) },
      { queryKey: queryKeys.flows.all(companyId), exact: true },
    ]
  }
  if (kind === 'schedule') {
    return [
      { queryKey: queryKeys.schedules.runs(companyId, parent) },
      { queryKey: ['schedule-run', parent] },
      { queryKey: queryKeys.schedules.all(companyId), exact: true },
    ]
  }
  return []
}

export function useRunUpdatedInvalidation(companyId: string | null): void {
  const { subscribe } = useWebSocket()
  useEffect(() => {
    if (!companyId) return undefined
    return subscribe('company', '', (_text, frame) => {
      for (const invalidation of runUpdatedInvalidations(frame, companyId))
        void queryClient.invalidateQueries(invalidation)
    })
  }, [companyId, subscribe])
}
