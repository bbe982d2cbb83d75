/** How full the agent's memory of a conversation is. */
import type { ContextUsage } from '../engine/message/chat-message'

export type ContextUsageLevel = 'normal' | 'warning' | 'orange' | 'critical'

export const contextUsageLevel = (percent: number): ContextUsageLevel => {
  // Tested from the top down with each limit included: 90 is critical, 89.9 orange, 60 warning.
  if (percent >= 90) return 'critical'
  if (percent >= 80) return 'orange'
  return percent >= 60 ? 'warning' : 'normal'
}

/**
 * The largest comes first, because the search takes the first size that the count reaches.
 */
const SCALES = [
  [1e9, 'B'],
  [1e6, 'M'],
  [1e3, 'k'],
] as const

/** 1,500 reads "1.5k". */
export function formatTokenCount(count: number): string {
  if (!Number.isFinite(count) || count < 0) return '?'
  const scale = SCALES.find(([size]) => count >= size)
  if (!scale) return String(Math.round(count))
  const scaled = count / scale[0]
  // From 100 on the decimal is dropped, and so is a lone zero: 128,000 gives "128k" and 2,000,000
  // gives "2M".
  return (scaled >= 100 ? String(Math.round(scaled)) : scaled.toFixed(1).replace(/\.0$/, '')) + scale[1]
}

/** None when there is nothing to compare. */
export function readContextUsage(usage: ContextUsage | null | undefined) {
  const { promptTokens = 0, totalTokens = 0, contextLimit = 0 } = usage ?? {}
  const fill = promptTokens > 0 ? promptTokens : totalTokens
  // Written as negations so that NaN is turned away as well as zero and negative numbers.
  if (!(fill > 0) || !(contextLimit > 0)) return null
  // More than the limit still counts as full: 150,000 of 128,000 gives 100.
  const percent = Math.min(100, (fill / contextLimit) * 100)
  const summary = `context-usage: ${formatTokenCount(fill)} / ${formatTokenCount(contextLimit)} - ${Math.round(percent)}%`
  return { percent, summary }
}
