// @vitest-environment happy-dom
import type { AgentStatusChange, DesktopBridge } from '@host/bridge'
import { act, cleanup, renderHook } from '@testing-library/react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { getPageAccessToken } from '../accounts/auth-state'
import { LocalAgentProvider, useLocalAgent } from './local-agent-provider'
import { stopLocalAgents } from './stop-local-agents'

// `getPageAccessToken` becomes a mock, which gets its token anew before each test.
vi.mock('../accounts/auth-state')

const MINUTE = 60_000
/**
 * Set once the provider has subscribed; calling it plays an announcement of the host.
 */
let push: (change: AgentStatusChange) => void
const removeListener = vi.fn()
/**
 * The host reports a running agent, so following the workspace needs no start. A test that sees
 * `agentStart` called has seen a restart or a mistake.
 */
const host = {
  agentStatus: vi.fn(() => Promise.resolve({ running: true })),
  agentStart: vi.fn(() => Promise.resolve({ success: true })),
  agentSetAuthToken: vi.fn(),
  agentStop: vi.fn(),
  onAgentStatus: (listener: typeof push) => {
    push = listener
    return removeListener
  },
}
const pass = (milliseconds: number) => act(() => vi.advanceTimersByTimeAsync(milliseconds))

/**
 * Read by the wrapper at each render, so a test changes it and then calls `rerender`.
 */
let signedIn = true
const show = () =>
  renderHook(useLocalAgent, {
    wrapper: ({ children }) => (
      <LocalAgentProvider activeWorkspaceId="W" isAuthenticated={signedIn}>
        {children}
      </LocalAgentProvider>
    ),
  })

beforeEach(() => {
  vi.useFakeTimers()
  vi.spyOn(console, 'info').mockReturnValue()
  vi.mocked(getPageAccessToken).mockResolvedValue('T')
  globalThis.desktopBridge = host as unknown as DesktopBridge
  signedIn = true
})
afterEach(() => {
  cleanup()
  vi.useRealTimers()
  // Clears the recorded calls but keeps the implementations of `host`, which are given only once
  // above.
  vi.clearAllMocks()
  globalThis.desktopBridge = undefined
})

test.each([
  ['a call', '#/jam/dms/d1'],
  ['a link to a call', '#/j/token?company=W'],
])('the window of %s starts no agent, and leaves those of the main window alone', async (_, hash) => {
  // The hash has to be set before the provider mounts, as it reads its bridge once, in the initial
  // state.
  location.hash = hash
  show()
  stopLocalAgents(['W'])
  await pass(MINUTE)
  location.hash = ''
  for (const asked of [host.agentStatus, host.agentStart, host.agentStop, host.agentSetAuthToken])
    expect(asked).not.toHaveBeenCalled()
})

test('a screen follows the active workspace’s agent', async () => {
  const { result, unmount } = show()
  // Until the host has answered, the workspace has no entry in the map and `STOPPED` stands in for
  // it.
  expect(result.current).toMatchObject({ status: 'stopped', error: null, isDesktopEnv: true })
  await pass(0)
  expect(result.current.status).toBe('running')
  act(() => push({ workspaceId: 'W', running: false, error: 'Exited with code 1: error: no model' }))
  // The news of another workspace goes under that one's own id and must not replace the error on
  // show.
  act(() => push({ workspaceId: 'W2', running: true }))
  expect(result.current).toMatchObject({ status: 'error', error: 'Exited with code 1: error: no model' })
  unmount()
  expect(removeListener).toHaveBeenCalledOnce()
  // The agent had exited with an error, which would bring a restart after some seconds. Unmounting
  // follows no workspace any more, so none comes.
  await pass(MINUTE)
  expect(host.agentStart).not.toHaveBeenCalled()
})

test('the host gets a fresh token at once and every five minutes, while somebody is signed in', async () => {
  const warned = vi.spyOn(console, 'warn').mockReturnValue()
  const { rerender } = show()
  await pass(0)
  vi.mocked(getPageAccessToken).mockRejectedValueOnce(new Error('no'))
  await pass(10 * MINUTE)
  // Tokens are due at 0, 5 and 10 minutes. The one at 5 minutes fails and only warns, so the host
  // gets two and the interval goes on.
  expect(host.agentSetAuthToken.mock.calls).toEqual([['T'], ['T']])
  expect(warned).toHaveBeenCalledOnce()
  signedIn = false
  rerender()
  await pass(10 * MINUTE)
  // Signing out ends the interval: ten more minutes add no call.
  expect(host.agentSetAuthToken).toHaveBeenCalledTimes(2)
  warned.mockRestore()
})

test('in a browser there is none, and outside the provider no answer', () => {
  globalThis.desktopBridge = undefined
  expect(show().result.current).toMatchObject({ status: 'stopped', isDesktopEnv: false })
  // React reports an error thrown while rendering to the console, which would clutter the output
  // of a test that expects it.
  vi.spyOn(console, 'error').mockReturnValue()
  expect(() => renderHook(useLocalAgent)).toThrow('useLocalAgent must be used within a LocalAgentProvider')
  vi.mocked(console.error).mockRestore()
})
