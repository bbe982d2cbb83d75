import type { ChatMessage } from '../engine/chat-message'

/** Whether the message is news for somebody who has read up to that time. */
export const countsAsUnread = (
  message: ChatMessage,
  lastReadAt: string | null | undefined,
  currentUserId: string | null | undefined,
): boolean =>
  Boolean(lastReadAt) &&
  message.timestamp.getTime() > new Date(lastReadAt!).getTime() &&
  !message.isStreaming &&
  !(message.isToolCall && !message.message.trim()) &&
  !(message.isUser && Boolean(currentUserId) && message.senderUserId === currentUserId)
