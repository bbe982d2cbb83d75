/** When a schedule runs, in words. Its expression holds for its own time zone, so no time is converted. */

interface ScheduleTiming {
  mode: 'minutes' | 'hours' | 'days' | 'monthly' | 'custom'
  minuteInterval: number
  hourInterval: number
  hourMinute: number
  /** "09:00" */
  time: string
  /** 0 is Sunday. */
  daysOfWeek: readonly number[]
  dayOfMonth: number
  customCron: string
}

const WORKDAYS = [1, 2, 3, 4, 5]
const WEEKDAY_NAMES = ['Sun', 'Mon', 'Tue', 'Wed', 'Thu', 'Fri', 'Sat']

const DEFAULT_SCHEDULE_TIMING: ScheduleTiming = {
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

const numberOf = (field: string): number => (/^\d+$/.test(field) ? Number(field) : Number.NaN)

const formatTimeOfDay = (hour: number, minute: number): string =>
  [clamp(hour, 0, 23), clamp(minute, 0, 59)].map((part) => String(part).padStart(2, '0')).join(':')

const parseWeekdayField = (field: string): number[] => {
  if (field === '*') return WEEKDAY_NAMES.map((_, day) => day)
  const ranges = field.split(',').map((piece) => piece.split('-').map(numberOf))
  return WEEKDAY_NAMES.flatMap((_, day) =>
    ranges.some(([first = Number.NaN, last = first]) => first <= day && day <= last) ? day : [],
  )
}

/** An expression that fits no mode is kept as it is. */
export function parseCronToTiming(text: string): ScheduleTiming {
  const cron = text.trim()
  const as = (changes: Partial<ScheduleTiming>) => ({ ...DEFAULT_SCHEDULE_TIMING, ...changes })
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

  if (Number.isNaN(minute + hour)) return custom
  const time = formatTimeOfDay(hour, minute)
  if (weekdayField === '*' && dayOfMonth >= 0)
    return as({ mode: 'monthly', dayOfMonth: clamp(dayOfMonth, 1, 31), time })
  const daysOfWeek = parseWeekdayField(weekdayField)
  return dayField === '*' && daysOfWeek.length > 0 ? as({ mode: 'days', time, daysOfWeek }) : custom
}

const describeWeekdays = (days: readonly number[]): string => {
  if (days.length === 7) return 'every day'
  if (days.length === 5 && WORKDAYS.every((day) => days.includes(day))) return 'weekdays'
  if (days.length === 2 && days.includes(0) && days.includes(6)) return 'weekends'
  return days.map((day) => WEEKDAY_NAMES[day] ?? day).join(', ')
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

export const describeTiming = (timing: ScheduleTiming, timezone = 'UTC'): string =>
  `${describeRepetition(timing)} (${timezone.replaceAll('_', ' ')})`

/** Empty for a schedule that has no expression. */
export const describeCron = (cron: string | null | undefined, timezone?: string | null): string =>
  typeof cron === 'string' ? describeTiming(parseCronToTiming(cron), timezone || undefined) : ''
