import { iconNames } from 'lucide-react/dynamic'
import { expect, it } from 'vitest'
import type { CanvasActivityCall } from '@/core/endpoints/canvases'
import type { Canvas, CurrentUser } from '@/core/records'
import { setUserTimeZoneResolver } from '@/core/time-text'
import {
  activityDayLabel,
  formatCallDuration,
  groupByDay,
  humanizeActionKey,
  summarizeActivityCalls,
} from './activity'
import { CANVAS_ICON_CATEGORIES, searchIcons } from './canvas-icons'
import { type CanvasTab, filterCanvases } from './canvas-list'
import { formatShareTime, toDateTimeLocalValue, validateShareExpiry } from './sharing/share-expiry'

it('offers icons that exist, and finds others by any of their words', () => {
  const offered = CANVAS_ICON_CATEGORIES.flatMap(({ icons }) => icons)
  const known: ReadonlySet<string> = new Set(iconNames)
  expect(offered).toHaveLength(112)
  expect(offered.filter((name) => !known.has(name))).toEqual([])
  const names = ['line-chart', 'chart-line', 'chart-pie', 'line']
  expect(searchIcons(' Chart-LINE ', names)).toEqual(['line-chart', 'chart-line'])
  expect(searchIcons('-', names)).toEqual(offered)
  expect(searchIcons('a', iconNames)).toHaveLength(64)
})

it.each<[CanvasTab, string, string[]]>([
  ['all', '', ['own', 'theirs']],
  ['mine', '', ['own']],
  ['shared', '', ['theirs']],
  ['archived', '', ['old']],
  ['all', ' DEAL ', ['theirs']],
])('lists of %s with “%s” %j', (tab, search, names) => {
  const canvases = [
    { name: 'own', owner_user_id: 'z-1' },
    { name: 'theirs', description: 'Deals', owner_user_id: 'you' },
    { name: 'old', owner_user_id: 'z-1', archived_at: 'then' },
  ] as Canvas[]
  const user = { id: 'me', zitadel_user_id: 'z-1' } as CurrentUser
  expect(filterCanvases(canvases, { tab, search, user }).map(({ name }) => name)).toEqual(names)
})

const MINUTE = 60_000
const DAY = 24 * 60 * MINUTE
const now = new Date(2027, 2, 1, 12).getTime()

it.each([
  ['', /Pick a date/],
  ['soon', /isn't valid/],
  [new Date(now + 5 * MINUTE - 1000).toISOString(), /at least 5 minutes/],
  [new Date(now + 5 * MINUTE).toISOString(), /^2027-/],
  [new Date(now + 90 * DAY).toISOString(), /^2027-/],
  [new Date(now + 90 * DAY + MINUTE).toISOString(), /more than 90 days/],
])('a link until “%s” gives %s', (custom, outcome) => {
  expect(Object.values(validateShareExpiry('custom', custom, now))).toEqual([expect.stringMatching(outcome)])
})

it('lets links end after a while, or at a time of the field', () => {
  expect(validateShareExpiry('30d', '', now)).toEqual({ expiresAt: new Date(now + 30 * DAY).toISOString() })
  expect(toDateTimeLocalValue(new Date(2027, 0, 2, 3, 4))).toBe('2027-01-02T03:04')
})

it.each([
  [999.4, '999 ms'],
  [999.6, '1000 ms'],
  [1000, '1.0 s'],
  [9960, '10.0 s'],
  [12_400, '12 s'],
])('%d ms read %s', (ms, text) => expect(formatCallDuration(ms)).toBe(text))

it.each([
  ['listOpenDeals', 'List open deals'],
  ['create_issue', 'Create issue'],
  ['fetch-2FA-codes', 'Fetch 2 fa codes'],
  ['___', '___'],
])('the action %s reads %s', (key, text) => expect(humanizeActionKey(key)).toBe(text))

it('groups calls by the days on which people made them', () => {
  const call = (hoursAgo: number, status = 'completed') =>
    ({
      created_at: new Date(now - hoursAgo * 60 * MINUTE).toISOString(),
      status,
      duration_ms: hoursAgo,
    }) as CanvasActivityCall
  const calls = [call(1), call(11), call(13), call(2, 'failed')]
  expect(groupByDay(calls, new Date(now)).map(({ label, calls }) => [label, calls.length])).toEqual([
    ['Today', 2],
    ['Yesterday', 1],
    ['Today', 1],
  ])
  expect(groupByDay([{}, {}] as CanvasActivityCall[])).toHaveLength(1)
  expect(summarizeActivityCalls(calls)).toEqual({ total: 4, successRate: 75, avgMs: 6.75 })
  expect(summarizeActivityCalls([])).toEqual({ total: 0 })
  expect(activityDayLabel(new Date(now + DAY).toISOString(), new Date(now))).toMatch(/2027/)
})

it.each(['Asia/Tokyo', 'America/New_York'])(
  'shows the end of a link as it was chosen, also to %s',
  (zone) => {
    setUserTimeZoneResolver(() => zone)
    const end = new Date('2027-01-05T15:20').toISOString()
    expect(formatShareTime(end)).toMatch(/^Jan 5, 2027, 3:20\sPM$/)
  },
)
