/** When a five-field schedule fires next, in its own time zone. */
import { isTimeZone } from '@/core/time-zone'

const BLOCK_MINUTES = 15
const LONGEST_SEARCH_DAYS = 366
const HOUR_MS = 3_600_000
const MONTHS = ['JAN', 'FEB', 'MAR', 'APR', 'MAY', 'JUN', 'JUL', 'AUG', 'SEP', 'OCT', 'NOV', 'DEC']
const DAYS = ['SUN', 'MON', 'TUE', 'WED', 'THU', 'FRI', 'SAT']

interface Field {
  lowest: number
  highest: number
  /** What its numbers may be called, from the lowest on. */
  names?: readonly string[]
}

const FIELDS: readonly Field[] = [
  { lowest: 0, highest: 59 },
  { lowest: 0, highest: 23 },
  { lowest: 1, highest: 31 },
  { lowest: 1, highest: 12, names: MONTHS },
  { lowest: 0, highest: 6, names: DAYS },
]

const matches = (field: string, value: number, { lowest, highest, names = [] }: Field): boolean =>
  field.split(',').some((part) => {
    const [range = '*', step = '1'] = part.split('/')
    const read = (word: string) => {
      const place = names.indexOf(word.toUpperCase())
      return place < 0 ? Number(word) : lowest + place
    }
    const [first, last] = range === '*' ? [lowest, highest] : range.split('-').map(read)
    const from = first ?? lowest
    // Sunday is the last day of the week, too.
    const end = names === DAYS && last === 0 && from > last ? 7 : last
    const to = end ?? (part.includes('/') ? highest : from)
    return (names === DAYS && value === 0 ? [0, 7] : [value]).some(
      (value) => value >= from && value <= to && (value - from) % Number(step) === 0,
    )
  })

/** The wall clock of a zone: minute, hour, day, month and weekday. */
function wallClock(zone: string): (time: number) => number[] {
  const format = new Intl.DateTimeFormat('en-GB', {
    timeZone: zone,
    hourCycle: 'h23',
    minute: 'numeric',
    hour: 'numeric',
    day: 'numeric',
    month: 'numeric',
    year: 'numeric',
  })
  return (time) => {
    const parts = Object.fromEntries(
      format.formatToParts(time).map(({ type, value }) => [type, Number(value)]),
    )
    const { minute = 0, hour = 0, day = 1, month = 1, year = 1970 } = parts
    return [minute, hour, day, month, new Date(Date.UTC(year, month - 1, day)).getUTCDay()]
  }
}

/** Milliseconds since the epoch; null for what never fires within a year, also in a zone that there isn't. */
export function nextFiring(expression: string, zone: string, after: number): number | null {
  const fields = expression.trim().split(/\s+/)
  if (fields.length !== FIELDS.length || !isTimeZone(zone)) return null
  const clockAt = wallClock(zone)
  const block = BLOCK_MINUTES * 60_000
  const firstMinute = Math.floor(after / 60_000) * 60_000 + 60_000
  const end = after + LONGEST_SEARCH_DAYS * 86_400_000
  const isDue = (clock: readonly number[], ...places: number[]) =>
    places.every((place) => matches(fields[place]!, clock[place]!, FIELDS[place]!))
  // What runs at certain hours runs once on the day when the clocks change: at the change if its hour is left out, and
  // only the first time in an hour that comes twice.
  const hasHour = !fields[1]!.startsWith('*')
  // Zones differ by whole quarters of an hour, so one look at the clock serves fifteen minutes.
  for (let start = Math.floor(firstMinute / block) * block; start < end; start += block) {
    const clock = clockAt(start)
    if (!isDue(clock, 2, 3, 4)) continue
    const [quarter = 0, hour = 0] = clock
    if (hasHour && isDue(clock, 1) && clockAt(start - HOUR_MS)[1] === hour) continue
    const [, hourBefore = 0] = clockAt(start - block)
    const isLeftOut = hasHour && hour === hourBefore + 2 && matches(fields[1]!, hour - 1, FIELDS[1]!)
    if (isLeftOut && start >= firstMinute) return start
    if (!isDue(clock, 1)) continue
    for (let minute = 0; minute < BLOCK_MINUTES; minute++) {
      const time = start + minute * 60_000
      if (time >= firstMinute && matches(fields[0]!, quarter + minute, FIELDS[0]!)) return time
    }
  }
  return null
}
