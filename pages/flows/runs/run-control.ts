/** Starts runs of the flow that the builder shows, and follows each until it ends. */
import { flowApi, type FlowRun } from '@/core/endpoints/flows'
import { Subscribable } from '@/core/stores/subscribable'
import { useFlowBuilderStore } from '../builder/flow-store'

const POLL_MS = 2000
const LONGEST_POLL_MS = 120_000

const isRunning = ({ status }: FlowRun): boolean => status === 'RUNNING'

interface StartedRun {
  /** None until the backend has answered. */
  id: string | null
  startedAt: number
  wasShown: boolean
  isStopped: boolean
}

interface RunControlState {
  /** A run that was started here is followed. */
  isRunning: boolean
  /** The one that was started here last, also when it has ended. */
  activeRunId: string | null
}

export class RunControl extends Subscribable {
  private state: RunControlState = { isRunning: false, activeRunId: null }
  private followed: StartedRun | null = null
  private timer: ReturnType<typeof setTimeout> | undefined

  constructor(private readonly flowId: string) {
    super()
  }

  getState = (): RunControlState => this.state

  /** Fails when the backend refuses the run. */
  async start(input?: Record<string, unknown>): Promise<void> {
    this.follow(null)
    const run: StartedRun = { id: null, startedAt: 0, wasShown: false, isStopped: false }
    this.follow(run)
    await useFlowBuilderStore.getState().saveFlow()
    if (run.isStopped) return
    try {
      run.id = (await flowApi.execute(this.flowId, input)).run_id
    } catch (thrown) {
      if (this.followed === run) this.follow(null)
      if (run.isStopped) return
      throw thrown
    }
    if (run.isStopped) await this.endRun(run)
    if (this.followed !== run) return
    run.startedAt = Date.now()
    this.change({ activeRunId: run.id })
    await this.poll(run)
  }

  async stop(): Promise<void> {
    const run = this.followed
    if (!run) return
    run.isStopped = true
    this.follow(null)
    if (run.id !== null) await this.endRun(run)
  }

  /** The page goes; the run goes on. */
  leave = (): void => this.follow(null)

  /** Looks again after a run that is shown as going on although nobody follows it. */
  async refresh(): Promise<void> {
    const { lastRunResult: shown } = useFlowBuilderStore.getState()
    if (!shown || !isRunning(shown) || shown.id === this.followed?.id) return
    const run = await this.read(shown.id)
    if (run && useFlowBuilderStore.getState().lastRunResult?.id === run.id) this.show(run)
  }

  private follow(run: StartedRun | null): void {
    clearTimeout(this.timer)
    this.followed = run
    this.change({ isRunning: run !== null })
  }

  private change(changes: Partial<RunControlState>): void {
    this.state = { ...this.state, ...changes }
    this.tell()
  }

  /** It may have ended by itself meanwhile: what became of it is read in any case. */
  private async endRun(run: StartedRun): Promise<void> {
    try {
      await flowApi.stopRun(this.flowId, run.id!)
    } catch (error) {
      console.warn('[flows] the run was not stopped', error)
    }
    const result = await this.read(run.id!)
    if (result && this.followed === null) this.showStarted(run, result)
  }

  private async poll(run: StartedRun): Promise<void> {
    const isLate = Date.now() - run.startedAt > LONGEST_POLL_MS
    const result = isLate ? null : await this.read(run.id!)
    if (this.followed !== run) return
    if (result) this.showStarted(run, result)
    if (result && isRunning(result)) this.timer = setTimeout(() => void this.poll(run), POLL_MS)
    else this.follow(null)
  }

  private async read(runId: string): Promise<FlowRun | null> {
    try {
      return await flowApi.getRun(this.flowId, runId)
    } catch (error) {
      // What was read last stays shown.
      console.warn('[flows] the run was not read', error)
      return null
    }
  }

  /** Once for each run; after that, another one that the user has picked stays. */
  private showStarted(run: StartedRun, result: FlowRun): void {
    const { lastRunResult: shown } = useFlowBuilderStore.getState()
    if (!run.wasShown || !shown || shown.id === result.id) this.show(result)
    run.wasShown = true
  }

  private show(result: FlowRun): void {
    const { flowId, lastRunResult: shown, setLastRunResult } = useFlowBuilderStore.getState()
    // An answer that was overtaken by the end of the run says less than what is known.
    const isOutdated = shown?.id === result.id && isRunning(result) && !isRunning(shown)
    if (flowId === this.flowId && !isOutdated) setLastRunResult(result)
  }
}
