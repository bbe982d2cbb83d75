import type { ChildProcess, spawn } from 'node:child_process'
import { EventEmitter } from 'node:events'
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { PassThrough } from 'node:stream'

import { afterEach, beforeEach, expect, test, vi } from 'vitest'

import { createLocalAgents } from './local-agent'
import { pageBridge, testHost, type TestHost, testWindow } from '../testing'

let folder = ''
beforeEach(() => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'setInterval', 'clearInterval', 'Date'] })
  folder = mkdtempSync(join(tmpdir(), 'orvel-agents-'))
  writeFileSync(join(folder, 'agent'), '')
  for (const level of ['log', 'warn', 'error'] as const) vi.spyOn(console, level).mockReturnValue()
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
  rmSync(folder, { recursive: true })
})

/** A process that does what the test says. */
class FakeProcess extends EventEmitter {
  readonly stdin = new PassThrough()
  readonly stdout = new PassThrough()
  readonly stderr = new PassThrough()
  readonly kill = vi.fn()

  constructor(readonly env: NodeJS.ProcessEnv) {
    super()
  }

  /** What the host wrote since the last time. */
  heard = (): unknown[] =>
    String(this.stdin.read() ?? '')
      .split('\n')
      .filter(Boolean)
      .map((line) => JSON.parse(line))

  async say(...lines: (object | string)[]) {
    for (const line of lines) this.stdout.write(typeof line === 'string' ? line : `${JSON.stringify(line)}\n`)
    await this.isHeard()
  }

  /** Waits until the host has taken all output. */
  async isHeard() {
    do await pause()
    while ([this.stdout, this.stderr].some((pipe) => pipe.readableLength + pipe.writableLength > 0))
  }

  async end(code: number | null, signal: string | null = null) {
    this.emit('exit', code, signal)
    this.emit('close', code)
    await pause()
  }
}

/** Lets streams and answered requests take their turn. */
const pause = () => new Promise((resolve) => setImmediate(resolve))
const pass = async (milliseconds: number) => {
  await vi.advanceTimersByTimeAsync(milliseconds)
  await pause()
}

async function launcher(env: Record<string, string> = {}) {
  const host = await testHost({
    facts: { isPackaged: true, resourcesPath: folder, homePath: folder },
    env: { ORVEL_API_BASE: 'https://work.example', ...env },
  })
  const calls: string[] = []
  const config = { workspace_token: 'W1', litellm_api_key: 'K1' }
  vi.stubGlobal('fetch', async (url: string, { method = 'GET', headers }: RequestInit) => {
    const { Authorization, 'X-Orvel-Company-Id': company } = headers as Record<string, string>
    calls.push(`${method} ${new URL(url).pathname} ${company} ${Authorization?.replace('Bearer ', '')}`)
    return Response.json(config)
  })
  const processes: FakeProcess[] = []
  const agents = createLocalAgents(host, ((
    _program: string,
    _args: string[],
    options: { env: NodeJS.ProcessEnv },
  ) => {
    const process = new FakeProcess(options.env)
    processes.push(process)
    return process as unknown as ChildProcess
  }) as typeof spawn)
  const window = testWindow(host)
  const bridge = pageBridge(window)
  const start = (workspaceId: string, authToken = 'user') => bridge.agentStart({ workspaceId, authToken })
  return {
    host,
    agents,
    bridge,
    config,
    processes,
    start,
    /** The calls since the last time. */
    calls: () => calls.splice(0),
    /** The pushes since the last time. */
    pushes: () => window.page.mainFrame.received.splice(0).flatMap(({ values }) => values),
    startOne: async (workspaceId = 'w1') => {
      expect(await start(workspaceId)).toEqual({ success: true })
      calls.splice(0)
      return processes.at(-1)!
    },
  }
}

test('an agent learns what it needs from its environment', async () => {
  const { host, startOne } = await launcher({
    LANG: 'de',
    COMPUTER_MCP_URL: 'own',
    WORKSPACE_RPC_ADDR: 'rpc:1',
  })
  const info = { url: 'U', token: 'T', port: 1, catalogVersion: 'V' }
  host.browserAgents = { getInfo: () => info } as TestHost['browserAgents']
  const { env } = await startOne()
  expect(env).toMatchObject({
    LANG: 'de',
    WORKSPACE_TOKEN: 'W1',
    WORKSPACE_ROOT: join(folder, '.orvel/workspace/w1'),
    STATIC_SKILLS_DIR: join(folder, 'skills'),
    AGENT_LOG_LEVEL: 'info',
    WORKSPACE_MANAGER_GRPC_ADDR: 'rpc:1',
    WORKSPACE_RPC_ADDR: 'rpc:1',
    LITELLM_API_KEY: 'K1',
    SECURE: 'true',
    SENTRY_ENVIRONMENT: 'prod-local',
    SENTRY_RELEASE: '1.2.3',
    BROWSER_MCP_URL: 'U',
    BROWSER_MCP_TOKEN: 'T',
    BROWSER_MCP_CATALOG_VERSION: 'V',
    COMPUTER_MCP_URL: 'own',
  })
})

