/*
 * Starts, joins and steers calls, and handles the requests of people who wait to be let in.
 * Answers that open a call are checked for a media room before they resolve, so a caller never
 * receives a session without a url and token. Members go through joined, which also runs the jam
 * through soundJam; guests go through withRoom alone and use the public helpers, which send no
 * account token. A guest asks with the link's token, looks up the request by its id, and mints a
 * media token with the same pair.
 */
import { isFilledText } from '../json-record'
import type { Jam } from '../records'
import { soundJam } from '../sound-records'
import { at, free, get, listed, patch, post, publicGet, publicPost, query } from './operation'

/** A call together with what its room needs to reach the media service. */
export interface JamJoinSession {
  jam: Jam
  /**
   * Both texts must be filled: withRoom rejects the session otherwise.
   */
  livekit: { url: string; token: string }
}

export interface JamLink {
  jam_id: string
  status: string
  is_member: boolean
  anchor_type: Jam['anchor_type']
  anchor_id: string
}

type JoinRequestStatus = 'pending' | 'admitted' | 'denied'

/** Somebody who waits to be let in: a member, or a guest who gave a name and an address. */
export interface JamJoinRequest {
  id: string
  status: JoinRequestStatus
  display_name?: string | null
  guest_name?: string | null
  guest_email?: string | null
  profile_image_url?: string | null
}

export interface GuestJoinRequest {
  request_id: string
  status: JoinRequestStatus
}

export interface JamTranscriptSegment {
  id: string
  participant_user_id: string
  participant_name: string
  text: string
  is_final: boolean
  spoken_at: string
}

/**
 * Sent as the request body as it is; the calls that take it default to an empty object, so a body
 * goes out even when nothing is chosen.
 */
interface JoinOptions {
  video?: boolean
}

/**
 * Turns the undefined of soundJam.one into null, so the lookups for a topic or a direct message
 * have a single value for "no call here".
 */
const running = (jam: unknown): Jam | null => soundJam.one(jam) ?? null

/** Whoever is let into a call, but not told where it takes place, is in none. */
function withRoom<Session extends Pick<JamJoinSession, 'livekit'>>(session: Session): Session {
  const { url, token } = session.livekit
  // Throwing inside then rejects the promise of the join, so the caller's error path runs instead
  // of a connection attempt with an empty address or token.
  if (!isFilledText(url) || !isFilledText(token)) throw new TypeError('The answer names no media room.')
  return session
}

/**
 * The room is checked first, so an answer without one fails before its jam is looked at. The jam
 * is set after the spread and therefore replaces the raw one.
 */
const joined = (session: JamJoinSession): JamJoinSession => ({
  ...withRoom(session),
  jam: soundJam.answered(session.jam),
})

export const jamsApi = {
  listActive: () => get(at`/jams/active`).then(soundJam.list),
  getTopicJam: (topicId: string) => get(at`/topics/${topicId}/jam`).then(running),
  startOrJoinTopic: (topicId: string, options: JoinOptions = {}) =>
    post<JamJoinSession>(at`/topics/${topicId}/jam`, options).then(joined),
  getDMJam: (dmId: string) => get(at`/dms/${dmId}/jam`).then(running),
  startOrJoinDM: (dmId: string, options: JoinOptions = {}) =>
    post<JamJoinSession>(at`/dms/${dmId}/jam`, options).then(joined),

  join: (jamId: string, options: JoinOptions = {}) =>
    post<JamJoinSession>(at`/jams/${jamId}/join`, options).then(joined),
  leave: (jamId: string) => post(at`/jams/${jamId}/leave`),
  end: (jamId: string) => post(at`/jams/${jamId}/end`),
  decline: (jamId: string) => post(at`/jams/${jamId}/decline`),
  missed: (jamId: string) => post(at`/jams/${jamId}/missed`),
  ring: (jamId: string, userIds: string[]) => post(at`/jams/${jamId}/ring`, { user_ids: userIds }),
  updateMediaState: (jamId: string, state: Record<string, unknown>) =>
    patch(at`/jams/${jamId}/media-state`, state),
  // Zero and negative limits leave the parameter out: the default sends no query, while 50 sends
  // "?limit=50".
  getTranscript: (jamId: string, { limit = 0 }: { limit?: number } = {}) =>
    listed(
      get<JamTranscriptSegment[]>(
        at`/jams/${jamId}/transcript`,
        query({ limit: limit > 0 ? limit : undefined }),
      ),
    ),

  // The token isn't one of the backend's ids, so it needs free: "a/b" becomes "a%2Fb", where a
  // bare value would be refused as not found.
  resolveLink: (token: string) => get<JamLink>(at`/jams/link/${free(token)}`),
  requestJoin: (jamId: string) => post<JamJoinRequest>(at`/jams/${jamId}/join-requests`),
  getJoinRequest: (jamId: string, requestId: string) =>
    get<JamJoinRequest>(at`/jams/${jamId}/join-requests/${requestId}`),
  listJoinRequests: (jamId: string) => listed(get<JamJoinRequest[]>(at`/jams/${jamId}/join-requests`)),
  // Both outcomes use this call; a refusal is sent explicitly as admit: false.
  decideJoinRequest: (jamId: string, requestId: string, admit: boolean) =>
    post(at`/jams/${jamId}/join-requests/${requestId}/decide`, { admit }),

  // The guest's side of a call link, without an account
  guestRequestJoin: (token: string, name: string, email: string) =>
    publicPost<GuestJoinRequest>(at`/public/jams/link/${free(token)}/requests`, { name, email }),
  guestGetRequest: (token: string, requestId: string) =>
    publicGet<GuestJoinRequest>(at`/public/jams/link/${free(token)}/requests/${requestId}`),
  // Uses withRoom and not joined, because this answer holds a jam_id in place of the jam that
  // joined would pass to soundJam.
  guestMintToken: (token: string, requestId: string) =>
    publicPost<Omit<JamJoinSession, 'jam'> & { jam_id: string }>(
      at`/public/jams/link/${free(token)}/requests/${requestId}/token`,
    ).then(withRoom),
}
