/** What people do to single messages of a conversation. Each operation answers a new list. */
import { senderKeyOf } from '@/core/accounts/user-key'
import { isRecord } from '@/core/json-record'
import type { ChatMessage, MessageReaction } from './chat-message'

/**
 * One user id that isn't a string rejects the whole reaction. The count is checked only for being
 * a number, not against the length of `user_ids`.
 */
const isReaction = (value: unknown): value is MessageReaction =>
  isRecord(value) &&
  typeof value.emoji === 'string' &&
  typeof value.count === 'number' &&
  Array.isArray(value.user_ids) &&
  value.user_ids.every((id) => typeof id === 'string')

/** Nothing when no usable reaction is among them. */
export function parseReactions(value: unknown): MessageReaction[] | undefined {
  const reactions = Array.isArray(value) ? value.filter(isReaction) : []
  return reactions.length > 0
    ? reactions.map(({ emoji, count, user_ids }) => ({ emoji, count, user_ids: user_ids.map(senderKeyOf) }))
    : undefined
}

/** Changes the newest row with the id. */
export function changeMessage(
  messages: ChatMessage[],
  id: string,
  change: (message: ChatMessage) => ChatMessage,
): ChatMessage[] {
  // Without a match the index is -1, `message` is undefined, and the list comes back as it was.
  const index = messages.findLastIndex((message) => message.id === id)
  const message = messages[index]
  const changed = message && change(message)
  // The same list for an unchanged row lets `setMessages` see by identity that there is nothing to
  // show.
  return !changed || changed === message ? messages : messages.with(index, changed)
}

export const setMessageReactions = (
  messages: ChatMessage[],
  id: string,
  reactions: MessageReaction[] | undefined,
): ChatMessage[] => changeMessage(messages, id, (message) => ({ ...message, reactions }))

/**
 * Adds the user to the emoji's reaction or takes them out, depending on whether they are in it.
 */
function toggleReaction(reactions: MessageReaction[], emoji: string, userId: string): MessageReaction[] {
  if (!reactions.some((reaction) => reaction.emoji === emoji))
    return [...reactions, { emoji, count: 1, user_ids: [userId] }]
  return reactions
    .map((reaction) => {
      if (reaction.emoji !== emoji) return reaction
      const others = reaction.user_ids.filter((id) => id !== userId)
      // From ['u', 'v'], a toggle by u gives ['v'] with count 1; another gives ['v', 'u'] with
      // count 2. The count is taken from the list, so the two agree afterwards whatever count came
      // in. A reaction that nobody holds any more is filtered out below.
      const user_ids = others.length < reaction.user_ids.length ? others : [...others, userId]
      return { ...reaction, user_ids, count: user_ids.length }
    })
    .filter(({ user_ids }) => user_ids.length > 0)
}

export const toggleMessageReaction = (
  messages: ChatMessage[],
  id: string,
  emoji: string,
  userId: string,
): ChatMessage[] =>
  changeMessage(messages, id, (message) => ({
    ...message,
    reactions: toggleReaction(message.reactions ?? [], emoji, userId),
  }))

/** Without the message, what answers it, and the message with the second id. */
export const removeMessageWithReplies = (
  messages: readonly ChatMessage[],
  id: string,
  otherId?: string | null,
): ChatMessage[] =>
  messages.filter(
    (message) => message.id !== id && message.in_reply_to !== id && (!otherId || message.id !== otherId),
  )

/**
 * The media list is copied, so the caller's array isn't shared with the row, and an empty one
 * becomes undefined. `editedAt` stays as it is.
 */
export const replaceMessageContent = (
  messages: ChatMessage[],
  id: string,
  text: string,
  media: readonly string[],
): ChatMessage[] =>
  changeMessage(messages, id, (message) => ({
    ...message,
    message: text,
    media: media.length > 0 ? [...media] : undefined,
  }))