test('a workspace has one process, however often it is asked for', async () => {
  const { start, processes, config, pushes } = await launcher()
  expect(await Promise.all([start('w1'), start('w1')])).toEqual([{ success: true }, { success: true }])
  expect(processes.length).toBe(1)
  expect(processes[0]!.heard()).toEqual([{ type: 'set_workspace_token', token: 'W1' }])
  config.litellm_api_key = 'K2'
  await start('w1')
  await start('w1')
  expect(processes[0]!.heard()).toEqual([
    { type: 'set_workspace_token', token: 'W1' },
    { type: 'set_llm_key', key: 'K2' },
    { type: 'set_workspace_token', token: 'W1' },
  ])
  expect(pushes()).toEqual([])
})

test('a start that fails says why', async () => {
  const { start, host, processes } = await launcher()
  expect(await start('../w1')).toEqual({ success: false, error: 'invalid workspaceId' })
  rmSync(join(folder, 'agent'))
  const error = `Local agent binary missing at ${join(folder, 'agent')}`
  expect(await start('w1')).toEqual({ success: false, error })
  writeFileSync(join(folder, 'agent'), '')
  host.isQuitting = true
  expect(await start('w1')).toMatchObject({ success: false })
  expect(processes).toEqual([])
})

test('heartbeats and refreshes use the newest access token, and end with the agent', async () => {
  const { startOne, calls, bridge } = await launcher()
  expect(await bridge.agentSetAuthToken(' ')).toEqual({ success: false, error: 'authToken is required' })
  const agent = await startOne()
  await pass(10_000)
  expect(calls()).toEqual(['POST /api/agent/heartbeat w1 user'])
  await bridge.agentSetAuthToken('newer')
  await pass(590_000)
  expect(new Set(calls())).toEqual(
    new Set(['POST /api/agent/heartbeat w1 newer', 'GET /api/agent/config w1 newer']),
  )
  expect(agent.heard()).toEqual([{ type: 'set_workspace_token', token: 'W1' }])
  await agent.end(0)
  await pass(600_000)
  expect(calls()).toEqual(['DELETE /api/agent/heartbeat w1 newer'])
})

const tokenOf = (sub: string, count = 1) =>
  `h.${Buffer.from(JSON.stringify({ sub, count })).toString('base64url')}.s`

test('a workspace of two accounts gets another process for the other account', async () => {
  const { start, processes, calls } = await launcher()
  await start('w1', tokenOf('ann'))
  processes[0]!.heard()
  expect(await start('w1', tokenOf('bob'))).toEqual({ success: true })
  expect(processes.length).toBe(2)
  expect(processes[0]!.kill).toHaveBeenCalled()
  expect(processes[0]!.heard()).toEqual([])
  expect(calls()).toContain(`DELETE /api/agent/heartbeat w1 ${tokenOf('ann')}`)
})

test('no agent starts for somebody who has left while its credentials were fetched', async () => {
  const { start, processes, bridge } = await launcher()
  const leaving = start('w1', tokenOf('ann'))
  await bridge.agentStop('w1')
  expect(await leaving).toMatchObject({ success: false })
  const replaced = start('w1', tokenOf('ann'))
  const current = start('w1', tokenOf('bob'))
  expect(await Promise.all([replaced, current])).toMatchObject([{ success: false }, { success: true }])
  expect(processes.length).toBe(1)
})

test('a new access token goes to the agents of its own account', async () => {
  const { start, calls, bridge } = await launcher()
  await start('w1', tokenOf('ann', 1))
  await start('w2', tokenOf('bob', 1))
  await bridge.agentSetAuthToken(tokenOf('bob', 2))
  calls()
  await pass(10_000)
  expect(calls()).toEqual([
    `POST /api/agent/heartbeat w1 ${tokenOf('ann', 1)}`,
    `POST /api/agent/heartbeat w2 ${tokenOf('bob', 2)}`,
  ])
})

