// @vitest-environment happy-dom
import { act } from '@testing-library/react'
import { expect, it, vi } from 'vitest'
import { queryClient } from '@/core/query/query-cache'
import {
  findSkillBySlug,
  formatSkillName,
  skillDetailPath,
  skillEditPath,
  skillSlugFromParams,
  skillSlugFromPath,
} from '@/core/skill-paths'
import { playBackend, refuse, showPage } from '@/workspace/testing'
import { bundledSkillsCatalog } from './built-in-skills'
import { buildSkillFileTree, type SkillFileNode, skillNameFromFrontMatter } from './skill-files'
import { findSkills } from './skill-library'
import { listSkillsWithFallback, useWorkspaceSkillList } from './skills-list'

it('finds its way between slugs and paths', () => {
  expect(skillEditPath('marketing/ads')).toBe('/skills/marketing/ads/edit')
  expect(skillSlugFromPath(skillEditPath('marketing/ads'))).toBe('marketing/ads')
  expect(skillSlugFromPath(skillDetailPath('notes'))).toBe('notes')
  expect(skillSlugFromParams({ category: 'marketing', name: 'ads' })).toBe('marketing/ads')
  // With an empty category, the slug that is given whole counts, not the name.
  expect(skillSlugFromParams({ category: '', name: 'ads', skillSlug: 'notes' })).toBe('notes')
  const { items } = bundledSkillsCatalog
  // Leading slashes don't keep a skill from being found.
  expect(findSkillBySlug(items, '//marketing/ads')?.name).toBe('ads')
  // An empty slug finds nothing, even where a skill has an empty slug itself.
  expect(findSkillBySlug([{ slug: '' }], '')).toBeUndefined()
  expect(formatSkillName('my_skill-notes')).toBe('My Skill Notes')
})

// In turn: a byte order mark and quotes are dropped, the space after the colon may be missing, an
// indented key doesn't count, and neither does a head that is never closed or a text without one.
it.each([
  ["\uFEFF---\nname: 'cold-email'\n---\n# Hi", 'cold-email'],
  ['---\ndescription: a\nname:"x y"\n---', 'x y'],
  ['---\n  name: indented\n---', ''],
  ['---\nname: open', ''],
  ['name: plain', ''],
])('reads the name from the head of %j', (text, name) => {
  expect(skillNameFromFrontMatter(text)).toBe(name)
})

it('orders the files of a skill', () => {
  // Doubled and leading slashes give empty names, which are dropped, so both references end up in
  // one folder. '/' leaves no names and adds nothing, and the repeated 'notes.md' is listed once.
  const paths = [
    'notes.md',
    'SKILL.md',
    'references//b.md',
    '/references/a.md',
    'assets/x/y.png',
    'notes.md',
    '/',
  ]
  // Flattens the tree with each folder right before its contents; the slash at the end tells
  // folders from files.
  const listed = (nodes: SkillFileNode[]): string[] =>
    nodes.flatMap((node) => (node.type === 'dir' ? [`${node.path}/`, ...listed(node.children)] : node.path))
  expect(listed(buildSkillFileTree(paths.map((path) => ({ path }))))).toEqual([
    'SKILL.md',
    'assets/',
    'assets/x/',
    'assets/x/y.png',
    'references/',
    'references/a.md',
    'references/b.md',
    'notes.md',
  ])
})

it('lists skills of which the service tells little more than the slug', async () => {
  playBackend({
    'GET /workspace-skills': {
      items: [
        { slug: 'custom/notes', name: null, source: 'custom' },
        { slug: 'ads', source: null },
      ],
    },
  })
  // The empty search matches any text, so both skills are found. The missing names are filled from
  // the slugs, and a source of null counts as built-in.
  const { custom, builtIn } = findSkills((await listSkillsWithFallback()).items, '')
  expect([custom, builtIn].map((found) => found.map(({ name }) => name))).toEqual([['notes'], ['ads']])
  vi.unstubAllGlobals()
})

it('keeps the skills of the workspace when they can’t be read again', async () => {
  // Looked up anew at each request, so the test can change the answer halfway.
  let answer = (): object => ({ items: [{ slug: 'custom/notes', name: 'notes' }] })
  playBackend({ 'GET /workspace-skills': () => answer() })
  const { value, unmount } = showPage(useWorkspaceSkillList)
  // The hook starts with the built-in skills, 42 of them, so a single one proves that the
  // service's answer has arrived.
  await vi.waitFor(() => expect(value().skills).toHaveLength(1))
  // `readSkills` throws on a refusal instead of returning the built-in skills, which would replace
  // the list read above.
  answer = refuse(400, {})
  await act(() => queryClient.invalidateQueries())
  expect(value()).toMatchObject({
    skills: [{ slug: 'custom/notes' }],
    query: { status: 'success', isFetching: false },
  })
  unmount()
  vi.unstubAllGlobals()
})

it('has built-in skills that explain themselves and point only at each other', () => {
  const { items, total } = bundledSkillsCatalog
  const slugs = new Set(items.map(({ slug }) => slug))
  // The set drops duplicates, so 42 slugs among its members mean that none occurs twice.
  expect([slugs.size, total]).toEqual([42, 42])
  for (const { description } of items) {
    expect(description!.length).toBeGreaterThanOrEqual(396)
    expect(description!.length).toBeLessThanOrEqual(845)
    // In 'see marketing/ads' the group captures 'marketing/ads', which has to be the slug of a
    // built-in skill.
    for (const [, pointer] of description!.matchAll(/see (marketing\/[a-z-]+)/g))
      expect(slugs).toContain(pointer)
  }
})
