/*
 * Checks the texts of a member's profile and which conversations it lists.
 */
import { expect, test } from 'vitest'
import type { DmConversation } from '@/core/records'
import { formatLocalTime, memberSummary, recentDmsWith } from './member-profile'

// In the last row the blank name is dropped before the cut to two, so Sales still fits and Ops
// doesn't.
test.each([
  ['team_lead', [], 'Team Lead'],
  ['', ['Design'], 'Member · Design'],
  ['owner', ['Design', ' ', 'Sales', 'Ops'], 'Owner · Design, Sales'],
])('a member with role "%s" in %j is "%s"', (role, names, summary) => {
  const groups = names.map((name) => ({ id: name, name }))
  expect(memberSummary({ role, groups })).toBe(summary)
})

test('a zone that nobody knows gives no time', () => {
  // Noon in UTC is nine in the evening in Tokyo, 9:00 on a twelve-hour clock.
  const noon = Date.UTC(2026, 0, 1, 12)
  expect(formatLocalTime('Asia/Tokyo', noon)).toContain('9:00')
  expect([formatLocalTime('Mars/Base', noon), formatLocalTime(null, noon)]).toEqual(['', ''])
})

test('the five latest conversations with somebody count', () => {
  const dm = (n: number, ...participant_user_ids: string[]) =>
    ({ id: `${n}`, participant_user_ids, updated_at: `2026-01-0${n}` }) as DmConversation
  // Given out of order. The one with teo is the latest but isn't shared with mina, and of her six
  // the oldest falls out.
  const dms = [...[3, 1, 6, 2, 5, 4].map((n) => dm(n, 'me', 'mina')), dm(9, 'me', 'teo')]
  expect(recentDmsWith('mina', dms).map(({ id }) => id)).toEqual(['6', '5', '4', '3', '2'])
})
