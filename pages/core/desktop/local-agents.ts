import type { AgentStatusChange } from '@host/bridge'
import { accountKey } from '../accounts/auth-state'
import { messageOf } from '../message-of'
import { wait } from '../wait'
import type { PageBridge } from './bridge'

export interface LocalAgentStatus {
  status: 'stopped' | 'starting' | 'running' | 'error'
  /** A sentence for the user. */
  error: string | null
}

/** By workspace; one that is missing counts as stopped. */
export type LocalAgentStatuses = ReadonlyMap<string, LocalAgentStatus>

export const STOPPED: LocalAgentStatus = { status: 'stopped', error: null }

const START_SPACING = 5000
const FIRST_RETRY = 5000
const LONGEST_RETRY = 60_000
const STEADY_TIME = 60_000
const START_FAILED = 'Failed to start agent'
const STOP_FAILED = 'Failed to stop agent'

/**
 * Keeps the active workspace's agent process running through the desktop host, and follows all of them. The host
 * itself stops those that nobody needs.
 */
export class LocalAgents {
  private statuses: LocalAgentStatuses = new Map()
  private activeWorkspace: string | null = null
  private hasAskedHost = false
  /** The host spares the agent of the workspace that it was asked for last, however idle it is. */
  private lastAskedFor: string | null = null
  private timer: ReturnType<typeof setTimeout> | undefined
  private readonly starts = new Map<string, Promise<boolean>>()
  private readonly lastStarts = new Map<string, number>()
  private readonly retries = new Map<string, number>()

  constructor(
    private readonly bridge: PageBridge | undefined,
    private readonly getAccessToken: () => Promise<string>,
    private readonly onChange: (statuses: LocalAgentStatuses) => void,
  ) {}

  /** The workspace whose agent should run; null for none. Never stops the one before it. */
  async follow(workspaceId: string | null): Promise<void> {
    this.activeWorkspace = workspaceId
    // Whoever comes back to the same workspace may be another account, which gets an agent of its own.
    if (workspaceId === null) this.lastAskedFor = null
    this.planNextStep()
    if (!this.bridge || workspaceId === null) return
    if (!this.hasAskedHost) {
      const isRunning = await this.isRunningInHost(workspaceId)
      if (this.activeWorkspace !== workspaceId) return
      this.hasAskedHost = true
      if (isRunning) {
        this.lastAskedFor = workspaceId
        this.setStatus(workspaceId, 'running')
      }
    }
    await this.keepActive()
    if (['running', 'starting'].includes(this.statusOf(workspaceId).status)) return
    console.info(`[agent] auto-starting for workspace ${workspaceId}`)
    await this.startAgent(workspaceId)
  }

  /** Tells the host about an active workspace whose agent runs already. */
  private async keepActive(): Promise<void> {
    const workspaceId = this.activeWorkspace
    if (workspaceId === null || workspaceId === this.lastAskedFor) return
    if (this.statusOf(workspaceId).status !== 'running') return
    this.lastAskedFor = workspaceId
    try {
      const account = accountKey()
      const authToken = await this.getAccessToken()
      const answer = await this.bridge?.agentStart?.({ workspaceId, authToken, account })
      if (!answer?.success) console.warn('[agent] the running agent got no new credentials', answer?.error)
    } catch (error) {
      console.warn('[agent] the host was not told of the active workspace', error)
    }
  }

  private async isRunningInHost(workspaceId: string): Promise<boolean> {
    try {
      return (await this.bridge?.agentStatus?.(workspaceId))?.running ?? false
    } catch (error) {
      console.warn('[agent] the host gave no status', error)
      return false
    }
  }

  /** What the host reports of any agent. */
  readonly receive = ({ workspaceId, running, error }: AgentStatusChange): void => {
    if (!workspaceId) return
    if (running) this.setStatus(workspaceId, 'running', error)
    else this.setStatus(workspaceId, error ? 'error' : 'stopped', error)
  }

  /** True when the host reports the agent started. Who asks during a start receives its answer. */
  readonly startAgent = (workspaceId: string, workspaceRpcAddr?: string): Promise<boolean> => {
    const running = this.starts.get(workspaceId)
    if (running) return running
    const start = this.start(workspaceId, workspaceRpcAddr).finally(() => {
      this.starts.delete(workspaceId)
      // The page may have gone on to another workspace meanwhile.
      void this.keepActive()
    })
    this.starts.set(workspaceId, start)
    return start
  }

