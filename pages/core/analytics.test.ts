// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, it, vi } from 'vitest'

/**
 * Stands in for `fetch` and rejects each call, so the tests also show that a failed delivery stays
 * inside `send`: without its `catch` there, the rejection would go unhandled.
 */
const post = vi.fn((_url: string, _init: { body: string }) => Promise.reject(new Error('offline')))

/**
 * The settings have to be in place before the import, because the module looks at the collector's
 * address while it loads. Resetting the modules gives each test its own identity, queue and timer.
 */
async function open(settings: Record<string, string>) {
  for (const [name, value] of Object.entries(settings)) vi.stubEnv(`VITE_ORVEL_${name}`, value)
  vi.resetModules()
  return import('./analytics')
}

beforeEach(() => {
  vi.useFakeTimers({ now: 0 })
  vi.stubGlobal('fetch', post)
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllEnvs()
  vi.unstubAllGlobals()
  post.mockClear()
})

it('reports nothing unless the deployment names a collector', async () => {
  const { trackEvent } = await open({})
  trackEvent('project_created')
  await vi.runAllTimersAsync()
  expect(post).not.toHaveBeenCalled()
})

it('reports in batches, with the user and the workspace of its moment', async () => {
  const analytics = await open({ ANALYTICS_URL: 'https://collect.example', ANALYTICS_KEY: 'k' })
  analytics.identifyAnalyticsUser('ada', { email: 'a@x.org', name: 'Ada' })
  analytics.setAnalyticsWorkspace('acme')
  analytics.trackEvent('search_performed', { result_count: 3, has_results: true })
  analytics.setAnalyticsWorkspace(null)
  analytics.resetAnalyticsIdentity()
  analytics.trackAnalyticsPage('/login')
  await vi.runAllTimersAsync()
  expect(post).toHaveBeenCalledOnce()
  const { key, events } = JSON.parse(post.mock.calls[0]![1].body) as { key: string; events: object[] }
  expect(key).toBe('k')
  const at = expect.any(String) as string
  // The first two events are the `identify` and the `group`; clearing the workspace records
  // nothing. The tracked event keeps `ada` and `acme` although both were cleared before sending,
  // since `record` copies the identity at once.
  expect(events.slice(2)).toEqual([
    {
      type: 'track',
      name: 'search_performed',
      properties: { result_count: 3, has_results: true },
      userId: 'ada',
      workspaceId: 'acme',
      at,
    },
    { type: 'page', name: '/login', properties: {}, at },
  ])
})
