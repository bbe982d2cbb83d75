/*
 * Follows the main window through its life on a test host: built, painted, closed, shown again and
 * steered from outside. The pages' side is read from what the test window recorded, its loads and
 * the messages received.
 */
import { expect, test, vi } from 'vitest'

import { testHost } from '../testing'

vi.spyOn(console, 'log').mockReturnValue()

test('the main window is built once, appears with its first paint and hides instead of closing', async () => {
  const host = await testHost({ facts: { isPackaged: true } })
  const window = host.mainWindow.createWindow()
  expect(host.mainWindow.createWindow()).toBe(window)
  const [shown] = host.runtime.windows()
  expect(host.runtime.windows()).toHaveLength(1)
  expect(shown?.visible).toBe(false)
  shown?.emit('ready-to-show')
  expect(shown?.visible).toBe(true)

  // The host is not quitting, so the close is prevented and the window only hides.
  window.close()
  expect([window.isDestroyed(), window.isVisible()]).toEqual([false, false])
  host.mainWindow.showMainWindow()
  expect(window.isVisible()).toBe(true)
  // A single load in all: hiding and showing again keeps the page as it was.
  expect(shown?.page.loads).toEqual(['orvel://localhost/index.html'])

  // With this flag set the close goes through, and the control forgets the window.
  host.isQuitting = true
  window.close()
  expect(host.mainWindow.current()).toBeNull()
})

test('a path reaches the pages, also when their window has to be built first', async () => {
  const host = await testHost({ facts: { isPackaged: true } })
  // With no window yet, the path travels in the hash of the first load, so it is absent from the
  // messages below.
  host.mainWindow.navigateMainWindow('/settings/account')
  const [window] = host.runtime.windows()
  expect(window?.page.loads).toEqual(['orvel://localhost/index.html#/settings/account'])
  expect(window?.visible).toBe(true)

  window?.hide()
  // A path alone leaves a hidden window hidden, whereas a command brings it forward.
  host.mainWindow.navigateMainWindow('/flows')
  expect(window?.visible).toBe(false)
  host.mainWindow.sendAppCommand('search')
  expect(window?.visible).toBe(true)
  expect(window?.page.mainFrame.received).toEqual([
    { name: 'onAppNavigate', values: ['/flows'] },
    { name: 'onAppCommand', values: ['search'] },
  ])
})

test.each([
  ['darwin', 'hiddenInset', undefined],
  ['win32', 'hidden', { color: '#09090b', symbolColor: '#fafafa', height: 40 }],
  ['linux', undefined, undefined],
] as const)('on %s the title bar is %s', async (platform, titleBarStyle, titleBarOverlay) => {
  const host = await testHost({ facts: { platform } })
  host.mainWindow.createWindow()
  const options = host.runtime.windows()[0]?.options
  expect([options?.titleBarStyle, options?.titleBarOverlay]).toEqual([titleBarStyle, titleBarOverlay])
})
