/** What a page says on an open chat session. */
import { text } from './call'
import { addMessage } from './conversations'
import type { Frame, World } from './world'

/**
 * The first conversation with the frame's session id gets it. A frame for an unknown session ends
 * here without an error or an answer, and types other than typing and message have no effect.
 */
export function receiveChatFrame(world: World, userId: string, frame: Frame): void {
  const conversation = [...world.conversations.values()].find((one) => one.session_id === frame.session_id)
  if (!conversation) return
  if (frame.type === 'typing')
    world.announce.toSession(conversation.session_id, { type: 'typing', sender_user_id: userId })
  if (frame.type === 'message')
    addMessage(world, conversation, {
      role: 'user',
      content: text(frame.content),
      sender_user_id: userId,
      sender_name: world.accounts.get(userId)?.name,
    })
}
