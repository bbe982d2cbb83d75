/** What a channel may notify a person about, and for how long it keeps quiet. */
import type { TopicNotificationPref } from '@/core/records'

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

/** When a pause ends that begins now. */
export function snoozeUntil(id: (typeof SNOOZE_OPTIONS)[number]['id'], now: Date): Date {
  if (id === 'tomorrow') return new Date(now.getFullYear(), now.getMonth(), now.getDate() + 1, 9)
  return new Date(now.getTime() + (id === '30m' ? 30 : 60) * MINUTE)
}

export function formatSnoozeEnd(end: Date, now: Date): string {
  const time = end.toLocaleTimeString(undefined, { hour: 'numeric', minute: '2-digit' })
  return end.toDateString() === now.toDateString() ? time : `tomorrow ${time}`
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
