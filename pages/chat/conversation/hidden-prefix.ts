/** What an agent is told at the beginning of each message, and no reader sees. */
import type { ChatMessage } from '../engine/message/chat-message'

export type CutMessage = (message: ChatMessage) => ChatMessage

/** Answers the same copy for a message as long as that lives: a list draws anew what is another record. */
export function prefixCutter(prefix: string): CutMessage {
  const copies = new WeakMap<ChatMessage, ChatMessage>()
  // Stored messages may have their angle brackets escaped, and no blank at the end.
  const forms = [prefix, prefix.replaceAll('<', '&lt;').replaceAll('>', '&gt;')]
  return (message) => {
    const text = message.message
    const form = forms.find((form) => text.startsWith(form) || text === form.trimEnd())
    if (!message.isUser || form === undefined) return message
    const copy = copies.get(message) ?? { ...message, message: text.slice(form.length) }
    copies.set(message, copy)
    return copy
  }
}
