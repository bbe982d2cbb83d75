/*
 * Answers the calls on messages: reading histories and agent runs, reacting, editing, forwarding,
 * and changing, withdrawing or stopping questions put to an agent. The routes find their message
 * through requireMessage, which also yields its conversation, and stricter guards build on it: own
 * message, then own and still queued. Edits and queue changes alter the stored message in place
 * and are then announced to the session, so that open pages follow. Forwarding treats each
 * destination separately, and one that refuses doesn't stop the others.
 */
import type { AgentRunAnswer, MessagesAnswer, MessagePreview } from '@/core/endpoints/messages'

import { nextQuestion, takeNextTurn } from '../agents/agent'
import { del, get, patch, post, Refusal, text, texts } from '../http/call'
import type { CallContext } from '../http/call'
import { toggleReaction } from '../talks/chat-frames'
import type { Conversation, StoredMessage } from '../talks/conversation-records'
import {
  addMessage,
  audienceOf,
  messagesOf,
  requireConversation,
  requireMessage,
} from '../talks/conversations'
import { historyPage } from '../talks/history'
import { notifyOfMessage } from '../talks/news'
import { subagentsOf } from '../agents/subagents'
import { runSteps, setStatus, stopRun } from '../agents/turns'
import { isoNow } from '../world'

/**
 * The conversation is required before its page is read. kinds narrows what the id may refer to;
 * the topics route passes it, the others leave it out.
 */
const history = (context: CallContext, id: string | undefined, kinds?: Conversation['kind'][]) =>
  historyPage(context.world, requireConversation(context, id, kinds), context.query)

/**
 * Returns the message together with its conversation, so callers needn't look either up again. A
 * message without a sender_user_id, or with another person's, is refused.
 */
function requireOwnMessage(context: CallContext) {
  const found = requireMessage(context)
  if (found.message.sender_user_id !== context.userId)
    throw new Refusal(403, 'Only its author can change this message.')
  return found
}

/**
 * Adds to the author check that the message is still waiting. Once its status has moved on,
 * changing or withdrawing it would no longer match what the agent is working from.
 */
function requireQueuedMessage(context: CallContext) {
  const found = requireOwnMessage(context)
  if (found.message.status !== 'queued')
    throw new Refusal(409, 'The agent has already taken this message up.')
  return found
}

/**
 * The type is written first and the fields are spread after it, so fields must not contain a type
 * of their own.
 */
const announce = ({ world }: CallContext, { session_id }: Conversation, type: string, fields: object) =>
  world.announce.toSession(session_id, { type, ...fields })

/** Where a forwarded message came from; only its id to people who can't read it there. */
function forwardRecord(
  context: CallContext,
  message: StoredMessage,
  source: Conversation,
  readers: string[],
) {
  const origin = {
    source_message_id: message.id,
    source_thread_id: source.id,
    source_thread_type: source.kind,
  }
  const mayRead = audienceOf(context.world, source)
  // Everyone who can read the destination must also be able to read the source. If a and b read
  // the destination but only a reads the source, the record holds the ids and source_accessible:
  // false, for a as well, since one record serves all readers.
  if (!readers.every((id) => mayRead.includes(id))) return { ...origin, source_accessible: false }
  return {
    ...origin,
    source_accessible: true,
    source_text: message.content,
    source_sender_id: message.sender_user_id,
    source_sender_name: message.sender_name,
    source_timestamp: message.timestamp,
    source_thread_title: source.title,
    source_media: message.media ?? [],
  }
}

function forwardTo(context: CallContext, destination: unknown): { thread_id: string; error?: string } {
  const { world, userId, body } = context
  // The destination comes straight from the body: null or a value without thread_id yields
  // undefined here instead of a TypeError.
  const thread_id = text((destination as { thread_id?: unknown } | null)?.thread_id)
  // Outside the try on purpose in effect: if the forwarded message itself is refused, the whole
  // request fails, not just one destination.
  const { message, conversation: source } = requireMessage(context)
  try {
    const target = requireConversation(context, thread_id)
    // The content is only the sender's own note, which may be empty; the forwarded text travels in
    // forward.
    const forwarded = addMessage(world, target, {
      role: 'user',
      content: text(body.note).trim(),
      sender_user_id: userId,
      sender_name: world.accounts.get(userId)?.name,
      forward: forwardRecord(context, message, source, audienceOf(world, target)),
    })
    notifyOfMessage(world, target, forwarded)
    return { thread_id }
  } catch (failure) {
    // A refusal becomes this destination's error in the results. Any other failure is thrown on
    // and ends the request, though destinations handled before it keep their message.
    if (failure instanceof Refusal) return { thread_id, error: failure.message }
    throw failure
  }
}

