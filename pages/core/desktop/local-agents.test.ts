/*
 * Drives `LocalAgents` without React, against a mocked host and under fake timers. The tests call
 * `follow` as the provider does, or the single controls, and play the host's announcements through
 * `receive`. What they check is the calls that reached the host and the latest map of statuses
 * given to the callback. Nothing waits for real time: `pass` moves the clock and lets pending
 * promises settle.
 */
import type { DesktopBridge } from '@host/bridge'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { authState } from '../accounts/auth-state'
import { LocalAgents, type LocalAgentStatuses } from './local-agents'

const SECOND = 1000

const host = {
  agentStart: vi.fn<DesktopBridge['agentStart']>(),
  agentStop: vi.fn<DesktopBridge['agentStop']>(),
  agentStatus: vi.fn<DesktopBridge['agentStatus']>(),
  agentPing: vi.fn<DesktopBridge['agentPing']>(),
}
const getAccessToken = vi.fn(() => Promise.resolve('token'))
let statuses: LocalAgentStatuses
let agents: LocalAgents

/**
 * Without an argument there is no bridge, as in an ordinary browser.
 */
const newAgents = (bridge?: object) =>
  new LocalAgents(bridge, getAccessToken, (next) => {
    statuses = next
  })
const pass = (seconds: number) => vi.advanceTimersByTimeAsync(seconds * SECOND)
/**
 * Called bare it is a crash; `exit('')` is an end without an error, which brings no restart.
 */
const exit = (error: string | undefined = 'Exited with code 1: error: no model') =>
  agents.receive({ workspaceId: 'W', running: false, error })

