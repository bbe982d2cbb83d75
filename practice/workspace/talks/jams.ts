/** Calls in channels and direct messages: who is in them, who rings, who waits at the door. */
import { randomBytes } from 'node:crypto'

import type { JamJoinRequest, JamTranscriptSegment } from '@/core/endpoints/jams'
import type { Jam } from '@/core/records'
import { type Claims, MediaRooms } from '@practice/media-room/server'
import { signToken } from '@practice/signed-token'

import { found, Refusal, withId } from '../http/call'
import type { CallContext } from '../http/call'
import type { Conversation } from './conversation-records'
import { addMessage, audienceOf } from './conversations'
import { pick } from '../fields'
import { accountOf, ownRecords } from '../people/people'
import { isoNow, newId, worldPart } from '../world'
import type { Frame, World } from '../world'

export interface JoinRequest extends JamJoinRequest {
  /** None for a guest. */
  user_id: string | null
}

export interface StoredJam extends Jam {
  join_token: string
  /** Everyone who was ever in the call, and those who were called and didn't come. */
  joined: Set<string>
  missed: Set<string>
  /** Those in it for whom nobody has signed in. */
  played: Set<string>
  over: AbortController
  requests: JoinRequest[]
  transcript: JamTranscriptSegment[]
}

const jams = worldPart(() => new Map<string, StoredJam>())

const TICKET_SECONDS = 6 * 3600
const mediaSecret = worldPart(() => randomBytes(32))

/** Where the people of a call see and hear each other. */
export const mediaRooms = worldPart(
  (world) =>
    new MediaRooms(mediaSecret(world), {
      onEntered(room, identity) {
        const jam = jamOfRoom(world, room.name)
        const isListed = jam?.participants.some((one) => one.user_id === identity)
        // Back after a lost connection for which they were counted as gone.
        if (jam?.joined.has(identity) && !isListed) enterJam(world, jam, identity)
      },
      onLeft(room, identity) {
        const jam = jamOfRoom(world, room.name)
        if (jam) leaveJam(world, jam, identity)
      },
      onMediaChanged(room, { identity, sends }) {
        const jam = jamOfRoom(world, room.name)
        const own = jam?.participants.find((one) => one.user_id === identity)
        if (!jam || !own || own.audio_enabled === sends.audio) return
        own.audio_enabled = sends.audio
        announceJam(world, jam)
      },
    }),
)

const jamOfRoom = (world: World, name: string) => activeJams(world).find((jam) => jam.sfu_room_name === name)

/** A ticket for the call's media room. */
export function mediaToken(world: World, jam: StoredJam, identity: string, name: string): string {
  const claims: Claims = { sub: identity, name, video: { room: jam.sfu_room_name } }
  return signToken(mediaSecret(world), { ...claims, exp: Math.floor(Date.now() / 1000) + TICKET_SECONDS })
}

export const activeJams = (world: World): StoredJam[] =>
  [...jams(world).values()].filter((jam) => jam.status === 'active')

export const jamIn = (world: World, anchor: Conversation): StoredJam | null =>
  activeJams(world).find((jam) => jam.anchor_id === anchor.id) ?? null

export const requireJam = (context: CallContext): StoredJam =>
  withId(ownRecords(context, jams(context.world)), context.params.id, 'call')

export const requireJamByLink = (world: World, token: string | undefined): StoredJam =>
  found(
    [...jams(world).values()].find((one) => one.join_token === token),
    'This call link is not valid.',
  )

/** The people of the conversation in which the call takes place. */
export function anchorAudience(world: World, jam: StoredJam): string[] {
  const anchor = world.conversations.get(jam.anchor_id)
  return anchor ? audienceOf(world, anchor) : []
}

export function startJam(world: World, anchor: Conversation, userId: string): StoredJam {
  const now = isoNow(world)
  const id = newId()
  const jam: StoredJam = {
    id,
    company_id: anchor.company_id,
    anchor_type: anchor.kind === 'dm' ? 'dm' : 'topic',
    anchor_id: anchor.id,
    status: 'active',
    started_by: userId,
    started_at: now,
    created_at: now,
    participant_count: 0,
    participants: [],
    sfu_provider: 'livekit',
    sfu_room_name: `jam-${id}`,
    join_token: newId(),
    joined: new Set(),
    missed: new Set(),
    played: new Set(),
    over: new AbortController(),
    requests: [],
    transcript: [],
  }
  jams(world).set(id, jam)
  return jam
}

