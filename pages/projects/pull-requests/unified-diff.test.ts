/*
 * Runs one patch with two hunks through the parser and compares the kind, the text and both
 * numbers of each row, so that the counting across changes and into a new hunk shows in a single
 * table.
 */
import { expect, it } from 'vitest'
import { parseUnifiedDiff } from './unified-diff'

it('numbers the lines of both sides as the hunks say', () => {
  const patch = [
    '@@ -10,3 +12,4 @@ function total() {',
    ' same',
    '-old',
    '--- a comment that is gone',
    '+new',
    '',
    String.raw`\ No newline at end of file`,
    '@@ -1 +1 @@',
    ' first\r',
  ].join('\n')
  // The line added here completes a '\r\n' after 'first', whose carriage return has to be gone
  // from the result.
  const rows = parseUnifiedDiff(`${patch}\nlast`).map(({ kind, text, oldNo, newNo }) => [
    kind,
    text,
    oldNo,
    newNo,
  ])
  expect(rows).toEqual([
    ['hunk', '@@ -10,3 +12,4 @@ function total() {', undefined, undefined],
    ['context', 'same', 10, 12],
    ['del', 'old', 11, undefined],
    ['meta', '--- a comment that is gone', undefined, undefined],
    ['add', 'new', undefined, 13],
    ['context', '', 12, 14],
    ['meta', String.raw`\ No newline at end of file`, undefined, undefined],
    ['hunk', '@@ -1 +1 @@', undefined, undefined],
    ['context', 'first', 1, 1],
    ['context', 'last', 2, 2],
  ])
})
