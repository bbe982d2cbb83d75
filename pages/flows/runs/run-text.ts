/** What the screens say of one run of a flow. */
import type { FlowRun } from '@/core/endpoints/flows'
import { formatDayLabel, formatShortDateTime, formatTime } from '@/core/time-text'

export function runStatusKey(status: string): 'running' | 'success' | 'failed' {
  if (status === 'RUNNING') return 'running'
  return status === 'SUCCESS' ? 'success' : 'failed'
}

const STATUS_LABELS = { running: 'Run in progress', success: 'Run succeeded', failed: 'Run failed' }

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

export function runStepCountLabel({ output }: Pick<FlowRun, 'output'>): string {
  const count = output?.length ?? 0
  return `${count} ${count === 1 ? 'step' : 'steps'}`
}

export const failedStepName = ({ status, output }: Pick<FlowRun, 'status' | 'output'>): string | null =>
  (status === 'FAILED' && output?.find(({ success }) => !success)?.step_name) || null

/** Where it failed, else how much it did. */
export function runOutcome(run: FlowRun): string {
  if (run.status === 'RUNNING') return 'Running'
  if (run.status !== 'FAILED') return runStepCountLabel(run)
  const step = failedStepName(run)
  return step ? `Failed at ${step}` : 'Failed'
}
