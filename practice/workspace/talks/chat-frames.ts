/** What a page says on a chat session that it has open. */
import { invokesAgent, statusInQueue, takeNextTurn } from '../agents/agent'
import { text } from '../http/call'
import { UNNAMED_THREAD } from './conversation-records'
import type { Conversation, StoredMessage } from './conversation-records'
import { addMessage, audienceOf, messagesOf, renameConversation } from './conversations'
import { nameBranch } from '../projects/git-sessions'
import { notifyOfMessage } from './news'
import { worldPart } from '../world'
import type { Frame, World } from '../world'

/**
 * Frames name the session, not the conversation's id. Those for an unknown session, or of a type
 * not handled here, are dropped without an answer.
 */
export function receiveChatFrame(world: World, userId: string, frame: Frame): void {
  const conversation = [...world.conversations.values()].find((one) => one.session_id === frame.session_id)
  if (!conversation) return
  if (frame.type === 'typing')
    world.announce.toSession(conversation.session_id, { type: 'typing', sender_user_id: userId })
  if (frame.type === 'message') receiveMessage(world, conversation, userId, frame)
  if (frame.type === 'reaction_toggle')
    toggleReaction(world, conversation, userId, text(frame.message_id), text(frame.emoji))
}

/** What each request has added: a page that has lost its connection may send it again. */
const taken = worldPart(() => new Map<string, StoredMessage>())

function receiveMessage(world: World, conversation: Conversation, userId: string, frame: Frame): void {
  const content = text(frame.content)
  // The user id is part of the key, so equal request ids from two people don't meet.
  const request = `${userId} ${text(frame.request_id)}`
  const known = frame.request_id ? taken(world).get(request) : undefined
  if (known) {
    // A repeat adds nothing and starts no second turn. The session is shown the stored message
    // again, with the id it already has.
    world.announce.toSession(conversation.session_id, { type: 'message', data: { ...known } })
    return
  }
  const isForAgent = invokesAgent(conversation, content)
  // The queue status is worked out before addMessage stores anything, so the new message doesn't
  // count in its own queue.
  const message = addMessage(world, conversation, {
    role: 'user',
    content,
    sender_user_id: userId,
    sender_name: world.accounts.get(userId)?.name,
    status: isForAgent ? statusInQueue(world, conversation) : 'done',
    media: Array.isArray(frame.media) ? frame.media.map(text) : undefined,
    model_type: text(frame.model_type) || undefined,
  })
  // The stored object itself is kept, not a copy, so a repeat also shows reactions that were added
  // meanwhile.
  taken(world).set(request, message)
  tellWhoIsMissing(world, conversation, message)
  notifyOfMessage(world, conversation, message)
  // A first message without text, such as one with media alone, leaves the thread unnamed, and the
  // next one with text names it. The branch, however, is named only along with the very first
  // message.
  if (conversation.title === UNNAMED_THREAD && content.trim()) {
    renameConversation(world, conversation, titleOf(content))
    // Later an agent may have checked the branch out on its user's computer.
    if (messagesOf(world, conversation).length === 1) nameBranch(world, conversation)
  }
  // The turn comes last, when the message is stored and announced and the thread has its title.
  if (isForAgent) takeNextTurn(world, conversation)
}

/** People of a mentioned group who can't read the conversation. */
function tellWhoIsMissing(world: World, conversation: Conversation, { id, content }: StoredMessage): void {
  const readers = audienceOf(world, conversation)
  // `<<group:g1>>` yields the id g1. Unknown groups, and groups whose members can all read along,
  // yield nothing.
  const groups = [...content.matchAll(/<<group:([^>]+)>>/g)].flatMap(([, groupId = '']) => {
    const group = world.groups.get(groupId)
    const missing = (group?.user_ids ?? [])
      .filter((userId) => !readers.includes(userId))
      .map((user_id) => ({ user_id, name: world.accounts.get(user_id)?.name ?? '' }))
    return group && missing.length > 0 ? [{ group_id: groupId, group_name: group.name, missing }] : []
  })
  if (groups.length > 0)
    world.announce.toSession(conversation.session_id, {
      type: 'group_mention_notice',
      message_id: id,
      groups,
    })
}

const LONGEST_TITLE = 48

/** The first words of what was asked, up to the end of a word. */
function titleOf(content: string): string {
  const [line = ''] = content.trim().split('\n')
  if (line.length <= LONGEST_TITLE) return line
  // Looks for the last space at or before index 48. With one at 45 the title is the first 45
  // characters and the ellipsis. Without any space, -1 + 1 gives 0, and `||` cuts at 48 instead,
  // in the middle of the word.
  return `${line.slice(0, line.lastIndexOf(' ', LONGEST_TITLE) + 1 || LONGEST_TITLE).trimEnd()}…`
}

export function toggleReaction(
  world: World,
  conversation: Conversation,
  userId: string,
  messageId: string,
  emoji: string,
): void {
  const message = messagesOf(world, conversation).find(({ id }) => id === messageId)
  if (!message || !emoji) return
  const { reactions } = message
  const place = reactions.findIndex((one) => one.emoji === emoji)
  // For a new emoji `place` is -1, the lookup gives undefined and the set starts empty.
  const userIds = new Set(reactions[place]?.user_ids)
  // `delete` returns false if the person wasn't in the set, and only then are they added: that is
  // the toggle.
  if (!userIds.delete(userId)) userIds.add(userId)
  const left = userIds.size > 0 ? [{ emoji, count: userIds.size, user_ids: [...userIds] }] : []
  // A known emoji keeps its place, a new one goes to the end, and one that its last person took
  // back disappears. The list is replaced, not changed, so copies of the message made earlier keep
  // their old reactions.
  message.reactions = reactions.toSpliced(place < 0 ? reactions.length : place, 1, ...left)
  world.announce.toSession(conversation.session_id, {
    type: 'reaction_updated',
    message_id: messageId,
    sender_user_id: userId,
    reactions: message.reactions,
  })
}
