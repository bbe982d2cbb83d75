import { expect, test } from 'vitest'

import { mergeRawGitStatusOutputs } from './file-statuses'

test.each([
  ['?? new.txt', { 'new.txt': 'added' }],
  [' M lib/deep/foo.dart', { 'lib/deep/foo.dart': 'modified' }],
  [' D gone.txt', { 'gone.txt': 'deleted' }],
  ['A  staged.txt', { 'staged.txt': 'added' }],
  ['UU both.txt', { 'both.txt': 'modified' }],
  ['?? docs/examples/', { 'docs/examples': 'added' }],
  ['R  old.txt -> new.txt', { 'old.txt': 'deleted', 'new.txt': 'renamed' }],
  ['?? "say \\"hello\\".txt"', { 'say "hello".txt': 'added' }],
  ['M lib/foo.dart\nM\tlib/bar.dart\n!! ignored', {}],
])('%j tells %j', (porcelain, statuses) => {
  expect(mergeRawGitStatusOutputs('', porcelain)).toEqual(statuses)
})

test('the strongest status of a path stays', () => {
  const nameStatus = 'A\ta\nD\tb\nR100\tc\td\nM\te'
  expect(mergeRawGitStatusOutputs(nameStatus, ' M a\n?? b\n M d\n D e')).toEqual({
    a: 'added',
    b: 'deleted',
    c: 'deleted',
    d: 'renamed',
    e: 'deleted',
  })
})
