/** What an agent is told at the beginning of each message, and no reader sees. */
import type { ChatMessage } from '../engine/message/chat-message'

export type CutMessage = (message: ChatMessage) => ChatMessage

/** Answers the same copy for a message as long as that lives: a list draws anew what is another record. */
export function prefixCutter(prefix: string): CutMessage {
  const copies = new WeakMap<ChatMessage, ChatMessage>()
  return (message) => {
    if (!message.isUser || !message.message.startsWith(prefix)) return message
    const copy = copies.get(message) ?? { ...message, message: message.message.slice(prefix.length) }
    copies.set(message, copy)
    return copy
  }
}
