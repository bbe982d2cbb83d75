/*
 * Checks the pure rules behind the canvas pages: icon search, list tabs, expiry of share links,
 * and the texts and sums of the activity log. Most tests are tables of inputs and expected
 * outcomes, with rows on both sides of a limit. The expiry checks pass in a fixed time instead of
 * reading the clock, so they give the same result on any day.
 */
import { iconNames } from 'lucide-react/dynamic'
import { expect, it } from 'vitest'
import type { CanvasActivityCall } from '@/core/endpoints/canvases'
import type { Canvas, CurrentUser } from '@/core/records'
import { setUserTimeZoneResolver } from '@/core/time-zone'
import { formatCallDuration, humanizeActionKey, summarizeActivityCalls } from './activity'
import { CANVAS_ICON_CATEGORIES, searchIcons } from './canvas-icons'
import { type CanvasTab, filterCanvases } from './canvas-list'
import { formatShareTime, validateShareExpiry } from './sharing/share-expiry'

it('offers icons that exist, and finds others by any of their words', () => {
  const offered = CANVAS_ICON_CATEGORIES.flatMap(({ icons }) => icons)
  const known: ReadonlySet<string> = new Set(iconNames)
  // Seven categories of sixteen icons; adding or removing one means changing this number.
  expect(offered).toHaveLength(112)
  // Comparing the unknown names with an empty list makes a failure print which ones they are.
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
  // The owner “z-1” matches the zitadel_user_id here, not the id, so the table also shows which of
  // the two counts.
  const user = { id: 'me', zitadel_user_id: 'z-1' } as CurrentUser
  expect(filterCanvases(canvases, { tab, search, user }).map(({ name }) => name)).toEqual(names)
})

const MINUTE = 60_000
const DAY = 24 * 60 * MINUTE
/**
 * Months count from zero, so this is noon on 1 March, in the local time of the machine.
 */
const now = new Date(2027, 2, 1, 12).getTime()

// The limits themselves are allowed: exactly 5 minutes and exactly 90 days pass, while a second
// less or a minute more is refused.
it.each([
  ['', /Pick a date/],
  ['soon', /isn't valid/],
  [new Date(now + 5 * MINUTE - 1000).toISOString(), /at least 5 minutes/],
  [new Date(now + 5 * MINUTE).toISOString(), /^2027-/],
  [new Date(now + 90 * DAY).toISOString(), /^2027-/],
  [new Date(now + 90 * DAY + MINUTE).toISOString(), /more than 90 days/],
])('a link until “%s” gives %s', (custom, outcome) => {
  // Takes the values because a refusal and a success use different property names; it also proves
  // that the result holds exactly one.
  expect(Object.values(validateShareExpiry('custom', custom, now))).toEqual([expect.stringMatching(outcome)])
})

it('lets links end after a while', () =>
  expect(validateShareExpiry('30d', '', now)).toEqual({ expiresAt: new Date(now + 30 * DAY).toISOString() }))

// Rows around the change of unit at 1000 ms and the change of precision at 10 s.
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

it('sums up calls', () => {
  const call = (duration_ms: number, status = 'completed') => ({ status, duration_ms }) as CanvasActivityCall
  const calls = [call(1), call(11), call(13), call(2, 'failed')]
  // Three of four completed make 75 percent, and 27 ms over all four make 6.75.
  expect(summarizeActivityCalls(calls)).toEqual({ total: 4, successRate: 75, avgMs: 6.75 })
  expect(summarizeActivityCalls([])).toEqual({ total: 0 })
})

it.each(['Asia/Tokyo', 'America/New_York'])(
  'shows the end of a link as it was chosen, also to %s',
  (zone) => {
    setUserTimeZoneResolver(() => zone)
    const chosen = validateShareExpiry('custom', '2027-03-05T15:20', now)
    // A refused date makes the left side false, which fails the match. The \s allows for the
    // narrow no-break space that some runtimes put before PM.
    expect('expiresAt' in chosen && formatShareTime(chosen.expiresAt)).toMatch(/^Mar 5, 2027, 3:20\sPM$/)
  },
)
