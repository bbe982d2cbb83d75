/** What the log of a canvas's calls adds up to. */
import { capitalize, wordsOf } from '@/core/capitalize'
import type { CanvasActivityCall } from '@/core/endpoints/canvases'

/**
 * A call of any other status counts as not completed in the success rate.
 */
export const isCompleted = ({ status }: CanvasActivityCall): boolean => status === 'completed'

interface ActivitySummary {
  total: number
  /** In percent. */
  successRate?: number
  avgMs?: number
}

export function summarizeActivityCalls(calls: readonly CanvasActivityCall[]): ActivitySummary {
  const total = calls.length
  // Leaves the rate and the average absent for an empty list, where the divisions below would give
  // NaN.
  if (total === 0) return { total }
  // Calls that failed count here too: 1, 11, 13 and 2 ms over four calls average 6.75.
  const time = calls.reduce((sum, call) => sum + call.duration_ms, 0)
  return {
    total,
    successRate: Math.round((calls.filter(isCompleted).length / total) * 100),
    avgMs: time / total,
  }
}

/**
 * The unit is chosen before rounding, so 9960 ms is 9.96 s, still below ten, and reads “10.0 s”.
 */
export function formatCallDuration(ms: number): string {
  if (ms < 1000) return `${Math.round(ms)} ms`
  const seconds = ms / 1000
  return `${seconds < 10 ? seconds.toFixed(1) : Math.round(seconds)} s`
}

/**
 * A key without words, such as “___”, joins to an empty text and is then shown as it is.
 */
export const humanizeActionKey = (key: string): string =>
  capitalize(wordsOf(key).join(' ').toLowerCase()) || key
