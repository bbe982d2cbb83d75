import { errorStatus } from '@/core/api/errors'
import {
  type ChatSnapshot,
  deleteChatSnapshot,
  getCachedChatSnapshot,
  loadChatSnapshot,
  saveChatSnapshot,
} from '@/core/chat-snapshots'
import { messageOf } from '@/core/message-of'
import {
  hasUnconfirmedLocalEcho,
  hasUnresolvedFileConflicts,
  settleAnsweredUserMessages,
} from './message/message-status'
import { isPolicyAwaitingApproval, policyStatusRank } from './message/policy'
import { heldPolicies, mergeToolCallSnapshots } from './rows/policy-merge'
import { isUuid } from '@/core/uuid'
import type { AgentRun } from './agent-run'
import type { ChatMessage, ContextUsage, ToolCallPolicy } from './message/chat-message'
import type { EngineCore } from './engine-core'
import type { HistoryPage, RawHistoryMessage } from './rows/stored-message'
import {
  keepLoadedOlderRows,
  keepRicherAgentTraces,
  mergeLoadedHistory,
  mergeReconciledHistory,
  overlapsList,
  prependOlderPage,
  reuseUnchangedMessages,
} from './rows/history-merge'
import { parseHistoryMessages, seedTracesFromToolDetails } from './rows/history-rows'
import { hasLocalEcho, historyHasActiveRun, insertByTimestamp } from './rows/row-changes'
import type { OutgoingMessages } from './outgoing-messages'
import { restoreStreamingSnapshots } from './rows/streaming-snapshots'

const PAGE_SIZE = 50

type Mode = 'load' | 'reconcile'
type Snapshot = ChatSnapshot<ChatMessage, ContextUsage | null>
type Paging = Pick<HistoryPage, 'hasMore' | 'nextBefore'>

interface FirstPage extends Paging {
  oldestId: string | undefined
}

const UNSETTLED: readonly unknown[] = ['queued', 'processing', 'paused']

/** Only what the backend has and won't change by itself. */
const cacheableMessages = (messages: readonly ChatMessage[]): ChatMessage[] =>
  messages.filter(
    ({ id, isStreaming, isError, status }) =>
      !isStreaming && !isError && !UNSETTLED.includes(status) && isUuid(id.replace(/:media$/, '')),
  )

/** Asking again would change nothing. */
const isRefused = (error: unknown): boolean => [403, 404].includes(errorStatus(error) ?? 0)

/** Personal data that the backend masks is revealed again when it is asked for, and never lies on a disk. */
const withoutPersonalData = ({ piiValues: _values, ...message }: ChatMessage): ChatMessage => message

/** Not every backend lists the calls that are over: what the screen tells of decisions stays. */
function withToolCalls(
  rows: ChatMessage[],
  listed: ChatMessage[],
  toolCalls: ToolCallPolicy[],
): ChatMessage[] {
  const ids = new Set(rows.map(({ id }) => id))
  const decided = heldPolicies(listed).filter(
    ({ status, chat_message_id: id }) => policyStatusRank(status) === 3 && (!id || ids.has(id)),
  )
  return mergeToolCallSnapshots(mergeToolCallSnapshots(rows, toolCalls), decided)
}

/** The stored part of a conversation: its first page, what came since then, and the pages before it. */
export class ConversationHistory {
  private loadedKey: string | null = null
  private nextBefore: string | null = null
  private isStartReached = false
  private firstPage: FirstPage | null = null
  /** Makes answers about older pages void that were asked for before the last first page came. */
  private generation = 0
  /** Stored messages that nothing on the screen told of before the first page came. */
  private newIds: ReadonlySet<string> = new Set()
  /** The first page was left out while a message was on its way. */
  isMissing = false
  /** The last reading failed: the backend may have news of which the screen has heard nothing. */
  isBehind = false
  /** When the first page that is shown was asked for. */
  private shownSince = 0
  private isOff = false
  private pagesUnderWay = 0
  /** Messages that have changed while a page was under way, with the time: the page doesn't know better. */
  private readonly changedAt = new Map<string, number>()
  private readonly removedAt = new Map<string, number>()

  constructor(
    private readonly core: EngineCore,
    private readonly run: AgentRun,
    private readonly outgoing: OutgoingMessages,
  ) {}

  /** Somebody has just sent or changed this message. */
  noteChange(id: string): void {
    if (this.pagesUnderWay > 0) this.changedAt.set(id, performance.now())
  }

