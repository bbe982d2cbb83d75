/** Reading and changing conversations, whatever their kind: who sees them, what they announce. */
import type { AgentThread, DmConversation, Topic } from '@/core/records'

import { Refusal } from '../http/call'
import type { CallContext } from '../http/call'
import type { Conversation, StoredMessage } from './conversation-records'
import { pick } from '../fields'
import { projectUserIds } from '../people/people'
import { isoNow, newId, worldPart } from '../world'
import type { World } from '../world'

/** The groups that were added to a channel; their members of that day are among its people. */
export const topicGroups = worldPart(() => new Map<string, string[]>())

/** Everyone who may read the conversation. */
export function audienceOf(world: World, conversation: Conversation): string[] {
  // A project that is found decides alone, and user_ids is then ignored. If the project is gone,
  // user_ids counts, which is empty for a thread unless it was given some, so nobody can read it.
  const project = conversation.project_id ? world.projects.get(conversation.project_id) : undefined
  return project ? projectUserIds(world, project) : conversation.user_ids
}

/**
 * The default kinds leave out "run", so a call that is meant to reach runs has to pass its own
 * list.
 */
export function requireConversation(
  context: CallContext,
  id = context.params.id,
  kinds: readonly Conversation['kind'][] = ['agent', 'topic', 'dm', 'discussion'],
): Conversation {
  const conversation = id ? context.world.conversations.get(id) : undefined
  // A conversation of another company gets the same 404 as an unknown id. The 403 below is only
  // for people of the right company who are not in the audience.
  if (!conversation || conversation.company_id !== context.companyId || !kinds.includes(conversation.kind))
    throw new Refusal(404, 'There is no such conversation.')
  if (!audienceOf(context.world, conversation).includes(context.userId))
    throw new Refusal(403, 'You are not in this conversation.')
  return conversation
}

/** A new, empty conversation; what `given` leaves out is empty. Announces nothing. */
export function addConversation(
  world: World,
  given: Pick<Conversation, 'company_id' | 'kind' | 'title' | 'created_by'> & Partial<Conversation>,
): Conversation {
  const now = isoNow(world)
  // `given` is spread last and wins over the defaults, even with a key that is present but
  // undefined. One reading of the clock makes created_at and updated_at equal.
  const conversation: Conversation = {
    id: newId(),
    session_id: newId(),
    description: null,
    project_id: null,
    user_ids: [],
    agent_type: 'cloud',
    reuse_git_session_id: null,
    anchor: null,
    created_at: now,
    updated_at: now,
    last_message_at: null,
    archived_at: null,
    read_at: {},
    ...given,
  }
  world.conversations.set(conversation.id, conversation)
  // The empty list has to be stored. messagesOf returns a throwaway array for a conversation
  // without one, and a message pushed to that would be lost.
  world.messages.set(conversation.id, [])
  return conversation
}

/** The direct messages of exactly these people: those that there are, or new ones. */
export function directMessagesOf(
  world: World,
  company_id: string,
  userId: string,
  others: readonly string[],
  title = '',
): Conversation {
  // The set drops repeats, so somebody who writes to themselves gets a conversation with one
  // participant.
  const user_ids = [...new Set([userId, ...others])]
  // Sorting makes the order irrelevant: [b, a] and [a, b] both give "a,b". A conversation of a, b
  // and c is a different one.
  const people = user_ids.toSorted().join()
  const known = [...world.conversations.values()].find(
    (one) => one.kind === 'dm' && one.company_id === company_id && one.user_ids.toSorted().join() === people,
  )
  // Existing direct messages keep their title; the one passed in counts only for new ones.
  if (known) return known
  const dm = addConversation(world, { company_id, kind: 'dm', title, user_ids, created_by: userId })
  // addConversation is silent, so the participants are told here, the one who started it included.
  for (const participant of user_ids) world.announce.toUser(company_id, participant, { type: 'dm_added' })
  return dm
}

/** Conversations of one kind that the caller sees, the latest activity first. */
export function conversationsOf(context: CallContext, kind: Conversation['kind']): Conversation[] {
  const { world, companyId, userId } = context
  // A conversation without messages is ranked by when it was created, so a new one stands near the
  // top and not at the end.
  const activity = (one: Conversation) => one.last_message_at ?? one.created_at
  return [...world.conversations.values()]
    .filter((one) => one.company_id === companyId && one.kind === kind)
    .filter((one) => audienceOf(world, one).includes(userId))
    .sort((a, b) => activity(b).localeCompare(activity(a)))
}

/**
 * Returns the stored array itself, which addMessage relies on when it pushes. Callers that only
 * read must not change it.
 */
export const messagesOf = (world: World, conversation: Conversation): StoredMessage[] =>
  world.messages.get(conversation.id) ?? []

/** Finds a message by its id, whatever conversation it stands in. */
export function requireMessage(
  context: CallContext,
  id = context.params.id,
): { message: StoredMessage; conversation: Conversation } {
  for (const [conversationId, messages] of context.world.messages) {
    const message = messages.find((one) => one.id === id)
    // The search covers all companies, and requireConversation then decides whether the caller may
    // see the find. With its default kinds, a message of a run ends in a 404.
    if (message) return { message, conversation: requireConversation(context, conversationId) }
  }
  throw new Refusal(404, 'There is no such message.')
}

/**
 * Adds a message, shows it to every page that has the conversation open and tells the others that something
 * happened there. An agent's reply that is still being written announces itself when it is done.
 */
