/** Agent threads of projects. */
import type { AgentThread } from '@/core/records'

import { noteEvent } from '../audit'
import { isUnusedBuilder } from '../flows/flow-building'
import { del, get, post, put, Refusal, text, texts } from '../http/call'
import type { CallContext } from '../http/call'
import { UNNAMED_THREAD } from '../talks/conversation-records'
import type { Conversation } from '../talks/conversation-records'
import {
  addConversation,
  audienceOf,
  conversationsOf,
  messagesOf,
  renameConversation,
  requireConversation,
  threadRecord,
} from '../talks/conversations'
import { projectUserIds, requireProject } from '../people/people'
import { isoNow, newId } from '../world'

/**
 * Discussions and topics pass too, so the routes below that take a thread id work for them as
 * well; forking narrows the kind again by itself.
 */
const requireThread = (context: CallContext) =>
  requireConversation(context, context.params.id, ['agent', 'discussion', 'topic'])

/**
 * Goes through the company channel but names the thread's audience as its receivers. `fields` is
 * spread after `type`, so it must not hold a `type` of its own.
 */
function announce({ world }: CallContext, thread: Conversation, type: string, fields: object): void {
  world.announce.toCompany(thread.company_id, { type, ...fields }, audienceOf(world, thread))
}

/** The other windows of whoever began it hear of it too: pages don't heed their own user's `thread_created`. */
function announceNew(context: CallContext, thread: Conversation): void {
  const { world, companyId, userId } = context
  const record = threadRecord(thread)
  announce(context, thread, 'thread_created', { thread: record })
  const frame = { type: 'thread_added', project_id: thread.project_id, thread: record }
  world.announce.toUser(companyId, userId, frame)
}

/**
 * Takes the project as an argument because one request may ask for several. It makes no check of
 * the caller's place in the project: the callers do that first, through `requireProject` or the
 * list of project users.
 */
const threadsOf = (context: CallContext, projectId: string) => {
  // A missing or different status means the threads that are not archived; one call gives either
  // the archived or the others, not both.
  const wantsArchived = context.query.get('status') === 'archived'
  return conversationsOf(context, 'agent')
    .filter((one) => one.project_id === projectId && (one.archived_at !== null) === wantsArchived)
    .filter((one) => !isUnusedBuilder(context.world, one))
    .map(threadRecord)
}

/**
 * `details` comes last, so it adds to the common fields and would replace one of the same name.
 */
const noteThreadEvent = (context: CallContext, event: string, thread: Conversation, details = {}) =>
  noteEvent(context, event, {
    title: thread.title,
    project_id: thread.project_id,
    thread_id: thread.id,
    ...details,
  })

/**
 * Serves both directions: a time archives, null restores. The one value decides the stored state,
 * the type of the event and the `archived` detail in the audit entry, so they can't disagree.
 */
function setArchived(context: CallContext, archived_at: string | null) {
  const thread = requireThread(context)
  thread.archived_at = archived_at
  const record = threadRecord(thread)
  announce(context, thread, archived_at ? 'thread_archived' : 'thread_restored', { thread: record })
  noteThreadEvent(context, 'thread.updated', thread, { archived: archived_at !== null })
  return record
}

/** The people who follow the thread; at first the one who began it. */
const primaryMembers = ({ user_ids, created_by }: Conversation) =>
  (user_ids.length > 0 ? user_ids : [created_by]).map((user_id) => ({ user_id }))