  private async start(workspaceId: string, workspaceRpcAddr?: string): Promise<boolean> {
    if (!this.bridge) {
      return this.fail(workspaceId, 'Local agent is only available in the desktop app')
    }
    const sinceLast = Date.now() - (this.lastStarts.get(workspaceId) ?? 0)
    // A negative age means that the clock was set back.
    if (sinceLast >= 0 && sinceLast < START_SPACING) {
      const rest = START_SPACING - sinceLast
      console.info(`[agent] restart backoff ${rest}ms for workspace ${workspaceId}`)
      await wait(rest)
    }
    this.lastStarts.set(workspaceId, Date.now())
    this.setStatus(workspaceId, 'starting')
    try {
      const account = accountKey()
      const authToken = await this.getAccessToken()
      if (!authToken) {
        console.warn('[agent] startAgent failed: no auth token')
        return this.fail(workspaceId, 'Not authenticated')
      }
      this.lastAskedFor = workspaceId
      const answer = await this.bridge.agentStart?.({ workspaceId, authToken, account, workspaceRpcAddr })
      if (!answer?.success) return this.fail(workspaceId, answer?.error || START_FAILED)
      this.setStatus(workspaceId, 'running')
      return true
    } catch (error) {
      console.error('[agent] startAgent error', error)
      return this.fail(workspaceId, messageOf(error, START_FAILED))
    }
  }

  readonly stopAgent = async (workspaceId: string): Promise<boolean> => {
    if (!this.bridge) {
      console.warn('[agent] stopAgent: there is no local agent in a browser')
      return false
    }
    try {
      const answer = await this.bridge.agentStop?.(workspaceId)
      if (!answer?.success) return this.fail(workspaceId, answer?.error || STOP_FAILED)
      this.setStatus(workspaceId, 'stopped')
      return true
    } catch (error) {
      console.error('[agent] stopAgent error', error)
      return this.fail(workspaceId, messageOf(error, STOP_FAILED))
    }
  }

  /** Wakes a running agent for work that waits in a chat session; true when the host has the message. */
  readonly sendPing = (workspaceId: string, sessionId: string): boolean => {
    if (!this.bridge) {
      console.warn('[agent] sendPing: there is no local agent in a browser')
      return false
    }
    const { status } = this.statusOf(workspaceId)
    if (status !== 'running') {
      console.warn('[agent] sendPing skipped: agent not running', workspaceId, status)
      return false
    }
    this.bridge.agentPing?.(workspaceId, sessionId)
    return true
  }

  private statusOf(workspaceId: string): LocalAgentStatus {
    return this.statuses.get(workspaceId) ?? STOPPED
  }

  private setStatus(workspaceId: string, status: LocalAgentStatus['status'], error?: string): void {
    const before = this.statusOf(workspaceId)
    const next = { status, error: error || null }
    // The host repeats itself, and a repetition must not put off the next step.
    if (before.status === next.status && before.error === next.error) return
    this.statuses = new Map(this.statuses).set(workspaceId, next)
    this.onChange(this.statuses)
    if (workspaceId === this.activeWorkspace) this.planNextStep()
  }

  private fail(workspaceId: string, error: string): false {
    this.setStatus(workspaceId, 'error', error)
    return false
  }

  /** Restarts a failed agent after a delay that doubles, until it has run steadily for a while. */
  private planNextStep(): void {
    clearTimeout(this.timer)
    const workspaceId = this.activeWorkspace
    if (!this.bridge || workspaceId === null) return
    const { status } = this.statusOf(workspaceId)
    if (status === 'running') {
      this.timer = setTimeout(() => this.retries.delete(workspaceId), STEADY_TIME)
    } else if (status === 'error') {
      const retry = this.retries.get(workspaceId) ?? 0
      const delay = Math.min(FIRST_RETRY * 2 ** retry, LONGEST_RETRY)
      console.info(
        `[agent] retrying local agent for workspace ${workspaceId} in ${delay}ms (attempt ${retry + 1})`,
      )
      this.timer = setTimeout(() => {
        this.retries.set(workspaceId, retry + 1)
        void this.startAgent(workspaceId)
      }, delay)
    }
  }
}
