import { expect, test } from 'vitest'

import { readPorcelain } from './file-statuses'

test.each([
  ['?? new.txt', { 'new.txt': 'added' }],
  [' M lib/deep/foo.dart', { 'lib/deep/foo.dart': 'modified' }],
  [' D gone.txt', { 'gone.txt': 'deleted' }],
  ['A  staged.txt', { 'staged.txt': 'added' }],
  ['UU both.txt', { 'both.txt': 'modified' }],
  ['?? docs/examples/', { 'docs/examples': 'added' }],
  ['R  old.txt -> new.txt', { 'old.txt': 'deleted', 'new.txt': 'renamed' }],
  ['R  old.txt -> new.txt\n?? old.txt', { 'old.txt': 'deleted', 'new.txt': 'renamed' }],
  ['?? "say \\"hello\\".txt"', { 'say "hello".txt': 'added' }],
  ['M lib/foo.dart\nM\tlib/bar.dart\n!! ignored', {}],
])('%j tells %j', (porcelain, statuses) => {
  expect(readPorcelain(porcelain)).toEqual(statuses)
})
