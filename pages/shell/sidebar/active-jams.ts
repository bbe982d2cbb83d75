import { useMemo } from 'react'
import { useWorkspaceQuery } from '@/core/data/workspace-query'
import { jamsApi } from '@/core/endpoints/jams'
import { queryKeys } from '@/core/query/query-keys'
import type { Jam } from '@/core/records'

/** How many take part in each running call, by the id of its channel or direct message. */
function useActiveJams(kind: Jam['anchor_type']): ReadonlyMap<string, number> {
  const { data: jams } = useWorkspaceQuery({ queryKey: queryKeys.jams.active, queryFn: jamsApi.listActive })
  return useMemo(() => {
    const ofKind = jams?.filter((jam) => jam.anchor_type === kind && jam.status === 'active') ?? []
    return new Map(ofKind.map((jam) => [jam.anchor_id, jam.participant_count ?? 0]))
  }, [jams, kind])
}

export const useActiveTopicJams = () => useActiveJams('topic')
export const useActiveDmJams = () => useActiveJams('dm')
