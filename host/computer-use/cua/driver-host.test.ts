/*
 * Drives the real driver host against a practice driver that runs as separate processes, so
 * starts, losses and stops are real ones. Each test builds its host through one helper, which
 * wraps the library to note every connection that a daemon start yields. The generations reported
 * to a listener and the calls that the practice driver writes to a file then show what was started
 * again and what was repeated. Every host is disposed after its test, which keeps processes from
 * outliving it.
 */
import { readFileSync } from 'node:fs'
import { resolve } from 'node:path'

import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'

import { testHost } from '../../testing'
import { CuaDriverHost, type CuaDriverHostContext } from './driver-host'
import { createCuaSdkLoader, describeSdkError, type DriverConnection } from './sdk'

const program = resolve('practice/driver/cua-driver.cjs')
const hosts: CuaDriverHost[] = []
beforeEach(() => {
  for (const level of ['log', 'warn'] as const) vi.spyOn(console, level).mockReturnValue()
})
afterEach(async () => {
  // `splice(0)` empties the list as it hands it over, so no host is disposed again after the next
  // test.
  for (const host of hosts.splice(0)) await host.dispose()
  vi.restoreAllMocks()
})

/** A driver host over the practice driver, with the desktop that the driver works on. */
async function driverHost(changes: Partial<CuaDriverHostContext> = {}, facts = {}) {
  const { runtime } = await testHost({ facts })
  // Makes the loader take the practice library from this path.
  const env = { ...process.env, ORVEL_CUA_SDK: resolve('practice/driver/sdk.mjs') }
  const connections: DriverConnection[] = []
  // The function given to a promise runs at once, so `onDaemon` is the real resolver before a
  // start can call it.
  let onDaemon = () => {}
  const daemonStarted = new Promise<void>((resolve) => (onDaemon = resolve))
  const load = createCuaSdkLoader({ runtime, env })
  const host = new CuaDriverHost({
    runtime,
    env,
    isQuitting: () => false,
    install: { resolveCuaBinary: () => ({ path: program, source: 'downloaded', version: '0.28.1' }) },
    // Only `start` is replaced; the rest of the library stays as loaded.
    async loadCuaSdk() {
      const sdk = await load()
      return {
        ...sdk,
        EmbeddedCuaDriverHost: {
          withOptions(options) {
            const embedded = sdk.EmbeddedCuaDriverHost.withOptions(options)
            // Bound before the property is overwritten, or the new `start` would call itself
            // without end.
            const start = embedded.start.bind(embedded)
            embedded.start = async () => {
              const connection = await start()
              connections.push(connection)
              // Comes before the host receives the connection, so a test that waits for it can act
              // when the daemon runs but the host's start is not yet complete.
              onDaemon()
              return connection
            }
            return embedded
          },
        },
      }
    },
    ...changes,
  })
  hosts.push(host)
  const generations: (number | null)[] = []
  host.onGenerationChange((generation) => generations.push(generation))
  // The practice driver keeps its calls in a file whose path stands in the environment of the
  // latest connection. It can be read only once a daemon has started; with no connection this
  // throws.
  const calls = () => {
    const { value } = connections.at(-1)!.mcp.environment.find(({ name }) => name === 'CUA_DESKTOP')!
    return JSON.parse(readFileSync(value, 'utf8')).calls.map(({ name }: { name: string }) => name)
  }
  return { host, generations, connections, calls, daemonStarted }
}

/** Lets what has been asked for begin. */
const turn = () => new Promise((resolve) => setImmediate(resolve))

const isRunning = (pid: number) => {
  try {
    // Signal 0 is not delivered; it only checks that the process exists, and throws when it does
    // not.
    return process.kill(pid, 0)
  } catch {
    return false
  }
}

test('starts with the first call, once for all callers', async () => {
  const { host, generations, connections } = await driverHost()
  expect(host.status()).toMatchObject({ state: 'stopped', generation: null, bundleIdentity: 'unknown' })
  // All three are asked before a start has finished, so they must share one: a start for each
  // would leave more than one connection and generation.
  const asked = [host.callTool('list_apps', {}), host.listTools(), host.ensureStarted()]
  await turn()
  expect(host.status().state).toBe('starting')
  const [apps, tools] = await Promise.all(asked)
  expect(apps).toMatchObject({ structuredContent: { apps: [{ name: 'Calculator' }, {}, {}] } })
  expect(tools).toMatchObject({ tools: expect.arrayContaining([expect.objectContaining({ name: 'click' })]) })
  expect(connections).toHaveLength(1)
  expect(generations).toEqual([1])
  expect(host.status()).toEqual({
    state: 'ready',
    generation: 1,
    driverVersion: '0.28.1',
    daemonPid: connections[0]!.pid,
    bundleIdentity: 'pass',
    error: null,
  })

  await host.stop()
  expect([isRunning(connections[0]!.pid), host.status().state]).toEqual([false, 'stopped'])
  await host.callTool('list_apps', {})
  // A stop is reported as null, and the call after it starts a driver with the next number.
  expect(generations).toEqual([1, null, 2])
})

