/*
 * Runs the notification handlers against a test host, calling them through a page's bridge as a
 * page would. The runtime records the notifications it was asked for and the windows it opened,
 * and each page frame records what was pushed to it; the tests read those records. Clicks are
 * played by emitting the event on a recorded notification.
 */
import { beforeEach, expect, test, vi } from 'vitest'

import { openInboxNotification, registerNotifications } from './notifications'
import { pageBridge, testHost, testWindow } from '../testing'

const warn = vi.spyOn(console, 'warn').mockReturnValue()
vi.spyOn(console, 'log').mockReturnValue()
// Forgets earlier warnings but keeps the console silenced, so toHaveBeenCalledOnce below counts
// those of one test.
beforeEach(() => warn.mockClear())

async function notifying() {
  const host = await testHost()
  registerNotifications(host)
  return { host, bridge: pageBridge(testWindow(host)) }
}

test('a click brings the main window forward and tells its pages, without an id', async () => {
  const { host, bridge } = await notifying()
  await bridge.showNotification({ title: 'Mira', body: 'Lunch?' })
  const [notification] = host.runtime.notifications
  expect(notification?.shown).toBe(true)
  expect(notification?.options).toMatchObject({ title: 'Mira', body: 'Lunch?' })

  // Hidden first, so that the visible window below can only be the work of the click.
  host.mainWindow.createWindow().hide()
  notification?.emit('click')
  const window = host.runtime.windows().at(-1)
  expect(window?.visible).toBe(true)
  expect(window?.page.mainFrame.received).toEqual([{ name: 'onNotificationClick', values: [] }])
})

test('an icon that did not load is left out', async () => {
  const { host, bridge } = await notifying()
  host.runtime.canLoadImage = () => false
  await bridge.showNotification({ title: 'Mira', body: 'Lunch?' })
  expect(host.runtime.notifications[0]?.options).not.toHaveProperty('icon')
})

test('where the system has none, the page is told and nothing fails', async () => {
  const { host, bridge } = await notifying()
  // Support is asked for on every call, so switching it off after registration still takes effect.
  host.runtime.system.supportsNotifications = false
  expect(await bridge.ensureNotificationPermission()).toEqual({ supported: false })
  await bridge.showNotification({ title: 'Mira', body: 'Lunch?' })
  expect(host.runtime.notifications).toEqual([])
  expect(warn).toHaveBeenCalledOnce()
})

test('a notification of the inbox opens its page, in a new window when there is none', async () => {
  const { host } = await notifying()
  openInboxNotification(host, 'n1')
  const window = host.runtime.windows().at(-1)
  expect(window?.page.getURL()).toMatch(/#\/notifications\/n1$/)
  // The window from the first call exists now, so the id is pushed to its page instead of being
  // put into a route.
  openInboxNotification(host, 'n2')
  expect(window?.page.mainFrame.received).toEqual([{ name: 'onNotificationClick', values: ['n2'] }])
})
