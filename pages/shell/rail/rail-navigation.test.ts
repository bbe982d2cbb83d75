/*
 * Checks which sections are marked for a path, including near misses: '/flowsheet' begins with the
 * same letters as '/flows' but marks nothing.
 */
import { expect, test } from 'vitest'
import { WORKSPACE_NAV_SECTION } from './rail-navigation'

test.each([
  ['/', ['home']],
  ['/topics/T', ['home']],
  ['/skills', ['skills']],
  ['/skills/custom/product-texts', []],
  ['/flows/F', ['flows']],
  ['/flowsheet', []],
])('on %s the rail marks %j', (path, ids) => {
  const marked = WORKSPACE_NAV_SECTION.filter(({ isActive }) => isActive(path))
  expect(marked.map(({ id }) => id)).toEqual(ids)
})
