/*
 * Checks whom the bridge serves and to whom it pushes, on a test host whose frames can change
 * their address or vanish. Each trust test registers one request and one notice through `served`,
 * then speaks as a frame of the page. A refused request shows as a rejected promise; a refused
 * notice shows only in a handler that was not called.
 */
import { afterEach, expect, test, vi } from 'vitest'

import { TestFrame } from './runtime/testing'
import { testHost, testWindow } from './testing'

/**
 * Silences the warnings but records them. They are cleared after each test, so that `lastCall`
 * can't come from an earlier one.
 */
const warn = vi.spyOn(console, 'warn').mockReturnValue()
afterEach(() => warn.mockClear())

async function served(isPackaged: boolean) {
  const host = await testHost({ facts: { isPackaged } })
  const noticed = vi.fn()
  host.bridge.trustedHandle('takeDeepLink', () => 'the answer')
  host.bridge.trustedOn('agentPing', (_, ...ids) => noticed(...ids))
  return { page: testWindow(host).page, noticed }
}

test('a page of the application is served; a frame in it that shows an outside page is not', async () => {
  const { page, noticed } = await served(true)
  const outside = new TestFrame(page, 'https://outside.example/')

  expect(await page.mainFrame.invoke('takeDeepLink')).toBe('the answer')
  await expect(outside.invoke('takeDeepLink')).rejects.toThrow(/^untrusted sender for takeDeepLink$/)
  expect(warn.mock.lastCall).toEqual(['[ipc] rejected takeDeepLink from https://outside.example/…'])

  // A notice has no answer to look at. The same notice from the main frame then proves that the
  // handler was registered at all.
  outside.notify('agentPing', 'w1', 's1')
  expect(noticed).not.toHaveBeenCalled()
  page.mainFrame.notify('agentPing', 'w1', 's1')
  expect(noticed).toHaveBeenCalledWith('w1', 's1')
})

test('the frame is judged at each request', async () => {
  const { page } = await served(true)
  // The handlers are already in place and the frame was a good one until now, so a verdict kept
  // from earlier would let it through.
  page.mainFrame.url = 'https://outside.example/'
  await expect(page.mainFrame.invoke('takeDeepLink')).rejects.toThrow('untrusted sender')
  page.mainFrame.gone = true
  await expect(page.mainFrame.invoke('takeDeepLink')).rejects.toThrow('untrusted sender')
  expect(warn.mock.lastCall).toEqual(['[ipc] rejected takeDeepLink from (gone)'])
})

test('the development server counts in development runs alone', async () => {
  const ask = async (isPackaged: boolean) => {
    const { page } = await served(isPackaged)
    // One address for both runs: only `isPackaged`, from which the host derives `isDev`, decides.
    page.mainFrame.url = 'http://localhost:3001/#/login'
    return page.mainFrame.invoke('takeDeepLink')
  }
  expect(await ask(false)).toBe('the answer')
  await expect(ask(true)).rejects.toThrow('untrusted sender')
})

test('a push skips a window that is gone', async () => {
  const host = await testHost()
  const [gone, alive] = [testWindow(host), testWindow(host)]
  gone.close()
  host.bridge.push(gone, 'onAppNavigate', '/flows')
  host.bridge.push(alive, 'onAppNavigate', '/flows')
  expect(gone.page.mainFrame.received).toEqual([])
  expect(alive.page.mainFrame.received).toEqual([{ name: 'onAppNavigate', values: ['/flows'] }])
})
