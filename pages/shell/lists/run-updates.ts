/*
 * Turns the run events of a workspace into cache invalidations. A pure function maps the kind and
 * parent of a run to query keys, and the hook listens for events and invalidates each key that it
 * gets back.
 */
import { queryClient } from '@/core/query/query-cache'
import type { QueryKey } from '@/core/query/query-engine'
import { queryKeys } from '@/core/query/query-keys'
import { useCompanyEvents } from '@/core/realtime/company-events'
import type { CompanyEvents } from '@/core/realtime/event-frames'

interface Invalidation {
  queryKey: QueryKey
  /**
   * Set for the keys of whole lists: `['schedules', 'W']` is also the beginning of `['schedules',
   * 'W', 'P', 'runs']`, so a match by prefix would reach the runs of every schedule.
   */
  exact?: boolean
}

/** The cached reads that a run of a flow or a schedule has made outdated. */
export function runUpdatedInvalidations(
  { parent_id: parent, kind }: Partial<CompanyEvents['onRunUpdated']>,
  companyId: string,
): Invalidation[] {
  // The fields are optional, so this covers a missing parent as well as an empty one.
  if (!parent) return []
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
  useCompanyEvents({
    companyId,
    onRunUpdated: (run) => {
      for (const invalidation of runUpdatedInvalidations(run, companyId!))
        void queryClient.invalidateQueries(invalidation)
    },
  })
}
