/*
 * Checks the tray from two sides: the menu template built directly from plain data, and a whole
 * tray on a test host. For the second, a page's bridge sends data, counts and switches, and clicks
 * on the tray or its items lead to the main window. The tests then compare labels, tooltip, badge,
 * windows and the host's own flags.
 */
import { expect, test } from 'vitest'

import type { Platform, TrayMenuData } from '../bridge'
import { findMenuItem } from '../runtime/testing'
import { pageBridge, testHost, testWindow } from '../testing'
import { createTrayController, registerTrayIpc } from './tray'
import { buildTrayMenuTemplate, truncateLabel } from './tray-menu'

/**
 * Registers the requests and then stores the controller on the host, in the same order as the real
 * start. The page behind the bridge is not the main window, which therefore doesn't exist until
 * something opens it.
 */
async function withTray(platform: Platform = 'linux') {
  const host = await testHost({ facts: { platform } })
  registerTrayIpc(host)
  host.trayController = createTrayController(host)
  const [tray] = host.runtime.trays
  return { host, tray: tray!, bridge: pageBridge(testWindow(host)) }
}

const labelsOf = (data: TrayMenuData) => {
  // No update callbacks are given, so the expected menus have no update item.
  const callbacks = { showMainWindow() {}, navigate() {}, quit() {} }
  return buildTrayMenuTemplate({ data, callbacks, update: null }).map(({ label, type }) => label ?? type)
}

test('without data the menu says so', () => {
  expect(labelsOf({ agents: [], projects: [] })).toEqual([
    'Recent Agents',
    'No recent agents',
    'separator',
    'Recent Projects',
    'No projects',
    'separator',
    'Open Orvel',
    'Settings',
    'Quit',
  ])
})

test('five of each are shown, and the rest is counted', () => {
  // The first title is empty to bring out the fallback label. Of twelve agents in total five are
  // shown, which leaves 7. The projects come without a total, so the seven sent count, which
  // leaves 2.
  const agents = Array.from({ length: 8 }, (_, index) => ({
    id: `a${index}`,
    projectId: 'p',
    title: index ? `Agent ${index}` : '',
  }))
  const projects = Array.from({ length: 7 }, (_, index) => ({ id: `p${index}`, name: `Project ${index}` }))
  const labels = labelsOf({ agents, projects, agentTotal: 12 })
  expect(labels.slice(1, 7)).toEqual([
    'Untitled agent',
    'Agent 1',
    'Agent 2',
    'Agent 3',
    'Agent 4',
    'View More (7)',
  ])
  expect(labels).toContain('View More (2)')
  expect(labelsOf({ agents: [], projects: [], agentTotal: 3 }).slice(1, 3)).toEqual([
    'No recent agents',
    'View More (3)',
  ])
})

test('long labels end in an ellipsis at 48 characters', () => {
  expect(truncateLabel(` ${'a'.repeat(48)} `)).toBe('a'.repeat(48))
  expect(truncateLabel('a'.repeat(60))).toBe(`${'a'.repeat(47)}…`)
  // Forty-six letters and two emoji make 50 units. A cut after 47 would split the first emoji in
  // half, so it is dropped whole and 46 letters remain before the ellipsis.
  expect(truncateLabel(`${'a'.repeat(46)}😀😀`)).toBe(`${'a'.repeat(46)}…`)
})

test('a row opens its thread in the main window, even where that has to be built', async () => {
  const { host, tray, bridge } = await withTray()
  const agents = [{ id: 't1', projectId: 'proj1', title: 'My agent' }]
  // The missing projects are deliberate: incomplete data from a page must not keep the agents out
  // of the menu.
  await bridge.setTrayMenuData({ agents, projects: undefined as never })
  findMenuItem(tray.menu, 'My agent')?.click?.()
  const window = host.runtime.windows().at(-1)
  // The new window loads once and directly on the thread's path, instead of opening elsewhere and
  // moving there.
  expect([window?.visible, window?.page.loads]).toEqual([true, ['http://localhost:3001#/p/proj1/t1']])

  window?.hide()
  findMenuItem(tray.menu, 'Settings')?.click?.()
  expect(window?.visible).toBe(true)
  // Now the window exists, so the path reaches its page as a message. It is the only one received,
  // since the first path was part of the address.
  expect(window?.page.mainFrame.received).toEqual([{ name: 'onAppNavigate', values: ['/settings/account'] }])
})

test.each([
  [3, 'Orvel (3 unread)', 3],
  [2.9, 'Orvel (2 unread)', 2],
  [-1, 'Orvel', 0],
  ['4', 'Orvel', 0],
  [undefined, 'Orvel', 0],
])('%o unread', async (count, toolTip, badge) => {
  const { host, tray, bridge } = await withTray()
  // Nine goes first so that the next value has something to replace. Otherwise the rows that
  // expect 0 would pass even if the host ignored "4" or undefined.
  await bridge.setTrayUnreadCount(9)
  await bridge.setTrayUnreadCount(count as number)
  expect([tray.toolTip, host.runtime.app.badgeCount]).toEqual([toolTip, badge])
})

test('a click shows the window, except on macOS, where it opens the menu', async () => {
  for (const platform of ['linux', 'darwin'] as const) {
    const { host, tray } = await withTray(platform)
    tray.emit('click')
    // On macOS the main window has still not been built after the click.
    expect(host.mainWindow.current() !== null).toBe(platform === 'linux')
  }
})

test('only a plain "false" turns a switch off', async () => {
  const { host, bridge } = await withTray()
  await bridge.setDesktopNotificationsEnabled(false)
  await bridge.setRendererVisible(false)
  expect([host.desktopNotificationsEnabled, host.rendererVisible]).toEqual([false, false])
  // Both switches are off at this point, so reading true afterwards proves that null and undefined
  // turn them on and are not merely ignored.
  await bridge.setDesktopNotificationsEnabled(null as never)
  await bridge.setRendererVisible(undefined as never)
  expect([host.desktopNotificationsEnabled, host.rendererVisible]).toEqual([true, true])
})
