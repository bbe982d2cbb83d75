/*
 * Runs the bridge as a real loopback server and talks to it over HTTP, with a fake in place of the
 * driver behind it. Before each test another server takes a port, and the bridge is told to begin
 * at that one. The request helpers build on each other down to one sender, which starts the bridge
 * on first use and afterwards gets the address and token of the running one. What reached the
 * fake, in order, is the main evidence: it tells apart a call that was let through, one that was
 * refused, and a list of apps that was fetched anew or reused.
 */
import { existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'

import { ComputerBridge } from './bridge'
import type { DriverToolResult } from './driver-host'

/**
 * Terminal has no bundle id, so it can be recognised by its name alone. The row with `running:
 * false` is dropped when the bridge reads the list, so pid 300 counts as unknown although the
 * driver names it.
 */
const apps = [
  { pid: 100, bundle_id: 'example.calculator', name: 'Calculator', active: true },
  { pid: 200, name: 'Terminal' },
  { pid: 300, name: 'Gone', running: false },
]

/** The driver, which answers what the test says. */
class FakeDriver {
  apps: object[] = apps
  /**
   * Makes `list_apps` alone fail; other tools go on giving `answer`.
   */
  fails = false
  /** Ends the calls that wait for it. */
  answer: Promise<DriverToolResult> = Promise.resolve({ isError: true, content: 'its own failure' })
  /**
   * Holds the bridge's own `list_apps` requests as well as the calls of agents, so a test can
   * count how often the list was fetched.
   */
  readonly calls: string[] = []
  signal?: AbortSignal
  readonly #listeners: ((generation: number | null) => void)[] = []

  status = () => ({
    state: 'ready' as const,
    generation: 4,
    driverVersion: '0.28.1',
    daemonPid: 1,
    bundleIdentity: 'pass' as const,
    error: null,
  })
  /**
   * The extra field shows that the bridge hands on the driver's tool list unchanged.
   */
  listTools = async () => ({ tools: [{ name: 'click', extra: 1 }] })
  async callTool(name: string, args: object, { signal }: { signal?: AbortSignal } = {}) {
    this.calls.push(`${name} ${JSON.stringify(args)}`)
    if (name === 'list_apps')
      return this.fails ? { isError: true } : { structuredContent: { apps: this.apps } }
    // Kept only after `list_apps` has been dealt with, so this is the signal of the agent's own
    // call and not of the lookup that comes before it.
    this.signal = signal
    return this.answer
  }
  onGenerationChange(listener: (generation: number | null) => void) {
    this.#listeners.push(listener)
    return () => {}
  }
  /**
   * The number is of no importance: the bridge forgets its list of apps on a change to whatever
   * generation.
   */
  changeGeneration = () => this.#listeners.forEach((listener) => listener(5))
}

let homePath = ''
let driver: FakeDriver
let bridge: ComputerBridge
let notReady: string | null = null
let firstPort = 0
let taken: ReturnType<typeof createServer>

beforeEach(async () => {
  for (const level of ['log', 'warn'] as const) vi.spyOn(console, level).mockReturnValue()
  homePath = mkdtempSync(join(tmpdir(), 'orvel-bridge-'))
  // Port 0 lets the system choose a free port. This server then holds it, so the bridge's first
  // attempt is bound to fail and it has to move on.
  taken = createServer()
  await new Promise<void>((resolve) => taken.listen(0, '127.0.0.1', resolve))
  firstPort = (taken.address() as AddressInfo).port
  driver = new FakeDriver()
  notReady = null
  bridge = new ComputerBridge(driver, {
    homePath,
    self: { pids: new Set([1]), bundleIds: new Set() },
    // Read anew at each request, so a test can change `notReady` after the bridge has been built.
    readiness: async () => notReady,
  })
})
afterEach(async () => {
  bridge.stop()
  await new Promise((resolve) => taken.close(resolve))
  vi.restoreAllMocks()
  rmSync(homePath, { recursive: true })
})

async function send(path: string, { token = true, ...init }: RequestInit & { token?: boolean } = {}) {
  const info = await bridge.start(firstPort)
  const headers = token ? { Authorization: `Bearer ${info.token}` } : undefined
  // An absolute path replaces the `/mcp` of the bridge's address. Headers given in `init` would
  // replace the token's header, as they are spread last.
  const response = await fetch(new URL(path, info.url), { headers, ...init })
  const text = await response.text()
  // A 204 has no body; the empty text is returned as it is, since parsing it would throw.
  return { status: response.status, body: text && JSON.parse(text) }
}

/**
 * Text is sent untouched, which lets a test send broken or padded JSON.
 */
const post = (body: unknown) =>
  send('/mcp', { method: 'POST', body: typeof body === 'string' ? body : JSON.stringify(body) })
/**
 * The id 0 is falsy, so an answer that carries it shows that it was not mistaken for a missing id,
 * which is answered with null.
 */
const ask = async (method: string, params?: object) => (await post({ id: 0, method, params })).body
const call = (name: string, given: unknown = {}) => ask('tools/call', { name, arguments: given })

test('listens beside a taken port, and tells others of this user where', async () => {
  await expect(bridge.start(65_536)).rejects.toThrow('port') // no later start is any the worse for it
  mkdirSync(join(homePath, '.orvel'))
  const stateFile = join(homePath, '.orvel', 'computer-mcp.json')
  // The mode given when writing a file counts only if the file is created. A file left behind with
  // 0o644 would therefore stay readable to others unless the bridge sets the mode itself or
  // replaces the file.
  writeFileSync(stateFile, 'left by an earlier run', { mode: 0o644 })
  // The second call comes while the first is still looking for a port, and has to share its result
  // instead of opening a second server.
  const [info, same] = await Promise.all([bridge.start(firstPort), bridge.start(firstPort)])
  expect(same).toBe(info)
  expect(info.port).toBeGreaterThan(firstPort)
  expect(info).toEqual({
    url: `http://127.0.0.1:${info.port}/mcp`,
    token: expect.stringMatching(/^[0-9a-f]{48}$/),
    port: info.port,
  })
  expect(statSync(stateFile).mode & 0o777).toBe(0o600)
  expect(JSON.parse(readFileSync(stateFile, 'utf8'))).toEqual({
    ...info,
    backend: 'cua',
    pid: process.pid,
    updatedAt: expect.any(Number),
  })
  bridge.stop()
  expect([existsSync(stateFile), bridge.getInfo()]).toEqual([false, null])
})

test('closed while it looks for a port, it leaves none open', async () => {
  // Not awaited, so the stop comes while the search is under way. The start must then reject, or a
  // server would stay open that nobody closes.
  const listening = bridge.start(firstPort)
  bridge.stop()
  await expect(listening).rejects.toThrow('closed')
})

// The query is ignored, but a trailing slash makes another path. Without a token the health shows
// only the state. Broken JSON has no id that could be read, so its answer carries null, and a
// notification gets no body at all.
test.each([
  ['/health?x=1', { token: false }, 200, { ok: true, state: 'ready' }],
  ['/health', {}, 200, { ok: true, state: 'ready', generation: 4, driverVersion: '0.28.1', notReady: null }],
  ['/mcp/', {}, 404, { error: 'not found' }],
  ['/mcp', { token: false }, 401, { error: 'unauthorized' }],
  ['/mcp', {}, 405, { error: 'method not allowed' }],
  [
    '/',
    { method: 'POST', body: '{' },
    400,
    { jsonrpc: '2.0', id: null, error: { code: -32700, message: 'Parse error' } },
  ],
  ['/mcp', { method: 'POST', body: '{"method":"notifications/initialized"}' }, 204, ''],
])('answers %s with %j', async (path, init, status, body) => {
  expect(await send(path, init)).toEqual({ status, body })
})

test('reads a body of eight megabytes, and cuts off a larger one', async () => {
  // Spaces after a JSON value are allowed and take one byte each, so the body stays valid at
  // exactly the wanted size. 8,388,608 bytes pass; with one more the connection is cut, and the
  // caller sees a failed fetch instead of a status.
  const body = (size: number) => '{"id":1,"method":"ping"}'.padEnd(size)
  expect((await post(body(8 * 1024 * 1024))).body).toEqual({ jsonrpc: '2.0', id: 1, result: {} })
  await expect(post(body(8 * 1024 * 1024 + 1))).rejects.toThrow('fetch failed')
})

// A method that is no string is treated as an empty name. A list of messages is not taken apart
// either: it gets one answer, with a null id.
test.each([
  ['initialize', 'initialize'],
  [7, ''],
])('knows no method %j', async (method, told) => {
  const error = { code: -32601, message: `Method not supported by the Orvel bridge: ${told}` }
  expect((await post({ method })).body).toEqual({ jsonrpc: '2.0', id: null, error })
  expect((await post([{ method }])).body).toMatchObject({ id: null, error: { code: -32601 } })
})

test('says what the user has to do, without asking the driver', async () => {
  notReady = 'Ask the user to install it.'
  const error = { code: -32002, message: notReady, data: { code: 'computer_use_not_ready' } }
  for (const method of ['tools/list', 'tools/call', 'orvel/checkPolicy'])
    expect(await ask(method, { name: 'click' })).toEqual({ jsonrpc: '2.0', id: 0, error })
  // Ping is answered before readiness is looked at, so it works even when nothing is installed.
  expect(await ask('ping')).toEqual({ jsonrpc: '2.0', id: 0, result: {} })
  expect(driver.calls).toEqual([])
})

describe('a tool call', () => {
  test('that is allowed reaches the driver without its host-only arguments', async () => {
    expect(await ask('tools/list')).toMatchObject({ result: { tools: [{ name: 'click', extra: 1 }] } })
    // A failure that the driver reports is still a result of the call; the bridge does not turn it
    // into an RPC error.
    expect(await call('click', { pid: 100, debug_image_out: '/etc/x' })).toEqual({
      jsonrpc: '2.0',
      id: 0,
      result: { isError: true, content: 'its own failure' },
    })
    // Arguments that are a list count as none. This tool also adds no `list_apps` to the calls
    // below.
    expect(await call('get_desktop_state', ['ignored'])).toMatchObject({ result: {} })
    expect(driver.calls).toEqual(['list_apps {}', 'click {"pid":100}', 'get_desktop_state {}'])
    expect(await call('')).toMatchObject({
      error: { code: -32602, message: 'tools/call requires a tool name' },
    })
  })

  test('that is refused does not, and can be asked about beforehand', async () => {
    const refusal = {
      code: 'orvel_blocked_app',
      message: expect.stringContaining('Terminal cannot be controlled'),
    }
    expect(await call('get_window_state', { pid: 200 })).toMatchObject({
      error: { code: -32001, message: refusal.message, data: { code: refusal.code } },
    })
    // Here a refusal is the result asked for, and so comes back as `result`, where the same
    // refusal of a real call is an `error`.
    const check = (name: string, args: object) => ask('orvel/checkPolicy', { name, arguments: args })
    expect(await check('click', { pid: 200 })).toMatchObject({ result: { allowed: false, ...refusal } })
    expect(await check('click', { pid: 300 })).toMatchObject({ result: { code: 'orvel_target_unknown' } })
    expect(await check('click', { pid: 100 })).toMatchObject({ result: { allowed: true } })
    expect(driver.calls.every((one) => one === 'list_apps {}')).toBe(true)
  })

  // A list may be 750 ms old to tell the app in front and 5,000 ms old to look up a pid. Fetched
  // at 10,000 it serves `hotkey` at 10,750 but not at 10,751; that second list serves `click` at
  // 15,751 but not at 15,752.
  test('is judged by a list of apps that is new enough', async () => {
    const now = vi.spyOn(Date, 'now').mockReturnValue(10_000)
    const fetches = async (tool: string, args: object) => {
      driver.calls.length = 0
      await call(tool, args)
      return driver.calls.filter((one) => one === 'list_apps {}').length
    }
    expect(await fetches('click', { pid: 100 })).toBe(1)
    now.mockReturnValue(10_750)
    expect(await fetches('hotkey', {})).toBe(0)
    now.mockReturnValue(10_751)
    expect(await fetches('hotkey', {})).toBe(1)
    now.mockReturnValue(15_751)
    expect(await fetches('click', { pid: 100 })).toBe(0)
    driver.apps = [...apps, { pid: 400, name: 'New' }]
    now.mockReturnValue(15_752)
    expect(await fetches('click', { pid: 400 })).toBe(1)
    driver.changeGeneration()
    expect(await fetches('click', { pid: 400 })).toBe(1)
    driver.changeGeneration()
    expect(await fetches('launch_app', { name: 'Calculator' })).toBe(1)
    now.mockReturnValue(15_753)
    // The list is 1 ms old and would do, but lacks pid 500, so it is fetched once more in case the
    // app has just started. In the same millisecond its age would be 0 and it would be reused.
    expect(await fetches('click', { pid: 500 })).toBe(1)
    // The clock goes back by 5,753 ms. Only the absolute difference shows the list as too old; a
    // negative age would pass as fresh.
    now.mockReturnValue(10_000)
    expect(await fetches('hotkey', {})).toBe(1)
  })

  test('gets nowhere when nobody can tell whose window it is about', async () => {
    driver.fails = true
    // Looking at an unknown window passes the policy, so the bridge itself throws when it has no
    // list, hence the other code. Input to an unknown app is already refused by the policy.
    for (const [tool, args, error] of [
      ['get_window_state', { pid: 200 }, { code: -32000 }],
      ['hotkey', {}, { code: -32001, data: { code: 'orvel_target_unknown' } }],
      ['click', { pid: 100 }, { code: -32001, data: { code: 'orvel_target_unknown' } }],
    ] as const)
      expect(await call(tool, args)).toMatchObject({ error })
    // A launch names its app itself.
    expect(await call('launch_app', { name: 'Terminal' })).toMatchObject({ error: { code: -32001 } })
    expect(await call('launch_app', { name: 'Calculator' })).toMatchObject({ result: {} })
    // A failed fetch is not kept, so the next call asks again and finds Terminal.
    driver.fails = false
    expect(await call('get_window_state', { pid: 200 })).toMatchObject({ error: { code: -32001 } })
  })

  test('is given up when its caller goes away', async () => {
    driver.answer = new Promise(() => {})
    const { url, token } = await bridge.start(firstPort)
    const caller = new AbortController()
    const request = fetch(url, {
      method: 'POST',
      headers: { 'X-Orvel-Computer-Mcp-Token': token },
      body: JSON.stringify({ method: 'tools/call', params: { name: 'get_screen_size' } }),
      signal: caller.signal,
    }).catch(() => 'gone')
    // Waits until the call has reached the driver: before that there is no signal, and undefined
    // is not false. Aborting earlier would prove nothing about a call under way.
    await expect.poll(() => driver.signal?.aborted).toBe(false)
    caller.abort()
    expect(await request).toBe('gone')
    // The bridge learns of the closed connection a little later than the caller, hence the
    // polling.
    await expect.poll(() => driver.signal?.aborted).toBe(true)
  })
})