describe('when the driver is lost in the middle of a call', () => {
  test('the tool server alone is started again, and only looking is repeated', async () => {
    const { host, generations, connections, calls } = await driverHost()
    // This fault ends the tool server but not the daemon. Looking changes nothing on the desktop,
    // so the call is sent again and the caller notices nothing.
    await host.callTool('list_windows', { fault: 'exit' })
    // A click may have taken effect before the connection broke, and a second one could do harm.
    // The caller is therefore told to look first.
    await expect(host.callTool('click', { pid: 4101, fault: 'exit' })).rejects.toThrow(
      'Computer Use lost its driver connection while running click; whether it took effect is unknown. ' +
        'Observe the window again (get_window_state) before deciding to retry. (cua-mcp exited (code 3, signal null))',
    )
    await host.callTool('list_apps', {})
    // `list_windows` stands here twice for one request, `click` once. One connection and one
    // generation show that the daemon lived on.
    expect(calls()).toEqual(['list_windows', 'list_windows', 'click', 'list_apps'])
    expect([generations, connections.length]).toEqual([[1], 1])
  })

  test('the whole driver is started again', async () => {
    const { host, generations } = await driverHost()
    // With the daemon gone the repeat needs a new driver, so the listener hears null and then 2.
    expect(await host.callTool('list_windows', { fault: 'daemon' })).toMatchObject({ content: [{}] })
    expect(generations).toEqual([1, null, 2])
    await expect(host.callTool('click', { fault: 'daemon' })).rejects.toThrow(
      /while running click.*stopped\)$/,
    )
    // As the click is not repeated, nothing starts the driver again. A loss is not a failed start,
    // so no error is kept.
    expect(host.status()).toMatchObject({ state: 'stopped', error: null })
  })

  test('an answer of the driver stays as it is, and a caller who has gone hears at once', async () => {
    const { host, calls } = await driverHost()
    // The driver did answer, so this is no lost connection, and even a call that only looks is not
    // repeated.
    await expect(host.callTool('list_windows', { fault: 'error' })).rejects.toThrow('The desktop is locked')
    const caller = new AbortController()
    const pending = host.callTool('list_windows', { fault: 'silence' }, { signal: caller.signal })
    // The second entry proves that the silent call has arrived; only then does aborting test a
    // call under way.
    await expect.poll(calls).toEqual(['list_windows', 'list_windows'])
    caller.abort()
    await expect(pending).rejects.toThrow('tools/call aborted')
    expect(calls()).toHaveLength(2)
  })
})

describe('a start that fails', () => {
  test('tells all callers why, and the next one tries again', async () => {
    let path = '/nowhere/cua-driver'
    const { host, generations } = await driverHost({
      install: { resolveCuaBinary: () => ({ path, source: 'downloaded', version: '0.28.1' }) },
    })
    // Both callers wait for the same start and get the same reason. `allSettled` gathers both
    // failures where `all` would stop at the first.
    const failures = await Promise.allSettled([host.callTool('list_apps', {}), host.ensureStarted()])
    const error = 'StartFailed: spawn /nowhere/cua-driver ENOENT'
    expect(failures.map((one) => one.status === 'rejected' && one.reason.message)).toEqual([error, error])
    expect(host.status()).toMatchObject({ state: 'failed', error })
    path = program
    await host.dispose() // the path was fixed with the first start
    await host.ensureStarted()
    expect(host.status()).toMatchObject({ state: 'ready', error: null })
    // The failed start reported no generation and used up no number.
    expect(generations).toEqual([1])
  })

  test('because nothing is installed, or the library is missing', async () => {
    const none = await driverHost({ install: { resolveCuaBinary: () => null } })
    await expect(none.host.ensureStarted()).rejects.toThrow(
      'Computer Use is not installed (Cua Driver binary missing)',
    )
    const { runtime } = await testHost()
    const loadCuaSdk = createCuaSdkLoader({ runtime, env: { ORVEL_CUA_SDK: '/nowhere/sdk.mjs' } })
    const { host } = await driverHost({ loadCuaSdk })
    // The dot after the colon demands that some reason follows.
    await expect(host.ensureStarted()).rejects.toThrow(/^Cua Driver SDK failed to load on linux\/x64: ./)
  })
})

