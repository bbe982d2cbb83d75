/** What a channel may notify a person about, and for how long it keeps quiet. */
import type { TopicNotificationPref } from '@/core/records'
import { formatTime, formatDate, fromTimeField, toTimeField } from '@/core/time-text'

export type NotificationLevel = TopicNotificationPref['level']

export const NOTIFICATION_LEVEL_OPTIONS: readonly { level: NotificationLevel; label: string }[] = [
  { level: 'all', label: 'All messages' },
  { level: 'mentions', label: 'Mentions only' },
  { level: 'none', label: 'Nothing' },
]

export const SNOOZE_OPTIONS = [
  { id: '30m', label: '30 minutes' },
  { id: '1h', label: '1 hour' },
  { id: 'tomorrow', label: 'Until tomorrow' },
] as const

const MINUTE = 60_000
const DAY = 24 * 60 * MINUTE

/** When a pause ends that begins now. */
export function snoozeUntil(id: (typeof SNOOZE_OPTIONS)[number]['id'], now: Date): Date {
  if (id === 'tomorrow') {
    const [today = ''] = toTimeField(now).split('T')
    const tomorrow = new Date(Date.parse(today) + DAY).toISOString().slice(0, 10)
    return fromTimeField(`${tomorrow}T09:00`)
  }
  return new Date(now.getTime() + (id === '30m' ? 30 : 60) * MINUTE)
}

export function formatSnoozeEnd(end: Date, now: Date): string {
  const time = formatTime(end)
  return formatDate(end) === formatDate(now) ? time : `tomorrow ${time}`
}

interface TopicNotificationState {
  level: NotificationLevel
  /** None when no pause is in force. */
  pausedUntil: Date | null
  /** Nothing of the channel notifies now. */
  silenced: boolean
}

/** A channel without a choice notifies about everything. */
export function topicNotificationState(
  pref: TopicNotificationPref | undefined,
  now: number,
): TopicNotificationState {
  const end = new Date(pref?.paused_until ?? 0)
  const pausedUntil = end.getTime() > now ? end : null
  const level = pref?.level ?? 'all'
  return { level, pausedUntil, silenced: level === 'none' || pausedUntil !== null }
}
