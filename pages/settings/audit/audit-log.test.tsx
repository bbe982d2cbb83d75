// @vitest-environment happy-dom
import { act, cleanup, fireEvent, screen } from '@testing-library/react'
import { afterEach, expect, it, onTestFinished, vi } from 'vitest'
import type { AuditLogEntry } from '@/core/endpoints/usage-logs'
import { setUserTimeZoneResolver } from '@/core/time-zone'
import { refuse } from '@/workspace/testing'
import { auditEntryLink, auditEntrySummary, auditEventLabel, auditEventTypeOptions } from './audit-events'
import { showSettings } from '../testing'

// The time zone resolver is shared by the whole module, so the zone that one test sets would
// otherwise reach the next.
afterEach(() => {
  cleanup()
  setUserTimeZoneResolver(() => null)
})

// The last three aren't in the table and are read out of their keys. 'constructor' makes sure that
// inherited properties of the table don't count as events.
it.each([
  [undefined, 'Unknown event'],
  ['org.user.role_changed', 'Changed member role'],
  ['team.seat_added', 'Team seat added'],
  ['custom_event', 'Custom_event'],
  ['constructor', 'Constructor'],
])('the event %s reads: %s', (key, label) => {
  expect(auditEventLabel(key).label).toBe(label)
})

const uuid = '0b0f4c66-6f6d-4f0a-8f0e-1c2d3e4f5a6b'

// The ids 'u', 't' and 'p' have names here, while 'gone' has none, which brings back the title
// from the metadata. Elsewhere the cases fix the order, the limit of two, the dropping of UUIDs
// and repeats, and the cut.
it.each([
  [{ id: uuid, name: 'Alpha' }, ['Alpha']],
  [{ count: 3, flag: true, more: 'x' }, ['3', 'true']],
  [{ more: 'x', role: 'admin', email: 'a@x.example' }, ['a@x.example', 'admin']],
  [{ previous_role: 'member', role: 'admin', user_id: 'u' }, ['Mina', 'admin']],
  [{ status: 'done', project_id: 'p', thread_id: 't' }, ['Checkout']],
  [{ name: 'read', outcome: 'done', thread_id: 't' }, ['read', 'Checkout']],
  [{ title: 'New agent', thread_id: 't' }, ['Checkout']],
  [{ title: 'New agent', thread_id: 'gone' }, ['New agent']],
  [{ name: 'Storefront', project_id: 'p' }, ['Storefront']],
  [{ title: 'x'.repeat(50) }, [`${'x'.repeat(37)}…`]],
  [{ list: [1], none: null, empty: '' }, ['[1]']],
])('of %j the summary tells %j', (metadata, values) => {
  // Makes a lookup that knows a single id and answers undefined to others, as for a thing that
  // can't be named.
  const named = (id: string, name: string) => (given: string) => (given === id ? name : undefined)
  const names = {
    user: named('u', 'Mina'),
    topic: named('c', 'launch'),
    thread: named('t', 'Checkout'),
    project: named('p', 'Storefront'),
  }
  expect(auditEntrySummary(metadata, names).map(({ value }) => value)).toEqual(values)
})

// The blank topic id must fall through to the thread, and the odd one must stay a single segment
// of the path, with its slash and question mark encoded.
it.each([
  [{ topic_id: ' ', project_id: 'p', thread_id: 't' }, '/p/p/t'],
  [{ topic_id: 'c', project_id: 'p', thread_id: 't' }, '/topics/c'],
  [{ topic_id: '../x?y' }, '/topics/..%2Fx%3Fy'],
  [{ project_id: 'p' }, undefined],
])('%j leads to %s', (metadata, href) => {
  expect(auditEntryLink({ metadata })?.href).toBe(href)
})

it('offers every known event to filter by', () => {
  expect(auditEventTypeOptions()).toHaveLength(45)
})

/**
 * The name serves as the id too, so entries with different names have different actors. Fields are
 * spread last and can replace what stands above them.
 */
const entry = (name: string, fields: AuditLogEntry = {}): AuditLogEntry => ({
  '@timestamp': '2025-03-01T10:00:00Z',
  event_type: 'auth.login',
  actor: { type: 'user', id: name, name },
  ...fields,
})
/**
 * Keeps the part after the question mark, so tests can compare the parameters and count the
 * requests.
 */
const searches = (sent: string[]) =>
  sent.filter((call) => call.startsWith('GET /logs/search')).map((call) => call.split('?')[1])
/**
 * Waits for the button to appear, so a test can press what a pending answer will bring.
 */
const press = async (name: string) => fireEvent.click(await screen.findByRole('button', { name }))
const type = (label: string, value: string) =>
  fireEvent.change(screen.getByLabelText(label), { target: { value } })
/**
 * Finds the closed rows by their aria-expanded of false, which leaves out plain buttons and an
 * opened row. Names such as 'No 7' don't match and drop out, so a long list comes down to the
 * people that matter.
 */
