/*
 * Checks on a real file in a temporary folder that age alone decides whether a lock goes, once the
 * host's start lies far back.
 */
import { existsSync, mkdtempSync, rmSync, utimesSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

import { expect, onTestFinished, test, vi } from 'vitest'

import { removeStaleLock } from './stale-locks'

test('in an application that has run for days, only a lock that no git can still hold is removed', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'orvel-locks-'))
  // A start at 0 loses to now minus 30 minutes in the maximum, so only that limit counts.
  vi.spyOn(performance, 'timeOrigin', 'get').mockReturnValue(0)
  vi.spyOn(console, 'warn').mockReturnValue()
  onTestFinished(() => {
    vi.restoreAllMocks()
    rmSync(folder, { recursive: true })
  })
  const lock = join(folder, 'index.lock')
  const words = `fatal: Unable to create '${lock}': File exists.`
  writeFileSync(lock, '')
  expect([await removeStaleLock(folder, words), existsSync(lock)]).toEqual([false, true])
  // utimesSync takes seconds, hence the division; 3600 of them put the lock past the 30-minute
  // limit.
  const anHourAgo = Date.now() / 1000 - 3600
  utimesSync(lock, anHourAgo, anHourAgo)
  expect([await removeStaleLock(folder, words), existsSync(lock)]).toEqual([true, false])
})
