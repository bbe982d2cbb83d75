/*
 * Plays calls through on a test host: page bridges stand for the pages, and window methods and
 * emitted events for the user and the system. Every test gets a host of its own from calling(),
 * and those about the mini window go on through inCall(), which leaves a shown call window and a
 * painted but hidden mini window. Only the timeout functions are faked, so the blur delay passes
 * when a test moves the clock, while awaited bridge calls settle as usual.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'

import type { JamMiniState } from '../bridge'
import { registerCallWindows } from './call-windows'
import { JAM_MINI_BLUR_DEBOUNCE_MS } from './jam-mini-window'
import { pageBridge, testHost, testWindow, type TestHost } from '../testing'

const warn = vi.spyOn(console, 'warn').mockReturnValue()
const log = vi.spyOn(console, 'log').mockReturnValue()
beforeEach(() => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  warn.mockClear()
})
afterEach(() => void vi.useRealTimers())

async function calling() {
  const host = await testHost()
  registerCallWindows(host)
  return host
}

/**
 * One field is enough: the host keeps the state and passes it on without reading into it.
 */
const state = { selfName: 'Yara' } as JamMiniState
const waitOutBlur = () => vi.advanceTimersByTime(JAM_MINI_BLUR_DEBOUNCE_MS)

/** A window in a call, in front of the user, with its mini window ready behind it. */
async function inCall(host: TestHost) {
  const window = testWindow(host)
  const bridge = pageBridge(window)
  const visibility: boolean[] = []
  bridge.onJamMiniVisibilityChanged((visible) => visibility.push(visible))
  window.show()
  await bridge.jamMiniRegister()
  // Registering builds the mini window at once, ahead of any blur, so it is the newest window of
  // the host.
  const mini = host.runtime.windows().at(-1)!
  // Painting does not show it yet: a mini window appears on its first paint only if a blur has
  // already asked for it.
  mini.emit('ready-to-show')
  return { window, bridge, visibility, mini, miniBridge: pageBridge(mini) }
}

test('one window a call, whose closing the main window hears of', async () => {
  const host = await calling()
  host.mainWindow.createWindow()
  const bridge = pageBridge(host.runtime.windows()[0]!)
  const closed = vi.fn()
  bridge.onJamCallWindowClosed(closed)

  // An empty id opens nothing, which is why the main window and two calls are all there is below.
  await bridge.openJamCallWindow('dm', '')
  await bridge.openJamCallWindow('dm', 'd1')
  await bridge.openJamCallWindow('topic', 'd1')
  const [, first, second] = host.runtime.windows()
  // Both are shown without taking the focus, since a ringing call must not interrupt typing
  // elsewhere.
  expect([first, second].map((window) => [window?.visible, window?.focused])).toEqual([
    [true, false],
    [true, false],
  ])
  // The same id under another anchor type is another route, and so another window.
  expect([first, second].map((window) => window?.page.getURL().split('#')[1])).toEqual([
    '/jam/dms/d1/call',
    '/jam/topics/d1/call',
  ])
  // The place becomes the query of the route and part of the key, so this opens a further window
  // beside the plain d1 call.
  await bridge.openJamCallWindow('dm', 'd1', 'account=you')
  expect(host.runtime.windows().at(-1)?.page.getURL().split('#')[1]).toBe('/jam/dms/d1/call?account=you')
  await bridge.closeJamCallWindow('dm', 'd1', 'account=you')
  // Closing that window was also reported as dm and d1, because the notice leaves out the place;
  // without clearing, the count below would include it.
  closed.mockClear()
  first!.minimized = true
  // The route is still in the map, so the window is restored and focused and the number of windows
  // stays at three.
  await bridge.openJamCallWindow('dm', 'd1')
  expect([first?.minimized, first?.focused, host.runtime.windows().length]).toEqual([false, true, 3])

  await bridge.closeJamCallWindow('dm', 'd1')
  expect(closed.mock.calls).toEqual([['dm', 'd1']])
  // Closing removed the route from the map, so this builds a new window: main, topic and the new
  // call make three again.
  await bridge.openJamCallWindow('dm', 'd1')
  expect(host.runtime.windows()).toHaveLength(3)
})

