import type { ChatMessage } from '../engine/message/chat-message'

/** Tells which messages are news for somebody who has read up to that time. */
export function newsSince(
  lastReadAt: string | null | undefined,
  currentUserId: string | null | undefined,
): (message: ChatMessage) => boolean {
  const readUntil = lastReadAt ? new Date(lastReadAt).getTime() : Infinity
  return (message) =>
    message.timestamp.getTime() > readUntil &&
    !message.isStreaming &&
    !(message.isToolCall && !message.message.trim()) &&
    !(message.isUser && Boolean(currentUserId) && message.senderUserId === currentUserId)
}
