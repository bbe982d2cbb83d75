/** How long a step took, or has taken so far. */
import { useNow } from '@/core/clock'

/** None for a time that isn't known. */
export const formatStepDuration = (ms: number | null | undefined): string | undefined => {
  if (!ms || ms <= 0) return undefined
  if (ms < 1000) return `${ms}ms`
  if (ms < 60_000) return `${(ms / 1000).toFixed(ms < 10_000 ? 1 : 0)}s`
  const seconds = Math.floor(ms / 1000)
  return `${Math.floor(seconds / 60)}m ${String(seconds % 60).padStart(2, '0')}s`
}

/** Counts on while the step runs. */
export const useStepElapsed = (
  isRunning: boolean,
  startedAt: number | undefined,
  durationMs: number | undefined,
): string | undefined => {
  const isCounting = isRunning && startedAt !== undefined
  const now = useNow(1000, isCounting)
  return formatStepDuration(isCounting ? Math.max(0, now - startedAt) : durationMs)
}