test('the mini window shows while its call window is out of focus, after a moment', async () => {
  const { window, visibility, mini } = await inCall(await calling())
  expect([mini.visible, mini.alwaysOnTop, mini.onAllWorkspaces]).toEqual([false, 'screen-saver', true])
  // The offsets are size plus margin, 360 + 16 = 376 and 520 + 16 = 536, measured from the right
  // and bottom edges of the work area at 1920 and 1040.
  expect(mini.options).toMatchObject({ x: 1920 - 376, y: 1040 - 536, frame: false, skipTaskbar: true })

  window.blur()
  // One millisecond short of the delay the timer is still pending; the focus cancels it, so
  // waiting out a whole delay afterwards shows nothing.
  vi.advanceTimersByTime(JAM_MINI_BLUR_DEBOUNCE_MS - 1)
  window.focus()
  waitOutBlur()
  expect(mini.visible).toBe(false)

  // The focus above already reported false, as each focus does, even when the mini window was
  // hidden anyway.
  visibility.length = 0
  window.blur()
  waitOutBlur()
  expect([mini.visible, mini.focused]).toEqual([true, false])
  window.focus()
  expect([mini.visible, visibility]).toEqual([false, [true, false]])
})

test('once dismissed it stays away until the call window has been focused', async () => {
  const { window, mini, miniBridge } = await inCall(await calling())
  window.blur()
  waitOutBlur()
  await miniBridge.jamMiniDismiss()
  // The call window has had no focus since the dismissal, so the flag still stands when this
  // blur's timer fires.
  window.emit('blur')
  waitOutBlur()
  expect(mini.visible).toBe(false)

  // Restoring focuses the call window, and it is that focus which lifts the dismissal for the next
  // blur.
  await miniBridge.jamMiniRestore()
  expect(window.focused).toBe(true)
  window.blur()
  waitOutBlur()
  expect(mini.visible).toBe(true)
})

test('its page starts with the newest of all that was pushed, and then hears the rest', async () => {
  const host = await calling()
  const { bridge, miniBridge } = await inCall(host)
  const images = [{ id: 'i', name: 'Beach', dataUrl: 'data:,' }]
  expect(await miniBridge.jamMiniReady()).toEqual({ state: null, images: [], frames: {} })
  bridge.jamMiniPushState(state)
  bridge.jamMiniPushBgImages(images)
  // Frames are kept one per participant: the second of u1 replaces the first, while u2 has an
  // entry of its own.
  bridge.jamMiniPushFrame('u1', Uint8Array.of(1))
  bridge.jamMiniPushFrame('u1', Uint8Array.of(2))
  bridge.jamMiniPushFrame('u2', Uint8Array.of(3))
  const frames = { u1: Uint8Array.of(2), u2: Uint8Array.of(3) }
  expect(await miniBridge.jamMiniReady()).toEqual({ state, images, frames })
  // The call window's page is nobody's mini window, so it gets null instead of its own state.
  expect(await bridge.jamMiniReady()).toBeNull()

  const heard = vi.fn()
  miniBridge.onJamMiniFrame(heard)
  bridge.jamMiniPushFrame('u2', Uint8Array.of(4))
  expect(heard).toHaveBeenCalledWith('u2', Uint8Array.of(4))

  // Unregistering drops everything that was pushed, so the next mini window must not start with
  // the old call.
  await bridge.jamMiniUnregister()
  await bridge.jamMiniRegister()
  const fresh = pageBridge(host.runtime.windows().at(-1)!)
  expect(await fresh.jamMiniReady()).toEqual({ state: null, images: [], frames: {} })
})

