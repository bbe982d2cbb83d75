/** Colleagues who are at work come to calls by themselves, so that nobody who tries one stays alone in it. */
import { Colleague } from '@practice/media-room/colleague'

import { anchorAudience, enterJam, mediaRooms, transcribe } from './jams'
import type { StoredJam } from './jams'
import { accountOf } from '../people/people'
import type { World } from '../world'

const ARRIVAL_MS = 2500
const SPEECH_MS = 2500

/** Has somebody take part for whom nobody has signed in. */
export function playColleague(world: World, jam: StoredJam, userId: string): Colleague {
  jam.played.add(userId)
  const room = mediaRooms(world).open(jam.sfu_room_name)
  const look = [...world.accounts.keys()].indexOf(userId)
  const colleague = new Colleague(room, userId, accountOf(world, userId).name, look)
  room.add(colleague)
  enterJam(world, jam, userId)
  return colleague
}

export async function keepCompany(world: World, jam: StoredJam): Promise<void> {
  const { signal } = jam.over
  for (const userId of anchorAudience(world, jam).filter((id) => world.atWork.has(id))) {
    await world.pause(ARRIVAL_MS, signal).catch(() => {})
    if (signal.aborted) return
    if (jam.participants.some((one) => one.user_id === userId)) continue
    const colleague = playColleague(world, jam, userId)
    await world.pause(ARRIVAL_MS, signal).catch(() => {})
    if (signal.aborted) return
    const host = accountOf(world, jam.started_by).name.split(' ', 1)[0]
    colleague.speak(SPEECH_MS)
    transcribe(world, userId, `Hi ${host}! I can see and hear you.`)
  }
}
