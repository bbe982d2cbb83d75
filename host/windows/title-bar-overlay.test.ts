/*
 * Checks that colours sent by the main window's page reach its buttons, and that those from
 * another window's page change nothing.
 */
import { expect, test } from 'vitest'

import { pageBridge, testHost, testWindow } from '../testing'
import { registerTitleBarOverlay } from './title-bar-overlay'

test('the main window on Windows takes the valid colours for its buttons', async () => {
  const host = await testHost({ facts: { platform: 'win32' } })
  registerTitleBarOverlay(host)
  host.mainWindow.createWindow()
  const [main] = host.runtime.windows()
  if (!main) throw new Error('no main window')
  const other = testWindow(host)

  await pageBridge(other).setTitleBarOverlay({ color: '#ffffff', symbolColor: '#000000' })
  // Three digits fail the six-digit pattern, so the background stays "#09090b" while the
  // mixed-case symbol colour is taken.
  await pageBridge(main).setTitleBarOverlay({ color: '#fff', symbolColor: '#A0b1C2' })
  expect(main.titleBarOverlay).toEqual({ color: '#09090b', symbolColor: '#A0b1C2', height: 40 })
  expect(other.titleBarOverlay).toEqual({})
})
