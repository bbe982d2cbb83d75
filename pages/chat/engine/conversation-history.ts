import { errorStatus, NetworkError } from '@/core/api/errors'
import {
  type ChatSnapshot,
  deleteChatSnapshot,
  getCachedChatSnapshot,
  loadChatSnapshot,
  saveChatSnapshot,
} from '@/core/chat-snapshots'
import type { HistoryQuery } from '@/core/endpoints/messages'
import { messageOf } from '@/core/message-of'
import {
  hasUnconfirmedLocalEcho,
  isFinished,
  isLocalEcho,
  hasUnresolvedFileConflicts,
} from './message/message-status'
import { isPolicyAwaitingApproval, policyStatusRank } from './message/policy'
import { heldPolicies, mergeToolCallSnapshots } from './rows/policy-merge'
import type { AgentRun } from './agent-run'
import type { ChatMessage, ContextUsage, ToolCallPolicy } from './message/chat-message'
import type { EngineCore } from './engine-core'
import type { HistoryPage, RawHistoryMessage } from './rows/stored-message'
import {
  isStoredRow,
  keepLoadedOlderRows,
  keepRicherAgentTraces,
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
const MOST_FAILURES = 3

type Mode = 'load' | 'reconcile'
type Snapshot = ChatSnapshot<ChatMessage, ContextUsage | null>

interface FirstPage extends Pick<HistoryPage, 'hasMore' | 'nextBefore'> {
  oldestId: string | undefined
}

/** How long the first page waits for the session: one that is read after it misses nothing, and is read once. */
const JOINING = 300

/** Only what the backend has and won't change by itself. */
const cacheableMessages = (messages: readonly ChatMessage[]): ChatMessage[] =>
  messages.filter(
    (row) => !row.isStreaming && !row.isError && (!row.status || isFinished(row.status)) && isStoredRow(row),
  )

/** Since when the page holds all messages. */
const beginningOf = ({ rawMessages, hasMore, nextBefore }: HistoryPage): number =>
  hasMore && nextBefore ? (rawMessages.find(({ timestamp }) => timestamp)?.timestamp ?? 0) : 0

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

/** What has come since to an answer that goes on counts for more. */
function withLateSteps(listed: ChatMessage[], stored: ChatMessage[]): ChatMessage[] {
  const running = new Set(listed.filter(({ isStreaming }) => isStreaming).map(({ id }) => id))
  const rows = keepRicherAgentTraces(
    listed,
    stored.filter(({ id }) => !running.has(id)),
  )
  return rows === listed ? listed : mergeToolCallSnapshots(rows, heldPolicies(listed))
}

/** The stored part of a conversation: its first page, what came since then, and the pages before it. */
export class ConversationHistory {
  /** Of the conversation that is shown; null where it has no history. */
  private loadedKey: string | null | undefined
  private firstPage: FirstPage | null = null
  /** Where the next older page begins; null after the last one. */
  private olderFrom: string | null | undefined
  /** Counts questions and events: an answer knows nothing of what has happened since its question. */
  private moment = 0
  /** What has happened last to single messages. */
  private readonly events = new Map<string, { moment: number; isRemoval: boolean }>()
  /** When something may have happened last of which nobody has told. */
  private missedAt = 0
  /** When the first page that is shown was asked for. */
  private readAt = 0
  /** Of readings, in a row. */
  private failures = 0

  constructor(
    private readonly core: EngineCore,
    private readonly run: AgentRun,
    private readonly outgoing: OutgoingMessages,
    readonly resyncNow: (reason: string) => void,
  ) {}

  /** Somebody has just sent, changed or removed this message. */
  noteEvent(id: string, isRemoval = false): void {
    this.events.set(id, { moment: ++this.moment, isRemoval })
  }

  noteGap(): void {
    this.missedAt = ++this.moment
  }

  /** The backend may have news of which the screen has heard nothing. */
  get isBehind(): boolean {
    return this.readAt < this.missedAt
  }

  /** Loads the conversation that the options name, unless it is loaded. */
  sync(): void {
    const { core } = this
    const { enabled, loadKey } = core.options.history
    const wanted = enabled ? loadKey : null
    if (wanted === this.loadedKey) return
    this.loadedKey = wanted
    if (wanted !== null) void this.loadFirst()
    else
      core.batch(() => {
        core.set({ isLoadingHistory: false, isHistoryCurrent: true })
        this.empty()
      })
  }

  get hasFirstPage(): boolean {
    return this.firstPage !== null
  }

  /** The screen has gone: whoever comes back loads anew. */
  forget(): void {
    this.loadedKey = undefined
    this.continueFrom(undefined)
  }

  /** For an answer: whether it is still about what is shown. */
  private stillShown(): () => boolean {
    const { core, loadedKey } = this
    const { conversation } = core
    return () => conversation === core.conversation && loadedKey === this.loadedKey
  }

  /** But for what has been told since that moment. */
  private empty(since = Infinity): void {
    this.core.setMessages((messages) =>
      messages.length === 0 || hasLocalEcho(messages)
        ? messages
        : messages.filter(({ id }) => this.eventSince(since, id)),
    )
  }

  private forgetPages(): void {
    this.firstPage = null
    this.continueFrom(undefined)
  }

  /** Makes void what was asked for from another place. */
  private continueFrom(cursor: string | null | undefined): void {
    this.olderFrom = cursor
    this.core.set({
      hasOlderMessages: typeof cursor === 'string',
      isLoadingOlderMessages: false,
      hasOlderFailed: false,
    })
  }

  private async loadFirst(): Promise<void> {
    const { core } = this
    const { cacheKey } = core.options.history
    const isShown = this.stillShown()
    const held = getCachedChatSnapshot<Snapshot>(cacheKey)
    this.noteGap()
    const openedAt = this.moment
    core.batch(() => {
      this.forgetPages()
      if (held) this.show(held)
      else this.empty()
      core.set({ isLoadingHistory: !held, isHistoryCurrent: false, historyError: null })
    })
    const { messages } = core
    const showEarlier = (earlier: Snapshot | undefined) => {
      const isUntouched = core.messages === messages || core.messages.every(isLocalEcho)
      if (earlier && isShown() && !core.state.isHistoryCurrent && isUntouched) this.show(earlier)
    }
    void core.options.history
      .takeAhead?.(held?.savedAt ?? 0)
      ?.then((page) => showEarlier(page && this.snapshotOf(page)))
    if (!held) void loadChatSnapshot<Snapshot>(cacheKey).then(showEarlier)
    await this.untilJoined()
    if (!isShown()) return
    try {
      await this.read('load')
    } catch (error) {
      if (!isShown()) return
      console.warn('[useChatEngine] Failed to load history:', error)
      if (isRefused(error)) {
        deleteChatSnapshot(cacheKey)
        core.batch(() => {
          this.empty(openedAt)
          this.forgetPages()
          // Somebody has just written the first message.
          if (core.messages.length > 0) core.set({ historyError: null })
        })
      }
    } finally {
      if (isShown()) core.set({ isLoadingHistory: false, isHistoryCurrent: true })
    }
  }

  private snapshotOf({ rawMessages, toolCalls, ...page }: HistoryPage): Snapshot {
    const rows = mergeToolCallSnapshots(this.parse(rawMessages), toolCalls)
    return { ...page, messages: cacheableMessages(seedTracesFromToolDetails(rows)), savedAt: Date.now() }
  }

  private untilJoined(): Promise<void> {
    const { core } = this
    const isJoining = () => core.state.isConnected && !core.state.isSessionReady
    if (!core.options.sessionId || !isJoining()) return Promise.resolve()
    return new Promise((resolve) => {
      const goOn = () => {
        clearTimeout(timer)
        unsubscribe()
        resolve()
      }
      const timer = setTimeout(goOn, JOINING)
      const unsubscribe = core.subscribe(() => {
        if (!isJoining()) goOn()
      })
    })
  }

  private show({ messages, hasMore, nextBefore, contextUsage }: Snapshot): void {
    const { core } = this
    // What is still to be sent stands below. With an agent at work on it, the list is left alone.
    const written = core.messages.filter(isLocalEcho)
    if (written.length > 0 && written.length < core.messages.length) return
    this.continueFrom(hasMore ? nextBefore : null)
    core.set({ messages: [...messages, ...written], contextUsage })
  }

  private async fetch(query: HistoryQuery): Promise<HistoryPage> {
    const { core } = this
    const isShown = this.stillShown()
    const page = await core.options.history.fetch(query)
    void page.late?.then(() => {
      if (isShown())
        core.setMessages((listed) => withLateSteps(listed, this.parse(page.rawMessages, query.before)))
    })
    return page
  }

  /** Reads the newest messages. Rejects where that fails. */
  async read(mode: Mode): Promise<void> {
    if (!this.core.options.history.enabled) return
    const isShown = this.stillShown()
    const askedAt = ++this.moment
    try {
      let page = await this.fetch({ limit: PAGE_SIZE })
      while (isShown() && this.outgoing.hasDoubtsBefore(beginningOf(page))) page = await this.extend(page)
      this.failures = 0
      if (isShown()) this.applyHistoryPage(page, mode, askedAt)
    } catch (error) {
      this.failures += 1
      if (isShown()) this.goOnWithout(error, askedAt)
      throw error
    }
  }

  /** Nobody can tell what is stored. What is written waits as long as that may change, or nobody answers at all. */
  private goOnWithout(error: unknown, askedAt: number): void {
    const { core, outgoing } = this
    core.set({ historyError: messageOf(error, 'The messages could not be loaded.') })
    if (isRefused(error)) this.readAt = askedAt
    else if (this.failures < MOST_FAILURES || askedAt < this.missedAt) {
      this.resyncNow('failure')
      return
    } else if (error instanceof NetworkError) return
    // Where nothing is stored yet, nothing has arrived.
    if (errorStatus(error) === 404) outgoing.settle()
    else outgoing.goOnInDoubt()
  }

  /** With the older messages before it. A backend that stays where it is has no more. */
  private async extend(page: HistoryPage): Promise<HistoryPage> {
    const { rawMessages, toolCalls, hasMore, nextBefore } = await this.fetch({
      limit: PAGE_SIZE,
      before: page.nextBefore!,
    })
    return {
      ...page,
      rawMessages: [...rawMessages, ...page.rawMessages],
      toolCalls: [...toolCalls, ...page.toolCalls],
      hasMore: hasMore && nextBefore !== page.nextBefore,
      nextBefore,
    }
  }

  readonly reloadHistory = async (mode: Mode = 'load'): Promise<void> => {
    try {
      await this.read(mode)
    } catch (error) {
      console.warn('[useChatEngine] Failed to reload history:', error)
    }
  }

  private parse(rawMessages: readonly RawHistoryMessage[], before?: string | null): ChatMessage[] {
    const { core } = this
    return parseHistoryMessages(rawMessages, {
      ...core.worker,
      idPrefix: `history-${core.options.workerId}${before ? `-before-${before}` : ''}`,
      resolveUserId: core.options.history.resolveUserId,
    })
  }

  private eventSince(moment: number, id: string | undefined) {
    const event = id === undefined ? undefined : this.events.get(id)
    return event && event.moment > moment ? event : undefined
  }

  /** What has happened to single messages since the page was asked for stays as it is on the screen. */
  private withLaterEvents(page: ChatMessage[], askedAt: number): ChatMessage[] {
    const { messages } = this.core
    const shown = new Map(messages.map((row) => [row.id, row]))
    const isGone = (id: string | undefined) =>
      Boolean(this.eventSince(askedAt, id)?.isRemoval) && !shown.has(id!)
    const rows = page.filter(({ id, in_reply_to }) => !isGone(id) && !isGone(in_reply_to))
    // What it has become since is known to the backend alone.
    if (rows.some(({ id }) => this.eventSince(askedAt, id))) this.resyncNow('overtaken')
    const ids = new Set(rows.map(({ id }) => id))
    return messages
      .filter(({ id, isUser }) => isUser && !ids.has(id) && this.eventSince(askedAt, id))
      .reduce(
        insertByTimestamp,
        rows.map((row) => {
          const known = this.eventSince(askedAt, row.id) && shown.get(row.id)
          if (!known) return row
          return row.isUser ? known : { ...row, reactions: known.reactions }
        }),
      )
  }

  private applyHistoryPage(page: HistoryPage, wanted: Mode, askedAt: number): void {
    const { core, outgoing } = this
    const { rawMessages, hasMore, nextBefore } = page
    if (askedAt < this.readAt) return
    const mode = hasLocalEcho(core.messages) ? 'reconcile' : wanted
    this.readAt = askedAt
    core.serviceTime = Math.max(core.serviceTime, ...rawMessages.map(({ timestamp = 0 }) => timestamp))
    const stored = restoreStreamingSnapshots(this.parse(rawMessages))
    outgoing.correct(stored)
    const loaded = this.withLaterEvents(stored, askedAt)
    const keepsOlder = hasMore && this.olderFrom !== undefined && overlapsList(loaded, core.messages)

    core.batch(() => {
      core.setMessages((listed) => {
        const merged = keepRicherAgentTraces(mergeReconciledHistory(loaded, listed), listed)
        const all = keepsOlder ? keepLoadedOlderRows(merged, loaded, listed) : merged
        const rows = seedTracesFromToolDetails(withToolCalls(all, listed, page.toolCalls))
        return reuseUnchangedMessages(rows, listed)
      })
      if (!keepsOlder) this.continueFrom(hasMore ? nextBefore : null)
      this.firstPage = { oldestId: loaded[0]?.id, hasMore, nextBefore }
      core.set({ contextUsage: page.contextUsage, historyError: null, hasOlderFailed: false })
      this.followRun(rawMessages, loaded, mode)
    })
    // Without records nothing is known: they may have failed to load.
    if (core.toolThreadId && page.toolCalls.length > 0)
      core.options.onPendingApprovalChange?.(core.toolThreadId, page.toolCalls.some(isPolicyAwaitingApproval))
    outgoing.settle(!this.isBehind)
    if (this.isBehind) this.resyncNow('behind')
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
    const { core, olderFrom } = this
    const { history } = core.options
    if (!history.enabled || typeof olderFrom !== 'string' || core.state.isLoadingOlderMessages) return
    const isShown = this.stillShown()
    const isAwaited = () => isShown() && olderFrom === this.olderFrom
    core.set({ isLoadingOlderMessages: true, hasOlderFailed: false })
    try {
      const page = await this.readOlder(olderFrom, isAwaited)
      if (!isAwaited()) return
      const older = seedTracesFromToolDetails(this.parse(page.rawMessages, olderFrom))
      core.batch(() => {
        core.setMessages((messages) => prependOlderPage(messages, older))
        // A backend that stays where it is has no more.
        this.continueFrom(page.hasMore && page.nextBefore !== olderFrom ? page.nextBefore : null)
      })
    } catch (error) {
      console.warn('[useChatEngine] Failed to load older history:', error)
      if (isAwaited()) core.set({ isLoadingOlderMessages: false, hasOlderFailed: true })
    }
  }

  /** What has changed before it was shown is known to the backend alone, and read again. */
  private async readOlder(before: string, isAwaited: () => boolean): Promise<HistoryPage> {
    const askedAt = ++this.moment
    const page = await this.fetch({ limit: PAGE_SIZE, before })
    const isOld = page.rawMessages.some(({ id }) => this.eventSince(askedAt, id))
    return isOld && isAwaited() ? this.readOlder(before, isAwaited) : page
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
      hasMore: this.olderFrom !== null,
      nextBefore: this.olderFrom ?? null,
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
