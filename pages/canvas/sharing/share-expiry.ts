/** How long a share link lives. */
import { formatDateTime, fromTimeField } from '@/core/time-text'

const SHARE_EXPIRY_MIN_MINUTES = 5
export const SHARE_EXPIRY_MAX_DAYS = 90

/**
 * All spans here are in milliseconds, to be added to Date.now().
 */
const MINUTE = 60_000
const HOUR = 60 * MINUTE
const DAY = 24 * HOUR

const SHARE_EXPIRY_DURATIONS = { '1h': HOUR, '1d': DAY, '7d': 7 * DAY, '30d': 30 * DAY }

/**
 * A new duration widens this type by itself, but it shows in the select only once
 * SHARE_EXPIRY_OPTIONS has an entry for it.
 */
export type ShareExpiry = keyof typeof SHARE_EXPIRY_DURATIONS | 'custom'

export const SHARE_EXPIRY_OPTIONS: readonly { value: ShareExpiry; label: string }[] = [
  { value: '1h', label: '1 hour' },
  { value: '1d', label: '24 hours' },
  { value: '7d', label: '7 days' },
  { value: '30d', label: '30 days' },
  { value: 'custom', label: 'Custom date and time' },
]

/** The span in which a link that is made at that moment may end. */
export const expiryBounds = (now: number) => ({
  earliest: now + SHARE_EXPIRY_MIN_MINUTES * MINUTE,
  latest: now + SHARE_EXPIRY_MAX_DAYS * DAY,
})

type CheckedExpiry = { expiresAt: string } | { error: string }

/**
 * Made at 12:00, a custom end of 12:03 is refused and one of 12:05 exactly is accepted, since both
 * limits belong to the span. The fixed choices, from one hour to 30 days, lie well inside it.
 */
export function validateShareExpiry(expiry: ShareExpiry, custom: string, now = Date.now()): CheckedExpiry {
  if (expiry === 'custom' && !custom) return { error: 'Pick a date and time.' }
  const end = expiry === 'custom' ? fromTimeField(custom).getTime() : now + SHARE_EXPIRY_DURATIONS[expiry]
  // Has to come before the limits: NaN is neither below nor above them, and toISOString would
  // throw on it.
  if (Number.isNaN(end)) return { error: "That date isn't valid." }
  const { earliest, latest } = expiryBounds(now)
  if (end < earliest)
    return { error: `The link must stay valid for at least ${SHARE_EXPIRY_MIN_MINUTES} minutes.` }
  if (end > latest) return { error: `A link can't stay valid for more than ${SHARE_EXPIRY_MAX_DAYS} days.` }
  return { expiresAt: new Date(end).toISOString() }
}

/**
 * Falls back to the raw text when formatting yields nothing.
 */
export const formatShareTime = (time: string): string => formatDateTime(time) || time

/** As in "Created Mar 5, 2027, 3:20 PM"; nothing of a time that the service doesn't tell. */
export const shareTimeNote = (what: string, time: string | null | undefined): string =>
  time ? `${what} ${formatShareTime(time)}` : ''
