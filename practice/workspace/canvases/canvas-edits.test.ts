/*
 * Checks that an edit lands on the element that was pointed at or named, and that requests beyond
 * the agent give null. Both tables run on one small source, whose line numbers the cases rely on.
 */
import { expect, test } from 'vitest'

import { changeElement } from './canvas-edits'

const source = `export const App = () => (
  <main>
    <h1 onClick={() => go('a > b')}>Orders</h1>
    <Bar dataKey="orders" />
  </main>
)`

/**
 * Columns count from 1: `<main>` begins at column 3, its children at 5.
 */
const at = (line: number, text = '') => ({
  source: { file: 'app.jsx', line, col: line === 2 ? 3 : 5 },
  text,
})

test.each([
  ['Make it bigger', at(3), `<h1 onClick={() => go('a > b')} style={{ fontSize: '1.6em' }}>Orders</h1>`],
  ['Hide this', at(4), `<Bar dataKey="orders" style={{ display: 'none' }}/>`],
  ['Make the bars green', at(2), `<Bar dataKey="orders" style={{ color: 'var(--chart-2)'`],
  ['Call it “Sales”', at(3, 'Orders'), `<h1 onClick={() => go('a > b')}>Sales</h1>`],
])('%s changes the element that was pointed at', (words, element, changed) => {
  expect(changeElement(source, element, words)).toContain(changed)
})

test.each([
  ['Make it rain', at(3)],
  ['Make it red', at(1)],
  ['Make it red', { text: 'Orders' }],
])('%s is beyond this agent there', (words, element) => {
  expect(changeElement(source, element, words)).toBeNull()
})
