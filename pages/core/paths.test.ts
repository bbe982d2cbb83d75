/*
 * Checks the path helpers with tables of sample paths: which route group a path falls into, which
 * layout the shell gives it, and what the link builders produce. The rows are mostly edge cases,
 * such as near misses of a prefix, empty segments and one segment too many.
 */
import { describe, expect, it } from 'vitest'
import {
  canvasPath,
  canvasViewPath,
  isFullHeightPagePath,
  isHomeSectionPath,
  isInRouteGroup,
  isProjectThreadPath,
  isStandaloneSectionPath,
  messageLinkPath,
  pathInCompany,
  projectIdFromPath,
} from './paths'

describe('route groups', () => {
  // Matching goes segment by segment, so "/loginx" is not below "/login". A ":name" segment needs
  // some text: "/p//b" fails on the empty one and "/p/a" on the missing one. "/topics/new" passes
  // through the pattern "/topics/:topicId", and "/" matches only itself, or "/elsewhere" would
  // belong to the dashboard too.
  it.each([
    ['/threads/t1', 'DASHBOARD', true],
    ['/p/a/b', 'DASHBOARD', true],
    ['/p/a', 'DASHBOARD', false],
    ['/p//b', 'DASHBOARD', false],
    ['/topics/new', 'DASHBOARD', true],
    ['/settings/account', 'DASHBOARD', true],
    ['/', 'DASHBOARD', true],
    ['/elsewhere', 'DASHBOARD', false],
    ['/login', 'PUBLIC', true],
    ['/loginx', 'PUBLIC', false],
    ['/shared/apps/t1', 'PUBLIC', true],
  ] as const)('%s in %s: %s', (path, group, expected) => {
    expect(isInRouteGroup(path, group)).toBe(expected)
  })
})

describe('layout of a path', () => {
  // "/p/x/y/z" still counts as home by its prefix, but is no thread path and so not full height.
  // "/flows" scrolls with the shell, while "/flows/f1" scrolls inside itself.
  it.each([
    // path, home section, standalone section, full height
    ['/', true, false, true],
    ['/getting-started', true, false, false],
    ['/p/x/y', true, false, true],
    ['/p/x/y/z', true, false, false],
    ['/dms/d1', true, false, true],
    ['/flows', false, true, false],
    ['/flows/f1', false, true, true],
    ['/schedules', false, true, true],
    ['/skills/a/b', false, true, false],
    ['/skillset', false, false, false],
  ])('%s', (path, home, standalone, fullHeight) => {
    expect([isHomeSectionPath(path), isStandaloneSectionPath(path), isFullHeightPagePath(path)]).toEqual([
      home,
      standalone,
      fullHeight,
    ])
  })

  // "/projects/x" begins with "/p" too, but the pattern wants the slash right after it.
  it('reads the project of a path', () => {
    expect(projectIdFromPath('/p/x/y')).toBe('x')
    expect(projectIdFromPath('/projects/x')).toBeNull()
    expect(isProjectThreadPath('/p/x/y')).toBe(true)
    expect(isProjectThreadPath('/p/x/y/z')).toBe(false)
  })
})

it('builds links', () => {
  expect(canvasPath('a b')).toBe('/canvas/a%20b')
  expect(canvasViewPath('c1', 'w 1')).toBe('/canvas/c1/view?company=w%201')
  // The path already has a query, so the company is joined with "&"; the canvas view above has
  // none and gets "?".
  expect(pathInCompany('/dms/d1?messageId=m1', 'w')).toBe('/dms/d1?messageId=m1&company=w')
  expect(messageLinkPath({ kind: 'dm', id: 'd1' }, 'm1')).toBe('/dms/d1?messageId=m1')
  expect(messageLinkPath({ kind: 'thread', id: 't1' }, 'm1')).toBe('/threads/t1?messageId=m1')
})
