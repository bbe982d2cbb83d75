// @vitest-environment happy-dom
import { beforeEach, expect, it } from 'vitest'
import {
  isEntryContextCurrent,
  openablePages,
  readRecentPages,
  type RecentPageEntry,
  withKnownLabels,
  withVisit,
} from './recent-pages'

/**
 * By default a page of account 'me' in workspace 'north', labelled with its own path, so a label
 * that differs from the path shows a renaming.
 */
const page = (path: string, members: Partial<RecentPageEntry> = {}): RecentPageEntry => ({
  path,
  label: path,
  sessionId: 'me',
  companyId: 'north',
  companyName: 'Northwind',
  visitedAt: 1,
  ...members,
})

// readRecentPages gathers every key that starts with the history key, so entries left by one test
// would turn up in another.
beforeEach(() => localStorage.clear())

it('keeps the last twelve pages, each once in its workspace', () => {
  // Fourteen visits to thirteen paths: '/0' drops out when '/12' arrives, and the second '/5'
  // moves to the front instead of appearing twice.
  const visits = ['/0', ...Array.from({ length: 12 }, (_, n) => `/${n + 1}`), '/5']
  const pages = visits.reduce<readonly RecentPageEntry[]>((pages, path) => withVisit(pages, page(path)), [])
  expect(pages.map(({ path }) => path).join(' ')).toBe('/5 /12 /11 /10 /9 /8 /7 /6 /4 /3 /2 /1')
  // The same path in another workspace is an entry of its own. Here it would be the thirteenth, so
  // the oldest gives way.
  expect(withVisit(pages, page('/5', { companyId: 'south' }))).toHaveLength(12)
  expect(withVisit([page('/5')], page('/5', { companyId: 'south' }))).toHaveLength(2)
})

it('names only pages of the workspace whose lists are loaded, and only what they hold', () => {
  const pages = [
    page('/topics/known?messageId=1'),
    page('/topics/deleted'),
    page('/topics/known', { companyId: 'south' }),
  ]
  const none = () => null
  const names = {
    project: none,
    thread: none,
    dm: none,
    skill: none,
    topic: (id: string) => (id === 'known' ? 'launch' : null),
  }
  // The first page is found although its path has a query. The second is unknown and the third
  // belongs to 'south', so both keep their labels.
  const labels = withKnownLabels(pages, { sessionId: 'me', companyId: 'north' }, names).map(
    ({ label }) => label,
  )
  expect(labels).toEqual(['launch', '/topics/deleted', '/topics/known'])
})

it('reads what another version stored, and nothing of damaged text', () => {
  // Only the first entry has text for both path and label. The other four are dropped one by one
  // without spoiling the list.
  localStorage.setItem(
    'orvel:dashboard-nav-history',
    '[{"path":"/a","label":"A"},{"path":"/b"},{"path":1,"label":"B"},{"path":"/c","label":{"en":"C"}},null]',
  )
  expect(readRecentPages()).toEqual([
    {
      path: '/a',
      label: 'A',
      sessionId: null,
      companyId: null,
      companyName: null,
      visitedAt: expect.any(Number),
    },
  ])
  localStorage.setItem('orvel:dashboard-nav-history', '[{"path"')
  expect(readRecentPages()).toEqual([])
})

// A null in the entry stands for whatever is current, so it never prevents opening in place.
it.each([
  [{ sessionId: 'me', companyId: 'north' }, true],
  [{ sessionId: null, companyId: null }, true],
  [{ sessionId: 'other', companyId: 'north' }, false],
  [{ sessionId: 'me', companyId: 'south' }, false],
])('%j opens in place: %s', (entry, isCurrent) => {
  expect(isEntryContextCurrent(entry, { sessionId: 'me', companyId: 'north' })).toBe(isCurrent)
})

it('keeps the pages of an account to itself once it has signed out', () => {
  // The page without an account stays, since it can't be tied to one that has signed out.
  const pages = [page('/a'), page('/b', { sessionId: 'gone' }), page('/c', { sessionId: null })]
  expect(openablePages(pages, ['me', 'you']).map(({ path }) => path)).toEqual(['/a', '/c'])
})
