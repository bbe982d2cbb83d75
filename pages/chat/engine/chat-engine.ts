/**
 * The engine of one conversation: its messages, what its agent does, and what the user does to them. It knows no
 * screen. Its owner makes it, starts it, hands in new options as they change, and ends it.
 */
import { authState } from '@/core/accounts/auth-state'
import type { RealtimeListener } from '@/core/realtime/socket-registry'
import { hasToolCallAwaitingApproval, isRunIdle, isToolCallAwaitingApproval } from './message/message-status'
import { AgentRun } from './agent-run'
import { collapseDuplicateAssistantRows } from './rows/assistant-rows'
import type { ChatMessage } from './message/chat-message'
import { type ChatSession, type ChatSessionStatus, openChatSession } from './chat-session'
import { ConversationHistory } from './conversation-history'
import { type ChatEngineState, EngineCore } from './engine-core'
import type { ChatEngineOptions } from './engine-contract'
import { ensureStreamingPlaceholder, hasLocalEcho, isLastTurnSettled } from './rows/row-changes'
import { MessageActions } from './message-actions'
import { OutgoingMessages } from './outgoing-messages'
import { createProgressBuffer } from './progress-buffer'
import { handleRealtimeFrame } from './realtime-frames'
import type { ProgressEvent } from './rows/stream-events'
import { rememberStreamingSnapshots } from './rows/streaming-snapshots'
import { ToolCallSync } from './tool-call-sync'
import { createTypeOut } from './rows/type-out'
import { createWrittenFileSet } from './written-files'
import { type Outbox, outboxOf } from './outbox'
import { useOpenChatSessions } from './open-chat-sessions'

const RESYNC_DELAY = 750
const ROW_DELAY = 1000
const STALL_CHECK = 5000
const LONGEST_SILENCE = 20_000

export class ChatEngine {
  /** What can be done with the conversation. The functions stay the same ones for the engine's whole life. */
  readonly operations
  readonly getSnapshot: () => ChatEngineState
  readonly subscribe: (listener: () => void) => () => void

  private readonly core: EngineCore
  private readonly run: AgentRun
  private readonly history: ConversationHistory
  private readonly outgoing: OutgoingMessages
  private readonly actions: MessageActions
  private readonly toolCalls: ToolCallSync
  private readonly typeOut = createTypeOut()
  private readonly writtenFiles = createWrittenFileSet()
  private readonly buffer: ReturnType<typeof createProgressBuffer>
  private readonly takeFrame: RealtimeListener

  private isStarted = false
  private session: ChatSession | null = null
  /** Undefined while there is none, null while only the connection is watched. */
  private sessionId: string | null | undefined
  private loadKey: string | null = null
  /** Of the account and workspace that the conversation was opened in. */
  private dataEpoch = 0
  private reconnectEpoch = 0
  private stallTimer: ReturnType<typeof setInterval> | undefined
  private forgetOutbox = () => {}
  private resyncTimer: ReturnType<typeof setTimeout> | undefined
  private isResyncing = false

  constructor(options: ChatEngineOptions) {
    const core = new EngineCore(options)
    const session = () => this.session
    core.correct = () => this.correct()
    this.core = core
    this.run = new AgentRun(core)
    this.outgoing = new OutgoingMessages(core, this.run, session, () => this.goOnUnseen())
    this.history = new ConversationHistory(core, this.run, this.outgoing, this.resyncNow)
    this.toolCalls = new ToolCallSync(core)
    this.actions = new MessageActions(core, this.run, this.history, session, this.typeOut.clearTypeOutTimers)
    this.buffer = createProgressBuffer(() => ({
      setMessages: core.setMessages,
      progressOpts: core.worker,
      onAfterFlush: this.afterProgressFlush,
    }))
    this.getSnapshot = core.getSnapshot
    this.subscribe = core.subscribe
    const { actions, buffer, history, outgoing, resyncNow, run, toolCalls, typeOut, writtenFiles } = this
    const parts = { core, run, history, outgoing, actions, toolCalls, typeOut, writtenFiles, resyncNow }
    const awaitRow = (id: string) =>
      void setTimeout(() => {
        if (!core.messages.some((row) => row.id === id)) resyncNow('untold')
      }, ROW_DELAY)
    this.takeFrame = (_text, frame) => handleRealtimeFrame({ ...parts, ...buffer, awaitRow }, frame)
    this.operations = {
      setError: (error: string | null) => core.set({ error }),
      dismissGroupMentionNotice: (messageId: string) =>
        core.set({
          groupMentionNotices: core.state.groupMentionNotices.filter(
            (notice) => notice.messageId !== messageId,
          ),
        }),
      startProcessing: run.startProcessing,
      stopProcessing: run.stopProcessing,
      loadOlderMessages: history.loadOlderMessages,
      reloadHistory: history.reloadHistory,
      sendMessage: outgoing.sendMessage,
      sendAgain: outgoing.sendAgain,
      showAhead: outgoing.showAhead,
      toggleReaction: actions.toggleReaction,
      editMessage: actions.editMessage,
      startEditingQueued: actions.startEditingQueued,
      cancelEditingQueued: actions.cancelEditingQueued,
      updateQueued: actions.updateQueued,
      deleteQueued: actions.deleteQueued,
      stopAgentRun: actions.stopAgentRun,
      applyToolCallSnapshot: toolCalls.applyToolCallSnapshot,
      setMessages: core.setMessages,
    }
  }

