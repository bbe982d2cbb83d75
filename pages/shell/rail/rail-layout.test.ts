/*
 * Checks `railLayout` at its limits: six tiles need 733 pixels in one column, and a single missing
 * pixel is forgiven.
 */
import { expect, test } from 'vitest'
import { railLayout } from './rail-layout'

test.each([
  ['just fits', 732, false, 6],
  ['lacks two pixels', 730, true, 6],
  ['just holds the navigation', 299, true, 6],
  ['hides the last sections', 298, true, 4],
  ['has no room for any', 50, true, 0],
])('a rail that %s', (_case, height, hasTwoColumns, shownCount) =>
  expect(railLayout({ height, workspaces: 300, bottom: 100 }, 6)).toEqual({ hasTwoColumns, shownCount }),
)
