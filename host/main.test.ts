/*
 * Starts the desktop host on a TestRuntime and checks how it starts, handles deep links and quits.
 * Tests go through load, which runs startHost alone, or through start, which also makes the app
 * ready and hands back the main window with the bridge its page would use. They then emit runtime
 * events or call bridge members, and compare what the runtime recorded. A temporary folder made
 * for the test holds home, user data and logs. The console is mocked before the test and put back
 * afterwards, because startHost wraps its methods for the log file.
 */
import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'

import { bridgeMembers } from './bridge'
import { BrowserMcpServer } from './browser/agent/mcp-server'
import { ComputerUse } from './computer-use/computer-use'
import { startHost } from './main'
import { type TestRuntimeOptions, TestRuntime } from './runtime/testing'
import { pageBridge } from './testing'

/**
 * Copied before a host runs. startHost leaves its logging wrappers on the console and drops the
 * function that would take them off, so afterEach needs these originals.
 */
const consoleMethods = { ...console }
let folder = ''
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'orvel-host-'))
  // The mocks have to be in place before startHost: file logging then wraps them, so lines still
  // reach main.log while the test output stays quiet.
  for (const method of ['log', 'warn', 'error'] as const) console[method] = vi.fn()
  // Each host would take two of few ports.
  vi.spyOn(ComputerUse.prototype, 'initComputerUse').mockResolvedValue()
  // This promise never settles, so whatever waits for the server's start sees neither success nor
  // failure.
  vi.spyOn(BrowserMcpServer.prototype, 'start').mockReturnValue(new Promise(() => {}))
})
afterEach(() => {
  // restoreAllMocks knows nothing of the wrappers that startHost assigned, so the saved methods
  // are written back by hand.
  Object.assign(console, consoleMethods)
  vi.restoreAllMocks()
  rmSync(folder, { recursive: true })
})

/**
 * Facts are merged over the defaults one at a time, so a test can replace homePath and keep the
 * other temporary paths. The runtime comes back before it is ready, which lets a test look at a
 * start that ends early.
 */
function load({ facts, ...options }: TestRuntimeOptions = {}, commandLine: string[] = [], env = {}) {
  const runtime = new TestRuntime({
    facts: {
      isPackaged: true,
      logsPath: join(folder, 'logs'),
      homePath: folder,
      userDataPath: folder,
      ...facts,
    },
    ...options,
  })
  startHost(runtime, { env, commandLine, preload: '/app/build/preload.js' })
  return runtime
}

async function start(...launch: Parameters<typeof load>) {
  // Becoming ready runs the second half of the start, which builds the main window. The check
  // below turns a failed start into a clear error instead of an undefined window.
  const runtime = load(...launch)
  await runtime.app.becomeReady()
  const [window] = runtime.windows()
  if (!window) throw new Error('The host built no main window')
  return { runtime, app: runtime.app, window, bridge: pageBridge(window) }
}

describe('starting', () => {
  test('serves every member of the bridge', async () => {
    const { runtime } = await start()
    const served = { request: runtime.ipc.handlers, notice: runtime.ipc.listeners }
    // An entry without a kind is a group: its name and a dot go in front of its members, so
    // selectSource inside screenShare is looked up as "screenShare.selectSource". A push has no
    // handler or listener to look for and counts as served.
    const unserved = (members: object, prefix = ''): string[] =>
      Object.entries(members).flatMap(([name, entry]) => {
        if (entry.kind === undefined) return unserved(entry, `${prefix}${name}.`)
        if (entry.kind === 'push' || served[entry.kind as 'request'].has(prefix + name)) return []
        return [prefix + name]
      })
    // The picker's choice is heard only from the frame that was asked.
    expect(unserved(bridgeMembers)).toEqual(['screenShare.selectSource'])
  })

  test('writes the log of the host and of the pages without their credentials', async () => {
    const { window } = await start()
    // Forty characters, well past the twelve from which the log replaces the value of a token.
    const token = 'a1B2'.repeat(10)
    const message = `{"workspace_token":"${token}"}`
    window.page.emit('console-message', { level: 'warning', message, source: 'a.js', line: 7 })
    window.page.emit('console-message', { level: 'info', message: 'chatter', source: 'a.js', line: 8 })
    // The log is appended synchronously, so it can be read right after the events. In the expected
    // line, [log] is the console method used, while the level of the page's own message follows in
    // the text.
    const log = readFileSync(join(folder, 'logs', 'main.log'), 'utf8')
    expect(log).toContain('[log] [renderer WARN] {"workspace_token":"[redacted]"} (a.js:7)\n')
    expect(log).not.toContain('chatter')
  })

  test('goes on with a home folder that it cannot write', async () => {
    // No folder can be made below /dev/null, so the log and the agents' folder both fail. Each
    // failure is caught and ends as a console warning, and the window is built all the same.
    const { window } = await start({ facts: { homePath: '/dev/null', logsPath: '/dev/null/logs' } })
    expect(window.isDestroyed()).toBe(false)
  })

  test('ends at once beside a running instance', async () => {
    // Uses load, as start would throw without a window. The refused lock makes startHost exit with
    // 0 before it waits for readiness, so becoming ready afterwards builds nothing.
    const runtime = load({ otherInstanceRuns: true })
    await runtime.app.becomeReady()
    expect([runtime.app.exitCode, runtime.windows().length]).toEqual([0, 0])
  })
})

