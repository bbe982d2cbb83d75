/** Channels: their members, and who wants to hear of them. */
import type { TopicMember } from '@/core/endpoints/topics'
import type { Topic, TopicNotificationPref } from '@/core/records'

import { noteEvent } from '../audit'
import { del, get, post, put, Refusal, text, texts } from '../http/call'
import type { CallContext } from '../http/call'
import type { Conversation } from '../talks/conversation-records'
import {
  addConversation,
  conversationsOf,
  renameConversation,
  requireConversation,
  topicGroups,
  topicRecord,
} from '../talks/conversations'
import { isAdmin, memberOf, requireCompany } from '../people/people'
import { topicPrefs } from '../talks/topic-prefs'
import { isoNow } from '../world'

/**
 * Limits the routes below to channels, so the id of an agent thread isn't taken here.
 */
const requireTopic = (context: CallContext) => requireConversation(context, context.params.id, ['topic'])

/** Tells people that a channel has appeared for them, or gone. */
function announceMembers({ world }: CallContext, topic: Conversation, before: readonly string[]): void {
  // Compares the former members with the present ones and tells only those whose place changed.
  // From a and b to b and c, c hears `topic_added`, a hears `topic_removed` and b nothing.
  // Creation passes an empty former list, deletion a copy with no present members.
  const { id: topic_id, company_id, user_ids } = topic
  for (const userId of user_ids.filter((id) => !before.includes(id)))
    world.announce.toUser(company_id, userId, { type: 'topic_added', thread: topicRecord(topic) })
  for (const userId of before.filter((id) => !user_ids.includes(id)))
    world.announce.toUser(company_id, userId, { type: 'topic_removed', topic_id })
}

/**
 * Lists the groups first and then the people who are in none of them. With a group of a and b and
 * the members a, b and c, the result is the group and c; naming a and b again would make them look
 * individually added.
 */
const membersOf = ({ world }: CallContext, { id, user_ids }: Conversation) => {
  const groups = topicGroups(world).get(id) ?? []
  const grouped = groups.flatMap((groupId) => world.groups.get(groupId)?.user_ids ?? [])
  return [
    ...groups.map((subject_id) => ({ subject_type: 'group' as const, subject_id })),
    ...user_ids
      .filter((userId) => !grouped.includes(userId))
      .map((subject_id) => ({ subject_type: 'user' as const, subject_id })),
  ]
}

export const topics = [
  get<Topic[]>('/topics', (context) => {
    requireCompany(context)
    return conversationsOf(context, 'topic').map(topicRecord)
  }),

  post<Topic>('/topics', (context) => {
    const { world, userId, body } = context
    const company_id = requireCompany(context)
    // Takes off one leading `#`, so `#design` is stored as `design`. This happens before the tests
    // for an empty and a taken name, so `#` alone is refused.
    const title = text(body.title).trim().replace(/^#/, '')
    if (!title) throw new Refusal(400, 'A channel needs a name.')
    // Case doesn't tell names apart: `Design` clashes with `design`.
    if (conversationsOf(context, 'topic').some((one) => one.title.toLowerCase() === title.toLowerCase()))
      throw new Refusal(409, `There is a channel ${title} already.`)
    // Ids that aren't members of this company are left out without an error. The maker is put in
    // front below, and the set keeps them single if they also named themselves.
    const invited = texts(body.users).filter((id) => memberOf(world, company_id, id))
    const topic = addConversation(world, {
      company_id,
      kind: 'topic',
      title,
      description: text(body.description) || null,
      user_ids: [...new Set([userId, ...invited])],
      created_by: userId,
    })
    // With nobody before, everyone on the list hears of the new channel, its maker included.
    announceMembers(context, topic, [])
    noteEvent(context, 'topic.created', { title })
    return topicRecord(topic)
  }),

  get<{ prefs: TopicNotificationPref[] }>('/topics/notification-prefs', ({ world, userId }) => ({
    prefs: [...(topicPrefs(world).get(userId)?.values() ?? [])],
  })),

  get<Topic>('/topics/:id', (context) => topicRecord(requireTopic(context))),

  put<Topic>('/topics/:id', (context) => {
    const { world, body } = context
    const topic = requireTopic(context)
    const title = text(body.title).trim()
    // A blank title keeps the present name, whereas an empty description clears it to null.
    if (title) renameConversation(world, topic, title)
    if (body.description !== undefined) topic.description = text(body.description) || null
    topic.updated_at = isoNow(world)
    return topicRecord(topic)
  }),

  del('/topics/:id', (context) => {
    const topic = requireTopic(context)
    // The maker may delete without being an admin; other members of the channel may not.
    if (topic.created_by !== context.userId && !isAdmin(context))
      throw new Refusal(403, 'Only its maker and admins can delete this channel.')
    context.world.conversations.delete(topic.id)
    // An emptied copy makes each former member count as removed, while the real object keeps its
    // list for the third argument and its title for the audit entry.
    announceMembers(context, { ...topic, user_ids: [] }, topic.user_ids)
    noteEvent(context, 'topic.deleted', { title: topic.title })
  }),

  get<TopicMember[]>('/topics/:id/members', (context) => membersOf(context, requireTopic(context))),
  put<TopicMember[]>('/topics/:id/members', (context) => {
    const { world, companyId, body } = context
    const topic = requireTopic(context)
    // Holding on to the old array is enough, because `user_ids` gets a new one below and the old
    // is not changed.
    const before = topic.user_ids
    // Unknown groups and those of other companies are dropped before their people are read.
    const groups = texts(body.groups).filter((id) => world.groups.get(id)?.company_id === companyId)
    const grouped = groups.flatMap((id) => world.groups.get(id)?.user_ids ?? [])
    // The people of the chosen groups are written into the channel's own list along with those
    // named singly; the set below removes those who come both ways.
    const users = [...texts(body.users), ...grouped].filter((id) => memberOf(world, companyId, id))
    // Stored apart from `user_ids`, since `membersOf` needs it to tell who came through a group.
    // Both must be written before the reply is built.
    topicGroups(world).set(topic.id, groups)
    topic.user_ids = [...new Set(users)]
    announceMembers(context, topic, before)
    return membersOf(context, topic)
  }),

  put('/topics/:id/notification-prefs', (context) => {
    const { world, userId, body } = context
    const { id: topic_id } = requireTopic(context)
    const level = (['all', 'mentions', 'none'] as const).find((one) => one === body.level)
    if (!level) throw new Refusal(400, 'Choose all, mentions or none.')
    // Replaces the whole preference, so a request without `paused_until` ends an earlier pause.
    const pref = { topic_id, level, paused_until: text(body.paused_until) || null }
    // A person's first preference has no map yet. `set` returns the map itself, so one line adds
    // the entry and stores the map for both cases.
    const own = topicPrefs(world).get(userId) ?? new Map<string, TopicNotificationPref>()
    topicPrefs(world).set(userId, own.set(topic_id, pref))
    return pref
  }),
]
