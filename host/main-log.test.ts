/*
 * Checks the host's log from the single line to the file: what is redacted, who may read it, when
 * it gives way to a new one, and that a failing disk stops nobody. Each test has a fresh temporary
 * folder, and the clock stands still, so that whole lines with their time can be compared.
 */
import { existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

import { afterEach, beforeEach, expect, test, vi } from 'vitest'

import { createFileLogger, installFileLogging, keepOutOfLog, redactLogLine } from './main-log'

let folder = ''
const read = (name: string) => readFileSync(join(folder, name), 'utf8')
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'orvel-log-'))
  vi.useFakeTimers({ now: new Date('2024-05-01T12:00:00.000Z') })
})
// The real clock and console come back even when a test has failed halfway.
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
  rmSync(folder, { recursive: true })
})

const forty = 'a1B2'.repeat(10)

// The rows mark the borders: after a key, 11 characters stay and 12 go; after `sk-`, 7 stay and 8
// go. The `sk-` within `task-` doesn't count, as it stands inside a word.
test.each([
  [`{"workspace_token":"${forty}"}`, '{"workspace_token":"[redacted]"}'],
  [`{"line":"{\\"token\\":\\"${forty}\\"}"}`, `{"line":"{\\"token\\":\\"[redacted]"}"}`],
  ['{"workspace_token":"12345678901"}', '{"workspace_token":"12345678901"}'],
  [`{ refreshToken: '${forty}' }`, '{ refreshToken: [redacted] }'],
  ['key=123456789012,next', 'key=[redacted],next'],
  [`authorization: bearer  ${forty}.x~y/z+w== done`, 'authorization: bearer  [redacted] done'],
  ['sk-1234567 and sk-12345678', 'sk-1234567 and sk-[redacted]'],
  ['task-12345678 keeps its name', 'task-12345678 keeps its name'],
])('%s is written as %s', (line, written) => {
  expect(redactLogLine(line)).toBe(written)
})

// The text resembles none of the patterns above, so only its being handed over can hide it. Its
// `+` must be matched as a plain character, and the empty text must change nothing.
test('what the host has handed out is never written, in whatever text it comes', () => {
  const given = 'plain+words/of a kind'
  keepOutOfLog(given)
  keepOutOfLog('')
  expect(redactLogLine(`I got ${given}, twice: ${given}`)).toBe('I got [redacted], twice: [redacted]')
  const file = join(folder, 'main.log')
  writeFileSync(file, 'of an earlier version', { mode: 0o644 })
  // With a limit of one byte the existing file gives way at once, so a single write shows the mode
  // of both files, also of the one that began as 0o644.
  createFileLogger(file, 1).write('log', ['one'])
  const modes = ['main.log', 'main.old.log'].map((name) => statSync(join(folder, name)).mode & 0o777)
  expect(modes).toEqual([0o600, 0o600])
})

// The folder `logs` doesn't exist before the call. Both warnings are printed, but only the first,
// made before `restore`, is in the file.
test('every console line is printed and written, until the console is put back', () => {
  const printed = vi.spyOn(console, 'warn').mockReturnValue()
  const restore = installFileLogging(join(folder, 'logs', 'main.log'))
  console.warn('%s of %d', 'one', 2, { three: 3 })
  restore()
  console.warn('not written')
  expect(printed).toHaveBeenCalledTimes(2)
  expect(read('logs/main.log')).toBe('2024-05-01T12:00:00.000Z [warn] one of 2 { three: 3 }\n')
})

test('the file gives way before it would pass its limit, and one older file is kept', () => {
  const file = join(folder, 'main.log')
  const line = '2024-05-01T12:00:00.000Z [log] é\n'
  // `é` takes two bytes, so the line has 34 and the limit of 68 holds exactly two.
  const bytes = Buffer.byteLength(line)
  writeFileSync(join(folder, 'main.old.log'), 'long ago')
  const logger = createFileLogger(file, 2 * bytes)

  // This line alone is over the limit, but there is no file yet that could give way, so the older
  // one stays.
  logger.write('log', ['x'.repeat(100)])
  expect(read('main.old.log')).toBe('long ago')
  // The first short line pushes the long one out, over `long ago`; the second fills the file to
  // exactly 68 bytes, which is still allowed.
  for (let count = 0; count < 2; count++) logger.write('log', ['é'])
  expect(read('main.old.log')).toContain('xxx')
  expect(read('main.log')).toBe(line.repeat(2))

  // A new run counts what the last one wrote.
  createFileLogger(file, 2 * bytes).write('log', ['é'])
  expect([read('main.old.log'), read('main.log')]).toEqual([line.repeat(2), line])
})

test('the host goes on without a log folder and with a log that cannot be written', () => {
  const printed = vi.spyOn(console, 'warn').mockReturnValue()
  // A plain file stands where the folder should be, so the folder can't be made.
  writeFileSync(join(folder, 'occupied'), '')
  installFileLogging(join(folder, 'occupied', 'main.log'))
  expect(printed.mock.lastCall?.[0]).toMatch(/^\[main-log\] file logging disabled: .*EEXIST|ENOTDIR/)

  const file = join(folder, 'gone', 'main.log')
  const restore = installFileLogging(file)
  // The folder vanishes after the logging has begun: the line is still printed, and the failed
  // write adds no warning of its own.
  rmSync(join(folder, 'gone'), { recursive: true })
  console.warn('lost')
  expect(printed.mock.lastCall).toEqual(['lost'])
  // Once the folder is back, writing resumes without a new installation.
  mkdirSync(join(folder, 'gone'))
  console.warn('kept')
  restore()
  expect(existsSync(file)).toBe(true)
})
