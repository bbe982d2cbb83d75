/*
 * Sends requests through the page's bridge to a test host, so that each passes the registered
 * handler as in the application. The backend's address comes in as an environment variable, which
 * lets a test choose between a configured backend and none. The status test also replaces the
 * agents' side and the global `fetch`, to see what the handler passes to both.
 */
import { afterEach, expect, test, vi } from 'vitest'

import type { DesktopBridge } from '../bridge'
import { getApiBaseUrl } from '../settings'
import { pageBridge, testHost, testWindow } from '../testing'
import { registerProjectRequests } from './project-requests'

// The status test replaces the global `fetch`; without this the replacement would outlast it.
afterEach(() => void vi.unstubAllGlobals())

test.each([
  [{}, 'http://localhost:3001'],
  [{ ORVEL_API_BASE: ' https://work.example/api/ ' }, 'https://work.example'],
  [{ ORVEL_API_BASE: 'https://work.example/' }, 'https://work.example'],
  [{ ORVEL_API_BASE: '', VITE_ORVEL_API_HOST: 'https://built.example' }, 'https://built.example'],
  [{ ORVEL_API_BASE: '/api' }, ''],
])('with %j the packaged application calls %s', (env, base) => {
  expect(getApiBaseUrl({ isDev: false, env })).toBe(base)
  expect(getApiBaseUrl({ isDev: true, env })).toBe('http://localhost:3001')
})

/**
 * `isPackaged` makes the host heed the address in the environment. Pass `/api` for a host without
 * a backend, since that resolves to an empty base.
 */
async function asking(base: string) {
  const host = await testHost({ facts: { isPackaged: true }, env: { ORVEL_API_BASE: base } })
  registerProjectRequests(host)
  return { host, bridge: pageBridge(testWindow(host)) }
}
const session = { workspaceId: 'w1', projectId: 'p1', sessionId: 's1' }
const push = { ...session, branchName: 'work', authToken: 't' }

// Only part of the answer is compared, because the sync adds its three zero counts to the same
// error.
test.each<[string, (bridge: DesktopBridge) => Promise<unknown>]>([
  ['projectFilesSync', (bridge) => bridge.projectFilesSync({ ...session, authToken: 't' })],
  ['gitSessionPushBranch', (bridge) => bridge.gitSessionPushBranch(push)],
  ['gitSessionCheckoutRef', (bridge) => bridge.gitSessionCheckoutRef(push)],
])('%s needs a backend', async (_, ask) => {
  const { bridge } = await asking('/api')
  expect(await ask(bridge)).toMatchObject({ success: false, error: 'API base URL not configured' })
})

// A bad id rejects the promise instead of giving an answer with `success: false`, so the page
// meets it as an exception. Going up with `..` and an empty id both count as bad.
test.each<[string, (bridge: DesktopBridge) => Promise<unknown>]>([
  ['projectId', (bridge) => bridge.projectFilesRead({ workspaceId: 'w1', projectId: '../p1', path: 'a' })],
  ['sessionId', (bridge) => bridge.gitSessionDirtyDiff({ ...session, sessionId: '..' })],
  ['workspaceId', (bridge) => bridge.gitSessionStatus({ ...session, workspaceId: '' })],
])('a %s that could leave the workspace folder fails the request', async (kind, ask) => {
  const { bridge } = await asking('')
  await expect(ask(bridge)).rejects.toThrow(`invalid ${kind}`)
})

test('the git status is asked with credentials of the backend, and without them when it has none', async () => {
  const { host, bridge } = await asking('https://work.example')
  const requestGitSessionStatus = vi.fn(async () => ({ success: true }))
  // When the agents' side returns a promise, the handler doesn't count in a local worktree, so
  // this test needs no repository.
  host.localAgents = { stopAllLocalAgents() {}, requestGitSessionStatus }
  const backend = vi.fn(async () => Response.json({ authenticated_clone_url: ' https://git.example/r ' }))
  vi.stubGlobal('fetch', backend)

  await bridge.gitSessionStatus({ ...session, authToken: 't' })
  // The token is used for the credentials and goes no further, and the URL arrives without the
  // blanks that the backend sent around it.
  expect(requestGitSessionStatus).toHaveBeenLastCalledWith({
    ...session,
    authenticatedCloneUrl: 'https://git.example/r',
  })
  expect(backend).toHaveBeenCalledExactlyOnceWith(
    'https://work.example/api/projects/p1/git/local-clone-credentials',
    {
      method: 'POST',
      headers: { Authorization: 'Bearer t', 'X-Orvel-Company-Id': 'w1', Accept: 'application/json' },
      signal: expect.any(AbortSignal),
    },
  )

  // With a 503 there are no credentials. The request must still succeed, and the agents are then
  // asked with the bare session, without a URL. The answer comes back unchanged because no branch
  // can be counted here.
  backend.mockResolvedValueOnce(new Response('', { status: 503 }))
  expect(await bridge.gitSessionStatus({ ...session, authToken: 't' })).toEqual({ success: true })
  expect(requestGitSessionStatus).toHaveBeenLastCalledWith(session)
})