  start(): void {
    if (this.isStarted) return
    this.isStarted = true
    this.follow()
  }

  /** The owner's latest wishes: callbacks are read when they are needed, the rest is compared. */
  setOptions(options: ChatEngineOptions): void {
    this.core.options = options
    if (this.isStarted) this.follow()
  }

  end(): void {
    if (!this.isStarted) return
    this.isStarted = false
    this.buffer.flushBuffer()
    this.core.conversation += 1
    this.closeSession()
    this.run.clearTimer()
    this.toolCalls.end()
    this.typeOut.clearAllTypeOutTimers()
    clearTimeout(this.resyncTimer)
    this.resyncTimer = undefined
    this.loadKey = null
    this.history.forget()
    if (!this.core.options.isUnseen) this.goOnUnseen()
  }

  private goOnUnseen(): void {
    if (this.dataEpoch === authState.getState().dataEpoch) sendUnseen(this.core.options)
  }

  /** The backend won't tell what is stored here. */
  get isRefused(): boolean {
    return !this.history.hasFirstPage && !this.history.isBehind
  }

  /** The window is looked at again. */
  noteVisible(): void {
    if (this.session && this.isAtWork) this.resyncNow('visibility')
  }

  private follow(): void {
    const { core, history, outgoing } = this
    const { enabled = true, sessionId, history: source, initialMessage } = core.options
    const isOther = source.loadKey !== this.loadKey
    const wanted = enabled ? sessionId : null
    const isOpened = isOther || wanted !== this.sessionId
    core.batch(() => {
      if (isOther && this.loadKey !== null) this.changeConversation(Boolean(initialMessage))
      this.loadKey = source.loadKey
      if (isOpened) {
        this.dataEpoch = authState.getState().dataEpoch
        outgoing.open(wanted)
      }
      if (wanted !== this.sessionId) this.openSession(wanted)
      history.sync()
      outgoing.takeInitialMessage()
    })
  }

  private changeConversation(hasInitialMessage: boolean): void {
    const { core } = this
    this.buffer.flushBuffer()
    this.typeOut.clearAllTypeOutTimers()
    core.conversation += 1
    core.set({ contextUsage: null, error: null, groupMentionNotices: [], editingQueuedMessage: null })
    // What is shown but not sent yet was typed for the conversation that opens now.
    if (!core.messages.some(this.outgoing.isUnsent)) core.set({ messages: [] })
    this.outgoing.forget()
    if (!hasInitialMessage) this.run.stopProcessing()
  }

  // The session

  private openSession(sessionId: string | null): void {
    this.closeSession()
    this.sessionId = sessionId
    this.session = openChatSession(
      sessionId,
      this.takeFrame,
      (status) => this.followSession(status),
      this.core.options.isUnseen,
    )
    this.reconnectEpoch = this.session.status.reconnectEpoch
    if (sessionId) {
      this.stallTimer = setInterval(() => this.checkStall(), STALL_CHECK)
      this.forgetOutbox = outboxOf(sessionId, this.core.options.currentUserId).attend(() => {
        this.core.batch(() => this.outgoing.correct())
        this.outgoing.release()
        const { hasDoubtsBefore, hasUnseen } = this.outgoing
        // A reading that was begun before another window has seen something arrive may not hold it.
        if (hasUnseen()) this.resyncNow('seen elsewhere')
        else if (this.history.hasFirstPage && hasDoubtsBefore(Infinity)) this.resyncNow('doubt')
      })
    }
    this.followSession(this.session.status)
  }

  private closeSession(): void {
    clearInterval(this.stallTimer)
    this.forgetOutbox()
    this.session?.close()
    this.session = null
    this.sessionId = undefined
  }

