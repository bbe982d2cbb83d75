import { useEffect, useRef, useState } from 'react'
import { isAbortError } from '@/core/api/errors'
import { jamsApi } from '@/core/endpoints/jams'
import { queryClient } from '@/core/query/query-cache'
import { queryKeys } from '@/core/query/query-keys'
import { useCompanyEvents } from '@/core/realtime/company-events'
import type { JamUpdateEvent } from '@/core/realtime/event-frames'
import { useUserEvents } from '@/core/realtime/user-events'
import type { Jam } from '@/core/records'
import { isCurrent, useLoadTarget } from '@/workspace/lists/load-target'

/** How many take part in each running call, by the id of its channel or direct message. */
export type ActiveJams = ReadonlyMap<string, number>

const NO_JAMS: ActiveJams = new Map()

/** The calls of one kind after something has happened to a call. */
export function afterJamUpdate(
  jams: ActiveJams,
  kind: Jam['anchor_type'],
  { anchor_type, anchor_id, status, participant_count = 0 }: JamUpdateEvent,
): ActiveJams {
  if (anchor_type !== kind || !anchor_id) return jams
  const count = status === 'active' ? participant_count : undefined
  if (jams.get(anchor_id) === count) return jams
  const others = [...jams].filter(([id]) => id !== anchor_id)
  return new Map(count === undefined ? others : [...others, [anchor_id, count]])
}

const activeJams = (all: readonly (Jam | JamUpdateEvent)[], kind: Jam['anchor_type']): ActiveJams =>
  all.reduce<ActiveJams>((jams, jam) => afterJamUpdate(jams, kind, jam), NO_JAMS)

function useActiveJams(kind: Jam['anchor_type']): ActiveJams {
  const [jams, setJams] = useState(NO_JAMS)
  const target = useLoadTarget()
  const companyId = target?.companyId
  /** The last one of each call since the list was asked for, which may not know of it. */
  const updates = useRef(new Map<string | undefined, JamUpdateEvent>())

  useEffect(() => {
    if (!target) return
    updates.current.clear()
    // One answer has both kinds, so the two who ask at the same time share it.
    const queryKey = queryKeys.jams.active(target.companyId)
    queryClient.fetchQuery({ queryKey, queryFn: jamsApi.listActive }).then(
      (all) => isCurrent(target) && setJams(activeJams([...all, ...updates.current.values()], kind)),
      (error: unknown) => {
        if (!isAbortError(error)) console.warn('[Dashboard] Failed to load active calls:', error)
      },
    )
  }, [target, kind])
  useEffect(() => (companyId ? () => setJams(NO_JAMS) : undefined), [companyId])

  const onJamUpdate = (update: JamUpdateEvent) => {
    updates.current.set(update.anchor_id, update)
    setJams((jams) => afterJamUpdate(jams, kind, update))
  }
  useCompanyEvents({ companyId, onJamUpdate })
  // Only those who take part in a direct message hear of its calls.
  useUserEvents({ companyId, enabled: kind === 'dm', onJamUpdate })
  return jams
}

export const useActiveTopicJams = () => useActiveJams('topic')
export const useActiveDmJams = () => useActiveJams('dm')
