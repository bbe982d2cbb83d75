/*
 * Checks when a pause of notifications ends, how that end reads, and which state follows from a
 * stored choice. Every test passes its own present time in, so none depends on the clock.
 */
import { expect, test } from 'vitest'
import type { TopicNotificationPref } from '@/core/records'
import { setUserTimeZoneResolver } from '@/core/time-zone'
import { formatSnoozeEnd, snoozeUntil, topicNotificationState } from './topic-notifications'

/**
 * Months count from 0, so 3 is April: at(7, 10) is 7 April 2026, 10:00 in the time zone of the
 * machine.
 */
const at = (day: number, hour: number, minute = 0): Date => new Date(2026, 3, day, hour, minute)

test.each([
  ['30m', at(7, 10), at(7, 10, 30), '10:30 AM'],
  ['1h', at(7, 23, 50), at(8, 0, 50), 'tomorrow 12:50 AM'],
  ['tomorrow', at(7, 23, 30), at(8, 9), 'tomorrow 9:00 AM'],
  ['tomorrow', at(7, 0, 30), at(8, 9), 'tomorrow 9:00 AM'],
] as const)('a pause "%s" from %s on', (id, now, end, text) => {
  expect(snoozeUntil(id, now)).toEqual(end)
  // Turns every kind of white space into a plain one, since a time formatter may put a no-break
  // space before AM.
  expect(formatSnoozeEnd(end, now).replaceAll(/\s/g, ' ')).toBe(text)
})

test('tomorrow begins where the user lives', () => {
  setUserTimeZoneResolver(() => 'Asia/Tokyo')
  // In Tokyo, nine hours ahead, it is already 01:00 on 8 April, so tomorrow is the 9th and its
  // 9:00 is 00:00 UTC.
  const now = new Date('2026-04-07T16:00:00Z')
  const end = snoozeUntil('tomorrow', now)
  expect([end.toISOString(), formatSnoozeEnd(end, now)]).toEqual([
    '2026-04-09T00:00:00.000Z',
    expect.stringMatching(/^tomorrow 9:00\sAM$/),
  ])
  // The resolver outlives the test, so one that names no zone takes its place.
  setUserTimeZoneResolver(() => null)
})

const pref = (level: TopicNotificationPref['level'], pausedUntil: Date | null) => ({
  topic_id: 't',
  level,
  paused_until: pausedUntil?.toISOString() ?? null,
})
test.each([
  ['without a choice', undefined, 'all', false],
  ['with mentions only', pref('mentions', null), 'mentions', false],
  ['with nothing', pref('none', null), 'none', true],
  ['in a pause', pref('all', at(7, 11)), 'all', true],
  ['after a pause', pref('all', at(7, 9)), 'all', false],
])('a channel %s', (_case, pref, level, silenced) =>
  expect(topicNotificationState(pref, at(7, 10).getTime())).toMatchObject({ level, silenced }),
)