test('two complaints at once lead to one refresh', async () => {
  const { startOne, calls, config } = await launcher()
  const agent = await startOne()
  config.litellm_api_key = 'K2'
  const complaint = '{"type":"workspace_token_expired"}\n'
  await agent.say('starting\n{"type":', '"workspace_token_expired"}\n' + complaint)
  expect(calls()).toEqual(['GET /api/agent/config w1 user'])
  expect(agent.heard()).toEqual([
    { type: 'set_workspace_token', token: 'W1' },
    { type: 'set_llm_key', key: 'K2' },
  ])
  // One that is never content doesn't flood the backend.
  await agent.say({ type: 'llm_key_expired' })
  expect(calls()).toEqual([])
  await pass(1000)
  expect(calls().length).toBe(1)
})

test('an agent that complains once gets new credentials as soon as they can be had', async () => {
  const { startOne, calls, config } = await launcher()
  const agent = await startOne()
  config.workspace_token = ''
  await agent.say({ type: 'workspace_token_expired' })
  expect(agent.heard()).toEqual([])
  config.workspace_token = 'W2'
  await pass(10_000)
  expect(agent.heard()).toEqual([{ type: 'set_workspace_token', token: 'W2' }])
  calls()
  await pass(10_000)
  expect(calls()).toEqual(['POST /api/agent/heartbeat w1 user'])
})

test('a credential that comes in two pieces is known to the log as one', async () => {
  const { startOne } = await launcher()
  const agent = await startOne()
  vi.mocked(console.log).mockClear()
  await agent.say('ready\nI hold secret-', 'of-mine\nlast ', 'words')
  expect(vi.mocked(console.log).mock.calls.flat()).toEqual([
    '[local-agent:w1] ready',
    '[local-agent:w1] I hold secret-of-mine',
  ])
  await agent.end(0)
  expect(console.log).toHaveBeenCalledWith('[local-agent:w1] last words')
})

test('a failed exit is told with the telling line, a good one without', async () => {
  const { startOne, pushes, bridge } = await launcher()
  const failing = await startOne()
  failing.emit('exit', 1)
  for (const byte of Buffer.from('loading\nan error: out of röpe\nbye')) failing.stderr.write(Buffer.of(byte))
  await failing.isHeard()
  failing.emit('close', 1)
  const failed = { running: false, error: 'Exited with code 1: an error: out of röpe' }
  expect(pushes()).toEqual([{ workspaceId: 'w1', ...failed }])
  expect(await bridge.agentStatus('w1')).toEqual(failed)
  await (await startOne()).end(0)
  expect(pushes()).toEqual([{ workspaceId: 'w1', running: false }])
  await (await startOne()).end(null, 'SIGKILL')
  const killed = { running: false, error: 'The agent was ended from outside (SIGKILL)' }
  expect(pushes()).toEqual([{ workspaceId: 'w1', ...killed }])
  const unstartable = await startOne()
  unstartable.emit('error', new Error('spawn EACCES'))
  expect(pushes()).toEqual([{ workspaceId: 'w1', running: false, error: 'spawn EACCES' }])
})

test('an end is told even when the pipes stay open', async () => {
  const { startOne, pushes } = await launcher()
  const agent = await startOne()
  agent.emit('exit', 1)
  await pass(1000)
  expect(pushes()).toEqual([{ workspaceId: 'w1', running: false, error: 'Exited with code 1' }])
})

test('a stopped process no longer touches its successor', async () => {
  const { startOne, bridge, pushes, calls } = await launcher()
  const old = await startOne()
  expect(await bridge.agentStop('w1')).toEqual({ success: true })
  expect(old.kill).toHaveBeenCalledOnce()
  expect(await bridge.agentStop('w1')).toEqual({
    success: false,
    error: 'Agent not running for this workspace',
  })
  const successor = await startOne()
  pushes()
  await old.say({ type: 'workspace_token_expired' })
  await old.end(1)
  expect(pushes()).toEqual([])
  expect(calls()).not.toContain('DELETE /api/agent/heartbeat w1 user')
  expect([old.heard(), successor.heard()]).toEqual([[], []])
  expect(await bridge.agentStatus('w1')).toEqual({ running: true })
})

test('a broken input pipe leaves the host alive', async () => {
  const { startOne, bridge } = await launcher()
  const agent = await startOne()
  agent.stdin.destroy(new Error('EPIPE'))
  await pause()
  bridge.agentPing('w1', 's1')
  await agent.say({ type: 'workspace_token_expired' })
  expect(await bridge.agentStatus('w1')).toEqual({ running: true })
})

test('the agent of a workspace left behind ends 30 to 40 s after its last output', async () => {
  const { startOne, bridge, pushes } = await launcher()
  const [left, active] = [await startOne('w1'), await startOne('w2')]
  await pass(10_000)
  await left.say('still here')
  for (let second = 0; second < 30; second++) {
    left.stderr.write('only complaining\n')
    await pass(1000)
  }
  expect([left.kill.mock.calls.length, pushes()]).toEqual([0, []])
  await pass(10_000)
  expect([left.kill.mock.calls.length, pushes()]).toEqual([1, [{ workspaceId: 'w1', running: false }]])
  await pass(600_000)
  expect(active.kill).not.toHaveBeenCalled()
  expect(await bridge.agentStatus()).toEqual({ running: true, count: 1 })
})