  noteRemoval(id: string): void {
    if (this.pagesUnderWay > 0) this.removedAt.set(id, performance.now())
  }

  private async fetchFirstPage(): Promise<HistoryPage> {
    this.pagesUnderWay += 1
    try {
      return await this.core.options.history.fetch({ limit: PAGE_SIZE })
    } finally {
      this.pagesUnderWay -= 1
    }
  }

  /** Loads the conversation that the options name, unless it is loaded. */
  sync(isInitialMessageWaiting: boolean): void {
    const { core } = this
    const { history } = core.options
    const wasOff = this.isOff
    this.isOff = !history.enabled
    if (this.isOff) {
      if (wasOff) return
      this.loadedKey = null
      core.batch(() => {
        core.set({ isLoadingHistory: false, isHistoryCurrent: true })
        this.empty()
      })
    } else if (isInitialMessageWaiting) core.set({ isLoadingHistory: false })
    else if (history.loadKey !== this.loadedKey) void this.loadFirst(history.loadKey)
  }

  /** Whether the message may be one that was typed here and that the page has not known by its id yet. */
  readonly isNew = (id: string): boolean => this.newIds.has(id)

  get hasFirstPage(): boolean {
    return this.firstPage !== null
  }

  /** The screen has gone: whoever comes back loads anew. */
  forget(): void {
    this.loadedKey = null
    this.dropOlderLoad()
  }

  private dropOlderLoad(): void {
    this.generation += 1
    this.core.set({ isLoadingOlderMessages: false, hasOlderFailed: false })
  }

  private empty(): void {
    this.core.setMessages((messages) => (messages.length === 0 || hasLocalEcho(messages) ? messages : []))
  }

  private forgetPages(): void {
    this.dropOlderLoad()
    this.firstPage = null
    this.nextBefore = null
    this.isStartReached = false
    this.core.set({ hasOlderMessages: false })
  }

  private async loadFirst(loadKey: string): Promise<void> {
    const { core } = this
    const { cacheKey } = core.options.history
    const isCurrent = () => this.loadedKey === loadKey && conversation === core.conversation
    const { conversation } = core
    this.loadedKey = loadKey
    this.shownSince = 0
    this.isBehind = false
    let hasArrived = false
    const held = getCachedChatSnapshot<Snapshot>(cacheKey)
    core.batch(() => {
      this.forgetPages()
      if (held) this.show(held)
      else this.empty()
      core.set({ isLoadingHistory: !held, isHistoryCurrent: false, historyError: null })
    })
    if (!held)
      void loadChatSnapshot<Snapshot>(cacheKey).then((stored) => {
        if (stored && !hasArrived && isCurrent() && core.messages.length === 0) this.show(stored)
      })
    const askedAt = performance.now()
    try {
      const page = await this.fetchFirstPage()
      hasArrived = true
      if (isCurrent()) this.applyHistoryPage(page, 'load', askedAt)
    } catch (error) {
      hasArrived = true
      if (!isCurrent()) return
      console.warn('[useChatEngine] Failed to load history:', error)
      core.set({ historyError: messageOf(error, 'The messages could not be loaded.') })
      if (isRefused(error)) {
        deleteChatSnapshot(cacheKey)
        core.batch(() => {
          this.empty()
          this.forgetPages()
        })
      } else this.isBehind = true
    } finally {
      if (isCurrent()) core.set({ isLoadingHistory: false, isHistoryCurrent: true })
    }
  }

  private show({ messages, hasMore, nextBefore, contextUsage }: Snapshot): void {
    const { core } = this
    if (hasLocalEcho(core.messages)) return
    this.nextBefore = hasMore ? nextBefore : null
    this.isStartReached = !hasMore
    core.set({ messages, contextUsage, hasOlderMessages: this.nextBefore !== null })
  }

  readonly reloadHistory = async (mode: Mode = 'load'): Promise<void> => {
    const { core } = this
    if (!core.options.history.enabled) return
    const { conversation } = core
    const { loadedKey } = this
    const isCurrent = () => conversation === core.conversation && loadedKey === this.loadedKey
    const askedAt = performance.now()
    try {
      const page = await this.fetchFirstPage()
      if (isCurrent()) this.applyHistoryPage(page, mode, askedAt)
    } catch (error) {
      console.warn('[useChatEngine] Failed to reload history:', error)
      if (isCurrent()) this.isBehind = !isRefused(error)
    }
  }