/** To a channel's people on the company channel, to those of a direct message on their own. */
function announceJam(world: World, jam: StoredJam, fields: object = {}): void {
  const present = ['anchor_type', 'anchor_id', 'status', 'started_by', 'started_at'] as const
  const frame: Frame = {
    type: 'jam_update',
    jam_id: jam.id,
    ...pick(jam, ...present, 'participant_count', 'participants'),
    ...fields,
  }
  const audience = anchorAudience(world, jam)
  if (jam.anchor_type === 'topic') world.announce.toCompany(jam.company_id, frame, audience)
  else for (const userId of audience) world.announce.toUser(jam.company_id, userId, frame)
}

function setParticipants(jam: StoredJam, participants: Jam['participants']): void {
  jam.participants = participants
  jam.participant_count = participants.length
}

export function enterJam(world: World, jam: StoredJam, userId: string): void {
  if (jam.status !== 'active') throw new Refusal(409, 'This call has ended.')
  const { name, profile_image_url } = accountOf(world, userId)
  const others = jam.participants.filter((one) => one.user_id !== userId)
  const role = userId === jam.started_by ? 'host' : 'participant'
  const member = { user_id: userId, name, profile_image_url, role, audio_enabled: jam.played.has(userId) }
  setParticipants(jam, [...others, member])
  jam.joined.add(userId)
  jam.missed.delete(userId)
  announceJam(world, jam)
}

/** The last one to leave ends the call. */
export function leaveJam(world: World, jam: StoredJam, userId: string): void {
  if (!jam.participants.some((one) => one.user_id === userId)) return
  setParticipants(
    jam,
    jam.participants.filter((one) => one.user_id !== userId),
  )
  // Played colleagues don't stay among themselves, unless they have begun the call.
  const goesOn = jam.participants.some(
    (one) => jam.played.has(jam.started_by) || !jam.played.has(one.user_id),
  )
  if (!goesOn) endJam(world, jam, userId)
  else announceJam(world, jam, { left_by: userId })
}

/** Ends the call for everyone and leaves a record of it in the conversation. */
export function endJam(world: World, jam: StoredJam, userId: string): void {
  if (jam.status !== 'active') return
  jam.status = 'ended'
  jam.over.abort()
  for (const request of jam.requests.filter((one) => one.status === 'pending')) {
    request.status = 'denied'
    announceJoinRequest(world, jam, request)
  }
  setParticipants(jam, [])
  mediaRooms(world).close(jam.sfu_room_name)
  announceJam(world, jam, { left_by: userId })
  const anchor = world.conversations.get(jam.anchor_id)
  if (!anchor) return
  const record = {
    jam_id: jam.id,
    started_by: jam.started_by,
    participants: [...jam.joined],
    missed: [...jam.missed],
    duration_sec: Math.round((world.now().getTime() - Date.parse(jam.started_at)) / 1000),
  }
  addMessage(world, anchor, { role: 'assistant', content: `<!-- jam-record:${JSON.stringify(record)} -->` })
}

/** Writes down what somebody says in a call, as its media room would have heard it. */
export function transcribe(world: World, userId: string, words: string): void {
  const jam = activeJams(world).find((one) => one.participants.some(({ user_id }) => user_id === userId))
  if (!jam) throw new Refusal(409, 'This person is in no call.')
  const segment: JamTranscriptSegment = {
    id: newId(),
    participant_user_id: userId,
    participant_name: accountOf(world, userId).name,
    text: words,
    is_final: true,
    spoken_at: isoNow(world),
  }
  jam.transcript.push(segment)
  const frame = { type: 'jam_transcript', jam_id: jam.id, ...segment }
  world.announce.toCompany(jam.company_id, frame, anchorAudience(world, jam))
}

/** Shows a change at the door to those inside and, for a member, to the one who waits. */
export function announceJoinRequest(world: World, jam: StoredJam, request: JoinRequest): void {
  const { id: request_id, status, user_id } = request
  const frame = { type: 'jam_join_request', jam_id: jam.id, request_id, status }
  const listeners = new Set(jam.participants.map((one) => one.user_id))
  if (user_id) listeners.add(user_id)
  for (const userId of listeners) world.announce.toUser(jam.company_id, userId, frame)
}
