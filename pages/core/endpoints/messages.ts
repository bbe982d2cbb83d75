/*
 * Reads message history by project and thread, by topic or by thread alone, and acts on single
 * messages: reactions, edits, forwards, queued texts and runs. The three history calls share page
 * for their query and pass the same cursor object on for its signal. The members of toolCallsTable
 * are spread in last, so one with the same name as a member here would replace it.
 */
import type { ToolCallPolicy } from '../records'
import { type Abortable, at, del, form, get, patch, post, type Sparse } from './operation'
import { toolCallsTable } from './tool-calls'

/**
 * One object serves two purposes: page reads limit and before from it, and get takes only the
 * signal.
 */
export interface HistoryQuery extends Abortable {
  limit?: number
  /** The cursor of the next older page. */
  before?: string | null
}

export interface MessagesAnswer {
  messages: Record<string, unknown>[]
  context_usage?: Record<string, unknown> | null
  tool_calls?: ToolCallPolicy[]
  has_more?: boolean
  /**
   * Handed back as before to continue with older messages; null or an empty text would ask without
   * a cursor.
   */
  next_before?: string | null
}

export interface MessagePreview {
  role: string
  /** None of a message that is only files. */
  content?: string | null
  sender_name?: string | null
  sender_user_id?: string | null
  timestamp?: string | null
  media_count?: number | null
}

export interface AgentRunAnswer {
  content?: string | null
  steps?: Record<string, unknown>[]
}

/** One result for each destination. */
type Forwarding = Sparse<{ results: { error?: string }[] }>

/**
 * A limit of 0 counts as none, and form drops a null or empty cursor. So { limit: 50, before:
 * "abc" } gives "?limit=50&before=abc", and no argument gives an empty text.
 */
const page = ({ limit, before }: HistoryQuery = {}): string => form({ limit: limit || undefined, before })

export const messagesApi = {
  list: (projectId: string, threadId: string, cursor?: HistoryQuery) =>
    get<MessagesAnswer>(at`/messages/${projectId}/${threadId}`, page(cursor), cursor),
  listTopic: (topicId: string, cursor?: HistoryQuery) =>
    get<MessagesAnswer>(at`/messages/topics/${topicId}`, page(cursor), cursor),
  listByThread: (threadId: string, cursor?: HistoryQuery) =>
    get<MessagesAnswer>(at`/messages/threads/${threadId}`, page(cursor), cursor),

  toggleReaction: (messageId: string, emoji: string) => post(at`/messages/${messageId}/reactions`, { emoji }),
  preview: (messageId: string) => get<MessagePreview>(at`/messages/${messageId}/preview`),
  getForward: (messageId: string) => get<Record<string, unknown>>(at`/messages/${messageId}/forward`),
  edit: (messageId: string, content: string) => patch(at`/messages/${messageId}`, { content }),
  // A null answer becomes an empty object, so callers can read results without checking the answer
  // first, though results itself may be missing or null. An error is told per destination, so a
  // resolved promise doesn't mean that each one succeeded.
  forward: async (
    messageId: string,
    destinations: { thread_id: string }[],
    note?: string,
  ): Promise<Forwarding> =>
    (await post<Forwarding | null>(at`/messages/${messageId}/forward`, { destinations, note })) ?? {},
  // The media list is always part of the body: a caller who changes just the text and leaves media
  // out sends an empty list, so pass the current media to keep it in the request.
  updateQueued: (messageId: string, content: string, media: string[] = []) =>
    patch(at`/messages/${messageId}/queue`, { content, media }),
  deleteQueued: (messageId: string) => del(at`/messages/${messageId}/queue`),
  stopRun: (messageId: string) => post(at`/messages/${messageId}/stop`),

  listMessageSubagents: (messageId: string) => get(at`/messages/${messageId}/subagents`),
  getThreadMessageAgentRun: (threadId: string, messageId: string) =>
    get<AgentRunAnswer>(at`/messages/threads/${threadId}/messages/${messageId}/agent-run`),

  ...toolCallsTable,
}
