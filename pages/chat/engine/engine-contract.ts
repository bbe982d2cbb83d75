/** What a conversation's screen gives to its engine, and what it can do with it. */
import type { HistoryQuery } from '@/core/endpoints/messages'
import type { ChatMessage, ToolCallPolicy } from './message/chat-message'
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
    /** What was read before the conversation opened: it shows until the answer comes. */
    takeAhead?: () => Promise<HistoryPage | undefined> | undefined
    resolveUserId: (userId: string) => string
  }
  /** Names the conversation to those who keep how far it was read. */
  readState?: { threadKey: string | null }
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

/** What can be done with a conversation. The functions stay the same ones for the engine's whole life. */
export interface ChatEngineOperations {
  setError: (error: string | null) => void
  dismissGroupMentionNotice: (messageId: string) => void
  startProcessing: (threadId?: string | null) => void
  stopProcessing: () => void
  loadOlderMessages: () => Promise<void>
  reloadHistory: (mode: 'load' | 'reconcile') => Promise<void>

  sendMessage: (input: SendMessageInput) => Promise<void>
  /** Shows a message whose files are on their way. What is written later waits for it, until the answer is called. */
  showAhead: (message: ChatMessage) => () => void
  toggleReaction: (messageId: string, emoji: string) => Promise<void>
  editMessage: (messageId: string, content: string) => Promise<{ ok: boolean; error?: string }>
  startEditingQueued: (message: ChatMessage) => void
  cancelEditingQueued: () => void
  /** Answers whether the backend has taken it: the agent may have begun with the message. */
  updateQueued: (messageId: string, content: string, media?: string[]) => Promise<boolean>
  deleteQueued: (messageId: string) => Promise<void>
  stopAgentRun: () => Promise<void>

  applyToolCallSnapshot: (policy: ToolCallPolicy) => void
  setMessages: (update: (messages: ChatMessage[]) => ChatMessage[]) => void
}
