/** What the service stores of conversations. The pages' own records are cut from these. */
import type { IsoTime, ToolCallPolicy } from '@/core/records'

/** The title of an agent thread until its first message gives it one. */
export const UNNAMED_THREAD = 'New agent'

export interface Conversation {
  id: string
  company_id: string
  /** The chat session on the socket. */
  session_id: string
  /** A "run" is what an agent does by itself at a set time. It stands in no list. */
  kind: 'agent' | 'topic' | 'dm' | 'discussion' | 'run'
  title: string
  description: string | null
  /** Agent threads and discussions belong to a project, whose members see them. */
  project_id: string | null
  /** The members of a channel and the participants of a direct message; empty for the others. */
  user_ids: string[]
  agent_type: 'local' | 'cloud'
  reuse_git_session_id: string | null
  /** The discussed message of a discussion. */
  anchor: { thread_id: string; message_id: string } | null
  created_by: string
  created_at: IsoTime
  updated_at: IsoTime
  last_message_at: IsoTime | null
  archived_at: IsoTime | null
  /** When each person last read it, by user id. */
  read_at: Record<string, IsoTime>
}

export type MessageStatus = 'queued' | 'processing' | 'paused' | 'done' | 'stopped'

/** A row of a history page. */
export interface StoredMessage {
  id: string
  role: 'user' | 'assistant'
  content: string
  timestamp: IsoTime
  sender_user_id?: string
  sender_name?: string
  status: MessageStatus
  in_reply_to?: string
  media?: string[]
  reactions: Reaction[]
  metadata?: Record<string, unknown>
  forward?: Record<string, unknown>
  edited_at?: IsoTime
  model_type?: string
}

interface Reaction {
  emoji: string
  count: number
  user_ids: string[]
}

/** A tool call that may need a person. */
export interface ToolCall extends ToolCallPolicy {
  conversation_id: string
  kind?: 'ask' | 'client_tool' | 'computer_app'
  chat_message_id?: string
  integration_provider?: string
  integration_action_name?: string
  summary?: string
  error_message?: string
  decision_by_user_id?: string
  requested_by_user_id?: string
  created_at: IsoTime
}
