/** What the screens say of schedules and their runs. */
import { cutText } from '@/core/cut-text'
import { withoutDirectionMarks } from '@/core/markup/shown-file-name'
import type { Schedule } from '@/core/records'
import { formatShortDateTime } from '@/core/time-text'

export const scheduleName = ({ name }: Pick<Schedule, 'name'>): string =>
  withoutDirectionMarks(name) || 'Untitled schedule'

export const formatScheduleTime = formatShortDateTime

/** Until now for a run that still goes on; empty for a time that nobody knows. */
export function formatScheduleRunDuration(start: string, end?: string | null): string {
  const ms = (end ? Date.parse(end) : Date.now()) - Date.parse(start)
  if (Number.isNaN(ms)) return ''
  if (ms < 1_000) return `${ms}ms`
  if (ms < 60_000) return `${(ms / 1_000).toFixed(1)}s`
  const seconds = Math.floor(ms / 1_000)
  return `${Math.floor(seconds / 60)}m ${seconds % 60}s`
}

export const truncateRunSummary = (text: string, limit = 80): string => cutText(text.trim(), limit)
