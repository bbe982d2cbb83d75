/*
 * Pins down how schedule timings and cron texts turn into each other and into words. The first
 * table describes a cron text, then parses, writes and describes it again, so whatever the form
 * can't express must survive as a custom text. The last table goes from timings to cron, and
 * checks validity separately from what is written.
 */
import { expect, it } from 'vitest'
import {
  DEFAULT_SCHEDULE_TIMING,
  describeCron,
  isTimingValid,
  parseCronToTiming,
  type ScheduleTiming,
  timingToCron,
} from './schedule-timing'

it.each([
  ['*/15 * * * *', 'Every 15 minutes (UTC)'],
  ['*/1 * * * *', 'Every 1 minute (UTC)'],
  ['*/60 * * * *', 'Cron */60 * * * * (UTC)'],
  ['30 */1 * * *', 'Every 1 hour at minute 30 (UTC)'],
  ['0 * * * *', 'Cron 0 * * * * (UTC)'],
  ['0 9 * * *', 'every day at 09:00 (UTC)'],
  ['0 9 * * 1-5', 'weekdays at 09:00 (UTC)'],
  ['30 18 * * 0,6', 'weekends at 18:30 (UTC)'],
  ['0 9 * * 5,1', 'Mon, Fri at 09:00 (UTC)'],
  ['0 9 * * 0-7', 'every day at 09:00 (UTC)'],
  ['0 9 * * 5-1', 'Cron 0 9 * * 5-1 (UTC)'],
  ['0 9 * * 1-7', 'Cron 0 9 * * 1-7 (UTC)'],
  ['0 9 * * 1,WED', 'Cron 0 9 * * 1,WED (UTC)'],
  ['0 9 * * 1-5/2', 'Cron 0 9 * * 1-5/2 (UTC)'],
  ['0 9 15 * *', 'Day 15 of each month at 09:00 (UTC)'],
  ['0 9 1,15 * *', 'Cron 0 9 1,15 * * (UTC)'],
  ['0 9 1 * 1', 'Cron 0 9 1 * 1 (UTC)'],
  ['0 9 * 6 *', 'Cron 0 9 * 6 * (UTC)'],
  ['', 'Cron 0 9 * * 1-5 (UTC)'],
])('describes %j', (cron, words) => {
  expect(describeCron(cron)).toBe(words)
  // Opened and saved again, it says the same.
  const saved = timingToCron(parseCronToTiming(cron))
  // Only the empty text changes on the way: it is described as a raw cron text, but parses to the
  // default timing, which reads as weekdays.
  expect(describeCron(saved)).toBe(cron ? words : 'weekdays at 09:00 (UTC)')
})

it('names the time zone', () => {
  expect(describeCron('0 9 * * *', 'America/Sao_Paulo')).toBe('every day at 09:00 (America/Sao Paulo)')
})

// An invalid timing still yields a cron text, brought into range: 75 minutes become 59, 2.5 become
// 2 and 0 hours become 1, each with false beside it.
it.each<[Partial<ScheduleTiming>, string, boolean]>([
  [{ mode: 'minutes', minuteInterval: 7 }, '*/7 * * * *', true],
  [{ mode: 'minutes', minuteInterval: 75 }, '*/59 * * * *', false],
  [{ mode: 'minutes', minuteInterval: 2.5 }, '*/2 * * * *', false],
  [{ mode: 'hours', hourInterval: 0 }, '0 */1 * * *', false],
  [{ daysOfWeek: [5, 1, 1], time: '09:05' }, '5 9 * * 1,5', true],
  [{ daysOfWeek: [] }, '0 9 * * *', false],
  [{ time: '' }, '0 9 * * 1,2,3,4,5', true],
  [{ mode: 'monthly', dayOfMonth: 31, time: '07:30' }, '30 7 31 * *', true],
  [{ mode: 'custom', customCron: ' ' }, '0 9 * * *', false],
  [{ mode: 'custom', customCron: ' a b c d e ' }, 'a b c d e', true],
])('writes %j', (changes, cron, isValid) => {
  // Rows name only what differs, so one without a mode or days takes those of the default.
  const timing = { ...DEFAULT_SCHEDULE_TIMING, ...changes }
  expect([timingToCron(timing), isTimingValid(timing)]).toEqual([cron, isValid])
})
