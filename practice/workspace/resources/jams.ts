/*
 * Routes for calls that are anchored in a topic or a direct message. Members of the anchoring
 * conversation may join directly; other users and guests from outside file a request, which
 * somebody in the call decides. Whoever gets in receives the address of the media room and a token
 * for it. Requests, missed users and the transcript are kept on the stored call, and changes that
 * others should see are announced or sent as news.
 */
import type {
  GuestJoinRequest,
  JamJoinRequest,
  JamJoinSession,
  JamLink,
  JamTranscriptSegment,
} from '@/core/endpoints/jams'
import type { Jam } from '@/core/records'

import { found, get, post, publicGet, publicPost, Refusal, Reply, text, texts } from '../http/call'
import type { CallContext } from '../http/call'
import { keepCompany } from '../talks/call-company'
import { requireConversation } from '../talks/conversations'
import {
  activeJams,
  anchorAudience,
  announceJoinRequest,
  endJam,
  enterJam,
  jamIn,
  leaveJam,
  mediaToken,
  requireJam,
  requireJamByLink,
  startJam,
} from '../talks/jams'
import type { JoinRequest, StoredJam } from '../talks/jams'
import { omit } from '../fields'
import { notifyOfJam } from '../talks/news'
import { accountOf, memberOf } from '../people/people'
import { newId } from '../world'

/**
 * The left-out fields are the service's own state. Requests and transcript have routes of their
 * own with their own checks, so they must not slip out with the call.
 */
const recordOf = (jam: StoredJam) => omit(jam, 'joined', 'missed', 'played', 'over', 'requests', 'transcript')

/** Where the media room is, and a ticket for it. */
const livekit = ({ world, headers }: CallContext, jam: StoredJam, identity: string, name: string) => ({
  url: `ws://${headers.host}/api/media`,
  token: mediaToken(world, jam, identity, name),
})

/**
 * Starting and joining both end here. The caller is entered before the record is made, so that the
 * answer is built from the call as it stands afterwards.
 */
function join(context: CallContext, jam: StoredJam) {
  jam.played.delete(context.userId)
  enterJam(context.world, jam, context.userId)
  const { name } = accountOf(context.world, context.userId)
  return { jam: recordOf(jam), livekit: livekit(context, jam, context.userId, name) }
}

const isMember = ({ world, userId }: CallContext, jam: StoredJam) =>
  anchorAudience(world, jam).includes(userId)

/** A call that the caller may take part in: one of their conversations, or one whose people have let them in. */
function requireOpenJam(context: CallContext): StoredJam {
  const jam = requireJam(context)
  // Admission is tied to the user id on the request. Requests of guests carry null there and so
  // never open this path.
  const isAdmitted = jam.requests.some((one) => one.user_id === context.userId && one.status === 'admitted')
  if (!isMember(context, jam) && !isAdmitted)
    throw new Refusal(403, 'Somebody in the call has to let you in.')
  return jam
}

const absentees = ({ world, userId }: CallContext, jam: StoredJam) =>
  anchorAudience(world, jam).filter((id) => id !== userId)

/**
 * Builds the same pair of routes for each kind: 'topic' gives /topics/:id/jam and 'dm' gives
 * /dms/:id/jam. The kind is also passed to the lookup, so the id of a direct message is not
 * accepted under /topics.
 */
const anchored = (kind: 'topic' | 'dm') => [
  get<Jam | null>(`/${kind}s/:id/jam`, (context) => {
    const jam = jamIn(context.world, requireConversation(context, context.params.id, [kind]))
    return jam && recordOf(jam)
  }),
  post<JamJoinSession>(`/${kind}s/:id/jam`, (context) => {
    const anchor = requireConversation(context, context.params.id, [kind])
    const running = jamIn(context.world, anchor)
    // Starting is the same as joining when a call is already running there, so two people who
    // press the button one after the other meet in one call.
    const jam = running ?? startJam(context.world, anchor, context.userId)
    const session = join(context, jam)
    // Notices and company belong to a new call only; otherwise each later joiner would set them
    // off again.
    if (!running) {
      // In a direct message it rings, and whoever misses it hears of it then.
      if (kind === 'topic') notifyOfJam(context.world, jam, absentees(context, jam))
      // Not awaited, so the caller gets the session without waiting for this to finish.
      void keepCompany(context.world, jam)
    }
    return session
  }),
]

