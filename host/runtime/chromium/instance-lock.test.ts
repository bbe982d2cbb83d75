/*
 * Checks the instance lock with real sockets in a temporary folder of each test's own. One test
 * takes the lock twice in the same process, the other leaves a dead socket behind and takes the
 * lock over it.
 */
import { spawnSync } from 'node:child_process'
import { existsSync, mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

import { expect, it } from 'vitest'

import { takeInstanceLock } from './instance-lock'

it('leaves its command line to an instance that is too busy to answer', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'orvel-lock-'))
  const heard: string[][] = []
  const release = takeInstanceLock(folder, [], (commandLine) => heard.push(commandLine))
  const link = ['orvel', '--flag', 'orvel://auth?code=ö "c"']
  // This process does nothing else until the call comes back.
  expect(takeInstanceLock(folder, link, () => {})).toBeNull()
  // The listener runs only when the event loop turns again, after both synchronous calls, so the
  // test has to poll.
  await expect.poll(() => heard).toEqual([link])
  release?.()
  rmSync(folder, { recursive: true })
})

it('takes over from an instance that was killed', () => {
  const folder = mkdtempSync(join(tmpdir(), 'orvel-lock-'))
  const socket = join(folder, 'instance.sock')
  // SIGKILL gives Node no chance to remove the socket file, which is the leftover that the test
  // needs.
  const killed = `require('node:net').createServer().listen(${JSON.stringify(socket)}, () => process.kill(process.pid, 'SIGKILL'))`
  spawnSync(process.execPath, ['-e', killed])
  expect(existsSync(socket)).toBe(true)

  const release = takeInstanceLock(folder, [], () => {})
  expect(release).not.toBeNull()
  release?.()
  expect(existsSync(socket)).toBe(false)
  rmSync(folder, { recursive: true })
})
