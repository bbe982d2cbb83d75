// @vitest-environment happy-dom
import { cleanup, fireEvent, screen } from '@testing-library/react'
import { afterEach, expect, it } from 'vitest'
import { refuse } from '@/workspace/testing'
import { showSettings } from '../testing'
import {
  formatTokenCount,
  soundUsage,
  usageAxisTicks,
  usageByMember,
  usageByTier,
  usageDayLabel,
  usageMemberInitials,
} from './usage-figures'

// Unmounts what a test rendered, so that the role and text queries of the next one can't match its
// leftovers.
afterEach(cleanup)

// The ticks are evenly spaced and start at 0. The maximum needn't be one of them: 12,345 stops at
// 10,000, while 4,000,000 is its own last tick. A maximum of zero must give the single tick 0.
it.each([
  [12_345, [0, 5000, 10_000]],
  [1, [0, 0.5, 1]],
  [0, [0]],
  [4_000_000, [0, 1_000_000, 2_000_000, 3_000_000, 4_000_000]],
])('the axis up to %i has the ticks %j', (maximum, ticks) => {
  expect(usageAxisTicks(maximum)).toEqual(ticks)
})

it('writes figures, days and names short', () => {
  // Below a thousand the figure stays as it is; above, it is divided and keeps one decimal, even
  // when that is 0.
  expect([999, 1500, 2_000_000].map(formatTokenCount)).toEqual(['999', '1.5K', '2.0M'])
  // A text that isn't a date comes back unchanged instead of as an invalid date.
  expect(['2025-01-05', 'x'].map(usageDayLabel)).toEqual(['Jan 5', 'x'])
  // One word gives its first two letters, several give the first letters of the first and last
  // word, and a blank or missing name gives a question mark.
  expect(['ann', 'Ann B Cole', ' ', undefined].map(usageMemberInitials)).toEqual(['AN', 'AC', '?', '?'])
})

it('orders what was consumed by whom and on which models', () => {
  const stats = soundUsage({
    overview: { total_tokens: 1000, tokens_in: 0, tokens_out: 0, request_count: 0 },
    by_user: [{ total_tokens: 990 }, { user_id: 'a', user_name: 'Ann', total_tokens: 3 }],
    by_model_type: [
      { model_type: 'batch', total_tokens: 1 },
      { model_type: 'other', total_tokens: 9 },
      { model_type: 'batch', total_tokens: 3 },
      { model_type: 'default', total_tokens: 0 },
    ],
    daily: null,
  })
  // A member's share is taken of the overview's total: 3 of 1000 is 0.3. Usage without a user
  // comes last, although it is by far the largest here.
  expect(usageByMember(stats).map(({ name, detail, share }) => [name, detail, share.toFixed(1)])).toEqual([
    ['Ann', '—', '0.3'],
    ['Internal', 'System and background usage', '99.0'],
  ])
  // Tiers are measured against their own sum. Of the two batch entries the later one counts, so
  // the sum is 9 + 3 = 12, which makes 75 and 25.
  expect(usageByTier(stats).map(({ name, detail, share }) => [name, detail, share])).toEqual([
    ['Balanced', 'Standard balanced models', 0],
    ['Other', 'Utility and background calls', 75],
    ['Batch', 'Model usage', 25],
  ])
  expect(usageByTier(soundUsage(null))).toEqual([])
})

it('adds up figures that a service writes as texts', () => {
  const answer = JSON.parse(
    '{"overview":{"total_tokens":"3000"},"by_model_type":[{"model_type":"default","total_tokens":"1000"},{"model_type":"instant","total_tokens":"3000"}]}',
  )
  // Added as texts, "1000" and "3000" would be joined; as numbers they make 4000, hence 25 and 75.
  const stats = soundUsage(answer)
  expect(formatTokenCount(stats.overview.total_tokens)).toBe('3.0K')
  expect(usageByTier(stats).map(({ share }) => share)).toEqual([25, 75])
})

it('counts as nothing what a service calls null', () => {
  const answer = JSON.parse(
    '{"overview":{"total_tokens":null,"request_count":null},"by_user":[{"user_id":"a","user_name":null,"total_tokens":null}],"by_model_type":[{"model_type":null,"total_tokens":5}]}',
  )
  const stats = soundUsage(answer)
  expect(stats.overview).toEqual({ total_tokens: 0, tokens_in: 0, tokens_out: 0, request_count: 0 })
  // A user id without a name is still a member, so the row is not counted among the internal
  // usage.
  expect(usageByMember(stats).map(({ name, tokens }) => [name, tokens])).toEqual([['Unknown', 0]])
  expect(usageByTier(stats).map(({ name, tokens }) => [name, tokens])).toEqual([['Other', 5]])
})

it('draws a month that can be read by keyboard, and keeps it while the service is away', async () => {
  const daily = Array.from({ length: 30 }, (_, day) => ({
    date: `2025-06-${String(day + 1).padStart(2, '0')}`,
    total_tokens: day === 4 ? 12_345 : 10,
    tokens_in: 6,
    tokens_out: 4,
  }))
  // Read at each request, so that flipping it makes the next refresh fail.
  let isAway = false
  await showSettings(
    '/settings/usage',
    { role: 'admin' },
    {
      'GET /usage/stats?days=30': () => (isAway ? refuse(400, { error: 'Away' })() : { daily }),
    },
  )
  const chart = await screen.findByRole('figure')
  const labels = () =>
    [...chart.querySelectorAll('[aria-hidden]:nth-child(2) span')].map((one) => one.textContent)
  // Each sixth day is labelled, at the indexes 0, 6, 12, 18 and 24; the other labels are empty.
  expect(labels().filter(Boolean)).toEqual(['Jun 1', 'Jun 7', 'Jun 13', 'Jun 19', 'Jun 25'])
  expect(chart.textContent).toContain('12.3K')
  fireEvent.keyDown(chart, { key: 'End' })
  // End goes to Jun 30, and one step back to Jun 29.
  fireEvent.keyDown(chart, { key: 'ArrowLeft' })
  screen.getByText('Jun 29 · 10')
  screen.getByText('6 in / 4 out')

  isAway = true
  fireEvent.click(screen.getByRole('button', { name: 'Refresh usage' }))
  await screen.findByText('Away')
  expect(chart.textContent).toContain('12.3K')
  cleanup()
  await showSettings('/settings/usage', { role: 'admin' }, { 'GET /usage/stats?days=30': refuse(400, {}) })
  await screen.findByText('Failed to load usage')
  // A failed load must not pass for an empty period.
  expect(screen.queryByText(/^No /)).toBeNull()
})
