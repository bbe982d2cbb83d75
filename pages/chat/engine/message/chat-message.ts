/**
 * One row of a conversation as every chat screen holds it, and what hangs on a row. Rows are plain records that are
 * never changed in place: a changed row is a new record, and an unchanged one keeps its identity.
 */
import type { IsoTime, ToolCallPolicy } from '@/core/records'

export type { ToolCallPolicy }

export type MessageStatus = 'queued' | 'processing' | 'paused' | 'done' | 'stopped'

export interface MessageReaction {
  emoji: string
  count: number
  user_ids: string[]
}

export interface AgentTraceStep {
  id: string
  /** "tool_result" occurs only in stored runs; elsewhere a result is folded into its call. */
  type: 'thought' | 'message' | 'tool_call' | 'tool_result'
  toolCallId?: string
  name?: string
  /** JSON text. */
  arguments?: string
  /** The text of a thought or message; of a tool its result, or a line of progress while it runs. */
  content?: string
  /** Of tool steps only. */
  status?: 'running' | 'completed' | 'failed'
  /** Milliseconds since the epoch. */
  startedAt?: number
  durationMs?: number
  policy?: ToolCallPolicy
  /** Built from a stored message's tool details, not streamed. */
  seeded?: true
}

/** An action of a connected service, as the arguments of the tool "run_tool" name it. */
export interface RunToolCall {
  provider: string
  actionName: string
  input?: unknown
  connectionId?: string
}

export interface ToolDetail {
  /** The tool call's id. */
  id?: string
  name: string
  /** JSON text. */
  arguments?: string
  result?: string
  isError?: boolean
  runTool?: RunToolCall
  policy?: ToolCallPolicy
}

export type SubagentStatus = 'running' | 'done' | 'stopped' | 'error' | 'paused' | 'timeout'

export interface SubagentRun {
  /** "pending-…" until the real session is known. */
  sessionId: string
  /** The subagent's own message. */
  messageId?: string
  name: string
  title?: string
  status: SubagentStatus
  startedAt?: number
  finishedAt?: number
  latestActivity?: string
  result?: string
  toolUses?: number
  tokens?: number
}

export interface PlanItem {
  content: string
  /** As sent; "completed" counts as done. */
  status: string
}

export interface FileConflict {
  path: string
  conflictPath: string
  reason?: string
  resolution?: {
    action: 'keep' | 'replace' | 'write' | 'rename'
    resolvedAt?: string
    newPath?: string
  }
}

export interface ContextUsage {
  model?: string
  promptTokens?: number
  completionTokens?: number
  totalTokens?: number
  cachedTokens?: number
  reasoningTokens?: number
  contextLimit?: number
  outputLimit?: number
  limitSource?: string
  percentUsed?: number
  source?: string
  updatedAt?: number
}

/** People of a mentioned group who can't read the conversation. */
export interface GroupMentionNotice {
  messageId: string
  groups: { groupId: string; groupName: string; missing: { userId: string; name: string }[] }[]
}

/** Where a forwarded message came from, as the backend sent it. */
export type ForwardedFrom = Record<string, unknown>

/** A finished call, as its marker in a stored message tells it. */
export interface JamCallRecord {
  jamId: string
  /** A user's id; empty when unknown. */
  startedBy: string
  /** User ids. */
  participants: string[]
  missed: string[]
  durationSec: number
}

export interface ChatMessage {
  /** The backend's id, or a local one until the backend has named the row. */
  id: string
  /** The local id that the row began with: it keeps the drawn row in place when the backend names it. */
  clientId?: string
  /** The engine that the row belongs to; "subagent" in a subagent's session. */
  workerId?: string
  workerName?: string
  message: string
  /** Upload keys or addresses. */
  media?: string[]
  timestamp: Date
  isUser: boolean
  status?: MessageStatus
  reactions?: MessageReaction[]
  senderUserId?: string
  senderIconUrl?: string
  senderIconEmoji?: string
  senderIsAgent?: true
  /** On an agent's row: the message that it answers. */
  in_reply_to?: string
  forwardedFrom?: ForwardedFrom
  editedAt?: IsoTime
  /** Still being produced. */
  isStreaming?: boolean
  /** Narration that left the text while a tool runs. */
  streamStatus?: string
  activityLabel?: string
  /** One line for each step of `agentTrace`. */
  thinkingSteps?: string[]
  /** Milliseconds since the epoch. */
  thinkingStartTime?: number
  thinkingDuration?: number
  /** There is a trace worth opening, even when it isn't loaded. */
  hasTrace?: boolean
  agentTrace?: AgentTraceStep[]
  toolDetails?: ToolDetail[]
  /** Stands for tool calls that no message owns. */
  isToolCall?: boolean
  toolName?: string
  plan?: PlanItem[]
  subagents?: SubagentRun[]
  fileConflicts?: FileConflict[]
  jamId?: string
  jamRecord?: JamCallRecord
  /** Values that the user typed and the backend masks, by placeholder. Never written to a disk. */
  piiValues?: Record<string, string>
  isError?: boolean
  /** The user's own, which doesn't go out again by itself. */
  isUnsent?: boolean
}