test('an agent at work outlives a sleep of the machine', async () => {
  const { startOne } = await launcher()
  const [left] = [await startOne('w1'), await startOne('w2')]
  await pass(10_000)
  vi.setSystemTime(Date.now() + 3_600_000)
  await pass(10_000)
  expect(left.kill).not.toHaveBeenCalled()
  await pass(40_000)
  expect(left.kill).toHaveBeenCalledOnce()
})

test('sessions are woken and stopped, after a start also those left in the middle', async () => {
  const state = join(folder, '.orvel/workspace/w1/.orvel/agent-state')
  mkdirSync(state, { recursive: true })
  for (const name of ['a', 'b']) writeFileSync(join(state, `${name}.json`), '{"session_id":"s1"}')
  const { startOne, bridge } = await launcher()
  const agent = await startOne()
  await pass(249)
  expect(agent.heard()).toEqual([])
  await pass(1)
  expect(agent.heard()).toEqual([{ session_id: 's1' }, { session_id: 's1' }])
  bridge.agentPing('w1', 's2')
  bridge.agentStopSession('w1', 's2')
  bridge.agentPing('w2', 's3')
  expect(agent.heard()).toEqual([{ session_id: 's2' }, { type: 'stop', session_id: 's2' }])
})

test('an agent goes on with the sessions of its own user alone', async () => {
  const state = join(folder, '.orvel/workspace/w1/.orvel/agent-state')
  const { start, processes } = await launcher()
  const wakes = async (user: string) => {
    await start('w1', tokenOf(user))
    await pass(250)
    return processes.at(-1)!.heard()
  }
  const leave = (session_id: string) =>
    writeFileSync(join(state, `${session_id}.json`), JSON.stringify({ session_id }))

  expect(await wakes('ann')).toEqual([])
  mkdirSync(state, { recursive: true })
  leave('of-ann')
  // One that is replaced at once takes up nothing, and nothing is taken up for it.
  await start('w1', tokenOf('cem'))
  expect(await wakes('bob')).toEqual([])
  leave('of-bob')
  expect(await wakes('ann')).toEqual([{ session_id: 'of-ann' }])
  expect(await wakes('bob')).toEqual([{ session_id: 'of-bob' }])
})

test('the git status comes from the agent, or after 20 s from the host', async () => {
  const { startOne, agents } = await launcher()
  const session = { workspaceId: 'w1', projectId: 'p1', sessionId: 's1' }
  const agent = await startOne()
  const answered = agents.requestGitSessionStatus(session)
  const [request] = agent.heard() as { request_id: string }[]
  expect(request).toEqual({
    type: 'git_status',
    request_id: expect.any(String),
    session_id: 's1',
    project_id: 'p1',
    workspace_id: 'w1',
    default_branch: 'main',
    allow_base_ahead_fallback: true,
  })
  const answer = {
    type: 'git_status_result',
    request_id: request!.request_id,
    success: true,
    dirty_count: 2,
    files: 'src/a.ts '.repeat(50_000),
  }
  await agent.say({ ...answer, request_id: 'another' }, answer)
  expect(await answered).toEqual(answer)

  const unanswered = agents.requestGitSessionStatus({ ...session, allowBaseAheadFallback: false })
  const [late] = agent.heard() as { request_id: string; allow_base_ahead_fallback: boolean }[]
  expect(late!.allow_base_ahead_fallback).toBe(false)
  await pass(20_000)
  await agent.say({ ...answer, request_id: late!.request_id })
  expect(await unanswered).not.toHaveProperty('request_id')

  // No time passes here: an agent that has closed its input is not waited for.
  agent.stdin.destroy()
  expect(await agents.requestGitSessionStatus(session)).not.toHaveProperty('request_id')
})

test('stopping all can be repeated', async () => {
  const { startOne, agents, bridge, pushes } = await launcher()
  const processes = [await startOne('w1'), await startOne('w2')]
  agents.stopAllLocalAgents()
  agents.stopAllLocalAgents()
  expect(processes.map(({ kill }) => kill.mock.calls.length)).toEqual([1, 1])
  expect(pushes()[0]).toEqual({ workspaceId: '*', running: false })
  expect(await bridge.agentStop()).toEqual({ success: true })
  expect(await bridge.agentStatus()).toEqual({ running: false, count: 0 })
})
