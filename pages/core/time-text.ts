import { detectTimeZone, isTimeZone, resolveTimeZone, userTimeZone } from './time-zone'

/** A moment as records carry it. One that is missing or unreadable gives an empty text. */
export type Timestamp = Date | string | number | null | undefined

type Options = Intl.DateTimeFormatOptions

const DATE_FIELDS: Options = { month: 'short', day: 'numeric', year: 'numeric' }
const CLOCK_FIELDS: Options = { hour: 'numeric', minute: '2-digit' }

const formats = new Map<string, Intl.DateTimeFormat>()

/** Making a format takes a hundred times as long as using it, and a long conversation shows many times. */
function formatFor(timeZone: string, options: Options, locale?: string): Intl.DateTimeFormat {
  const id = JSON.stringify([timeZone, options, locale])
  let format = formats.get(id)
  if (!format) {
    // A zone that this machine doesn't know must not take the screen down.
    const zone = isTimeZone(timeZone) ? timeZone : detectTimeZone()
    format = new Intl.DateTimeFormat(locale, { ...options, timeZone: zone })
    formats.set(id, format)
  }
  return format
}

function toDate(time: Timestamp): Date | undefined {
  const date = new Date(time ?? Number.NaN)
  return Number.isNaN(date.getTime()) ? undefined : date
}

function formatWith(time: Timestamp, timeZone: string, options: Options): string {
  const date = toDate(time)
  return date ? formatFor(timeZone, options).format(date) : ''
}

export const formatTime = (time: Timestamp, timeZone = userTimeZone()): string =>
  formatWith(time, timeZone, CLOCK_FIELDS)

export const formatShortDateTime = (time: Timestamp, timeZone = userTimeZone()): string =>
  formatWith(time, timeZone, { month: 'short', day: 'numeric', ...CLOCK_FIELDS })

export const formatDateTime = (time: Timestamp, timeZone = userTimeZone()): string =>
  formatWith(time, timeZone, { ...DATE_FIELDS, ...CLOCK_FIELDS })

export const formatDate = (time: Timestamp, timeZone = userTimeZone()): string =>
  formatWith(time, timeZone, DATE_FIELDS)

/** The year shows only when it isn't the present one. */
export function formatDateAndTime(
  time: Timestamp,
  timeZone = userTimeZone(),
): { date: string; time: string } {
  const yearOf = (moment: Timestamp) => formatWith(moment, timeZone, { year: 'numeric' })
  const year = yearOf(time) === yearOf(Date.now()) ? undefined : DATE_FIELDS.year
  return { date: formatWith(time, timeZone, { ...DATE_FIELDS, year }), time: formatTime(time, timeZone) }
}

const DAY = 86_400_000

export function formatDayLabel(time: Timestamp, timeZone = userTimeZone()): string {
  // Days of the calendar: some are 23 hours long, and some 25.
  const dayOf = (moment: Date | number) =>
    Date.parse(`${formatFor(timeZone, DATE_FIELDS, 'en-US').format(moment)} UTC`) / DAY
  const date = toDate(time)
  if (date === undefined) return ''
  const daysAgo = dayOf(Date.now()) - dayOf(date)
  if (daysAgo === 0) return 'Today'
  if (daysAgo === 1) return 'Yesterday'
  return formatWith(date, timeZone, { weekday: 'long', month: 'long', day: 'numeric' })
}

/** In the order of the list: a day that comes back later begins anew. */
export function splitIntoDays<Item>(items: readonly Item[], timeOf: (item: Item) => Timestamp) {
  const days: { day: string; items: Item[] }[] = []
  for (const item of items) {
    const day = formatDayLabel(timeOf(item))
    const last = days.at(-1)
    if (last?.day === day) last.items.push(item)
    else days.push({ day, items: [item] })
  }
  return days
}

const MINUTE = 60_000
const FIELD_FIELDS: Options = {
  year: 'numeric',
  month: '2-digit',
  day: '2-digit',
  hour: '2-digit',
  minute: '2-digit',
  hourCycle: 'h23',
}

/** As a field for date and time has it, in the user's zone: "2026-09-03T14:30". Empty for no time. */
export function toTimeField(time: Timestamp, timeZone = userTimeZone()): string {
  const date = toDate(time)
  return date ? formatFor(timeZone, FIELD_FIELDS, 'sv').format(date).replace(' ', 'T') : ''
}

/** The moment that such a field names; an invalid date where it names none. */
export function fromTimeField(text: string, timeZone = userTimeZone()): Date {
  const shown = Date.parse(`${text}Z`)
  if (Number.isNaN(shown)) return new Date(text)
  const aheadAt = (time: number) =>
    Date.parse(`${toTimeField(time, timeZone)}Z`) - Math.floor(time / MINUTE) * MINUTE
  // The clocks may have been changed between the first guess and the moment that is meant.
  return new Date(shown - aheadAt(shown - aheadAt(shown)))
}

/** How long ago a moment was, at the given time or, given a zone instead, now. A future moment is a second old. */
export function formatRelativeAge(
  time: Timestamp,
  nowOrTimeZone?: number | string,
): { compact: string; full: string } | null {
  const date = toDate(time)
  if (!date) return null
  const now = typeof nowOrTimeZone === 'number' ? nowOrTimeZone : Date.now()
  const timeZone = typeof nowOrTimeZone === 'string' ? resolveTimeZone(nowOrTimeZone) : userTimeZone()
  return { compact: compactAge(now - date.getTime()), full: formatDateTime(date, timeZone) }
}

function compactAge(elapsed: number): string {
  const seconds = Math.max(1, Math.floor(elapsed / 1000))
  if (seconds < 60) return `${seconds}s`
  if (seconds < 3600) return `${Math.floor(seconds / 60)}m`
  if (seconds < 86_400) return `${Math.floor(seconds / 3600)}h`
  return `${Math.floor(seconds / 86_400)}d`
}
