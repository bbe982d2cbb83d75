/*
 * Installs the application menu on a test host and reads it back from the runtime, so the tests
 * see what the system would be given. They compare the order of items by platform, the shortcuts,
 * the developer items and what a click sends to the page.
 */
import { expect, test } from 'vitest'

import { installAppMenu } from './app-menu'
import type { Platform } from '../bridge'
import type { MenuItem } from '../runtime/runtime'
import { findMenuItem } from '../runtime/testing'
import { pageBridge, testHost } from '../testing'

/**
 * The menu is the one installed at this moment; a later installation would not show in it. A click
 * on a label that doesn't exist does nothing, so the test has to check the effect.
 */
async function menuOn(platform: Platform, { isPackaged = true, env = {} } = {}) {
  const host = await testHost({ facts: { platform, isPackaged }, env })
  installAppMenu(host)
  const { menu } = host.runtime.app
  return { host, menu, click: (label: string) => findMenuItem(menu, label)?.click?.() }
}

/**
 * Items without a label show their role or type instead, which lets separators and system items be
 * compared in order too.
 */
const labels = (menu: MenuItem[] = []) => menu.map(({ label, role, type }) => label ?? role ?? type)

test('macOS has the application menu, and the others find its items in File and Help', async () => {
  const mac = (await menuOn('darwin')).menu
  expect(labels(mac)).toEqual(['Orvel', 'File', 'Edit', 'View', 'Go', 'windowMenu', 'Help'])
  expect(labels(mac[0]?.submenu).slice(0, 2)).toEqual(['About Orvel', 'Check for Updates…'])

  const linux = (await menuOn('linux')).menu
  expect(labels(linux)).toEqual(['File', 'Edit', 'View', 'Go', 'windowMenu', 'Help'])
  expect(labels(linux[0]?.submenu).slice(-3)).toEqual(['Settings', 'separator', 'Quit'])
  expect(labels(linux.at(-1)?.submenu).slice(-2)).toEqual(['About Orvel', 'Check for Updates…'])
})

test('destinations have a number each, and two shortcuts are shown but left to the pages', async () => {
  const { menu } = await menuOn('linux')
  expect(findMenuItem(menu, 'Go')?.submenu?.map(({ label, accelerator }) => [label, accelerator])).toEqual([
    ['Home', 'CmdOrCtrl+1'],
    ['Notifications', 'CmdOrCtrl+2'],
    ['Flows', 'CmdOrCtrl+3'],
    ['Schedules', 'CmdOrCtrl+4'],
    ['Skills', 'CmdOrCtrl+5'],
    ['Integrations', 'CmdOrCtrl+6'],
  ])
  // Looks one level deep, which is as deep as the template goes. The default covers menus given by
  // role alone, such as windowMenu.
  const unclaimed = menu.flatMap(({ submenu = [] }) =>
    submenu.filter(({ registerAccelerator }) => registerAccelerator === false),
  )
  expect(labels(unclaimed)).toEqual(['Search…', 'Toggle Sidebar'])
})

test.each([
  [{}, ['reload']],
  [{ env: { ORVEL_DEVTOOLS: '1' } }, ['reload', 'forceReload', 'toggleDevTools']],
  [{ isPackaged: false }, ['reload', 'forceReload', 'toggleDevTools']],
])('with %o the view menu ends in %o', async (run, expected) => {
  const view = findMenuItem((await menuOn('linux', run)).menu, 'View')?.submenu
  // Compares from reload to the very end, so an item too many fails as well as a missing one.
  expect(labels(view).slice(labels(view).indexOf('reload'))).toEqual(expected)
})

test('a command shows the window before it arrives, and a destination leaves it hidden', async () => {
  const { host, click } = await menuOn('linux')
  host.mainWindow.createWindow()
  const [window] = host.runtime.windows()
  const heard: unknown[] = []
  const bridge = pageBridge(window!)
  // Each listener notes whether the window was visible when the message arrived. The destination
  // has to be clicked first: a command shows the window, and the destination would then read true
  // as well.
  bridge.onAppNavigate((path) => heard.push([path, window!.visible]))
  bridge.onAppCommand((command) => heard.push([command, window!.visible]))
  click('Skills')
  click('Toggle Browser')
  expect(heard).toEqual([
    ['/skills', false],
    ['toggle-browser', true],
  ])
})
