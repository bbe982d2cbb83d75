/** What the log of a canvas's calls adds up to. */
import { capitalize } from '@/core/capitalize'
import type { CanvasActivityCall } from '@/core/endpoints/canvases'

export const isCompleted = ({ status }: CanvasActivityCall): boolean => status === 'completed'

interface ActivitySummary {
  total: number
  /** In percent. */
  successRate?: number
  avgMs?: number
}

export function summarizeActivityCalls(calls: readonly CanvasActivityCall[]): ActivitySummary {
  const total = calls.length
  if (total === 0) return { total }
  const time = calls.reduce((sum, call) => sum + call.duration_ms, 0)
  return {
    total,
    successRate: Math.round((calls.filter(isCompleted).length / total) * 100),
    avgMs: time / total,
  }
}

const DAY = 86_400_000

const midnightOf = (date: Date): number =>
  new Date(date.getFullYear(), date.getMonth(), date.getDate()).getTime()

export function activityDayLabel(time: string, now = new Date()): string {
  const date = new Date(time)
  const distance = Math.round((midnightOf(now) - midnightOf(date)) / DAY)
  if (distance === 0) return 'Today'
  if (distance === 1) return 'Yesterday'
  return Number.isNaN(distance) ? time : date.toLocaleDateString(undefined, { dateStyle: 'medium' })
}

/** In the service's order. */
export function groupByDay(calls: readonly CanvasActivityCall[], now = new Date()) {
  const groups: { label: string; calls: CanvasActivityCall[] }[] = []
  for (const call of calls) {
    const label = activityDayLabel(call.created_at, now)
    const last = groups.at(-1)
    if (last && last.label === label) last.calls.push(call)
    else groups.push({ label, calls: [call] })
  }
  return groups
}

export function formatCallDuration(ms: number): string {
  if (ms < 1000) return `${Math.round(ms)} ms`
  const seconds = ms / 1000
  return `${seconds < 10 ? seconds.toFixed(1) : Math.round(seconds)} s`
}

export function humanizeActionKey(key: string): string {
  const words = key
    .replaceAll(/([a-z\d])([A-Z])/g, '$1 $2')
    .split(/[\s_-]+/)
    .filter(Boolean)
  return words.length > 0 ? capitalize(words.join(' ').toLowerCase()) : key
}