export function addMessage(
  world: World,
  conversation: Conversation,
  given: Pick<StoredMessage, 'role' | 'content'> & Partial<StoredMessage>,
): StoredMessage {
  const message: StoredMessage = {
    id: newId(),
    timestamp: isoNow(world),
    status: 'done',
    reactions: [],
    ...given,
  }
  messagesOf(world, conversation).push(message)
  // Needed here although announceMessage does it too, because a reply that is still being written
  // isn't announced yet but already counts as activity.
  noteActivity(world, conversation, message)
  // Whoever writes has read what came before, so their own message moves their read mark up to its
  // time.
  if (message.sender_user_id) conversation.read_at[message.sender_user_id] = message.timestamp
  // A person's message is shown whatever its status, even while queued. An assistant's message
  // that isn't done is only stored, and announceMessage has to be called for it later.
  if (message.role === 'user' || message.status === 'done') announceMessage(world, conversation, message)
  return message
}

function noteActivity(world: World, conversation: Conversation, { timestamp }: StoredMessage): void {
  conversation.last_message_at = conversation.updated_at = timestamp
  const project = world.projects.get(conversation.project_id ?? '')
  // The project's time only moves forward, so an older message can't set it back. The
  // conversation's own times are set without that check.
  if (project && project.updated_at < timestamp) project.updated_at = timestamp
}

export function announceMessage(world: World, conversation: Conversation, message: StoredMessage): void {
  noteActivity(world, conversation, message)
  // The frame carries a copy, so fields set on the stored message afterwards don't change what is
  // being announced.
  world.announce.toSession(conversation.session_id, { type: 'message', data: { ...message } })
  announceActivity(world, conversation, message)
}

function announceActivity(world: World, conversation: Conversation, message: StoredMessage): void {
  // Runs stand in no list, so only pages that have the session open hear of their messages.
  if (conversation.kind === 'run') return
  const frame = {
    type: 'thread_activity',
    thread_key: conversation.id,
    message_id: message.id,
    last_message_at: message.timestamp,
    sender_user_id: message.sender_user_id ?? null,
  }
  world.announce.toCompany(conversation.company_id, frame, audienceOf(world, conversation))
}

export function renameConversation(world: World, conversation: Conversation, title: string): void {
  conversation.title = title
  conversation.updated_at = isoNow(world)
  // Two frames, because they have different receivers: this one goes to the pages with the session
  // open, the next to the company's pages of everyone who may read the conversation.
  // last_message_at stays, so a new title doesn't change the order in conversationsOf.
  world.announce.toSession(conversation.session_id, {
    type: 'thread_title',
    thread_id: conversation.id,
    title,
  })
  const frame = { type: 'thread_renamed', thread_id: conversation.id, title }
  world.announce.toCompany(conversation.company_id, frame, audienceOf(world, conversation))
}

export function markRead(world: World, conversation: Conversation, userId: string): void {
  const readAt = isoNow(world)
  conversation.read_at[userId] = readAt
  const frame = { type: 'thread_read', thread_key: conversation.id, user_id: userId, last_read_at: readAt }
  // Addressed to the reader alone, so that their other pages can follow; the rest of the audience
  // isn't told.
  world.announce.toCompany(conversation.company_id, frame, [userId])
}

/** Messages of others since the person last read the conversation. Nobody is told of a reply before it is done. */
export function unreadCount(world: World, conversation: Conversation, userId: string): number {
  // The empty string sorts before any timestamp, so everything counts for somebody who has never
  // read here. The comparison is strict: with a mark at 10:00, messages of others at 9:59, 10:00
  // and 10:01 give 1. Agent replies have no need of a sender to be counted.
  const readAt = conversation.read_at[userId] ?? ''
  return messagesOf(world, conversation).filter(
    ({ role, status, timestamp, sender_user_id }) =>
      (role === 'user' || status === 'done') && timestamp > readAt && sender_user_id !== userId,
  ).length
}

// The records that the pages know

export const threadRecord = (conversation: Conversation): AgentThread & { archived_at: string | null } => ({
  ...pick(conversation, 'id', 'title', 'session_id', 'agent_type', 'reuse_git_session_id'),
  ...pick(conversation, 'created_by', 'created_at', 'updated_at', 'last_message_at', 'archived_at'),
  project_id: conversation.project_id ?? '',
  thread_type: conversation.kind === 'run' ? 'agent' : conversation.kind,
})

export const topicRecord = (conversation: Conversation): Topic & Record<string, unknown> => ({
  ...pick(conversation, 'id', 'title', 'description', 'session_id'),
  ...pick(conversation, 'created_by', 'created_at', 'last_message_at'),
  member_count: conversation.user_ids.length,
  thread_type: 'topic',
})

export function dmRecord(
  world: World,
  conversation: Conversation,
  viewerId: string,
): DmConversation & Record<string, unknown> {
  const { title, user_ids } = conversation
  const others = user_ids.filter((userId) => userId !== viewerId)
  // In a conversation with oneself no others are left, so one's own name is shown. Otherwise each
  // viewer sees the names of the rest: for a and b, a sees b's name and b sees a's.
  const names = (others.length > 0 ? others : user_ids).map(
    (userId) => world.accounts.get(userId)?.name ?? 'Someone',
  )
  return {
    ...pick(conversation, 'id', 'session_id', 'created_at', 'last_message_at'),
    title: title || null,
    display_name: title || names.join(', '),
    participant_user_ids: user_ids,
  }
}