test('a mini window that was closed comes back with what was last pushed', async () => {
  const host = await calling()
  const { window, bridge, mini, visibility } = await inCall(host)
  bridge.jamMiniPushState(state)
  mini.close()
  expect(visibility.at(-1)).toBe(false)
  window.blur()
  waitOutBlur()
  const next = host.runtime.windows().at(-1)!
  // The blur had to build a new window, which waits for its first paint before it is shown.
  expect([next === mini, next.visible]).toEqual([false, false])
  next.emit('ready-to-show')
  expect([next.visible, next.focused, visibility.at(-1)]).toEqual([true, false, true])
  // The state was pushed before this window existed, so it is sent on showing. No images follow,
  // since an empty list is not sent.
  expect(next.page.mainFrame.received).toEqual([{ name: 'onJamMiniState', values: [state] }])
})

test('a mini window that paints too late stays hidden behind its focused call window', async () => {
  const host = await calling()
  const { window, mini } = await inCall(host)
  mini.close()
  window.blur()
  waitOutBlur()
  // The focus withdraws the wish to show the mini window before it has painted, and its paint
  // checks that wish.
  window.focus()
  const late = host.runtime.windows().at(-1)!
  late.emit('ready-to-show')
  expect(late.visible).toBe(false)
})

test('a mini window that the user closed is not shown by registering again', async () => {
  const host = await calling()
  const { window, bridge, mini } = await inCall(host)
  window.blur()
  waitOutBlur()
  // Closing withdraws the wish too. Otherwise the window built by registering again would pop up
  // on its first paint, as the call window is still out of focus.
  mini.close()
  await bridge.jamMiniRegister()
  const next = host.runtime.windows().at(-1)!
  next.emit('ready-to-show')
  expect([next === mini, next.visible]).toEqual([false, false])
})

test('each mini window acts on its own call alone', async () => {
  const host = await calling()
  const [mine, other] = [await inCall(host), await inCall(host)]
  const heard: unknown[] = []
  for (const [name, { bridge }] of Object.entries({ mine, other })) {
    bridge.onJamMiniSendReactionRequested((emoji) => heard.push([name, emoji]))
    bridge.onJamMiniToggleShareRequested(() => heard.push([name, 'share']))
  }
  mine.miniBridge.jamMiniSendReaction('🎉')
  // A reaction leaves the user where they are; sharing brings the call window forward, because the
  // choice of what to share is made there.
  expect(mine.window.focused).toBe(false)
  mine.miniBridge.jamMiniToggleShare()
  expect(mine.window.focused).toBe(true)
  // The sender is a call window, so no mirrored call is found and nothing is passed on.
  mine.bridge.jamMiniSendReaction('from no mini window')
  expect(heard).toEqual([
    ['mine', '🎉'],
    ['mine', 'share'],
  ])
})

test('a call that ends takes its mini window along', async () => {
  const host = await calling()
  const [left, closed] = [await inCall(host), await inCall(host)]
  await left.bridge.jamMiniUnregister()
  // Closing has to cancel the timer that this blur starts, or a mini window would open for a call
  // that is gone.
  closed.window.blur()
  closed.window.close()
  // An unregistered call still has its listeners, but its blur starts no timer.
  left.window.focus()
  left.window.blur()
  waitOutBlur()
  expect(host.runtime.windows()).toEqual([left.window])
})

test('the log has the lines of both pages', async () => {
  const { window, mini } = await inCall(await calling())
  const say = (message: string) => ({ level: 'info', message, source: 'a.js', line: 3 }) as const
  window.page.emit('console-message', say('[jam-mini-capture] slow'))
  window.page.emit('console-message', say('chatter'))
  mini.page.emit('console-message', say('hello'))
  // The spy also keeps lines of earlier tests, so only those with this source are compared.
  // Chatter is missing because a call page's lines need the capture prefix, while a mini page's
  // all pass.
  expect(log.mock.calls.flat().filter((line) => String(line).endsWith('(a.js:3)'))).toEqual([
    '[jam-call renderer] [jam-mini-capture] slow (a.js:3)',
    '[jam-mini renderer] hello (a.js:3)',
  ])
})
