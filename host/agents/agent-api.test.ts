import { afterEach, beforeEach, expect, test, vi } from 'vitest'

import { createAgentApi } from './agent-api'

const backend = vi.fn<typeof fetch>()
const log = vi.fn()
beforeEach(() => {
  vi.stubGlobal('fetch', backend)
  // Both levels go to one mock, so the tests see all lines in the order they were written.
  for (const level of ['warn', 'error'] as const) vi.spyOn(console, level).mockImplementation(log)
})
afterEach(() => {
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
  // The two mocks are shared by all tests, so answers and calls left from one would count in the
  // next.
  vi.resetAllMocks()
})

const agentApi = (base = 'https://work.example') =>
  createAgentApi({ isDev: false, env: { ORVEL_API_BASE: base } })

test('the configuration is asked for as protocol 2', async () => {
  backend.mockResolvedValueOnce(Response.json({ workspace_token: 'W' }))
  // Only the token is required; the missing key and its expiry become empty strings.
  expect(await agentApi().fetchAgentConfig('user', 'company')).toEqual({
    workspaceToken: 'W',
    litellmKey: '',
    litellmKeyExpiresAt: '',
  })
  expect(backend).toHaveBeenCalledExactlyOnceWith('https://work.example/api/agent/config', {
    headers: {
      Authorization: 'Bearer user',
      'Content-Type': 'application/json',
      'X-Orvel-Company-Id': 'company',
      'X-Orvel-Agent-Protocol': '2',
    },
    signal: expect.any(AbortSignal),
  })
})

test.each([
  [Response.json({ error: 'no seat' }, { status: 403 }), 'Failed to fetch agent config: 403 no seat'],
  [
    new Response('<html>', { status: 502, statusText: 'Bad Gateway' }),
    'Failed to fetch agent config: 502 Bad Gateway',
  ],
  [Response.json({ workspace_token: '' }), 'No workspace_token in response'],
  [Response.json(null), 'No workspace_token in response'],
])('a bad configuration fails with its reason (%#)', async (response, message) => {
  backend.mockResolvedValueOnce(response)
  await expect(agentApi().fetchAgentConfig('user', 'company')).rejects.toThrow(message)
})

test('heartbeats never fail, and tell the log what went wrong', async () => {
  const api = agentApi()
  const gone = () => new Response(null, { status: 404, statusText: 'Not Found' })
  // Makes a new Response for each call, because a body can be read only once.
  backend.mockImplementation(async () => gone())
  await api.postAgentHeartbeat('user', 'company')
  await api.deleteAgentHeartbeat('user', 'company')
  backend.mockRejectedValue(new Error('offline'))
  await api.postAgentHeartbeat('user', 'company')
  await api.deleteAgentHeartbeat('user', 'company')
  // Four calls leave three lines: a 404 on deleting is no news and isn't logged.
  expect(log.mock.calls.flat()).toEqual([
    '[agent] heartbeat returned 404 Not Found',
    '[agent] heartbeat fetch failed: offline',
    '[agent] heartbeat delete failed: offline',
  ])
})

test('without a backend nothing is asked', async () => {
  // A base that is only a path counts as none, since the host has no page to resolve it against.
  const api = agentApi('/api')
  await expect(api.fetchAgentConfig('user', 'company')).rejects.toThrow('API base URL not configured')
  await api.postAgentHeartbeat('user', 'company')
  await api.deleteAgentHeartbeat('user', 'company')
  expect(backend).not.toHaveBeenCalled()
  // Only the skipped POST is logged; the DELETE returns silently.
  expect(log.mock.calls.flat()).toEqual(['[agent] heartbeat skipped: API base URL not configured'])
})
