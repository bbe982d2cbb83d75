/*
 * Checks the arithmetic that picks the rows to draw, without any page. Ten rows of 100 each stand
 * in for a list, so row 2 reaches from 200 to 300. Ranges are pairs whose end is the first row
 * left out.
 */
import { expect, test } from 'vitest'
import { extendRange, lastRowsWithin, nextRows, rowsWithin } from './drawn-range'

const heights = Array.from({ length: 10 }, () => 100)

test.each([
  [-50, 150, [0, 2]],
  [250, 450, [2, 5]],
  [950, 2000, [9, 10]],
  [5000, 6000, [9, 10]],
  [-900, -800, [0, 1]],
])('the stretch from %i to %i covers the rows %j', (top, bottom, [start, end]) =>
  expect(rowsWithin(heights, top, bottom)).toEqual({ start, end }),
)

// At most six rows stay here. In the fourth case three are needed, which leaves room for three of
// the six drawn below them: 1 to 7.
test.each([
  ['stays while it holds what is needed', [2, 8], [3, 5], [2, 8]],
  ['grows to what is needed', [4, 8], [2, 5], [2, 8]],
  ['begins anew far away', [0, 2], [6, 8], [6, 8]],
  ['lets go of what is farthest', [3, 10], [1, 4], [1, 7]],
  ['keeps both sides of the needed', [0, 7], [3, 8], [2, 8]],
])('the drawn part %s', (_, [a, b], [c, d], [start, end]) =>
  expect(extendRange({ start: a!, end: b! }, { start: c!, end: d! }, 6)).toEqual({ start, end }),
)

test('a conversation opens with as many rows as fill the view', () => {
  expect(lastRowsWithin(heights, 250)).toEqual({ start: 7, end: 10 })
  expect(lastRowsWithin([], 250)).toEqual({ start: 0, end: 0 })
})

// A height of 150 takes two rows of 100, since the second is begun while 50 are left.
test.each([
  ['above the drawn ones', [4, 8], [0, 8], [2, 8]],
  ['below them when none is left above', [1, 4], [0, 8], [0, 5]],
  ['no more than are wanted', [4, 8], [3, 6], [3, 6]],
])('the next rows are %s', (_, [a, b], [c, d], [start, end]) =>
  expect(nextRows({ start: a!, end: b! }, { start: c!, end: d! }, heights, 150)).toEqual({ start, end }),
)
