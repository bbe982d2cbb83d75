import { expect, test } from 'vitest'

import { agentExitError } from './agent-protocol'

test.each([
  [[], 'Exited with code 3'],
  [['starting', 'Error: no disk', 'bye'], 'Exited with code 3: Error: no disk'],
  [['error one', 'thread 1 PANICKED', 'bye'], 'Exited with code 3: thread 1 PANICKED'],
  [['starting', 'bye'], 'Exited with code 3: bye'],
  [['error '.repeat(80)], `Exited with code 3: ${'error '.repeat(50)}`],
])('after %j the exit text is %j', (stderrTail, text) => {
  expect(agentExitError(3, stderrTail)).toBe(text)
})