  private followSession({ isConnected, isSessionReady, reconnectEpoch }: ChatSessionStatus): void {
    const { core, history, outgoing } = this
    const hasJoined = isSessionReady && !core.state.isSessionReady
    core.batch(() => {
      core.set({ isConnected, isSessionReady })
      // Nobody has told what happened until now. A page that is on its way finds out by itself.
      if (hasJoined && history.hasFirstPage) this.resyncNow('joined')
      else if (hasJoined) history.noteGap()
      if (isSessionReady) outgoing.release()
    })
    if (reconnectEpoch === this.reconnectEpoch) return
    this.reconnectEpoch = reconnectEpoch
    this.actions.forgetToggled()
    if (this.sessionId) this.resyncNow('reconnect')
  }

  // What was missed

  private get isAtWork(): boolean {
    const { isProcessing, isStreaming } = this.core.getSnapshot()
    return isProcessing || isStreaming
  }

  private checkStall(): void {
    // A message without its echo may have been lost, or stored without a word.
    const waits = this.isAtWork || hasLocalEcho(this.core.messages) || this.history.isBehind
    const isSilent = Date.now() - this.core.lastActivityAt >= LONGEST_SILENCE
    // One that is under way already tells, however slow it is.
    if (!this.isResyncing && (this.outgoing.isInDoubt || (waits && isSilent))) this.resyncNow('stall')
    this.outgoing.release()
  }

  private readonly resyncNow = (reason: string): void => {
    if (!this.isStarted) return
    this.core.lastActivityAt = Date.now()
    this.history.noteGap()
    this.resyncTimer ??= setTimeout(() => {
      this.resyncTimer = undefined
      void this.resync(reason)
    }, RESYNC_DELAY)
  }

  /** One at a time: a reading that was begun too early is repeated when it ends. */
  private async resync(reason: string): Promise<void> {
    if (this.isResyncing) return
    this.isResyncing = true
    try {
      await this.history.read('reconcile')
    } catch (error) {
      console.warn(`[useChatEngine] resync (${reason}) failed:`, error)
    } finally {
      this.isResyncing = false
    }
  }

  // The list

  /** After each change of the list, before anybody sees it. */
  private correct(): void {
    const { core, run, history } = this
    if (this.isStarted) this.outgoing.correct()
    rememberStreamingSnapshots(core.messages)
    if (core.state.isProcessing && !core.messages.some(({ isStreaming }) => isStreaming)) {
      if (isLastTurnSettled(core.messages)) {
        run.stopProcessing()
        // A page that was read before the agent had ended has begun the run anew.
        if (!hasToolCallAwaitingApproval(core.messages)) run.finishRun(core.runThreadId)
      } else core.setMessages((messages) => ensureStreamingPlaceholder(messages, core.worker))
    }
    core.setMessages(collapseDuplicateAssistantRows)
    if (this.isStarted) history.saveSnapshot()
  }

  private readonly afterProgressFlush = (event: ProgressEvent, messages: ChatMessage[]): void => {
    if (event.type !== 'done') return
    const { core, run, writtenFiles } = this
    const beginsNextTurn = messages.some(
      (row) =>
        !row.isUser &&
        row.isStreaming &&
        !row.message.trim() &&
        !row.toolDetails?.some(isToolCallAwaitingApproval),
    )
    core.batch(() => {
      if (beginsNextTurn) return
      const isIdle = isRunIdle(messages)
      if (!isIdle && messages.some(({ isStreaming }) => isStreaming)) return
      run.stopProcessing()
      writtenFiles.tell(core.options)
      if (isIdle) run.finishRun(core.runThreadId)
    })
  }
}

/** Ends the engine without a screen that sees to the outbox: one is enough. */
const endings = new Map<Outbox, () => void>()

/**
 * What was written in a conversation goes out also when its screen has gone. An engine without a screen sees to it until
 * all has arrived, somebody opens the conversation, the backend shows it no more, or the page turns to another account
 * or workspace.
 */
export function sendUnseen(options: ChatEngineOptions): void {
  const { sessionId, workerId, workerName, currentUserId, currentUserName, history } = options
  if (!sessionId) return
  const outbox = outboxOf(sessionId, currentUserId)
  const { dataEpoch } = authState.getState()
  const isDone = () =>
    outbox.all.every(({ hasGivenUp }) => hasGivenUp) ||
    useOpenChatSessions.getState().ids.includes(sessionId) ||
    authState.getState().dataEpoch !== dataEpoch
  if (isDone()) return
  const engine = new ChatEngine({
    sessionId,
    workerId,
    workerName,
    currentUserId,
    currentUserName,
    history: { ...history, cacheKey: null },
    isUnseen: true,
  })
  const end = () => {
    endings.delete(outbox)
    for (const stop of watches) stop()
    engine.end()
  }
  const look = () => {
    if (isDone() || engine.isRefused) end()
  }
  const watches = [engine, outbox, useOpenChatSessions, authState].map((store) => store.subscribe(look))
  endings.get(outbox)?.()
  endings.set(outbox, end)
  engine.start()
}
