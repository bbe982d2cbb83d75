/** What the screens say of one run of a flow. */
import type { FlowRun } from '@/core/endpoints/flows'
import { countText } from '@/core/count-text'
import { lookUp } from '@/core/look-up'
import { formatDayLabel, formatShortDateTime, formatTime } from '@/core/time-text'

const STATUS_KEYS = { RUNNING: 'running', SUCCESS: 'success', FAILED: 'failed' } as const

type RunStatusKey = (typeof STATUS_KEYS)[keyof typeof STATUS_KEYS] | 'ended'

/** A newer service may know other ways to end, which are no failures. */
export const runStatusKey = (status: string): RunStatusKey =>
  lookUp<RunStatusKey>(STATUS_KEYS, status) ?? 'ended'

const STATUS_LABELS: Readonly<Record<RunStatusKey, string>> = {
  running: 'Run in progress',
  success: 'Run succeeded',
  failed: 'Run failed',
  ended: 'Run ended',
}

export const runStatusLabel = (status: string): string => STATUS_LABELS[runStatusKey(status)]

export function formatRunStart({ started_at }: Pick<FlowRun, 'started_at'>): string {
  const day = formatDayLabel(started_at)
  return day === 'Today' || day === 'Yesterday'
    ? `${day}, ${formatTime(started_at)}`
    : formatShortDateTime(started_at)
}

/** Empty while it goes on, and where nobody knows when it began. */
export function formatRunDuration({ started_at, finished_at }: Pick<FlowRun, 'started_at' | 'finished_at'>) {
  const took = Date.parse(finished_at ?? '') - Date.parse(started_at)
  if (Number.isNaN(took)) return ''
  const seconds = Math.max(0, Math.round(took / 1000))
  const minutes = Math.floor(seconds / 60)
  if (minutes === 0) return `${seconds}s`
  return minutes < 60 ? `${minutes}m ${seconds % 60}s` : `${Math.floor(minutes / 60)}h ${minutes % 60}m`
}

export const runStepCountLabel = ({ output }: Pick<FlowRun, 'output'>): string =>
  countText(output?.length ?? 0, 'step')

export const failedStepName = ({ status, output }: Pick<FlowRun, 'status' | 'output'>): string | null =>
  (status === 'FAILED' && output?.find(({ success }) => !success)?.step_name) || null

/** Where it failed, else how much it did. */
export function runOutcome(run: FlowRun): string {
  if (run.status === 'RUNNING') return 'Running'
  if (run.status !== 'FAILED') return runStepCountLabel(run)
  const step = failedStepName(run)
  return step ? `Failed at ${step}` : 'Failed'
}
