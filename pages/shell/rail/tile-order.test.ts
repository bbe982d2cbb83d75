/*
 * Checks the arithmetic of a drag along a column: where a tile lands, which others shift, the new
 * order and the scrolling near the edges.
 */
import { expect, test } from 'vitest'
import { givesWay, moveTo, offsetOf, placeAt, scrollStep } from './tile-order'

/**
 * Four centres 48 pixels apart: 20, 68, 116 and 164. The first two places meet at 44, which is why
 * 43 and 45 give different answers.
 */
const places = { first: 20, last: 164, count: 4 }

test('a dragged tile takes the nearest place of its column and never leaves it', () => {
  expect([-500, 43, 45, 116, 999].map((y) => placeAt(y, places))).toEqual([0, 0, 1, 2, 3])
  expect([-500, -10, 30, 500].map((distance) => offsetOf(1, distance, places))).toEqual([-48, -10, 30, 96])
})

test('the tiles between its old and its new place close the gap', () => {
  const moves = (from: number, to: number) => [0, 1, 2, 3].map((place) => givesWay(place, { from, to }))
  expect([moves(0, 2), moves(3, 1), moves(1, 1)]).toEqual([
    [0, -1, -1, 0],
    [0, 1, 1, 0],
    [0, 0, 0, 0],
  ])
  expect(
    [moveTo('abcd'.split(''), 0, 2), moveTo('abcd'.split(''), 3, 1)].map((tiles) => tiles.join('')),
  ).toEqual(['bcad', 'adbc'])
})

// At 118 the pointer is 18 pixels deep in the upper band of 36, so it gets half of the full 14.
test('the column scrolls near its edges, faster the nearer', () =>
  expect([50, 118, 136, 300, 464, 482, 600].map((y) => scrollStep(y, { top: 100, bottom: 500 }))).toEqual([
    -14, -7, 0, 0, 0, 7, 14,
  ]))
