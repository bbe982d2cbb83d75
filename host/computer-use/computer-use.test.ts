/*
 * Runs the computer-use service against a practice driver and a practice library, through the
 * page's bridge and, for what agents do, through the service's own HTTP server. `placeDriver` puts
 * the driver where an installation would, and `machine` builds a host around the temporary home
 * folder and registers the handlers. On the Mac, `macUser` hands out the library's permission
 * state, which the tests change to play the user's grants. The driver has to be placed before the
 * service starts, and hosts are shut down before their folder is deleted.
 */
import { copyFileSync, existsSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'

import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'

import type { ApplicationFacts } from '../runtime/runtime'
import { freePort, pageBridge, testHost, testWindow, type TestHost } from '../testing'
import { registerComputerUseIpc } from './computer-use-ipc'
import { createCuaSdkLoader } from './cua/sdk'

const sdkPath = resolve('practice/driver/sdk.mjs')
const hosts: TestHost[] = []
let folder = ''
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'orvel-computer-'))
  // Keeps the service's log lines out of the test output.
  for (const level of ['log', 'warn'] as const) vi.spyOn(console, level).mockReturnValue()
})
afterEach(async () => {
  // `splice` empties the list as it hands the hosts over, so the next test does not shut them down
  // again. The folder is removed only afterwards, since the running service keeps files in it.
  for (const host of hosts.splice(0)) await host.computerUse?.shutdownComputerUse()
  vi.restoreAllMocks()
  rmSync(folder, { recursive: true })
})

const driverFolder = () => join(folder, '.orvel', 'cua-driver')

/**
 * The version comes from the small record beside the program. 0.28.1 counts as current, while
 * 0.27.0 makes the status ask for an update.
 */
function placeDriver(version = '0.28.1') {
  mkdirSync(join(driverFolder(), 'bin'), { recursive: true })
  copyFileSync(resolve('practice/driver/cua-driver.cjs'), join(driverFolder(), 'bin', 'cua-driver'))
  writeFileSync(join(driverFolder(), '.install-meta.json'), JSON.stringify({ version }))
}

/**
 * The given facts and variables are spread last and so win over the defaults. Each machine gets a
 * free port of its own, which lets two of them run in one test.
 */
async function machine(facts: Partial<ApplicationFacts> = {}, env = {}) {
  const host = await testHost({
    facts: { homePath: folder, resourcesPath: join(folder, 'resources'), isPackaged: true, ...facts },
    env: {
      PATH: process.env.PATH,
      ORVEL_CUA_SDK: sdkPath,
      ORVEL_TOOL_SERVER_PORT: String(await freePort()),
      ...env,
    },
  })
  hosts.push(host)
  const service = registerComputerUseIpc(host)
  return { host, service, bridge: pageBridge(testWindow(host)).computerUse }
}

/** The user of a Mac, who grants what the application asks for. */
async function macUser(): Promise<{
  accessibility: boolean
  screenRecording: boolean
  requests: number
  openedPanes: number
}> {
  // This host only lends its runtime to the loader; no service is registered on it.
  const { runtime } = await testHost()
  // Loads the same library file as the service will, and so gets the same `macOs` object. A change
  // made to it here is what the service reads next.
  const { macOs } = (await createCuaSdkLoader({ runtime, env: { ORVEL_CUA_SDK: sdkPath } })()) as never
  // Changes the shared object in place, which also resets what an earlier test left in it. A copy
  // would have no effect on the service.
  return Object.assign(macOs, {
    accessibility: false,
    screenRecording: false,
    agrees: false,
    requests: 0,
    openedPanes: 0,
  })
}

