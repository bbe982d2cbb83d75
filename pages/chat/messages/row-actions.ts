/** What the viewer may do with a message, by what it is and what the page offers. */
import { isUuid } from '@/core/uuid'
import type { ChatMessage } from '../engine/message/chat-message'

export interface OfferedActions {
  currentUserId: string | undefined
  /** People write to one another here, in a channel or in direct messages. */
  isPeopleChat: boolean
  canReact: boolean
  canEdit: boolean
  canDiscuss: boolean
}

export function rowActions(message: ChatMessage, offered: OfferedActions) {
  const { id, isUser, status, senderUserId, isToolCall, isError, isStreaming } = message
  const isReachable = Boolean(offered.currentUserId) && isUuid(id)
  const react = isReachable && offered.canReact && !isToolCall && !isError && !isStreaming
  return {
    react,
    copy: react && !isUser,
    discuss: react && offered.canDiscuss && status !== 'queued' && status !== 'processing',
    edit:
      isReachable &&
      offered.isPeopleChat &&
      offered.canEdit &&
      isUser &&
      status === 'done' &&
      senderUserId === offered.currentUserId,
  }
}
