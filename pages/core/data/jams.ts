/** The running calls as the cache keeps them: the workspace's list, and the call of each conversation that is open. */
import { deepEqual } from '../deep-equal'
import { queryClient } from '../query/query-cache'
import { queryKeys } from '../query/query-keys'
import type { JamUpdateEvent } from '../realtime/event-frames'
import type { Jam } from '../records'

/** The call after something has happened to it; null when it is over. */
function jamAfterUpdate(jam: Jam | null, update: JamUpdateEvent): Jam | null {
  if (update.status !== 'active') return null
  const { jam_id: id = jam?.id, left_by: _leftBy, ...fields } = update
  const room = jam ?? { sfu_provider: 'livekit', sfu_room_name: '', created_at: update.started_at ?? '' }
  const changed = { ...room, ...fields, id } as Jam
  return deepEqual(jam, changed) ? jam : changed
}

/** The running calls after something has happened to one: a conversation has one at a time. */
function jamsAfterUpdate(jams: Jam[], update: JamUpdateEvent): Jam[] {
  const isIts = ({ anchor_type, anchor_id }: Jam) =>
    anchor_type === update.anchor_type && anchor_id === update.anchor_id
  const known = jams.find(isIts) ?? null
  const jam = jamAfterUpdate(known, update)
  if (jam === known) return jams
  const others = jams.filter((one) => !isIts(one))
  return jam ? [...others, jam] : others
}

/** Whoever hears of a call notes it. The same news may be noted more than once. */
export function noteJamUpdate(companyId: string | null | undefined, update: JamUpdateEvent): void {
  const { anchor_type: kind, anchor_id: id } = update
  if (!companyId || !kind || !id) return
  queryClient.patch(queryKeys.jams.active(companyId), (jams) => jamsAfterUpdate(jams, update))
  queryClient.patch(queryKeys.jams.running(companyId, kind, id), (running) => {
    const jam = jamAfterUpdate(running.jam, update)
    return jam === running.jam ? running : { jam }
  })
}
