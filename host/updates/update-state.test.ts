/*
 * Checks the updater's transitions and menu texts as plain functions, without a client or timers.
 * The first table holds events that must change nothing, the second those that lead to a new
 * state, and the third the label for each state. The time is passed in, so a result shows whether
 * an event renewed the time of the last check: NOW if it did, 1 if the old one was kept.
 */
import { expect, test } from 'vitest'

import type { AppUpdaterState, AppUpdaterStatus } from '../bridge'
import { describeUpdateMenuItem, reduceUpdaterEvent, type UpdaterEvent } from './update-state'

const NOW = 5_000
const stateOf = (status: AppUpdaterStatus, rest: Partial<AppUpdaterState> = {}): AppUpdaterState => ({
  status,
  currentVersion: '0.2.0',
  ...rest,
})
const ready = stateOf('ready', { version: '0.3.0', lastCheckedAt: 1 })
const downloading = stateOf('downloading', { version: '0.3.0', percent: 7, lastCheckedAt: 1 })

// Compared with toBe, because the updater tells listeners of any new object, even one with equal
// content. Progress of 7.2 rounds to the 7 already stored, and progress outside a download is
// ignored.
test.each<[AppUpdaterState, UpdaterEvent]>([
  [ready, { type: 'checking-for-update' }],
  [ready, { type: 'update-not-available' }],
  [ready, { type: 'error', message: 'offline' }],
  [ready, { type: 'download-progress', percent: 50 }],
  [downloading, { type: 'checking-for-update' }],
  [downloading, { type: 'download-progress', percent: 7.2 }],
  [stateOf('idle'), { type: 'download-progress', percent: 50 }],
])('$status stays as it is when $type comes', (state, event) => {
  expect(reduceUpdaterEvent(state, event, NOW)).toBe(state)
})

// Progress is rounded and kept within 0 and 100, so 41.6 gives 42, 150 gives 100 and -3 gives 0.
// Starting a check or finishing a download keeps the earlier time, while an answer or a failure
// sets it to NOW. The old error message is gone once a new check begins.
test.each<[AppUpdaterState, UpdaterEvent, AppUpdaterState]>([
  [
    stateOf('error', { message: 'offline', lastCheckedAt: 1 }),
    { type: 'checking-for-update' },
    stateOf('checking', { lastCheckedAt: 1 }),
  ],
  [
    stateOf('checking', { lastCheckedAt: 1 }),
    { type: 'update-available', version: '0.3.0' },
    stateOf('downloading', { version: '0.3.0', percent: 0, lastCheckedAt: NOW }),
  ],
  [downloading, { type: 'download-progress', percent: 41.6 }, { ...downloading, percent: 42 }],
  [downloading, { type: 'download-progress', percent: 150 }, { ...downloading, percent: 100 }],
  [downloading, { type: 'download-progress', percent: -3 }, { ...downloading, percent: 0 }],
  [downloading, { type: 'update-downloaded', version: '0.3.0' }, ready],
  [
    downloading,
    { type: 'error', message: 'offline' },
    stateOf('error', { message: 'offline', lastCheckedAt: NOW }),
  ],
  [stateOf('checking'), { type: 'update-not-available' }, stateOf('not-available', { lastCheckedAt: NOW })],
])('$0.status becomes $2.status when $1.type comes', (state, event, expected) => {
  expect(reduceUpdaterEvent(state, event, NOW)).toEqual(expected)
})

// Null stands for a host without an updater yet, and reads like a state in which the user can
// check. An "unsupported" state has the same label but is disabled.
test.each<[AppUpdaterState | null, string, boolean]>([
  [null, 'Check for Updates…', true],
  [stateOf('error'), 'Check for Updates…', true],
  [stateOf('unsupported'), 'Check for Updates…', false],
  [stateOf('checking'), 'Checking for Updates…', false],
  [{ ...downloading, percent: 42 }, 'Downloading Update (42%)…', false],
  [ready, 'Restart to Update (v0.3.0)', true],
  [stateOf('manual', { version: '0.3.0' }), 'Download Orvel v0.3.0…', true],
])('the menus say for %o: %s', (state, label, enabled) => {
  expect(describeUpdateMenuItem(state)).toMatchObject({ label, enabled })
})