function addRequest(
  context: CallContext,
  jam: StoredJam,
  given: Omit<JoinRequest, 'id' | 'status'>,
): JoinRequest {
  // Requests by users and by guests both come through here, so neither can ask to join a call that
  // is over.
  if (jam.status !== 'active') throw new Refusal(409, 'This call has ended.')
  const request: JoinRequest = { id: newId(), status: 'pending', ...given }
  jam.requests.push(request)
  announceJoinRequest(context.world, jam, request)
  return request
}

const requireRequest = ({ requests }: StoredJam, id: string | undefined): JoinRequest =>
  found(
    requests.find((one) => one.id === id),
    'Nobody waits under this number.',
  )

/**
 * A guest gets back only the number and status of the request, not the name or address given with
 * it.
 */
const guestRecord = ({ id, status }: JoinRequest) => ({ request_id: id, status })

export const jams = [
  ...anchored('topic'),
  ...anchored('dm'),

  get<Jam[]>('/jams/active', (context) =>
    activeJams(context.world)
      .filter((jam) => jam.company_id === context.companyId && isMember(context, jam))
      .map(recordOf),
  ),

  get<JamLink>('/jams/link/:token', (context) => {
    // Whoever is signed in and holds the link may see this much without being a member. The field
    // is_member tells whether joining works directly through the conversation.
    const jam = requireJamByLink(context.world, context.params.token)
    const { id: jam_id, status, anchor_type, anchor_id } = jam
    return { jam_id, status, is_member: isMember(context, jam), anchor_type, anchor_id }
  }),

  post<JamJoinSession>('/jams/:id/join', (context) => join(context, requireOpenJam(context))),
  post('/jams/:id/leave', (context) => leaveJam(context.world, requireJam(context), context.userId)),
  post('/jams/:id/end', (context) => {
    const jam = requireJam(context)
    if (jam.started_by !== context.userId)
      throw new Refusal(403, 'Only the one who started the call can end it.')
    endJam(context.world, jam, context.userId)
  }),
  post('/jams/:id/decline', (context) => {
    const { world, userId } = context
    const { id: jam_id, company_id, started_by, missed } = requireJam(context)
    // Marking the caller as missed here keeps a later report to the missed route from sending a
    // notice about a call they turned down.
    missed.add(userId)
    const frame = {
      type: 'jam_declined',
      jam_id,
      declined_by: userId,
      declined_by_name: accountOf(world, userId).name,
    }
    // Only the person who started the call is told, not the other participants.
    world.announce.toUser(company_id, started_by, frame)
  }),
  post('/jams/:id/missed', (context) => {
    const jam = requireJam(context)
    // Has to be read before the caller is added on the next line, or it would always be true.
    // Topic calls sent their news at the start, so only direct messages can lead to a notice here,
    // and only on the first report: a second one finds the caller in missed and sends nothing.
    const hasHeard = jam.anchor_type === 'topic' || jam.missed.has(context.userId)
    jam.missed.add(context.userId)
    if (!hasHeard) notifyOfJam(context.world, jam, [context.userId])
  }),
  post('/jams/:id/ring', (context) => {
    const { world, companyId, userId, body } = context
    const { id: jam_id, anchor_type, anchor_id, started_at } = requireOpenJam(context)
    // Ids outside the workspace are dropped silently. Of two ids with one stranger the other
    // person still rings; the request is refused only when nobody is left.
    const people = texts(body.user_ids).filter((id) => memberOf(world, companyId, id))
    if (people.length === 0) throw new Refusal(400, 'Choose whom to call.')
    const frame = { type: 'jam_ring', jam_id, anchor_type, anchor_id, started_at, started_by: userId }
    for (const id of people) world.announce.toUser(companyId, id, frame)
  }),
  get<JamTranscriptSegment[]>('/jams/:id/transcript', (context) => {
    // A missing limit becomes 0 and a word becomes NaN. Neither is above 0, so the whole
    // transcript is returned. With limit=20 the last 20 segments are.
    const limit = Number(context.query.get('limit'))
    const { transcript } = requireOpenJam(context)
    return limit > 0 ? transcript.slice(-limit) : transcript
  }),

  get<JamJoinRequest[]>('/jams/:id/join-requests', (context) =>
    requireOpenJam(context).requests.filter((one) => one.status === 'pending'),
  ),
  post<JamJoinRequest>('/jams/:id/join-requests', (context) => {
    // Name and picture come from the account, not from the request body, so those who decide see
    // the caller's account details. The call is found with requireJam, since the caller has not
    // been let in yet.
    const { name, profile_image_url } = accountOf(context.world, context.userId)
    return addRequest(context, requireJam(context), {
      user_id: context.userId,
      display_name: name,
      profile_image_url,
    })
  }),
  get<JamJoinRequest>('/jams/:id/join-requests/:requestId', (context) =>
    requireRequest(requireJam(context), context.params.requestId),
  ),
  post('/jams/:id/join-requests/:requestId/decide', (context) => {
    const jam = requireJam(context)
    // Being a member of the conversation is not enough: the caller has to be among the
    // participants of the call right now.
    if (!jam.participants.some((one) => one.user_id === context.userId))
      throw new Refusal(403, 'Only people in the call can let others in.')
    const request = requireRequest(jam, context.params.requestId)
    // Only an exact true admits. The changed status is what requireOpenJam and the guest's token
    // route look at afterwards.
    request.status = context.body.admit === true ? 'admitted' : 'denied'
    announceJoinRequest(context.world, jam, request)
    return request
  }),

  // Whom the media room has refused asks here why.
  publicGet('/media/rtc/v1/validate', () => new Reply(401, 'This ticket for the call is not valid.')),

  publicPost<GuestJoinRequest>('/public/jams/link/:token/requests', (context) => {
    const [guest_name, guest_email] = [text(context.body.name).trim(), text(context.body.email).trim()]
    // Checked before the link is looked up, so incomplete details give 400 whatever the link is.
    // The address needs no more than an @.
    if (!guest_name || !guest_email.includes('@'))
      throw new Refusal(400, 'Please give your name and e-mail address.')
    const jam = requireJamByLink(context.world, context.params.token)
    return guestRecord(addRequest(context, jam, { user_id: null, guest_name, guest_email }))
  }),
  publicGet<GuestJoinRequest>('/public/jams/link/:token/requests/:requestId', ({ world, params }) =>
    guestRecord(requireRequest(requireJamByLink(world, params.token), params.requestId)),
  ),
  publicPost<Omit<JamJoinSession, 'jam'> & { jam_id: string }>(
    '/public/jams/link/:token/requests/:requestId/token',
    (context) => {
      const jam = requireJamByLink(context.world, context.params.token)
      // The last step for a guest: file a request, ask for its status until it is admitted, then
      // fetch the token here. The request has to belong to the call behind the link, so an
      // admission to one call does not open another.
      const { id, status, guest_name } = requireRequest(jam, context.params.requestId)
      if (status !== 'admitted') throw new Refusal(403, 'Nobody has let you in yet.')
      // The guest: prefix marks the identity as one made from a request id, where users go by
      // their user id.
      return { jam_id: jam.id, livekit: livekit(context, jam, `guest:${id}`, guest_name ?? '') }
    },
  ),
]
