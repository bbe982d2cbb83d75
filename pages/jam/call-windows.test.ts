// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import {
  focusJamWindow,
  forgetJamCallWindow,
  isJamCallWindowOpen,
  isJamPopupOpen,
  openJamCall,
  openJamPopup,
  registerJamPopupWindow,
  shouldRingIncomingJam,
  unregisterJamPopupWindow,
  watchCallWindows,
} from './call-windows'

/**
 * Has just the three members that call-windows uses on a window it has opened. The tests set
 * closed by hand, as a user closing the window would.
 */
const openedWindow = () => ({ closed: false, focus: vi.fn(), close: vi.fn() })
let opened: ReturnType<typeof openedWindow>

beforeEach(() => {
  vi.useFakeTimers()
  opened = openedWindow()
  vi.spyOn(window, 'open').mockReturnValue(opened as unknown as Window)
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
  // The maps of windows belong to the module and outlive a test, so a ringing window left behind
  // would count as open in the next one.
  forgetJamCallWindow('dm', 'd')
})

// The first column is the title and the jam's id at once. Each case thus has an id of its own in
// the set of calls that have rung, which all tests share.
test.each([
  ['rings at 30 seconds', 30_000, true],
  ['is too old one millisecond later', 30_001, false],
  ['may come from a clock that is ahead', -5000, true],
  ['has no time that could be read', Number.NaN, false],
])('a call %s', (id, age, rings) => {
  const now = Date.now()
  // "soon" parses to NaN, and a comparison with NaN is false, so such a call is refused.
  const startedAt = Number.isNaN(age) ? 'soon' : new Date(now - age).toISOString()
  expect(shouldRingIncomingJam(id, startedAt, now)).toBe(rings)
  expect(shouldRingIncomingJam(id, startedAt, now)).toBe(false)
  // Whoever couldn't tell its time has not let it ring.
  expect(shouldRingIncomingJam(id, new Date(now).toISOString(), now)).toBe(!rings)
})

test('a ringing window is there once, until the user closes it', () => {
  openJamCall('dm', 'd')
  openJamCall('dm', 'd')
  expect(window.open).toHaveBeenCalledOnce()
  expect(opened.focus).toHaveBeenCalledOnce()
  expect(focusJamWindow('dm', 'd')).toBe(true)

  opened.closed = true
  // One tick of the watch, which looks once a second.
  vi.advanceTimersByTime(1000)
  expect(isJamCallWindowOpen('dm', 'd')).toBe(false)
  expect(vi.getTimerCount()).toBe(0)
  expect(focusJamWindow('dm', 'd')).toBe(false)
})

test('a call window that the user has closed is held no longer, as that would keep its page in memory', () => {
  const onChange = vi.fn()
  const stop = watchCallWindows(onChange)
  // Subscribing starts no timer; each opened window brings its own.
  expect(vi.getTimerCount()).toBe(0)
  openJamPopup('dm', 'd')
  // Opening has told the watchers already. Clearing that leaves only the call made for the
  // closing.
  onChange.mockClear()
  opened.closed = true
  vi.advanceTimersByTime(1000)
  expect(onChange).toHaveBeenCalledOnce()
  stop()
  // Whoever still held it would take it for open now.
  opened.closed = false
  expect(isJamPopupOpen('dm', 'd')).toBe(false)
  expect(vi.getTimerCount()).toBe(0)
})

test('a window gives up only its own place', () => {
  openJamPopup('topic', 't')
  // The place is held by the opened window, not by the window this runs in, so nothing is removed.
  // After registering, the two are the same and the place is given up.
  unregisterJamPopupWindow('topic', 't')
  expect(isJamPopupOpen('topic', 't')).toBe(true)
  registerJamPopupWindow('topic', 't')
  unregisterJamPopupWindow('topic', 't')
  expect(isJamPopupOpen('topic', 't')).toBe(false)
})
