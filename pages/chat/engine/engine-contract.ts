/** What a conversation's screen gives to its engine. */
import type { HistoryQuery } from '@/core/endpoints/messages'
import type { ProductEvents } from '@/core/product-events'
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
  analyticsSurface?: ProductEvents['agent_mentioned']['surface']
  history: {
    enabled: boolean
    /** Changes when the conversation does. */
    loadKey: string
    /** Of the snapshot cache. */
    cacheKey: string | null
    fetch: (page: HistoryQuery) => Promise<HistoryPage>
    /** What was read before the conversation opened, but after that moment: it shows until the answer comes. */
    takeAhead?: (shownAt: number) => Promise<HistoryPage | undefined> | undefined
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