test('starts with the application where its driver is installed, and keeps its place for agents', async () => {
  placeDriver()
  // Leftovers of another installation, which starting the service has to clear away; both are
  // checked further down.
  for (const path of ['Applications/Orvel Computer Use.app', '.orvel/computer-use-mcp'])
    mkdirSync(join(folder, path), { recursive: true })
  const { service, bridge } = await machine()
  // Before `initComputerUse` there is no server, so there is no address to give to agents.
  expect(service.getComputerMcpInfo()).toBeNull()
  await service.initComputerUse()
  // The identity check can end later than the start, so it is polled before the whole status is
  // compared.
  await expect.poll(async () => (await bridge.getStatus()).bundleIdentity).toBe('pass')
  expect(await bridge.getStatus()).toEqual({
    platformSupported: true,
    installed: true,
    updateRequired: false,
    version: '0.28.1',
    binarySource: 'downloaded',
    running: true,
    state: 'ready',
    bundleIdentity: 'pass',
    permissions: { required: false, accessibility: true, screenRecording: true },
    notReadyReason: null,
    backend: 'cua',
  })
  // Held on to, to show below that address and token survive a stop, a start and even the removal
  // of the driver.
  const info = service.getComputerMcpInfo()
  expect(info).toMatchObject({ version: '0.28.1', backend: 'cua', token: expect.any(String) })
  expect(existsSync(join(folder, 'Applications', 'Orvel Computer Use.app'))).toBe(false)
  expect(existsSync(join(folder, '.orvel', 'computer-use-mcp'))).toBe(false)

  expect(await bridge.stop()).toMatchObject({ success: true, status: { state: 'stopped' } })
  expect(await bridge.start()).toMatchObject({ success: true, status: { state: 'ready' } })
  expect(await bridge.uninstall()).toMatchObject({ success: true, status: { installed: false } })
  // An agent that starts now can use the computer as soon as the driver is there again.
  expect(service.getComputerMcpInfo()).toEqual(info)

  await service.shutdownComputerUse()
  expect(existsSync(join(folder, '.orvel', 'computer-mcp.json'))).toBe(false)
  // The port is closed, so the connection itself fails; an answer with an error status would not
  // make `fetch` reject.
  await expect(fetch(info!.url)).rejects.toThrow('fetch failed')
})

test('agents can control neither the host nor the windows that the browser shows for it', async () => {
  placeDriver()
  const { service } = await machine()
  await service.initComputerUse()
  const { url, token } = service.getComputerMcpInfo()!
  for (const pid of [process.pid, 7]) {
    // Calls the tool server directly with its token, as an agent would, so that the refusal is
    // seen to come from the server and not from the bridge.
    const response = await fetch(url, {
      method: 'POST',
      headers: { Authorization: `Bearer ${token}` },
      body: JSON.stringify({
        method: 'tools/call',
        params: { name: 'get_window_state', arguments: { pid } },
      }),
    })
    // The refusal is an error in the JSON-RPC answer, and its code lets a caller tell it from a
    // failure of the driver.
    expect(await response.json()).toMatchObject({ error: { data: { code: 'orvel_blocked_self' } } })
  }
})

describe('without what it needs', () => {
  test('says to install or to update the driver', async () => {
    const { bridge, host } = await machine()
    const missing =
      "Computer Use is not installed. Ask the user to install it from the project's Tools settings in Orvel desktop."
    expect(await bridge.start()).toMatchObject({ success: false, error: missing })
    // The driver is there but old: `installed` and `updateRequired` are both true, and `version`
    // names 0.28.1, not the 0.27.0 on the disk.
    placeDriver('0.27.0')
    expect(await bridge.getStatus()).toMatchObject({
      installed: true,
      updateRequired: true,
      version: '0.28.1',
      notReadyReason: expect.stringContaining('needs an update'),
    })
    // Either the checksums or the driver itself may be the first to be missed, so both messages
    // are accepted, each with its 404.
    expect(await bridge.install()).toEqual({
      success: false,
      error: expect.stringMatching(/^(Could not fetch release checksums|Download failed) \(404\)/),
    })
    expect(host.runtime.facts.platform).toBe('linux')
  })

  test('answers on a system that it does not know', async () => {
    const { bridge, service, host } = await machine({ platform: 'win32' })
    // Has to resolve on an unsupported system, since the application starts it there as well.
    await service.initComputerUse()
    // Compared twice: with the status itself, and with the one inside the answer to `start`, whose
    // error is the same sentence.
    const status = {
      platformSupported: false,
      permissions: null,
      state: 'stopped',
      notReadyReason: 'Computer Use is not available on win32 yet.',
    }
    expect(await bridge.getStatus()).toMatchObject(status)
    expect(await bridge.install()).toEqual({
      success: false,
      error: 'Computer Use is not yet supported on win32',
    })
    expect(await bridge.start()).toMatchObject({ success: false, error: status.notReadyReason, status })
    // Asking for permissions still answers here, with nothing required and no settings opened,
    // although the status has null for them.
    expect(await bridge.requestPermissions()).toMatchObject({
      permissions: { required: false, accessibility: true, screenRecording: true },
      openedSettings: null,
    })
    await bridge.relaunch()
    expect([host.runtime.app.relaunches, host.runtime.app.hasQuit]).toEqual([1, true])
  })

  test('tells why the library does not load, and what the start failed of', async () => {
    placeDriver()
    // On the Mac the library is needed just to read the permissions, so a plain status already
    // carries the load error.
    const mac = await machine({ platform: 'darwin' }, { ORVEL_CUA_SDK: '/nowhere/sdk.mjs' })
    const error = expect.stringMatching(/^Cua Driver SDK failed to load on darwin\/x64: /)
    expect(await mac.bridge.getStatus()).toMatchObject({ permissions: null, error })
    const linux = await machine({}, { ORVEL_CUA_SDK: '/nowhere/sdk.mjs' })
    const reason = expect.stringMatching(/^Cua Driver SDK failed to load on linux\/x64: /)
    // On Linux the failure is looked for in `start`: the same reason stands in the answer and,
    // with the state `failed`, in its status.
    expect(await linux.bridge.start()).toMatchObject({
      success: false,
      error: reason,
      status: { state: 'failed', error: reason },
    })
  })
})

