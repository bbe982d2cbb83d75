/*
 * Pins down exact markers and the exact order of diff steps, since two texts can have several
 * diffs of equal length. Whole texts go through computeChangeMarkers, while the two algorithms are
 * also called directly, with their steps written as short strings such as '+a'.
 */
import { expect, it } from 'vitest'
import { computeChangeMarkers, diffLines, diffLinesGreedy, diffLinesLcs, type LineDiffOp } from './line-diff'

const deleted = (afterLine: number, ...deletedLines: string[]) => ({
  type: 'deleted',
  afterLine,
  deletedLines,
})
const lines = (type: 'added' | 'modified', startLine: number, endLine: number) => ({
  type,
  startLine,
  endLine,
})

it.each([
  [
    'a changed line, whatever ends the text',
    'a\nb\nc\n',
    'a\nB\nc',
    [lines('modified', 2, 2), deleted(2, 'b')],
  ],
  ['a line gone from the end', 'a\nb', 'a', [deleted(1, 'b')]],
  ['a new line at the top', 'a', 'x\na', [lines('added', 1, 1)]],
  ['all gone', 'b', '', [deleted(0, 'b')]],
  ['all new', '', 'a\nb\nc\n', [lines('added', 1, 3)]],
  ['other line ends alone', 'a\r\nb\r\n', 'a\nb\n', []],
  [
    'more lines than before in one place',
    'a\nb\nz',
    'a\n1\n2\nz',
    [lines('modified', 2, 3), deleted(2, 'b')],
  ],
])('marks %s', (_what, before, after, markers) => {
  expect(computeChangeMarkers(before, after)).toEqual(markers)
})

it('leaves texts alone that are too long to compare', () => {
  // Each text is one over its own limit and well within the other: 20,001 lines make only 40,002
  // characters, and the 2,000,001 characters below stand in a single line.
  const long = 'x\n'.repeat(20_001)
  expect(computeChangeMarkers('a', long)).toEqual([])
  expect(computeChangeMarkers('a', 'x'.repeat(2_000_001))).toEqual([])
})

const written = (ops: readonly LineDiffOp[]) =>
  ops.map(
    (op) => ({ equal: '=', insert: '+', delete: '-' })[op.type] + ('newLine' in op ? op.newLine : op.oldLine),
  )

it('matches lines as late as it can, and deletes before it inserts', () => {
  expect(written(diffLinesLcs(['a'], ['a', 'a']))).toEqual(['+a', '=a'])
  expect(written(diffLinesLcs(['x', 'k'], ['y', 'k']))).toEqual(['-x', '+y', '=k'])
})

it('takes the first free equal line where texts are large', () => {
  expect(written(diffLinesGreedy(['Y', 'X'], ['X', 'Y', 'X']))).toEqual(['+X', '=Y', '-X', '+X'])
  // Both sides have 2,001 lines, a product of 4,004,001 and just above 4,000,000, so diffLines
  // takes the greedy way. The exact diff would begin with +X, =Y, =X, so the third step tells the
  // two apart.
  const before = ['Y', 'X', ...Array.from({ length: 1_999 }, (_, line) => `${line}`)]
  const after = ['X', 'Y', 'X', ...before.slice(2, -1)]
  expect(written(diffLines(before, after)).slice(0, 4)).toEqual(['+X', '=Y', '-X', '+X'])
})