  /** Whether a message of that time would stand in the newest page. */
  private coversTime(time: Date): boolean {
    const oldest = this.core.messages.find(({ id }) => id === this.firstPage?.oldestId)
    return this.firstPage?.hasMore === false || (oldest !== undefined && oldest.timestamp <= time)
  }

  private parse(rawMessages: readonly RawHistoryMessage[], idPrefix: string): ChatMessage[] {
    const { core } = this
    return parseHistoryMessages(rawMessages, {
      ...core.worker,
      idPrefix,
      resolveUserId: core.options.history.resolveUserId,
    })
  }

  /** What has happened to single messages since the page was asked for stays as it is on the screen. */
  private withLaterChanges(page: ChatMessage[], askedAt: number): ChatMessage[] {
    const since = (times: ReadonlyMap<string, number>) =>
      new Set([...times].filter(([, time]) => time >= askedAt).map(([id]) => id))
    const [later, removed] = [since(this.changedAt), since(this.removedAt)]
    if (this.pagesUnderWay === 0) {
      this.changedAt.clear()
      this.removedAt.clear()
    }
    if (later.size + removed.size === 0) return page
    const shownIds = new Set(this.core.messages.map(({ id }) => id))
    const changed = new Map(this.core.messages.filter(({ id }) => later.has(id)).map((row) => [row.id, row]))
    const isGone = (id: string | undefined) => id !== undefined && removed.has(id) && !shownIds.has(id)
    // What has changed before it was shown is known to the backend alone.
    if (page.some(({ id }) => later.has(id) && !changed.has(id)))
      queueMicrotask(() => void this.reloadHistory('reconcile'))
    const rows = page
      .filter(({ id, in_reply_to }) => !isGone(id) && !isGone(in_reply_to))
      .map((row) => {
        const shown = changed.get(row.id)
        if (!shown) return row
        return row.isUser ? shown : { ...row, reactions: shown.reactions }
      })
    const ids = new Set(rows.map(({ id }) => id))
    return [...changed.values()]
      .filter(({ id, isUser }) => isUser && !ids.has(id))
      .reduce(insertByTimestamp, rows)
  }

  private readPage(rawMessages: readonly RawHistoryMessage[], toolCalls: ToolCallPolicy[]): ChatMessage[] {
    const parsed = this.parse(rawMessages, `history-${this.core.options.workerId}`)
    const ids = new Set(parsed.map(({ id }) => id))
    // The others may belong to older messages that are on the screen.
    const own = toolCalls.filter(({ chat_message_id: id }) => !id || ids.has(id))
    const merged = own.length > 0 ? mergeToolCallSnapshots(parsed, own) : parsed
    return settleAnsweredUserMessages(seedTracesFromToolDetails(restoreStreamingSnapshots(merged)))
  }

  private applyHistoryPage(page: HistoryPage, wanted: Mode, askedAt: number): void {
    const { core, outgoing } = this
    const { rawMessages, hasMore, nextBefore } = page
    if (askedAt < this.shownSince) return
    const isTyping = hasLocalEcho(core.messages)
    this.isMissing = wanted === 'load' && isTyping && outgoing.hasUnsent()
    if (this.isMissing) return
    // What was sent already can be looked for among the stored messages.
    const mode = isTyping ? 'reconcile' : wanted
    this.shownSince = askedAt
    this.isBehind = false
    const stored = this.readPage(rawMessages, page.toolCalls)
    const loaded = this.withLaterChanges(stored, askedAt)
    const hasPaged = this.nextBefore !== null || this.isStartReached
    const keepsOlder = hasMore && hasPaged && overlapsList(loaded, core.messages)
    if (!this.firstPage) {
      const known = new Set(core.messages.map(({ id }) => id))
      this.newIds = new Set(loaded.filter(({ id }) => !known.has(id)).map(({ id }) => id))
    }

    core.batch(() => {
      core.setMessages((listed) => {
        const merge = mode === 'reconcile' ? mergeReconciledHistory : mergeLoadedHistory
        const merged = keepRicherAgentTraces(merge(loaded, listed), listed)
        const all = keepsOlder ? keepLoadedOlderRows(merged, loaded, listed) : merged
        return reuseUnchangedMessages(withToolCalls(all, listed, page.toolCalls), listed)
      })
      if (!keepsOlder) this.continueFrom({ hasMore, nextBefore })
      this.firstPage = { oldestId: loaded[0]?.id, hasMore, nextBefore }
      core.set({ contextUsage: page.contextUsage, historyError: null, hasOlderFailed: false })
      this.followRun(rawMessages, loaded, mode)
    })
    // Without records nothing is known: they may have failed to load.
    if (core.toolThreadId && page.toolCalls.length > 0)
      core.options.onPendingApprovalChange?.(core.toolThreadId, page.toolCalls.some(isPolicyAwaitingApproval))
    outgoing.sendLostMessages(stored, (time) => this.coversTime(time))
  }