const people = () =>
  screen
    .getAllByRole('button', { expanded: false })
    .flatMap(({ textContent }) => /Ann|Bo|Cy/.exec(textContent) ?? [])

const healthy = { 'GET /logs/_status': { opensearch_configured: true, healthy: true } }

it('searches by whole days of the user, and for a user among what is read', async () => {
  setUserTimeZoneResolver(() => 'Pacific/Auckland')
  const { sent } = await showSettings(
    '/settings/audit-logs',
    { role: 'admin' },
    { ...healthy, 'GET /logs/search?size=50&from=0': { hits: [entry('Ann'), entry('Bo')], total: 2 } },
  )
  type('From date', '2025-03-01')
  type('To date', '2025-03-02')
  // Auckland is 13 hours ahead of UTC in early March. Its 1 March therefore begins at 11:00 UTC on
  // 28 February, and its 2 March ends a millisecond before 11:00 UTC on that day. The last day is
  // included whole.
  await expect
    .poll(() => searches(sent).at(-1))
    .toBe('since=2025-02-28T11%3A00%3A00.000Z&until=2025-03-02T10%3A59%3A59.999Z&size=50&from=0')
  await press('Clear')
  await expect.poll(people).toEqual(['Ann', 'Bo'])
  // Counted before typing, to show that the letters sent no request: the user is looked for among
  // the rows already read.
  const before = searches(sent).length
  for (const text of ['a', 'an', 'ann']) type('Search users', text)
  await expect.poll(people).toEqual(['Ann'])
  expect(searches(sent)).toHaveLength(before)
  const refresh = screen.getByRole('button', { name: 'Refresh' })
  // Waits until no refresh is running, so that the one request counted next is the one that Enter
  // sends.
  await expect.poll(() => refresh.getAttribute('aria-busy')).toBeNull()
  fireEvent.keyDown(screen.getByLabelText('Search users'), { key: 'Enter' })
  await expect.poll(() => searches(sent)).toHaveLength(before + 1)
  // The filters outlive the page, as a later test shows, so without this the next test would start
  // with 'ann' still set.
  await press('Clear')
})

it('grows in the settings, without what has slipped onto the next page meanwhile', async () => {
  // Ann is the last of the first page and comes again as the first of the second, as happens when
  // a new event pushes the log down by one between two requests. She must be listed once.
  const first = Array.from({ length: 50 }, (_, place) => entry(place === 49 ? 'Ann' : `${place}`))
  let isAway = true
  const { sent } = await showSettings(
    '/settings/audit-logs',
    { role: 'admin' },
    {
      ...healthy,
      'GET /logs/search?size=50&from=0': { hits: first, total: 52 },
      'GET /logs/search?size=50&from=50': () =>
        isAway ? refuse(400, { error: 'Away' })() : { hits: [entry('Ann'), entry('Bo')], total: 52 },
    },
  )
  await press('Load more')
  await screen.findByText('Away')
  // A failed request for more leaves the rows already there in place, with the error beside them.
  expect(people()).toEqual(['Ann'])
  isAway = false
  await press('Load more')
  await expect.poll(people).toEqual(['Ann', 'Bo'])
  expect(screen.queryByRole('button', { name: 'Load more' })).toBeNull()
  // The first page, the refused second one and its repeat.
  expect(searches(sent)).toHaveLength(3)
})

/** The log as the service pages through it, which grows at its beginning. */
const logOf = (events: AuditLogEntry[], pages: number) =>
  Object.fromEntries(
    Array.from({ length: pages }, (_, page) => [
      `GET /logs/search?size=50&from=${page * 50}`,
      () => ({ hits: events.slice(page * 50, (page + 1) * 50), total: events.length }),
    ]),
  )

it('keeps an open event open, and what was loaded, when others are logged', async () => {
  // Sixty events fill one page and ten places of the next, so 'No 55' shows only after loading
  // more. The answers slice this same array on each request, so the event added further down is in
  // the next answer.
  const events = Array.from({ length: 60 }, (_, place) => entry(`No ${place}`))
  const { sent } = await showSettings(
    '/settings/audit-logs',
    { role: 'admin' },
    { ...healthy, ...logOf(events, 2) },
  )
  await press('Load more')
  fireEvent.click(await screen.findByRole('button', { name: /No 55/ }))
  events.unshift(entry('Ann'))
  await press('Refresh')
  await expect.poll(people).toEqual(['Ann'])
  // What is open goes with the event and not with its place, which has moved from 55 to 56.
  expect(screen.getByRole('button', { expanded: true }).textContent).toContain('No 55')
  // Two requests loaded the pages and one more did the refresh, so the second page was kept and
  // not read again.
  expect(searches(sent)).toHaveLength(3)
})

