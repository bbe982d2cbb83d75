/** When a five-field schedule fires next, in its own time zone. */

const BLOCK_MINUTES = 15
const LONGEST_SEARCH_DAYS = 366
const FIELDS = [
  [0, 59],
  [0, 23],
  [1, 31],
  [1, 12],
  [0, 6],
] as const

const matches = (field: string, value: number, [lowest, highest]: readonly [number, number]): boolean =>
  field.split(',').some((part) => {
    const [range = '*', step = '1'] = part.split('/')
    const [first, last] = range === '*' ? [lowest, highest] : range.split('-').map(Number)
    const from = first ?? lowest
    const to = last ?? (part.includes('/') ? highest : from)
    return value >= from && value <= to && (value - from) % Number(step) === 0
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

/** Milliseconds since the epoch; null for an expression that never fires within a year. */
export function nextFiring(expression: string, zone: string, after: number): number | null {
  const fields = expression.trim().replace(/\b7$/, '0').split(/\s+/)
  if (fields.length !== FIELDS.length) return null
  const clockAt = wallClock(zone)
  const block = BLOCK_MINUTES * 60_000
  const firstMinute = Math.floor(after / 60_000) * 60_000 + 60_000
  const end = after + LONGEST_SEARCH_DAYS * 86_400_000
  // Zones differ by whole quarters of an hour, so one look at the clock serves fifteen minutes.
  for (let start = Math.floor(firstMinute / block) * block; start < end; start += block) {
    const [quarter = 0, ...day] = clockAt(start)
    if (!day.every((value, place) => matches(fields[place + 1]!, value, FIELDS[place + 1]!))) continue
    for (let minute = 0; minute < BLOCK_MINUTES; minute++) {
      const time = start + minute * 60_000
      if (time >= firstMinute && matches(fields[0]!, quarter + minute, FIELDS[0])) return time
    }
  }
  return null
}