describe('deep links', () => {
  test('of the launch wait for the pages, and the newest wins', async () => {
    const { app, bridge } = await start({}, ['orvel', '--flag', 'orvel://auth?code=C&state=S'])
    const arrived = vi.fn()
    bridge.onDeepLink(arrived)
    // Taking a link also removes it, so the second call answers null.
    expect(await bridge.takeDeepLink()).toBe('orvel://auth?code=C&state=S')
    expect(await bridge.takeDeepLink()).toBeNull()

    // The page hears of both links, but one place holds them: the second replaces the first, which
    // was not taken in time.
    app.emit('second-instance', ['orvel', 'orvel://one'])
    app.emit('second-instance', ['orvel', 'orvel://two'])
    expect(arrived).toHaveBeenCalledTimes(2)
    expect(await bridge.takeDeepLink()).toBe('orvel://two')
  })

  test('of the system are kept from it, and other URLs are ignored', async () => {
    const { app, bridge } = await start()
    const preventDefault = vi.fn()
    // A packaged host answers to orvel, not to the development scheme. The event is still kept
    // from the system, but no link waits afterwards.
    app.emit('open-url', { preventDefault }, 'orvel-dev://auth')
    expect(preventDefault).toHaveBeenCalledOnce()
    expect(await bridge.takeDeepLink()).toBeNull()
    app.emit('open-url', { preventDefault }, 'orvel://auth')
    expect(await bridge.takeDeepLink()).toBe('orvel://auth')
  })

  test('start the same script again in a development run', async () => {
    // Here the executable is a general launcher, so the registration has to carry the script as an
    // argument; without it a link would start the launcher alone.
    const launcher = { executable: '/bin/launcher', script: '/app/build/start.js' }
    const { app } = await start({ facts: { isPackaged: false, launcher } })
    expect(app.protocolClients).toEqual([
      { scheme: 'orvel-dev', executable: '/bin/launcher', args: ['/app/build/start.js'] },
    ])
  })

  test('are not needed: any second launch brings the window forward', async () => {
    const { app, window } = await start()
    // Closing merely hides the window. The single load at the end proves that the same page came
    // back without loading again.
    window.close()
    expect(window.visible).toBe(false)
    app.emit('second-instance', ['orvel'])
    expect([window.visible, window.page.loads.length]).toEqual([true, 1])
  })
})

describe('quitting', () => {
  // Does nothing when the tray or its Quit entry is missing, so the expectations after it have to
  // notice that.
  const quit = (runtime: TestRuntime) =>
    runtime.trays[0]?.menu.find(({ label }) => label === 'Quit')?.click?.()

  test('from the tray ends everything', async () => {
    const { runtime, app, window } = await start()
    quit(runtime)
    await expect.poll(() => app.hasQuit).toBe(true)
    expect([window.isDestroyed(), runtime.trays[0]?.destroyed]).toEqual([true, true])
  })

  test('leads to a new start when somebody starts it meanwhile, unless an update is put in its place', async () => {
    // A shutdown that never ends holds both hosts in the middle of quitting, the moment at which
    // the second launch has to arrive.
    vi.spyOn(ComputerUse.prototype, 'shutdownComputerUse').mockReturnValue(new Promise(() => {}))
    const [plain, updated] = [await start(), await start({}, [], { APPIMAGE: '/app/Orvel.AppImage' })]
    updated.runtime.autoUpdater.emit('update-downloaded', { version: '9.0.0' })
    for (const { runtime, app, window } of [plain, updated]) {
      window.close()
      quit(runtime)
      app.emit('second-instance', ['orvel'])
    }
    expect([plain.app.relaunches, updated.app.relaunches]).toEqual([1, 0])
    // The launch during quitting is answered with a relaunch, not by showing the old window again.
    expect(plain.window.visible).toBe(false)
  })

  test('follows when whoever started it is killed', async () => {
    // Just the interval functions are faked, so timeouts and promises of the start run as usual.
    vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] })
    const starter = vi.spyOn(process, 'ppid', 'get').mockReturnValue(7)
    const [tied, free] = [await start({}, [], { ORVEL_STARTER: '7' }), await start()]
    // While the parent is still process 7, as ORVEL_STARTER says, ten seconds change nothing. Once
    // the parent reads 1, as for an orphaned process, one more second is enough. The host without
    // the variable stays.
    vi.advanceTimersByTime(10_000)
    expect(tied.app.hasQuit).toBe(false)
    starter.mockReturnValue(1)
    vi.advanceTimersByTime(1_000)
    vi.useRealTimers()
    await vi.waitFor(() => expect(tied.app.hasQuit).toBe(true))
    expect(free.app.hasQuit).toBe(false)
  })

  test('waits three seconds for computer use, and not at all when asked twice', async () => {
    vi.spyOn(ComputerUse.prototype, 'shutdownComputerUse').mockReturnValue(new Promise(() => {}))
    const [patient, hasty] = [await start(), await start()]
    // Faked after both hosts are up, so that the start itself runs on real time.
    vi.useFakeTimers()
    quit(patient.runtime)
    quit(hasty.runtime)
    hasty.app.quit()
    expect([patient.app.hasQuit, hasty.app.hasQuit]).toEqual([false, true])
    // The patient host is still there after 2,999 ms and gone at 3,000. The asynchronous form also
    // lets promise callbacks run between the timers.
    await vi.advanceTimersByTimeAsync(2_999)
    expect(patient.app.hasQuit).toBe(false)
    await vi.advanceTimersByTimeAsync(1)
    expect(patient.app.hasQuit).toBe(true)
    vi.useRealTimers()
  })
})