it('looks for a user further down the log, and says how far', async () => {
  // Ann stands at place 120, on the third page. The search has to read on by itself to 150 events
  // and can stop there.
  const events = Array.from({ length: 1200 }, (_, place) => entry(place === 120 ? 'Ann' : `No ${place}`))
  const { sent } = await showSettings(
    '/settings/audit-logs',
    { role: 'admin' },
    { ...healthy, ...logOf(events, 24) },
  )
  await screen.findByText('1,200 events', { exact: false })
  type('Search users', 'ann')
  await expect.poll(people).toEqual(['Ann'])
  screen.getByText('Found among the latest 150 of 1,200 events.')
  type('Search users', 'bo')
  // Without a match the reading pauses at 1,000 events, which is 20 pages, and goes on when asked.
  await screen.findByText('None of the latest 1,000 of 1,200 events matches these filters.')
  await press('Load more')
  await screen.findByText('No events match these filters.')
  // All 1,200 events make 24 pages of 50, so both searches together asked for no page twice.
  expect(searches(sent)).toHaveLength(24)
  await press('Clear')
})

it('calls no log empty in which a search finds nothing', async () => {
  // Some services leave out a list that would hold nothing.
  const empty = { ...healthy, 'GET /logs/search?size=50&from=0': { hits: null, total: 0 } }
  await showSettings('/settings/audit-logs', { role: 'admin' }, empty)
  await screen.findByText('No events yet')
  fireEvent.change(screen.getByLabelText('Search users'), { target: { value: 'Nobody' } })
  await screen.findByText('No events match these filters.')
  expect(screen.queryByText('No events yet')).toBeNull()

  // After a look at another page.
  cleanup()
  // Mounted afresh, the page still has the search for 'Nobody', so it must not call the log empty
  // this time either.
  await showSettings('/settings/audit-logs', { role: 'admin' }, empty)
  expect(screen.getByLabelText('Search users')).toHaveProperty('value', 'Nobody')
  await press('Clear')
  await screen.findByText('No events yet')
})

it('calls no log empty that it may not read', async () => {
  const refused = { ...healthy, 'GET /logs/search?size=50&from=0': refuse(403, { error: 'Only admins' }) }
  await showSettings('/settings/audit-logs', { role: 'admin' }, refused)
  await screen.findByText('Only admins')
  // Covers the other wording for an empty log as well, as neither may stand beside a refusal.
  expect(screen.queryByText(/No events yet|will appear here/)).toBeNull()
})

it('asks again for the pipeline with the log, after neither could be read', async () => {
  // Both answers look at this flag when they are asked, so turning it lets the service recover in
  // the middle of the test.
  let isAway = true
  const away = refuse(503, {})
  await showSettings(
    '/settings/audit-logs',
    { role: 'admin' },
    {
      'GET /logs/_status': () => (isAway ? away() : healthy['GET /logs/_status']),
      'GET /logs/search?size=50&from=0': () => (isAway ? away() : { hits: [entry('Ann')], total: 1 }),
    },
  )
  await screen.findByText('Unhealthy')
  await screen.findByText('Failed to load audit logs')
  isAway = false
  // A single press has to bring back both the log and the state of the pipeline.
  await press('Try again')
  await screen.findByText('Healthy')
  expect(people()).toEqual(['Ann'])
})

it('shows the log also where nobody tells of the pipeline', async () => {
  // Just the timeouts are faked. They are put back through onTestFinished, which also runs when
  // the test fails.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  onTestFinished(() => void vi.useRealTimers())
  // The status request stays open for good, neither answered nor refused, so the log can't count
  // on either to be shown.
  const answers = {
    'GET /logs/_status': () => new Promise<never>(() => {}),
    'GET /logs/search?size=50&from=0': { hits: [entry('Ann')], total: 1 },
  }
  await showSettings('/settings/audit-logs', { role: 'admin' }, answers)
  // Ten seconds pass at once, and the promises that hang on the timeouts get to settle in between.
  await act(() => vi.advanceTimersByTimeAsync(10_000))
  expect(people()).toEqual(['Ann'])
})

it('offers to repair what the service says can be repaired', async () => {
  // The status is worked out from this variable on each request, so it turns healthy as soon as
  // the repair has cleared it.
  let problem: string | undefined = 'The index is missing .keyword sub-fields.'
  const { written } = await showSettings(
    '/settings/audit-logs',
    { role: 'admin' },
    {
      'GET /logs/_status': () => ({ opensearch_configured: true, healthy: !problem, problem }),
      'POST /logs/_repair': () => {
        problem = undefined
        return {}
      },
    },
  )
  await screen.findByText('Unhealthy')
  await press('Repair index')
  await screen.findByText('Healthy')
  await screen.findByText('No events yet')
  // The one press sent a single write. The healthy state had to come from asking for the status
  // again.
  expect(written()).toEqual(['POST /logs/_repair'])
})