test('a stop ends a start under way, wherever it stands', async () => {
  // The stop falls at three points: in the same turn as the request, while the library loads; one
  // turn later; and when the daemon already runs but the start is not complete.
  for (const moment of ['library', 'daemon', 'tools']) {
    const { host, connections, generations, daemonStarted } = await driverHost()
    // The handler is attached at once, since the start is rejected during the stop below and would
    // otherwise count as an unhandled rejection.
    const failure = host.ensureStarted().catch((error: Error) => error.message)
    if (moment === 'daemon') await turn()
    if (moment === 'tools') await daemonStarted
    await host.stop()
    expect(host.status()).toMatchObject({ state: 'stopped', error: null })
    // There may be no connection at all when the stop came early, so this asks only that none of
    // those noted is still running.
    expect(connections.map(({ pid }) => isRunning(pid))).not.toContain(true)
    expect(await failure).toMatch(/stopped/)
    expect(generations).not.toContain(1)
    await host.ensureStarted()
    expect(host.isReady()).toBe(true)
  }
})

test('a library that can’t wait for the end of the driver doesn’t end it', async () => {
  const { EmbeddedCuaDriverHost } = await import(resolve('practice/driver/sdk.mjs'))
  // Set on the prototype, so it holds for the instance that the host creates later. The host must
  // not take this rejection for the end of the daemon.
  vi.spyOn(EmbeddedCuaDriverHost.prototype, 'waitForExit').mockRejectedValue({ tag: 'Unsupported' })
  const { host, generations } = await driverHost()
  await host.callTool('list_apps', {})
  await host.callTool('list_apps', {})
  // A driver wrongly held for dead would have added null and 2 to the generations by the second
  // call.
  expect([generations, host.status().state]).toEqual([[1], 'ready'])
})

test('a driver that hangs is ended all the same', async () => {
  const { host, connections } = await driverHost()
  await host.ensureStarted()
  const { pid } = connections[0]!
  // A suspended process does not act on a request to terminate until it is resumed; only a kill,
  // which it cannot put off, ends it.
  process.kill(pid, 'SIGSTOP')
  await host.dispose()
  expect(isRunning(pid)).toBe(false)
})

test('a driver that never starts is given up, and the next call tries again', async () => {
  // Loading never settles, so nothing but the host's own time limit can end this start.
  const { host } = await driverHost({ loadCuaSdk: () => new Promise(() => {}) })
  // Only these two are faked, and only after the host was built, so other asynchronous work goes
  // on as usual.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const failures = [host.callTool('list_apps', {}), host.listTools()].map((call) =>
    call.catch((error: Error) => error.message),
  )
  await vi.advanceTimersByTimeAsync(60_000)
  vi.useRealTimers()
  // As sets, two equal messages become one: both callers must hear the same reason.
  expect(new Set(await Promise.all(failures))).toEqual(
    new Set(['The Computer Use driver did not start in time']),
  )
  expect(host.status().state).toBe('failed')
})

test('nothing starts once the application quits', async () => {
  const { host } = await driverHost({ isQuitting: () => true })
  await expect(host.callTool('list_apps', {})).rejects.toThrow('Orvel is quitting')
})

test('a restart brings a new generation, and the end of the old one changes nothing', async () => {
  const { host, generations, connections } = await driverHost({}, { platform: 'darwin' })
  // With no driver running, a restart is simply a start and gives generation 1.
  await host.restart()
  await Promise.all([host.restart(), host.callTool('list_apps', {})])
  // The call made during the restart joins it instead of starting a third driver. Unlike a stop, a
  // restart reports no null in between.
  expect([generations, host.status().generation]).toEqual([[1, 2], 2])
  expect(host.status().bundleIdentity).toBe('pass')
  expect(isRunning(connections[0]!.pid)).toBe(false)
})

// The library's failures need not be `Error` objects: they carry a tag and sometimes an inner
// reason, which are joined when both are there. Anything else is told by its message or as text.
test.each([
  [{ tag: 'Refused', inner: { reason: 'no display' } }, 'Refused: no display'],
  [{ tag: 'Refused' }, 'Refused'],
  [new Error('broken'), 'broken'],
  ['text', 'text'],
])('the failure %j reads %s', (error, text) => {
  expect(describeSdkError(error)).toBe(text)
})