export const messages = [
  get<MessagesAnswer>('/messages/topics/:id', (context) => history(context, context.params.id, ['topic'])),
  get<MessagesAnswer>('/messages/threads/:id', (context) => history(context, context.params.id)),
  get<MessagesAnswer>('/messages/:projectId/:threadId', (context) =>
    history(context, context.params.threadId),
  ),

  get<AgentRunAnswer>('/messages/threads/:threadId/messages/:messageId/agent-run', (context) => {
    requireConversation(context, context.params.threadId)
    const { message } = requireMessage(context, context.params.messageId)
    // The steps are looked up by the id of this message, so it has to be the one under which the
    // run was recorded.
    return { content: message.content, steps: runSteps(context.world, message.id) }
  }),

  post('/messages/:id/reactions', (context) => {
    const { message, conversation } = requireMessage(context)
    // The reactions are read from the message after the toggle, so the answer gives the state as
    // it then stands.
    toggleReaction(context.world, conversation, context.userId, message.id, text(context.body.emoji))
    return { message_id: message.id, reactions: message.reactions }
  }),

  get<MessagePreview>('/messages/:id/preview', (context) => {
    const { role, content, sender_name, sender_user_id, timestamp, media } = requireMessage(context).message
    return { role, content, sender_name, sender_user_id, timestamp, media_count: media?.length ?? 0 }
  }),

  patch('/messages/:id', (context) => {
    const { message, conversation } = requireOwnMessage(context)
    const content = text(context.body.content)
    // Trimmed only for the test: the stored content keeps its surrounding spaces.
    if (!content.trim()) throw new Refusal(400, 'A message cannot be empty.')
    Object.assign(message, { content, edited_at: isoNow(context.world) })
    const { id: message_id, edited_at, sender_user_id } = message
    announce(context, conversation, 'message_edited', { message_id, content, edited_at, sender_user_id })
    return { message_id, content, edited_at }
  }),

  get<Record<string, unknown>>('/messages/:id/forward', (context) => {
    const { forward } = requireMessage(context).message
    if (!forward) throw new Refusal(404, 'This message was not forwarded.')
    return forward
  }),
  post<{ results: { error?: string }[] }>('/messages/:id/forward', (context) => {
    const { destinations } = context.body
    if (!Array.isArray(destinations) || destinations.length === 0)
      throw new Refusal(400, 'Choose where to forward it.')
    // One result per destination, in the order sent, so the client can match errors to its
    // choices.
    return { results: destinations.map((destination) => forwardTo(context, destination)) }
  }),

  patch('/messages/:id/queue', (context) => {
    const { message, conversation } = requireQueuedMessage(context)
    message.content = text(context.body.content)
    // The media list is replaced as a whole: leaving it out doesn't keep the old one.
    message.media = texts(context.body.media)
    const { id: message_id, content, media } = message
    announce(context, conversation, 'queue_message_updated', { message_id, content, media })
    return { message_id, content, media }
  }),
  del('/messages/:id/queue', (context) => {
    const { message, conversation } = requireQueuedMessage(context)
    const all = messagesOf(context.world, conversation)
    // Cuts the message out of the conversation's list in place. indexOf compares by identity, so
    // the message must be the very object in that list and not a copy.
    all.splice(all.indexOf(message), 1)
    announce(context, conversation, 'queue_message_deleted', { message_id: message.id })
    return { message_id: message.id }
  }),

  post('/messages/:id/stop', (context) => {
    const { world } = context
    const { message, conversation } = requireMessage(context)
    // If this is not the question still waiting to be taken up, an agent's run is what has to
    // stop. Runs go by the question's id: for an answer that is in_reply_to, for the question
    // itself its own id.
    if (nextQuestion(world, conversation) !== message)
      return stopRun(world, message.in_reply_to ?? message.id)
    // No agent has begun with it: a local one may be away, or hang.
    setStatus(world, conversation, message, 'done')
    // Follows the change of status, so that the question just closed no longer stands in the way
    // of the next one.
    takeNextTurn(world, conversation)
    return { message_id: message.id }
  }),

  get('/messages/:id/subagents', (context) => subagentsOf(context.world, requireMessage(context).message.id)),
]
