/*
 * Checks how the last error output becomes the reason for an exit, and how chunks of output become
 * lines.
 */
import { expect, test } from 'vitest'

import { agentExitError, createLineReader } from './agent-protocol'

// The last line that speaks of an error or panic wins, in capitals or not; without one, the last
// line does. The reason is cut at 300 characters, here 50 times 'error '.
test.each([
  [[], 'Exited with code 3'],
  [['starting', 'Error: no disk', 'bye'], 'Exited with code 3: Error: no disk'],
  [['error one', 'thread 1 PANICKED', 'bye'], 'Exited with code 3: thread 1 PANICKED'],
  [['starting', 'bye'], 'Exited with code 3: bye'],
  [['error '.repeat(80)], `Exited with code 3: ${'error '.repeat(50)}`],
])('after %j the exit text is %j', (stderrTail, text) => {
  expect(agentExitError(3, stderrTail)).toBe(text)
})

test('lines are whole, whatever the chunks', () => {
  const lines: string[] = []
  const reader = createLineReader((line) => lines.push(line))
  // Blank lines are dropped and '\r' is trimmed. 'last' has no newline, so it comes only with end.
  for (const chunk of ['{"a"', ':1}  \r\n\n  \n{"b":2}\n{"c":3}\nla', 'st']) reader.read(chunk)
  expect(lines).toEqual(['{"a":1}', '{"b":2}', '{"c":3}'])
  reader.end()
  expect(lines.at(-1)).toBe('last')
})

test('output without any newline fills no memory', () => {
  let given = 0
  const reader = createLineReader((line) => (given += line.length))
  const chunk = 'x'.repeat(64 * 1024)
  for (let count = 0; count < 100; count++) reader.read(chunk)
  // Of 100 chunks, at least 90 less 1 MiB must have been passed on already, without a newline or
  // end.
  expect(given).toBeGreaterThan(90 * chunk.length - 1024 * 1024)
})
