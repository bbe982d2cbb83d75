/*
 * Serves the notification inbox and the details behind its entries. A signed-in page first asks
 * for its subscriber id and hash, then opens an inbox session with them; the inbox routes after
 * that go by the authorization header alone, which inboxOf turns into a subscriber. These routes
 * are public to the app's own sign-in for that reason, and the shared state lies in the inboxes
 * service of the world.
 */
import type { InboxItemDetails } from '@/core/endpoints/notifications'

import { get, publicGet, publicPatch, publicPost, Refusal, text } from '../http/call'
import type { CallContext } from '../http/call'
import { requireConversation } from '../talks/conversations'
import { inboxes, subscriberOf } from '../talks/inboxes'
import { matterOf, toolCallDetails } from '../talks/news'
import { requireCompany } from '../people/people'

/** The inbox service has sessions of its own. */
const inboxOf = ({ world, headers }: CallContext) => {
  const service = inboxes(world)
  // Every inbox route but the opening of a session comes through here, so a header that
  // requireSubscriber rejects stops the call before anything is read or changed.
  return { service, subscriber: service.requireSubscriber(headers.authorization) }
}

/**
 * One handler serves two paths. On the first there is no id, so setChannels gets undefined in its
 * place; on the second it gets the id of the preference meant.
 */
const preferenceCalls = ['/inbox/v1/inbox/preferences', '/inbox/v1/inbox/preferences/:id'].map((path) =>
  publicPatch(path, (context) => {
    const { service, subscriber } = inboxOf(context)
    const channels = context.body as Record<string, boolean>
    return { data: service.setChannels(subscriber, context.params.id, channels) }
  }),
)

export const notifications = [
  /** How the pages introduce themselves to the notification inbox. */
  get<{ subscriber_id: string; subscriber_hash: string }>('/notifications/session', (context) => {
    // The subscriber id is made from workspace and user together, so it depends on the workspace
    // the caller is in.
    const subscriber_id = subscriberOf(requireCompany(context), context.userId)
    return { subscriber_id, subscriber_hash: inboxes(context.world).hashOf(subscriber_id) }
  }),

  /** What a notification is about, as it stands now; one about a tool call can be asked for by that. */
  get<InboxItemDetails>('/notifications/:id', (context) => {
    const { id = '' } = context.params
    // An underscore in place of the id means that the notification is sought by the tool_call_id
    // in the query; any other id goes to matterOf.
    if (id !== '_') return matterOf(context, id)
    const toolCall = context.world.toolCalls.get(context.query.get('tool_call_id') ?? '')
    if (!toolCall) throw new Refusal(404, 'There is no such notification.')
    // The tool call is found by id across the world, so requiring its conversation is what keeps
    // it from people without access there.
    return toolCallDetails(requireConversation(context, toolCall.conversation_id), toolCall)
  }),

  publicPost('/inbox/v1/inbox/session', ({ world, body }) => {
    // A body without a subscriber yields undefined here instead of a TypeError; openSession then
    // decides on the text it gets.
    const { subscriberId } = (body.subscriber ?? {}) as { subscriberId?: unknown }
    return { data: inboxes(world).openSession(text(subscriberId), text(body.subscriberHash)) }
  }),
  publicGet('/inbox/v1/inbox/notifications', (context) => {
    const { service, subscriber } = inboxOf(context)
    const { query } = context
    const read = query.get('read')
    // Three cases: no parameter lists read and unread alike, read=true only the read ones, and any
    // other value only the unread.
    const filter = read === null ? {} : { read: read === 'true' }
    // A missing, unreadable or zero limit falls back to 10, since Number gives 0 or NaN for these.
    return service.list(subscriber, filter, query.get('after'), Number(query.get('limit')) || 10)
  }),
  publicGet('/inbox/v1/inbox/notifications/count', (context) => {
    const { service, subscriber } = inboxOf(context)
    // Without filters there is one empty filter, so the answer still has one count, over
    // everything.
    const filters = JSON.parse(context.query.get('filters') ?? '[{}]') as { read?: boolean }[]
    // Each filter goes back unchanged: by it the client knows its count again.
    return { data: filters.map((filter) => ({ count: service.count(subscriber, filter), filter })) }
  }),
  publicPost('/inbox/v1/inbox/notifications/read', (context) => {
    const { service, subscriber } = inboxOf(context)
    // No id is passed, in contrast to the route below, which names the single notification it is
    // about.
    return { data: service.read(subscriber) }
  }),
  publicPatch('/inbox/v1/inbox/notifications/:id/read', (context) => {
    const { service, subscriber } = inboxOf(context)
    return { data: service.read(subscriber, context.params.id) }
  }),
  publicGet('/inbox/v1/inbox/preferences', (context) => {
    const { service, subscriber } = inboxOf(context)
    return { data: service.preferences(subscriber) }
  }),
  ...preferenceCalls,
]
