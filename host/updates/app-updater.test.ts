/*
 * Drives the updater on a fake clock, with a scripted update client or a mocked manifest where the
 * network would be. Each test builds its own updater through create, which also gathers the states
 * it reports, so both the final answer and the path to it can be compared. The first tests follow
 * single checks in place and by hand, the later ones the schedule and the throttle on focus. Timer
 * tests advance the clock asynchronously, so that a check's promises settle between two timers.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'

import { createAppUpdater, type AppUpdaterOptions } from './app-updater'
import type { AppUpdaterState } from '../bridge'
import { TestUpdateClient } from '../runtime/testing'

const log = { info: vi.fn(), warn: vi.fn(), error: vi.fn() }
const MINUTE = 60_000

// The clock must start far from zero: the updater counts its last check as time 0, and the first
// focus passes the throttle only if 15 minutes have gone by since then.
beforeEach(() => void vi.useFakeTimers({ now: 1_800_000_000_000 }))
afterEach(() => void vi.useRealTimers())

/**
 * The given options are spread last and win over the defaults. With the defaults alone there is
 * neither a client nor a manifest, so each test has to pass one for updates to be on.
 */
function create(options: Partial<AppUpdaterOptions>) {
  const states: AppUpdaterState[] = []
  const updater = createAppUpdater({
    currentVersion: '0.2.0',
    feedUrl: 'https://feed.example/latest',
    updater: null,
    fetchManifest: null,
    platform: 'linux',
    arch: 'x64',
    onState: (state) => states.push(state),
    log,
    ...options,
  })
  return { updater, states }
}

test('in place: a release is downloaded, waits through later checks, and is installed when asked', async () => {
  const client = new TestUpdateClient()
  const { updater, states } = create({ updater: client })
  // The settings are there before any check, because creating the updater configures the client.
  expect(client.settings).toMatchObject({
    autoDownload: true,
    autoInstallOnAppQuit: true,
    allowPrerelease: false,
    feedUrl: 'https://feed.example/latest',
  })

  // The events come before the promise resolves, so the state is already "downloading" when check
  // answers.
  const checked = vi.spyOn(client, 'checkForUpdates').mockImplementation(async () => {
    client.emit('checking-for-update')
    client.emit('update-available', { version: '0.3.0' })
  })
  expect(await updater.check()).toMatchObject({ status: 'downloading', percent: 0 })
  expect(updater.install()).toBe(false)
  client.emit('download-progress', { percent: 41.6 })
  client.emit('update-downloaded', { version: '0.3.0' })
  // The second "downloading" is the progress event, which moved the percentage from 0 to 42.
  expect(states.map(({ status }) => status)).toEqual(['checking', 'downloading', 'downloading', 'ready'])

  // Once an update is ready, an error leaves the state alone and a check answers at once without
  // asking the client, hence the single call below.
  client.emit('error', new Error('offline'))
  expect(await updater.check()).toMatchObject({ status: 'ready', version: '0.3.0' })
  expect(checked).toHaveBeenCalledOnce()
  expect(updater.install()).toBe(true)
  expect(client.installs).toEqual([{ silent: true, startAgain: true }])
})

test('checks never overlap, and a failed one can be tried again', async () => {
  const client = new TestUpdateClient()
  const checked = vi.spyOn(client, 'checkForUpdates').mockRejectedValue(new Error('offline'))
  const { updater } = create({ updater: client })
  const first = updater.check()
  // This compares the promise itself: a second caller gets the very same object, not merely an
  // equal result.
  expect(updater.check()).toBe(first)
  expect(await first).toMatchObject({ status: 'error', message: 'offline' })
  expect(log.warn).toHaveBeenCalledWith('[updater] check failed:', 'offline')
  // The failed check has cleared the pending promise by now, so this one reaches the client again.
  await updater.check()
  expect(checked).toHaveBeenCalledTimes(2)
})

test('by hand: a newer manifest offers its installer, and the same version none', async () => {
  const downloads = { linux: [{ arch: 'amd64', ext: 'deb', url: 'https://x.example/orvel.deb' }] }
  const fetchManifest = vi.fn().mockResolvedValue({ version: 'v0.3.0', downloads })
  const { updater } = create({ fetchManifest })
  expect(await updater.check()).toMatchObject({
    status: 'manual',
    version: '0.3.0',
    downloadUrl: 'https://x.example/orvel.deb',
  })
  // The state is "manual", and install acts on "ready" alone.
  expect(updater.install()).toBe(false)

  fetchManifest.mockResolvedValue({ version: '0.2.0', downloads })
  expect(await updater.check()).toMatchObject({ status: 'not-available' })
  // The version is newer, but without downloads there is no installer to offer, so the outcome is
  // the same as for no update.
  fetchManifest.mockResolvedValue({ version: '0.3.0' })
  expect(await updater.check()).toMatchObject({ status: 'not-available' })
  // A manifest without a version counts as a failure, not as "no update".
  fetchManifest.mockResolvedValue({})
  expect(await updater.check()).toMatchObject({ message: 'Release manifest unavailable' })
})

test('it checks after ten seconds, each hour, and when the user comes back after a while', async () => {
  const client = new TestUpdateClient()
  const { updater } = create({ updater: client })
  updater.start()
  // The second start finds timers running and does nothing.
  updater.start()
  await vi.advanceTimersByTimeAsync(9_999)
  expect(client.checks).toBe(0)
  await vi.advanceTimersByTimeAsync(1)
  // The first check began a moment ago, so the throttle swallows this focus.
  updater.onFocus()
  expect(client.checks).toBe(1)
  await vi.advanceTimersByTimeAsync(15 * MINUTE)
  updater.onFocus()
  expect(client.checks).toBe(2)
  // The clock now stands at 60 minutes and 10 seconds after start, just past the hourly timer.
  // That timer does not ask the throttle, though the last check was 45 minutes ago.
  await vi.advanceTimersByTimeAsync(45 * MINUTE)
  expect(client.checks).toBe(3)
  updater.stop()
  await vi.advanceTimersByTimeAsync(120 * MINUTE)
  expect(client.checks).toBe(3)
})

test('the first focus checks at once', async () => {
  const client = new TestUpdateClient()
  create({ updater: client }).updater.onFocus()
  expect(client.checks).toBe(1)
})

test('without a feed nothing is ever asked', async () => {
  const client = new TestUpdateClient()
  const { updater } = create({ updater: client, feedUrl: '' })
  updater.start()
  updater.onFocus()
  await vi.advanceTimersByTimeAsync(120 * MINUTE)
  expect(await updater.check()).toEqual({ status: 'unsupported', currentVersion: '0.2.0' })
  // Null settings show that the client was not even configured.
  expect([client.checks, client.settings]).toEqual([0, null])
})
