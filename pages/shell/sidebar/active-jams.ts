import { useMemo } from 'react'
import { noteJamUpdate } from '@/core/data/jams'
import { useWorkspaceQuery } from '@/core/data/workspace-query'
import { jamsApi } from '@/core/endpoints/jams'
import { queryKeys } from '@/core/query/query-keys'
import { useCompanyEvents } from '@/core/realtime/company-events'
import type { JamUpdateEvent } from '@/core/realtime/event-frames'
import { useUserEvents } from '@/core/realtime/user-events'
import type { Jam } from '@/core/records'

/** How many take part in each running call, by the id of its channel or direct message. */
export type ActiveJams = ReadonlyMap<string, number>

function useActiveJams(kind: Jam['anchor_type']): ActiveJams {
  const { data: jams, companyId } = useWorkspaceQuery({
    queryKey: queryKeys.jams.active,
    queryFn: jamsApi.listActive,
  })
  const onJamUpdate = (update: JamUpdateEvent) => noteJamUpdate(companyId, update)
  useCompanyEvents({ companyId, onJamUpdate })
  // Only those who take part in a direct message hear of its calls.
  useUserEvents({ companyId, enabled: kind === 'dm', onJamUpdate })
  return useMemo(() => {
    const ofKind = jams?.filter((jam) => jam.anchor_type === kind && jam.status === 'active') ?? []
    return new Map(ofKind.map((jam) => [jam.anchor_id, jam.participant_count ?? 0]))
  }, [jams, kind])
}

export const useActiveTopicJams = () => useActiveJams('topic')
export const useActiveDmJams = () => useActiveJams('dm')
