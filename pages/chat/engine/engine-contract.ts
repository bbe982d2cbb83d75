/** What a conversation's screen gives to its engine, and what it gets of it. */
import type { HistoryQuery } from '@/core/endpoints/messages'
import type { ChatMessage, ContextUsage, GroupMentionNotice, ToolCallPolicy } from './message/chat-message'
import type { HistoryPage } from './rows/stored-message'
import type { GitSessionEvent } from './rows/stream-events'
import type { FlowResult } from './steps/flow-results'

export type WorkerId = 'main' | 'dm' | 'thread' | 'flow-ai' | 'discussion'

/** A message that was typed on another screen: shown at once, sent when the session is ready. */
export interface InitialMessage {
  content: string
  /** Upload keys. */
  media?: string[]
  /** Absent counts as true. */
  invokesAgent?: boolean
  requestId?: string
  modelType?: string
}

/** Callbacks are read when they are called: a screen may hand in new ones with every render. */
export interface ChatEngineOptions {
  sessionId: string | null
  workerId: WorkerId
  workerName: string
  currentUserId?: string | undefined
  currentUserName?: string | undefined
  enabled?: boolean
  /** Nobody looks at the conversation: it is open for what is still to be sent. */
  isUnseen?: boolean
  /** Nothing is sent before the session is confirmed. */
  requireSessionReadyToSend?: boolean
  analyticsSurface?: string
  history: {
    enabled: boolean
    /** Changes when the conversation does. */
    loadKey: string
    /** Of the snapshot cache. */
    cacheKey: string | null
    fetch: (page: HistoryQuery) => Promise<HistoryPage>
    resolveUserId: (userId: string) => string
  }
  readState?: { threadKey: string | null; projectId?: string | null; enabled?: boolean }
  /** Milliseconds until an agent that says nothing is given up; never without it. */
  timeoutMs?: number
  initialMessage?: InitialMessage | null
  onInitialMessageConsumed?: () => void
  toolCallProjectId?: string | null
  onRunStart?: (threadId: string) => void
  onRunStop?: (threadId: string) => void
  onPendingApprovalChange?: (threadId: string, pending: boolean) => void
  onTouchActivity?: (threadId: string) => void
  resolveThreadId?: () => string | null
  resolveRunThreadId?: () => string | null
  onTitleEvent?: (threadId: string, title: string) => void
  onFileWritten?: (path: string, projectId: string | null) => void
  onGitSessionEvent?: (event: GitSessionEvent) => void
  /** An agent has changed the flow. */
  onFlowApplied?: (flow: FlowResult) => void
  /** Of the conflicts that the user has settled since the page was loaded. */
  resolvedConflictKeys?: () => readonly string[]
}

export interface SendMessageInput {
  content: string
  /** Upload keys. */
  media?: string[]
  modelType?: string
  invokesAgent: boolean
  runThreadId?: string | null
  onAfterSend?: () => void
  requestId?: string
  /** A row that the caller shows for this message already. */
  existingOptimisticId?: string
  displayContent?: string
}

export interface QueuedEdit {
  messageId: string
  media: string[]
}

export interface ChatEngineResult {
  /** Oldest first. */
  messages: ChatMessage[]
  contextUsage: ContextUsage | null
  error: string | null
  setError: (error: string | null) => void
  groupMentionNotices: GroupMentionNotice[]
  dismissGroupMentionNotice: (messageId: string) => void

  isProcessing: boolean
  /** Milliseconds since the epoch. */
  processingStartTime: number | null
  startProcessing: (threadId?: string | null) => void
  stopProcessing: () => void

  isLoadingHistory: boolean
  /** Why the stored messages can't be shown; `reloadHistory` tries again. */
  historyError: string | null
  hasOlderMessages: boolean
  isLoadingOlderMessages: boolean
  hasOlderFailed: boolean
  loadOlderMessages: () => Promise<void>
  reloadHistory: (mode: 'load' | 'reconcile') => Promise<void>

  isConnected: boolean
  isSessionReady: boolean
  isStreaming: boolean
  queuedMessageCount: number
  /** The queued messages of people, in list order. */
  queuedTurns: { userMessage: ChatMessage }[]
  dividerLastReadAt: string | null
  /** Changes whenever the view has new content to follow. */
  chatScrollKey: string
  hasPendingToolInteraction: boolean

  sendMessage: (input: SendMessageInput) => Promise<void>
  /** Shows a message whose files are on their way. What is written later waits for it, until the answer is called. */
  showAhead: (message: ChatMessage) => () => void
  toggleReaction: (messageId: string, emoji: string) => Promise<void>
  editMessage: (messageId: string, content: string) => Promise<{ ok: boolean; error?: string }>
  editingQueuedMessage: QueuedEdit | null
  startEditingQueued: (message: ChatMessage) => void
  cancelEditingQueued: () => void
  /** Answers whether the backend has taken it: the agent may have begun with the message. */
  updateQueued: (messageId: string, content: string, media?: string[]) => Promise<boolean>
  deleteQueued: (messageId: string) => Promise<void>
  canStopAgentRun: boolean
  stopAgentRun: () => Promise<void>

  applyToolCallSnapshot: (policy: ToolCallPolicy) => void
  setMessages: (update: (messages: ChatMessage[]) => ChatMessage[]) => void
}
