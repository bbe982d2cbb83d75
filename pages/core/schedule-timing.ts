/** When a schedule runs, in words. Its expression holds for its own time zone, so no time is converted. */

/** Holds the values of all modes, so that none is lost when somebody looks at another one. */
export interface ScheduleTiming {
  /**
   * Chooses which of the other fields `timingToCron` reads; the rest keep their values but have no
   * say in the expression.
   */
  mode: 'minutes' | 'hours' | 'days' | 'monthly' | 'custom'
  /**
   * A whole number from 1 to 59.
   */
  minuteInterval: number
  hourInterval: number
  /**
   * Counts in `hours` mode alone; `days` and `monthly` take their minute from `time`.
   */
  hourMinute: number
  /** "09:00" */
  time: string
  /** 0 is Sunday. */
  daysOfWeek: readonly number[]
  /**
   * A whole number from 1 to 31.
   */
  dayOfMonth: number
  customCron: string
}

/** In the order in which they are offered. */
export const TIMING_MODE_OPTIONS = [
  { mode: 'minutes', label: 'Every few minutes' },
  { mode: 'hours', label: 'Every few hours' },
  { mode: 'days', label: 'On selected days' },
  { mode: 'monthly', label: 'Monthly' },
  { mode: 'custom', label: 'Custom cron' },
] as const

/**
 * The position in the list is the day's number, so Sunday has to come first: `describeWeekdays`
 * looks labels up by index.
 */
export const WEEKDAY_OPTIONS = ['Sun', 'Mon', 'Tue', 'Wed', 'Thu', 'Fri', 'Sat'].map((label, day) => ({
  day,
  label,
}))

/**
 * Ascending, which the filters below rely on: whatever order days were picked in, they come out
 * sorted and once each.
 */
export const ALL_WEEKDAYS: readonly number[] = WEEKDAY_OPTIONS.map(({ day }) => day)
export const WORKDAYS: readonly number[] = [1, 2, 3, 4, 5]
export const WEEKEND_DAYS: readonly number[] = [0, 6]

/**
 * Also the ground that `parseCronToTiming` builds on: fields that an expression says nothing about
 * take their values from here.
 */
export const DEFAULT_SCHEDULE_TIMING: ScheduleTiming = {
  mode: 'days',
  minuteInterval: 15,
  hourInterval: 1,
  hourMinute: 0,
  time: '09:00',
  daysOfWeek: WORKDAYS,
  dayOfMonth: 1,
  customCron: '0 9 * * 1-5',
}

const clamp = (value: number, low: number, high: number): number => Math.min(Math.max(value, low), high)

/**
 * Digits alone count, so '*', '', '1.5' and 'MON' give NaN. NaN fails every comparison, which lets
 * the range checks below refuse such fields without a test of their own.
 */
const numberOf = (field: string): number => (/^\d+$/.test(field) ? Number(field) : Number.NaN)

/**
 * Pads to two digits and pulls into range: 7 and 5 give "07:05", 9 and 75 give "09:59".
 */
const formatTimeOfDay = (hour: number, minute: number): string =>
  [clamp(hour, 0, 23), clamp(minute, 0, 59)].map((part) => String(part).padStart(2, '0')).join(':')

/** None for a field with a part that can't be shown: it would be lost with the next save. */
const parseWeekdayField = (field: string): number[] => {
  // '0-7' names Sunday at both ends and would fail the limit of 6 below, so it is taken as a
  // whole. The copy keeps callers away from the shared list.
  if (field === '*' || field === '0-7') return [...ALL_WEEKDAYS]
  const ranges = field.split(',').map((piece) => {
    // A single day is a range of its own: '3' gives 3 to 3, '1-5' gives 1 to 5. '1-3-5' leaves a
    // rest and is refused, as are names and steps, which become NaN.
    const [first = Number.NaN, last = first, ...rest] = piece.split('-').map(numberOf)
    return first <= last && last <= 6 && rest.length === 0 ? { first, last } : null
  })
  // One refused piece refuses the whole field. Otherwise overlaps merge, since days are picked
  // from the full week: '1,3-5,4' gives 1, 3, 4, 5.
  return ranges.includes(null)
    ? []
    : ALL_WEEKDAYS.filter((day) => ranges.some((range) => range!.first <= day && day <= range!.last))
}

/** The hour and the minute; nine o'clock for a text that names none. */
function parseTimeOfDay(text: string): [hour: number, minute: number] {
  // Parses leniently: '09:30' gives 9 and 30, and a third part for seconds is ignored. '9' has no
  // minute, so it counts as naming no time.
  const [hour = Number.NaN, minute = Number.NaN] = text.split(':').map(Number.parseFloat)
  // The sum is NaN as soon as either part is, so one test covers both.
  return Number.isNaN(hour + minute) ? [9, 0] : [clamp(hour, 0, 23), clamp(minute, 0, 59)]
}

/**
 * Cuts the fraction before clamping, so that 0.5 becomes 0 and then the lower limit, and 2.9
 * becomes 2.
 */
const whole = (value: number, low: number, high: number): number => clamp(Math.trunc(value), low, high)