export const threads = [
  get<AgentThread[]>('/projects/:projectId/threads', (context) =>
    threadsOf(context, requireProject(context).id),
  ),

  post<AgentThread>('/projects/:projectId/threads', (context) => {
    // The new thread is lenient about its input: a blank title becomes the placeholder name, and
    // an agent type other than `local` becomes `cloud`.
    const { world, userId, companyId, body } = context
    const thread = addConversation(world, {
      company_id: companyId,
      kind: 'agent',
      project_id: requireProject(context).id,
      title: text(body.title).trim() || UNNAMED_THREAD,
      agent_type: body.agent_type === 'local' ? 'local' : 'cloud',
      reuse_git_session_id: text(body.reuse_git_session_id) || null,
      created_by: userId,
    })
    announceNew(context, thread)
    noteThreadEvent(context, 'agent.created', thread, { agent_type: thread.agent_type })
    return threadRecord(thread)
  }),

  /** The threads of several projects at once; those that the caller can't see are left out. */
  get<Record<string, AgentThread[]>>('/threads', (context) => {
    const { world, userId, companyId, query } = context
    // An id without a project yields an empty list, which `flatMap` drops, so one stale id doesn't
    // spoil the whole request.
    const projects = (query.get('project_ids') ?? '').split(',').flatMap((id) => world.projects.get(id) ?? [])
    // The company and membership test stands here because `threadsOf` doesn't make it. An id given
    // twice ends up as a single key.
    return Object.fromEntries(
      projects
        .filter((one) => one.company_id === companyId && projectUserIds(world, one).includes(userId))
        .map(({ id }) => [id, threadsOf(context, id)]),
    )
  }),

  get<AgentThread>('/threads/:id', (context) => threadRecord(requireThread(context))),

  put<AgentThread>('/threads/:id', (context) => {
    const thread = requireThread(context)
    const { title, description } = context.body
    // A blank title leaves the old one, since a thread can't go without. The description differs:
    // leaving it out keeps it, while an empty one clears it.
    if (text(title).trim()) renameConversation(context.world, thread, text(title).trim())
    if (description !== undefined) thread.description = text(description)
    thread.updated_at = isoNow(context.world)
    return threadRecord(thread)
  }),

  del('/threads/:id', (context) => {
    const thread = requireThread(context)
    // Messages are kept in a map of their own under the thread's id, so both entries have to go.
    context.world.conversations.delete(thread.id)
    context.world.messages.delete(thread.id)
    // The deleted thread's object is still held here, which is why its title and project can be
    // noted after the removal.
    noteThreadEvent(context, 'thread.deleted', thread)
  }),

  post<AgentThread>('/threads/:id/archive', (context) => setArchived(context, isoNow(context.world))),
  post<AgentThread>('/threads/:id/unarchive', (context) => setArchived(context, null)),

  /** A copy with everything said so far, which goes its own way from here. */
  post<{ id: string; thread?: AgentThread }>('/threads/:id/fork', (context) => {
    const { world, userId } = context
    const original = requireThread(context)
    // `requireThread` also lets discussions and topics through, so the kind is tested again before
    // anything is made.
    if (original.kind !== 'agent') throw new Refusal(409, 'Only agent threads can be forked.')
    const { company_id, project_id, agent_type } = original
    // The copy is made under the caller's name, whoever began the original, and takes over its
    // company, project and agent type.
    const fork = addConversation(world, {
      company_id,
      kind: 'agent',
      project_id,
      agent_type,
      title: `${original.title} (fork)`,
      created_by: userId,
      // Newer than the original, or the two would stand in any order.
      last_message_at: isoNow(world),
    })
    // New ids are handed out for the whole list before a message is copied, so that replies can be
    // pointed at the copies. If b answers a, and they become y and x, then y must answer x;
    // keeping the old id would tie the fork to the original thread.
    const ids = new Map(messagesOf(world, original).map((message) => [message.id, newId()]))
    // Only messages that are done or were stopped go along; those in another status stay behind
    // with the original. Reactions start empty, as they belong to the first conversation.
    const copies = messagesOf(world, original)
      .filter((message) => message.status === 'done' || message.status === 'stopped')
      .map((message) => ({
        ...message,
        id: ids.get(message.id)!,
        in_reply_to: ids.get(message.in_reply_to ?? ''),
        reactions: [],
      }))
    // Sets the whole list at once under the fork's id; the original's list is left as it was.
    world.messages.set(fork.id, copies)
    // Nobody finds news in a copy.
    for (const id of audienceOf(world, fork)) fork.read_at[id] = isoNow(world)
    // Announced once the messages and read marks are in place, so the record describes the
    // finished copy.
    announceNew(context, fork)
    return { id: fork.id, thread: threadRecord(fork) }
  }),

  get<{ user_id: string }[]>('/threads/:id/primary-members', (context) =>
    primaryMembers(requireThread(context)),
  ),
  put<{ user_id: string }[]>('/threads/:id/primary-members', (context) => {
    const { world, companyId, body } = context
    const thread = requireThread(context)
    // Read before the list changes, and with the same fallback as the reply: while nobody is set,
    // the one who began the thread counts as following. Naming that person outright therefore
    // sends no news.
    const before = primaryMembers(thread).map(({ user_id }) => user_id)
    // Taken before `user_ids` is replaced, so the new list is measured against who could see the
    // thread until now.
    const audience = audienceOf(world, thread)
    // Ids outside the audience are dropped without an error. If none is left, the list is empty
    // and `primaryMembers` answers with the one who began the thread.
    thread.user_ids = texts(body.user_ids).filter((id) => audience.includes(id))
    const frame = { type: 'thread_added', project_id: thread.project_id, thread: threadRecord(thread) }
    // Only people who weren't following before get the frame. Going from a and b to b and c tells
    // c alone; a hears nothing from this route.
    for (const id of thread.user_ids) if (!before.includes(id)) world.announce.toUser(companyId, id, frame)
    return primaryMembers(thread)
  }),
]
