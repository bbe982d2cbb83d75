// @vitest-environment happy-dom
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'

const post = vi.fn((_url: string, _init: { body: string }) => Promise.reject(new Error('offline')))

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

describe('what the product reports', () => {
  it('is nothing unless the deployment names a collector', async () => {
    const { trackEvent } = await open({})
    trackEvent('project_created')
    await vi.runAllTimersAsync()
    expect(post).not.toHaveBeenCalled()
  })

  it('travels in batches, with the user and the workspace of its moment', async () => {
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
})

describe('the conversion tag', () => {
  const settings = { CONVERSION_TAG_URL: 'https://tag.example/t.js', CONVERSION_TAG_FUNCTION: 'tagOfTest' }
  it.each([
    ['a browser', settings, undefined, [settings.CONVERSION_TAG_URL]],
    ['a browser without settings', {}, undefined, []],
    ['the desktop', settings, {}, []],
  ])('loads in %s as configured', async (_, settings, bridge, expected) => {
    vi.stubGlobal('desktopBridge', bridge)
    const added: string[] = []
    const append = vi.spyOn(document.head, 'append').mockImplementation((script) => {
      added.push((script as HTMLScriptElement).src)
    })
    const { loadConversionTag } = await open(settings)
    loadConversionTag()
    expect(added).toEqual(expected)
    append.mockRestore()
  })

  it('hears of a sign-up, and its faults stay its own', async () => {
    const { trackSignUp } = await open(settings)
    expect(() => trackSignUp({ method: 'password' })).not.toThrow()
    const tag = vi.fn(() => {
      throw new Error('blocked')
    })
    vi.stubGlobal('tagOfTest', tag)
    expect(() => trackSignUp({ method: 'password' })).not.toThrow()
    expect(tag).toHaveBeenCalledWith('event', 'sign_up', { method: 'password' })
  })
})
