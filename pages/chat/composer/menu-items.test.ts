/*
 * Pins down how typed text becomes menu entries: findTrigger picks the sign and query at the end
 * of the text, mentionMenuItems answers "@" and "#", and skillMenuEntries answers "/". The menu
 * tests share one set of sources, and their expected lists fix the order as well as the content.
 */
import { expect, test } from 'vitest'
import type { IntegrationConnection, OrgUser, Topic } from '@/core/records'
import { findTrigger, flattenProjectFileTree, mentionMenuItems, skillMenuEntries } from './menu-items'

// Skills are enabled here, so "/" counts as a trigger. In the first row the text has 18 letters
// and the query 3, which puts the sign at 18 - 3 - 1 = 14.
test.each([
  ['mail me at ana@exa', { trigger: '@', query: 'exa', atOffset: 14 }],
  ['c#', null],
  ['see #de', { trigger: '#', query: 'de', atOffset: 4 }],
  ['see /', { trigger: '/', query: '', atOffset: 4 }],
  ['see /team/de', { trigger: '/', query: 'team/de', atOffset: 4 }],
  ['see/x', null],
  ['/team//x', null],
  ['@ana ', null],
])('what is being typed at the end of %j', (text, found) => expect(findTrigger(text, true)).toEqual(found))

const groups = [{ id: 'g1', name: 'Design' }]
/**
 * User 0 has no name, so it can be found by its email alone. The second connection is inactive and
 * must not show up.
 */
const sources = {
  orgUsers: Array.from(
    { length: 9 },
    (_, n) =>
      ({
        id: `u${n}`,
        name: n ? `User ${n}` : null,
        email: `u${n}@x.de`,
        groups: n < 2 ? groups : [],
      }) as unknown as OrgUser,
  ),
  channels: [
    { id: 't1', title: 'dev' },
    { id: 't2', title: 'Design' },
  ] as Topic[],
  connections: [
    { provider: 'chromatic', connection_id: 'c1', is_active: true },
    { provider: 'slack', connection_id: 'c2', is_active: false },
  ] as IntegrationConnection[],
  files: flattenProjectFileTree([
    { name: 'src', type: 'folder', children: [{ name: 'chrome.ts', type: 'file' }] },
  ]),
}
const special = { broadcasts: ['all', 'here'], chrome: true, canvas: true, groups: true } as const
const kinds = (trigger: '@' | '#', query: string) =>
  mentionMenuItems(trigger, query, sources, special).map(({ kind }) => kind)

test('the menus offer what is enabled in one order, and a few of each kind', () => {
  // Nine users are cut to six, and the files are the folder and its one child.
  expect(kinds('@', '')).toEqual([
    'orvel',
    'chrome',
    'build_canvas',
    'broadcast',
    'broadcast',
    'group',
    'connection',
    ...Array.from({ length: 6 }, () => 'user'),
    'file',
    'file',
  ])
  // Capitals in the query don't matter; the connection is found by its provider and the file by
  // its path.
  expect(kinds('@', 'CHR')).toEqual(['chrome', 'connection', 'file'])
  expect(mentionMenuItems('@', 'desi', sources, special)).toMatchObject([{ kind: 'group', memberCount: 2 }])
  expect(mentionMenuItems('#', 'DE', sources)).toMatchObject([{ title: 'dev' }, { title: 'Design' }])
})

test('skills are found by all that is said of them, and a new one can always be added', () => {
  const skills = ['zeta', 'alpha'].map((name) => ({ slug: `team/${name}`, name }))
  const withCategory = [...skills, { slug: 'x/y', name: 'y', category: 'git-tools' }]
  const offered = (query: string) =>
    skillMenuEntries(withCategory, query).map((entry) =>
      entry.kind === 'skill' ? entry.skill.name : entry.kind,
    )
  expect(offered('')).toEqual(['alpha', 'y', 'zeta', 'add-skill'])
  // Only the category of "y" contains the query.
  expect(offered('git')).toEqual(['y', 'add-skill'])
  expect(offered('nothing')).toEqual(['add-skill'])
})
