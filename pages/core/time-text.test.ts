/*
 * Checks how moments become texts, day labels and field values, and how field values become
 * moments again. The clock stands still at `NOON` and the user's zone is Tokyo unless a test
 * changes them, so the expected texts can be written out. Much of it concerns calendar days and
 * changes of the clocks, where counting in steps of 24 hours would go wrong.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import {
  formatDate,
  formatDateAndTime,
  formatDateTime,
  formatDayLabel,
  formatRelativeAge,
  formatShortDateTime,
  formatTime,
  fromTimeField,
  splitIntoDays,
  toTimeField,
} from './time-text'
import { resolveTimeZone, setUserTimeZoneResolver, userTimeZone } from './time-zone'

const NOON = '2026-03-05T12:00:00Z'
const SECOND = 1000

beforeEach(() => {
  // Tokyo is nine hours ahead all year, so this moment is 21:00 on the same date there.
  vi.useFakeTimers({ now: new Date(NOON) })
  setUserTimeZoneResolver(() => 'Asia/Tokyo')
})
afterEach(() => {
  vi.useRealTimers()
})

test('times are written in the user’s zone, or in the given one', () => {
  expect(formatTime(NOON)).toBe('9:00 PM')
  expect(formatTime(new Date(NOON), 'UTC')).toBe('12:00 PM')
  expect(formatShortDateTime(NOON)).toBe('Mar 5, 9:00 PM')
  expect(formatDateTime(Date.parse(NOON))).toBe('Mar 5, 2026, 9:00 PM')
  expect(formatDate(NOON)).toBe('Mar 5, 2026')
  expect(formatDateAndTime(NOON)).toEqual({ date: 'Mar 5', time: '9:00 PM' })
  expect(formatDateAndTime('2025-12-31T12:00:00Z')).toEqual({ date: 'Dec 31, 2025', time: '9:00 PM' })
})

// `null` is the odd one: `new Date(null)` would be the start of 1970, so it is turned into `NaN`
// first.
test.each([null, undefined, '', 'soon', Number.NaN, new Date('x')])('%s is no time', (time) => {
  const texts = [formatTime(time), formatShortDateTime(time), formatDateTime(time), formatDate(time)]
  expect(texts).toEqual(['', '', '', ''])
  expect(formatDateAndTime(time)).toEqual({ date: '', time: '' })
  expect(formatRelativeAge(time)).toBeNull()
})

test('a blank zone is the machine’s own, and one that it does not know breaks nothing', () => {
  const own = Intl.DateTimeFormat().resolvedOptions().timeZone
  expect([resolveTimeZone('  '), resolveTimeZone(' UTC ')]).toEqual([own, 'UTC'])
  setUserTimeZoneResolver(() => null)
  expect(userTimeZone()).toBe(own)
  expect(formatTime(NOON, 'Mars/Olympus')).toBe(formatTime(NOON, own))
})

// Units are rounded down, never up: 3599 seconds are 59m, and 49 hours are 2d. Less than a second,
// or a moment in the future, is raised to 1s.
test.each([
  [-90 * SECOND, '1s'],
  [0.4 * SECOND, '1s'],
  [59.9 * SECOND, '59s'],
  [3599 * SECOND, '59m'],
  [(23 * 3600 + 59 * 60) * SECOND, '23h'],
  [49 * 3600 * SECOND, '2d'],
])('%i ms ago is %s', (elapsed, compact) => {
  const full = formatDateTime(Date.now() - elapsed)
  expect(formatRelativeAge(Date.now() - elapsed)).toEqual({ compact, full })
  // A number as the second argument stands for now. The future case becomes an age of 0 here,
  // which also gives 1s.
  expect(formatRelativeAge(NOON, Date.now() + Math.max(elapsed, 0))).toMatchObject({ compact })
})

test('days begin at midnight in the user’s zone', () => {
  // Midnight in Tokyo is 15:00 UTC, so one second parts these two days.
  expect(formatDayLabel(new Date('2026-03-04T15:00:00Z'))).toBe('Today')
  expect(formatDayLabel(new Date('2026-03-04T14:59:59Z'))).toBe('Yesterday')
  // In Auckland it is already 01:00 on March 6, and the moment falls on March 5.
  expect(formatDayLabel(new Date('2026-03-04T14:59:59Z'), 'Pacific/Auckland')).toBe('Yesterday')
  expect(formatDayLabel(new Date('2026-03-03T14:59:59Z'))).toBe('Tuesday, March 3')
  // Only neighbours are grouped, so `NOON` opens a second `Today` after the item of yesterday.
  const times = ['2026-03-04T15:00:00Z', '2026-03-05T14:00:00Z', '2026-03-04T14:00:00Z', NOON]
  expect(splitIntoDays(times, (time) => time).map(({ day, items }) => [day, items.length])).toEqual([
    ['Today', 2],
    ['Yesterday', 1],
    ['Today', 1],
  ])
})

// The last row needs the second look at the offset. Reading 04:00 as UTC finds New York four hours
// behind and guesses 08:00 UTC; by then the clocks have gone back, the offset is five hours, and
// the result is 09:00 UTC.
test.each([
  ['2026-03-05T21:00', 'Asia/Tokyo', NOON],
  ['2026-03-29T01:30', 'Europe/Berlin', '2026-03-29T00:30:00Z'],
  ['2026-03-29T03:30', 'Europe/Berlin', '2026-03-29T01:30:00Z'],
  ['2026-11-01T04:00', 'America/New_York', '2026-11-01T09:00:00Z'],
])('a field that shows %s in %s means %s', (field, zone, time) => {
  expect(fromTimeField(field, zone)).toEqual(new Date(time))
  expect(toTimeField(time, zone)).toBe(field)
})

// In the second row only 23 hours and 45 minutes have passed, yet two midnights lie between, so
// the label is a weekday and not `Yesterday`.
test.each([
  ['2026-03-30T00:30+02:00', '2026-03-29T12:00+02:00', 'Yesterday'],
  ['2026-03-30T00:30+02:00', '2026-03-28T23:45+01:00', 'Saturday, March 28'],
  ['2026-10-25T23:30+01:00', '2026-10-24T12:00+02:00', 'Yesterday'],
])('at %s, where the clocks have just changed, %s is %s', (now, then, day) => {
  vi.setSystemTime(new Date(now))
  expect(formatDayLabel(new Date(then), 'Europe/Berlin')).toBe(day)
})