beforeEach(() => {
  vi.useFakeTimers()
  // Takes away the results that a test set as well as the calls, so the defaults have to be given
  // after it.
  vi.resetAllMocks()
  for (const level of ['info', 'warn', 'error'] as const) vi.spyOn(console, level).mockReturnValue()
  getAccessToken.mockResolvedValue('token')
  host.agentStart.mockResolvedValue({ success: true })
  host.agentStatus.mockResolvedValue({ running: false })
  authState.setState({ activeAccountSessionId: 'ada' })
  statuses = new Map()
  agents = newAgents(host)
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

test('an agent that exits with an error shows it and is restarted after 5, 10 and 20 s', async () => {
  await agents.follow('W')
  expect(statuses.get('W')).toEqual({ status: 'running', error: null })
  // `follow` made the first start, so before the restart numbered n from 0 there were n + 1 calls
  // and after it n + 2. The delay doubles from 5 s and stays at 60 s.
  for (const [restarts, delay] of [5, 10, 20, 40, 60, 60].entries()) {
    exit()
    expect(statuses.get('W')).toEqual({ status: 'error', error: 'Exited with code 1: error: no model' })
    // One millisecond short of the delay, to show that the restart doesn't come early.
    await pass(delay - 0.001)
    expect(host.agentStart).toHaveBeenCalledTimes(restarts + 1)
    await pass(0.001)
    expect(host.agentStart).toHaveBeenCalledTimes(restarts + 2)
  }

  // After a minute of running the next exit counts as a first one and waits 5 s again. That makes
  // eight calls: the first start, six restarts and this one.
  await pass(60)
  exit()
  await pass(5)
  expect(host.agentStart).toHaveBeenCalledTimes(8)
})

test('starts that fail are repeated as well, until nobody is signed in', async () => {
  host.agentStart.mockResolvedValue({ success: false, error: 'No agent binary' })
  await agents.follow('W')
  expect(statuses.get('W')!.error).toBe('No agent binary')
  await pass(15)
  // The starts fall at 0, 5 and 15 s, as the second delay is 10 s. The next would follow 20 s
  // later, but following nobody cancels it.
  expect(host.agentStart).toHaveBeenCalledTimes(3)
  void agents.follow(null)
  await pass(600)
  expect(host.agentStart).toHaveBeenCalledTimes(3)
})

test('an agent that the host runs already is not started, and one that ended well stays stopped', async () => {
  host.agentStatus.mockResolvedValue({ running: true })
  await agents.follow('W')
  expect(statuses.get('W')!.status).toBe('running')
  exit('')
  agents.receive({ workspaceId: '*', running: false })
  await pass(600)
  expect([statuses.get('W')!.status, host.agentStart.mock.calls]).toEqual(['stopped', []])

  await agents.follow('W2')
  await agents.follow('W')
  // Going to another workspace and back asks for a start each time. Only the very first `follow`
  // asked the host what it runs already.
  expect(host.agentStart.mock.calls.map(([{ workspaceId }]) => workspaceId)).toEqual(['W2', 'W'])
  expect(host.agentStatus).toHaveBeenCalledOnce()
})

test('the host was asked last for the workspace on show, even while another one starts late', async () => {
  const lastAsked = () => host.agentStart.mock.lastCall?.[0].workspaceId
  await agents.follow('W')
  await agents.follow('W2')
  await agents.follow('W')
  // The return to `W` counts as a third start although its agent never exited: the host has to
  // hear last of the workspace on show.
  expect([lastAsked(), host.agentStart.mock.calls.length]).toEqual(['W', 3])
  exit()
  void agents.startAgent('W') // Waits for its turn.
  // The start of `W` is still waiting out its five seconds when the workspace changes. Once they
  // have passed, `W` must not be the last one the host was asked for.
  await agents.follow('W2')
  await pass(5)
  expect([lastAsked(), statuses.get('W2')!.status]).toEqual(['W2', 'running'])
})

test('the host hears of another account in the same workspace', async () => {
  await agents.follow('W')
  // The provider's effect does the same between two accounts. No time passes before the next
  // `follow`, so the new token reaches the host without the five seconds between starts.
  void agents.follow(null)
  getAccessToken.mockResolvedValue('other')
  await agents.follow('W')
  expect(host.agentStart.mock.calls.map(([{ authToken }]) => authToken)).toEqual(['token', 'other'])
})

describe('starts of one workspace', () => {
  test('are one while it lasts, and five seconds apart', async () => {
    // The second call joins the start under way and shares its result; its own address `rpc` never
    // reaches the host.
    const both = [agents.startAgent('W'), agents.startAgent('W', 'rpc')]
    expect(await Promise.all(both)).toEqual([true, true])
    expect(host.agentStart.mock.calls).toEqual([
      [{ workspaceId: 'W', authToken: 'token', account: 'ada', workspaceRpcAddr: undefined }],
    ])
    await pass(2)
    void agents.startAgent('W')
    // 2 + 2.999 s is one millisecond short of the five seconds since the last start.
    await pass(2.999)
    expect(host.agentStart).toHaveBeenCalledOnce()
    await pass(0.001)
    expect(host.agentStart).toHaveBeenCalledTimes(2)

    // With the clock set back an hour, the last start lies in the future. Waiting until five
    // seconds after it would never end here, as no timer is moved on.
    vi.setSystemTime(Date.now() - 3600 * SECOND)
    expect(await agents.startAgent('W')).toBe(true)
  })

  test.each([
    ['there is no token', () => getAccessToken.mockResolvedValue(''), 'Not authenticated'],
    [
      'nobody is signed in',
      () => getAccessToken.mockRejectedValue(new Error('Please log in.')),
      'Please log in.',
    ],
    [
      'the host gives no reason',
      () => host.agentStart.mockResolvedValue(undefined as never),
      'Failed to start agent',
    ],
    ['the bridge breaks', () => host.agentStart.mockRejectedValue('x'), 'Failed to start agent'],
  ])('fail with a sentence when %s', async (_case, prepare, error) => {
    prepare()
    // A failed start resolves to false instead of rejecting, and the reason is found in the
    // status. An answer without a reason and a thrown value that is no `Error` both give the
    // general sentence.
    expect(await agents.startAgent('W')).toBe(false)
    expect(statuses.get('W')).toEqual({ status: 'error', error })
  })
})

test('only a running agent is woken or stopped', async () => {
  expect(agents.sendPing('W', 'S')).toBe(false)
  await agents.startAgent('W')
  expect(agents.sendPing('W', 'S')).toBe(true)
  expect(host.agentPing.mock.calls).toEqual([['W', 'S']])
  // An empty reason is replaced by the general sentence. The failed stop doesn't bar another
  // attempt, which then succeeds.
  host.agentStop.mockResolvedValueOnce({ success: false, error: '' }).mockResolvedValueOnce({ success: true })
  expect([await agents.stopAgent('W'), statuses.get('W')!.error]).toEqual([false, 'Failed to stop agent'])
  expect([await agents.stopAgent('W'), statuses.get('W')!.status]).toEqual([true, 'stopped'])
})

test('in a browser there is no local agent', async () => {
  agents = newAgents()
  await agents.follow('W')
  // Merely following a workspace leaves no error in a browser; only the explicit start below
  // records one.
  expect(statuses.size).toBe(0)
  expect([await agents.startAgent('W'), await agents.stopAgent('W'), agents.sendPing('W', 'S')]).toEqual([
    false,
    false,
    false,
  ])
  expect(statuses.get('W')!.error).toBe('Local agent is only available in the desktop app')
})