/** Always an expression, also for values that `isTimingValid` refuses. */
export function timingToCron(timing: ScheduleTiming): string {
  const [hour, minute] = parseTimeOfDay(timing.time)
  switch (timing.mode) {
    case 'minutes':
      return `*/${whole(timing.minuteInterval, 1, 59)} * * * *`
    case 'hours':
      return `${whole(timing.hourMinute, 0, 59)} */${whole(timing.hourInterval, 1, 23)} * * *`
    case 'days': {
      // Sorts the days and drops duplicates and numbers outside the week: [5, 1, 1, 9] becomes [1,
      // 5].
      const days = ALL_WEEKDAYS.filter((day) => timing.daysOfWeek.includes(day))
      // The remainder is 0 for no days as well as for all seven, and both are written as '*'. An
      // empty field would leave the expression with four parts. Monday and Friday at 09:00 give '0
      // 9 * * 1,5'.
      return `${minute} ${hour} * * ${days.length % ALL_WEEKDAYS.length ? days.join(',') : '*'}`
    }
    case 'monthly':
      return `${minute} ${hour} ${whole(timing.dayOfMonth, 1, 31)} * *`
    default:
      return timing.customCron.trim() || '0 9 * * *'
  }
}

/** An expression that fits no mode is kept as it is. */
export function parseCronToTiming(text: string): ScheduleTiming {
  const cron = text.trim()
  const as = (changes: Partial<ScheduleTiming>) => ({ ...DEFAULT_SCHEDULE_TIMING, ...changes })
  // The answer wherever no mode fits. The text is trimmed but otherwise unchanged; an empty one
  // takes the default expression.
  const custom = as({ mode: 'custom', customCron: cron || DEFAULT_SCHEDULE_TIMING.customCron })
  const fields = cron.split(/\s+/)
  const [minuteField = '', hourField = '', dayField = '', month, weekdayField = ''] = fields
  if (fields.length !== 5 || month !== '*') return custom

  const isEveryDay = dayField === '*' && weekdayField === '*'
  const intervalOf = (field: string) => (field.startsWith('*/') ? numberOf(field.slice(2)) : Number.NaN)
  const [minute, hour, dayOfMonth] = [minuteField, hourField, dayField].map(numberOf) as [
    number,
    number,
    number,
  ]
  const minuteInterval = intervalOf(minuteField)
  if (isEveryDay && hourField === '*' && minuteInterval >= 1 && minuteInterval <= 59)
    return as({ mode: 'minutes', minuteInterval })
  const hourInterval = intervalOf(hourField)
  if (isEveryDay && hourInterval >= 1 && hourInterval <= 23 && minute >= 0)
    return as({ mode: 'hours', hourInterval, hourMinute: clamp(minute, 0, 59) })

  // From here on both have to be plain numbers, because `time` holds a single time of day.
  if (Number.isNaN(minute + hour)) return custom
  const time = formatTimeOfDay(hour, minute)
  // '0 9 1 * *' is monthly. For '0 9 * * *' the day is NaN, so it goes on and becomes `days` with
  // the whole week.
  if (weekdayField === '*' && dayOfMonth >= 0)
    return as({ mode: 'monthly', dayOfMonth: clamp(dayOfMonth, 1, 31), time })
  const daysOfWeek = parseWeekdayField(weekdayField)
  // An expression that limits both the day of the month and the weekday, such as '0 9 1 * 1',
  // stays custom: no mode holds both.
  return dayField === '*' && daysOfWeek.length > 0 ? as({ mode: 'days', time, daysOfWeek }) : custom
}

/**
 * `Number.isInteger` also refuses NaN, which a number field may give when it is empty.
 */
const isWithin = (value: number, low: number, high: number): boolean =>
  Number.isInteger(value) && low <= value && value <= high

/** Whether it may be saved. What the fields of a custom expression hold is the service's to judge. */
export function isTimingValid(timing: ScheduleTiming): boolean {
  switch (timing.mode) {
    case 'minutes':
      return isWithin(timing.minuteInterval, 1, 59)
    case 'hours':
      return isWithin(timing.hourInterval, 1, 23) && isWithin(timing.hourMinute, 0, 59)
    case 'days':
      // `timingToCron` would write no days as '*', which means every day, so an empty choice has
      // to be stopped here.
      return timing.daysOfWeek.length > 0
    case 'monthly':
      return isWithin(timing.dayOfMonth, 1, 31)
    default:
      // An empty text splits into one empty field, so it is refused as well.
      return timing.customCron.trim().split(/\s+/).length === 5
  }
}

/**
 * Compares by count first, so it expects each day once, as `parseCronToTiming` gives them. [1, 3]
 * becomes 'Mon, Wed'.
 */
const describeWeekdays = (days: readonly number[]): string => {
  if (days.length === 7) return 'every day'
  if (days.length === 5 && WORKDAYS.every((day) => days.includes(day))) return 'weekdays'
  if (days.length === 2 && days.includes(0) && days.includes(6)) return 'weekends'
  return days.map((day) => WEEKDAY_OPTIONS[day]?.label ?? day).join(', ')
}

const every = (count: number, unit: string): string => `Every ${count} ${unit}${count === 1 ? '' : 's'}`

const describeRepetition = (timing: ScheduleTiming): string => {
  switch (timing.mode) {
    case 'minutes':
      return every(timing.minuteInterval, 'minute')
    case 'hours':
      return `${every(timing.hourInterval, 'hour')} at minute ${timing.hourMinute}`
    case 'days':
      return `${describeWeekdays(timing.daysOfWeek)} at ${timing.time}`
    case 'monthly':
      return `Day ${timing.dayOfMonth} of each month at ${timing.time}`
    default:
      return `Cron ${timing.customCron.trim()}`
  }
}

/**
 * With the defaults this reads 'weekdays at 09:00 (UTC)'; 'America/New_York' is shown as
 * 'America/New York'.
 */
export const describeTiming = (timing: ScheduleTiming, timezone = 'UTC'): string =>
  `${describeRepetition(timing)} (${timezone.replaceAll('_', ' ')})`

/** Empty for a schedule that has no expression. */
export const describeCron = (cron: string | null | undefined, timezone?: string | null): string =>
  typeof cron === 'string' ? describeTiming(parseCronToTiming(cron), timezone || undefined) : ''
