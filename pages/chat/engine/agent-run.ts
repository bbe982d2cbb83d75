import { trackEvent } from '@/core/analytics'
import type { ChatMessage } from './message/chat-message'
import type { EngineCore } from './engine-core'
import { dropEmptyLocalPlaceholders } from './rows/row-changes'

const NO_ANSWER = "The agent didn't respond in time. Please try again."

/** Whether the agent works, since when, and who is told. */
export class AgentRun {
  private timer: ReturnType<typeof setTimeout> | undefined
  /** Of the agent, by the monotonic clock. */
  private lastSignAt = 0
  /** By the monotonic clock. */
  private startedAt: number | undefined
  private isUserStarted = false
  /** Questions that nobody works on any more, by the ids that their rows began with. */
  private readonly givenUp = new Set<string>()

  constructor(private readonly core: EngineCore) {}

  readonly startProcessing = (threadId?: string | null): void => {
    const { core } = this
    const thread = threadId ?? core.runThreadId
    core.batch(() => {
      core.set({ isProcessing: true, processingStartTime: Date.now() })
      this.beginRun(thread)
    })
    this.noteSignOfLife()
    this.waitForAnswer(thread)
  }

  noteSignOfLife(): void {
    this.lastSignAt = performance.now()
    // It was only silent: nobody has to ask again.
    if (this.core.state.error === NO_ANSWER) this.core.set({ error: null })
  }

  /** An agent that is at work is given up when it has been silent for too long, not when it takes long. */
  private waitForAnswer(thread: string | null): void {
    clearTimeout(this.timer)
    const { timeoutMs = 0 } = this.core.options
    if (!Number.isFinite(timeoutMs) || timeoutMs <= 0) return
    const begun = this.lastSignAt
    this.timer = setTimeout(
      () => {
        if (this.lastSignAt > begun) this.waitForAnswer(thread)
        else this.fail(thread, NO_ANSWER)
      },
      begun + timeoutMs - performance.now(),
    )
  }

  beginRun(threadId: string | null): void {
    if (this.startedAt !== undefined) return
    this.startedAt = performance.now()
    if (threadId) this.core.options.onRunStart?.(threadId)
  }

  readonly stopProcessing = (): void => {
    clearTimeout(this.timer)
    this.core.batch(() => {
      this.core.set({ isProcessing: false, processingStartTime: null })
      this.core.setMessages(dropEmptyLocalPlaceholders)
    })
  }

  finishRun(threadId: string | null | undefined): void {
    const { startedAt, isUserStarted } = this
    this.startedAt = undefined
    this.isUserStarted = false
    const { analyticsSurface: surface, onRunStop } = this.core.options
    if (surface && startedAt !== undefined && isUserStarted)
      trackEvent('agent_replied', { surface, latency_ms: Math.round(performance.now() - startedAt) })
    if (threadId) onRunStop?.(threadId)
  }

  /** The user's own message has called the agent. */
  noteMention(): void {
    this.isUserStarted = true
    const { analyticsSurface: surface } = this.core.options
    if (surface) trackEvent('agent_mentioned', { surface })
  }

  /** The user's wish to stop it is on its way: an end that it has is no failure. */
  isBeingStopped = false

  noteStop(): void {
    const { analyticsSurface: surface } = this.core.options
    const elapsed_ms = this.startedAt === undefined ? 0 : Math.round(performance.now() - this.startedAt)
    if (surface && this.isUserStarted) trackEvent('agent_run_stopped', { surface, elapsed_ms })
  }

  clearTimer(): void {
    clearTimeout(this.timer)
  }

  /** No answer is to be expected: whoever wants one may ask the same again. */
  fail(threadId: string | null, error: string): void {
    for (const { id, clientId, isUser, status } of this.core.messages)
      if (isUser && (status === 'processing' || status === 'paused')) this.givenUp.add(clientId ?? id)
    this.core.batch(() => {
      this.stopProcessing()
      this.finishRun(threadId)
      this.core.set({ error })
    })
  }

  hasGivenUp({ id, clientId }: ChatMessage): boolean {
    return this.givenUp.has(clientId ?? id)
  }
}
