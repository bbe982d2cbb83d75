/** What an agent is told at the beginning of each message, and no reader sees. */
import { remember } from '@/core/remember'
import type { ChatMessage } from '../engine/message/chat-message'

export type CutMessage = (message: ChatMessage) => ChatMessage

/** Answers the same copy for a message as long as that lives: a list draws anew what is another record. */
export function prefixCutter(prefix: string): CutMessage {
  // Stored messages may have their angle brackets escaped, and no blank at the end.
  const forms = [prefix, prefix.replaceAll('<', '&lt;').replaceAll('>', '&gt;')]
  return remember((message) => {
    const text = message.message
    const form = forms.find((form) => text.startsWith(form) || text === form.trimEnd())
    return message.isUser && form !== undefined ? { ...message, message: text.slice(form.length) } : message
  })
}
