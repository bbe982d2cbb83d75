/*
 * Runs the page's bridge and the host's bridge against each other through a test window, so names,
 * arguments and answers cross both halves. The tests cover the three kinds of member, the removal
 * of callbacks and the cleaning of notification ids.
 */
import { expect, test, vi } from 'vitest'

import { pageBridge, testHost, testWindow } from './testing'

// The page's bridge logs each ping; this keeps the test output quiet.
vi.spyOn(console, 'log').mockReturnValue()

test('a page reads, asks and tells through one object, groups included', async () => {
  const host = await testHost({ facts: { platform: 'win32' } })
  const told = vi.fn()
  host.bridge.trustedHandle('updater.getState', () => null)
  // Returns the token as the error, which proves that the argument arrived.
  host.bridge.trustedHandle('agentSetAuthToken', (_, token) => ({ success: false, error: token }))
  host.bridge.trustedOn('agentPing', (_, ...ids) => told(...ids))
  const bridge = pageBridge(testWindow(host))

  expect(bridge.platform).toBe('win32')
  expect(bridge.versions).toEqual(host.runtime.facts.versions)
  expect(await bridge.updater.getState()).toBeNull()
  expect(await bridge.agentSetAuthToken('t')).toEqual({ success: false, error: 't' })
  expect(bridge.agentPing('w1', 's1')).toBeUndefined()
  expect(told).toHaveBeenCalledWith('w1', 's1')
})

test('each callback gets the values of every push until it alone is removed', async () => {
  const host = await testHost()
  const window = testWindow(host)
  const bridge = pageBridge(window)
  const [first, second] = [vi.fn(), vi.fn()]
  const removeFirst = bridge.onJamCallWindowClosed(first)
  bridge.onJamCallWindowClosed(second)

  host.bridge.push(window, 'onJamCallWindowClosed', 'dm', 'd1')
  removeFirst()
  // The repeated removal must not take the second callback with it.
  removeFirst()
  host.bridge.push(window, 'onJamCallWindowClosed', 'topic', 't1')
  expect(first.mock.calls).toEqual([['dm', 'd1']])
  expect(second.mock.calls).toEqual([
    ['dm', 'd1'],
    ['topic', 't1'],
  ])
})

// Anything but a non-empty string must arrive as undefined, and the callback must still run.
test.each([
  ['n1', 'n1'],
  ['', undefined],
  [null, undefined],
])('a click on the notification %j reaches the pages as %j', async (sent, received) => {
  const host = await testHost()
  const window = testWindow(host)
  const clicked = vi.fn()
  pageBridge(window).onNotificationClick(clicked)
  window.page.send('onNotificationClick', sent)
  expect(clicked).toHaveBeenCalledExactlyOnceWith(received)
})