  private continueFrom({ hasMore, nextBefore }: Paging): void {
    this.dropOlderLoad()
    this.nextBefore = hasMore ? nextBefore : null
    this.isStartReached = !hasMore
    this.core.set({ hasOlderMessages: this.nextBefore !== null })
  }

  /** Whether the agent works, by what is stored. */
  private followRun(rawMessages: readonly RawHistoryMessage[], loaded: ChatMessage[], mode: Mode): void {
    const { core, run } = this
    const thread = core.runThreadId
    if (historyHasActiveRun(rawMessages) && !this.isHeldByConflicts()) {
      if (mode === 'load' || !core.state.isProcessing) run.startProcessing(thread)
      return
    }
    if (hasUnconfirmedLocalEcho(core.messages)) return
    const last = loaded.at(-1)
    if (thread && last && !last.isUser && !last.isStreaming) run.finishRun(thread)
    if (mode === 'reconcile') run.stopProcessing()
  }

  private isHeldByConflicts(): boolean {
    const { messages, resolvedConflictKeys } = this.core
    const has = (wanted: string) => messages.some(({ isUser, status }) => isUser && status === wanted)
    return (
      hasUnresolvedFileConflicts(messages, resolvedConflictKeys) &&
      has('queued') &&
      !has('processing') &&
      !messages.some(({ isStreaming }) => isStreaming)
    )
  }

  readonly loadOlderMessages = async (): Promise<void> => {
    const { core, nextBefore, generation } = this
    const { history, workerId } = core.options
    if (!history.enabled || nextBefore === null || core.state.isLoadingOlderMessages) return
    core.set({ isLoadingOlderMessages: true, hasOlderFailed: false })
    try {
      const page = await history.fetch({ limit: PAGE_SIZE, before: nextBefore })
      if (generation !== this.generation) return
      const older = seedTracesFromToolDetails(
        this.parse(page.rawMessages, `history-${workerId}-before-${nextBefore}`),
      )
      core.batch(() => {
        core.setMessages((messages) => prependOlderPage(messages, older))
        // A backend that stays where it is has no more.
        const hasMore = page.hasMore && page.nextBefore !== nextBefore
        this.nextBefore = hasMore ? page.nextBefore : null
        this.isStartReached = !hasMore
        core.set({ hasOlderMessages: this.nextBefore !== null })
      })
    } catch (error) {
      console.warn('[useChatEngine] Failed to load older history:', error)
      if (generation === this.generation) core.set({ hasOlderFailed: true })
    } finally {
      if (generation === this.generation) core.set({ isLoadingOlderMessages: false })
    }
  }

  /** Keeps what is settled, so that the conversation shows at once the next time. */
  saveSnapshot(): void {
    const { core, firstPage } = this
    const { history } = core.options
    const { messages, contextUsage, isLoadingHistory } = core.state
    const isKnown = history.enabled && this.loadedKey === history.loadKey && firstPage !== null
    if (!history.cacheKey || !isKnown || isLoadingHistory) return
    if (messages.some(({ isStreaming }) => isStreaming)) return
    const settled = cacheableMessages(messages)
    if (settled.length === 0) return
    const snapshot: Snapshot = {
      messages: settled,
      hasMore: !this.isStartReached,
      nextBefore: this.nextBefore,
      contextUsage,
      savedAt: Date.now(),
    }
    const start = settled.findIndex(({ id }) => id === firstPage.oldestId)
    const stored: Snapshot | null =
      start < 0
        ? null
        : {
            ...snapshot,
            messages: settled.slice(start).map(withoutPersonalData),
            hasMore: firstPage.hasMore,
            nextBefore: firstPage.nextBefore,
          }
    saveChatSnapshot(history.cacheKey, snapshot, stored)
  }
}