describe('on a Mac', () => {
  test('starts the driver when the last grant arrives, and again when one was given anew', async () => {
    placeDriver()
    const user = await macUser()
    const { service, bridge } = await machine({ platform: 'darwin' })
    await service.initComputerUse()
    expect(await bridge.getStatus()).toMatchObject({
      state: 'stopped',
      notReadyReason:
        'Orvel is missing macOS Accessibility and Screen Recording permission. ' +
        "Ask the user to grant it in the project's Tools settings (Computer Use).",
    })
    // One grant of two is not enough. The driver stays stopped, and the message now names the
    // missing one alone.
    user.accessibility = true
    expect(await bridge.getStatus()).toMatchObject({
      state: 'stopped',
      notReadyReason: expect.stringContaining('missing macOS Screen Recording permission.'),
    })
    user.screenRecording = true
    await service.refreshComputerUsePermissions()
    expect(await bridge.getStatus()).toMatchObject({ state: 'ready', notReadyReason: null })

    // Taking a grant back does not stop the driver: it is still running, but reported as not
    // ready.
    user.accessibility = false
    expect(await bridge.getStatus()).toMatchObject({
      running: true,
      notReadyReason: expect.stringContaining('missing macOS Accessibility permission.'),
    })
    const { url } = service.getComputerMcpInfo()!
    const generation = async () => {
      const headers = { Authorization: `Bearer ${service.getComputerMcpInfo()!.token}` }
      // The leading slash replaces the path of the tool address, so the question goes to the same
      // server. The token is read at each call.
      return (await (await fetch(new URL('/health', url), { headers })).json()).generation
    }
    expect(await generation()).toBe(1)
    user.accessibility = true
    await service.refreshComputerUsePermissions()
    // The generation rises from 1 to 2 when the grant returns, which shows that the driver was
    // started again and did not just go on.
    expect(await generation()).toBe(2)
  })

  test('asks for the grants and opens the settings of the first missing one', async () => {
    const user = await macUser()
    const { bridge, host } = await machine({ platform: 'darwin' })
    const { system } = host.runtime
    const opened: string[] = []
    system.openExternal = async (url) => {
      opened.push(url)
      // The first address fails on purpose, so that the fallback to the older one gets tried.
      if (opened.length === 1) throw new Error('unknown address')
    }
    expect(await bridge.requestPermissions()).toMatchObject({
      permissions: { required: true, accessibility: false, screenRecording: false },
      openedSettings: 'accessibility',
    })
    // The greedy pattern cuts up to the last colon and leaves the name of the settings pane.
    expect(opened.map((url) => url.replace(/.*:/, ''))).toEqual([
      'com.apple.settings.PrivacySecurity.extension?Privacy_Accessibility',
      'com.apple.preference.security?Privacy_Accessibility',
    ])
    user.accessibility = true
    // Accessibility is granted, so the next missing one is opened; with both granted, none is.
    expect(await bridge.requestPermissions()).toMatchObject({ openedSettings: 'screenRecording' })
    user.screenRecording = true
    expect(await bridge.requestPermissions()).toMatchObject({ openedSettings: null })
    // Three calls made three requests: the system is asked each time, even when nothing is missing
    // any more.
    expect([user.requests, user.openedPanes]).toEqual([3, 1])
  })
})
