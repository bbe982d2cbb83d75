/*
 * Feeds `readPorcelain` with entries as `git status --porcelain -z` prints them and compares the
 * whole result. In a rename or copy the new path comes first and the old one follows as a field of
 * its own.
 */
import { expect, test } from 'vitest'

import { readPorcelain } from './file-statuses'

test.each([
  ['?? new.txt', { 'new.txt': 'added' }],
  [' M lib/deep/foo.dart', { 'lib/deep/foo.dart': 'modified' }],
  [' D gone.txt', { 'gone.txt': 'deleted' }],
  ['A  staged.txt', { 'staged.txt': 'added' }],
  ['UU both.txt', { 'both.txt': 'modified' }],
  ['?? docs/examples/', { 'docs/examples': 'added' }],
  ['R  new.txt\0old.txt', { 'old.txt': 'deleted', 'new.txt': 'renamed' }],
  ['R  new.txt\0old.txt\0?? old.txt', { 'old.txt': 'deleted', 'new.txt': 'renamed' }],
  ['RD new.txt\0old.txt\0 M a.txt', { 'old.txt': 'deleted', 'new.txt': 'renamed', 'a.txt': 'modified' }],
  ['C  copy.md\0README.md\0 M z.txt', { 'copy.md': 'modified', 'z.txt': 'modified' }],
  ['?? say "hello" -> \\.txt', { 'say "hello" -> \\.txt': 'added' }],
  ['!! ignored', {}],
])('%j tells %j', (porcelain, statuses) => {
  // The closing NUL leaves an empty last field, which must add no path.
  expect(readPorcelain(`${porcelain}\0`)).toEqual(statuses)
})
