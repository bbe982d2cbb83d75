/*
 * Feeds the reader chunks that break lines anywhere, and then a text without an end.
 */
import { expect, test } from 'vitest'

import { createLineReader } from './line-reader'

test('lines are whole, whatever the chunks', () => {
  const lines: string[] = []
  const reader = createLineReader((line) => lines.push(line))
  // `{"a"` waits for `:1}`; the `\r` and the blank lines fall away; `la` waits past `st` until
  // `end`.
  for (const chunk of ['{"a"', ':1}  \r\n\n  \n{"b":2}\n{"c":3}\nla', 'st']) reader.read(chunk)
  expect(lines).toEqual(['{"a":1}', '{"b":2}', '{"c":3}'])
  reader.end()
  expect(lines.at(-1)).toBe('last')
})

test('output without any newline fills no memory', () => {
  let given = 0
  const reader = createLineReader((line) => (given += line.length), 1024 * 1024)
  const chunk = 'x'.repeat(64 * 1024)
  for (let count = 0; count < 100; count++) reader.read(chunk)
  // The limit is 16 chunks, so each 17th gives a piece: 85 of 100 are given, and 74 would do.
  expect(given).toBeGreaterThan(90 * chunk.length - 1024 * 1024)
})
