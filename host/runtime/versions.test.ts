/*
 * Compares each pair in both directions, so the answer has to turn round with its arguments.
 */
import { expect, test } from 'vitest'

import { compareVersions } from './versions'

test.each([
  ['0.10.0', '0.9.3', 1],
  ['1.0', '1.0.0', 0],
  ['v2.0.0', ' 1.9.9', 1],
  ['1.0.0.1', '1.0.0', 1],
  ['1.0.0-beta.1', '1.0.0', -1],
  ['1.0.0-beta.10', '1.0.0-beta.9', -1],
  ['nonsense', '0.0.0', 0],
])('%s against %s is %i', (a, b, expected) => {
  expect(compareVersions(a, b)).toBe(expected)
  // Zero is kept apart because `toBe` tells -0 from 0.
  expect(compareVersions(b, a)).toBe(expected === 0 ? 0 : -expected)
})
