import { Subscribable } from '@/core/stores/subscribable'
import type { Worker } from './rows/assistant-rows'
import type { ChatMessage, ContextUsage, GroupMentionNotice } from './message/chat-message'
import type { ChatEngineOptions } from './engine-contract'
import { type ListView, viewOfList } from './rows/list-view'

/** What the parts of an engine keep. */
interface KeptState {
  /** Oldest first. */
  messages: ChatMessage[]
  contextUsage: ContextUsage | null
  error: string | null
  groupMentionNotices: GroupMentionNotice[]
  isProcessing: boolean
  /** Milliseconds since the epoch. */
  processingStartTime: number | null
  isLoadingHistory: boolean
  /** The stored messages have been asked for and have come, or can't. Before that, older ones may be shown. */
  isHistoryCurrent: boolean
  /** Why the latest stored messages can't be shown; `reloadHistory` tries again. */
  historyError: string | null
  hasOlderMessages: boolean
  isLoadingOlderMessages: boolean
  /** The last try to load them. */
  hasOlderFailed: boolean
  isConnected: boolean
  isSessionReady: boolean
  editingQueuedMessage: { messageId: string; media: string[] } | null
}

/** What a screen reads: it changes as one, whenever something has happened. */
export interface ChatEngineState extends KeptState, ListView {}

const NOTHING_YET: KeptState = {
  messages: [],
  contextUsage: null,
  error: null,
  groupMentionNotices: [],
  isProcessing: false,
  processingStartTime: null,
  isLoadingHistory: false,
  isHistoryCurrent: false,
  historyError: null,
  hasOlderMessages: false,
  isLoadingOlderMessages: false,
  hasOlderFailed: false,
  isConnected: false,
  isSessionReady: false,
  editingQueuedMessage: null,
}

/** The state that the parts of one engine share, and how it changes. */
export class EngineCore extends Subscribable {
  /** When something was last heard or sent, by the wall clock. */
  lastActivityAt = Date.now()
  /** The latest time that the service has named. */
  serviceTime = 0
  /** Rises with each conversation: an answer to a request of an earlier one changes nothing. */
  conversation = 0
  private kept = NOTHING_YET
  private shown: ChatEngineState
  private depth = 0
  /** Puts right what a change has left, before anybody sees it. */
  correct: () => void = () => {}

  constructor(public options: ChatEngineOptions) {
    super()
    this.shown = { ...this.kept, ...viewOfList(this.kept, options.currentUserId) }
  }

  get state(): Readonly<KeptState> {
    return this.kept
  }

  get messages(): ChatMessage[] {
    return this.kept.messages
  }

  get worker(): Worker {
    const { workerId, workerName } = this.options
    return { workerId, workerName }
  }

  /** The thread whose run is reported. */
  get runThreadId(): string | null {
    return this.options.resolveRunThreadId?.() ?? null
  }

  get resolvedConflictKeys(): readonly string[] {
    return this.options.resolvedConflictKeys?.() ?? []
  }

  get toolThreadId(): string | null {
    return this.options.resolveThreadId?.() ?? this.runThreadId
  }

  readonly getSnapshot = (): ChatEngineState => this.shown

  /** A change that changes nothing is told to nobody. */
  set(change: Partial<KeptState>): void {
    const isNew = ([name, value]: [string, unknown]) => this.kept[name as keyof KeptState] !== value
    if (!Object.entries(change).some(isNew)) return
    this.batch(() => {
      this.kept = { ...this.kept, ...change }
    })
  }

  /** Changes come from the latest list, never from one that somebody has kept. */
  readonly setMessages = (update: (messages: ChatMessage[]) => ChatMessage[]): void => {
    const messages = update(this.kept.messages)
    if (messages !== this.kept.messages) this.set({ messages })
  }

  /** What belongs together is put right and shown once. */
  batch<Result>(work: () => Result): Result {
    const before = this.kept
    this.depth += 1
    try {
      const result = work()
      if (this.depth === 1 && this.kept !== before) this.correct()
      return result
    } finally {
      this.depth -= 1
      if (this.depth === 0 && this.kept !== before) this.show()
    }
  }

  touchActivity(threadId: string | null | undefined): void {
    if (threadId) this.options.onTouchActivity?.(threadId)
  }

  private show(): void {
    const view = viewOfList(this.kept, this.options.currentUserId, this.shown)
    this.shown = { ...this.kept, ...view }
    this.tell()
  }
}
