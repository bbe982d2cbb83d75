/** The messages of a conversation as the backend keeps them. */
import type { ContextUsage, MessageReaction, MessageStatus, ToolCallPolicy } from '../message/chat-message'

/** A stored row, with only the members that the pages read. */
export interface RawHistoryMessage {
  id?: string
  role: string
  content: string | Record<string, unknown>[]
  tool_calls?: { id?: string; function: { name: string; arguments?: string } }[]
  /** What the agent said and did for it, in that order, where the page has asked for it. */
  steps?: Record<string, unknown>[]
  tool_call_id?: string
  toolCallId?: string
  isError?: boolean
  /** Milliseconds since the epoch. */
  timestamp?: number
  sender_user_id?: string
  sender_name?: string
  status?: MessageStatus
  in_reply_to?: string
  media?: string[]
  reactions?: MessageReaction[]
  metadata?: Record<string, unknown>
  forward?: Record<string, unknown>
  edited_at?: string
}

export interface HistoryPage {
  rawMessages: RawHistoryMessage[]
  contextUsage: ContextUsage | null
  toolCalls: ToolCallPolicy[]
  hasMore: boolean
  /** The cursor of the next older page. */
  nextBefore: string | null
  /** Ends when messages have got their `steps` that were not there in time. */
  late?: Promise<unknown>
}
