// @vitest-environment happy-dom
import { act, cleanup, renderHook } from '@testing-library/react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { atomRegistry, AtomRegistryProvider } from './atom-registry'
import { useAsyncInterval, useInterval, useNow } from './clock'

/**
 * Fake time moves inside act, so the state changes of a tick are drawn before the test reads them.
 * The asynchronous advance also lets promises settle between timers, which loops that wait and
 * then call depend on.
 */
const pass = (milliseconds: number) => act(() => vi.advanceTimersByTimeAsync(milliseconds))
let isHidden = false

beforeEach(async () => {
  vi.useFakeTimers()
  isHidden = false
  // The getter reads the variable at each access, so a test can hide and show the window halfway.
  vi.spyOn(document, 'hidden', 'get').mockImplementation(() => isHidden)
})
// Unmounting comes first: the hooks then clear their fake timers while the fake clearInterval is
// still in place.
afterEach(() => {
  cleanup()
  vi.useRealTimers()
})

test('all who ask for one interval share a clock, which stops with the last of them', async () => {
  // Counts the registry's nodes for the one-second clock by the text given to withLabel. The idle
  // clock has another label and is not counted.
  const clocks = () =>
    [...atomRegistry.getNodes().values()].filter(({ atom }) => atom.label?.[0] === 'clock:1000')
  const first = renderHook(() => useNow(), { wrapper: AtomRegistryProvider })
  const idle = renderHook(() => useNow(1000, false), { wrapper: AtomRegistryProvider })
  const [begun, drawn] = [first.result.current, idle.result.current]
  await pass(500)
  const second = renderHook(() => useNow(), { wrapper: AtomRegistryProvider })
  // The second reader joins 500 ms late and still gets the value the clock began with, since the
  // atom only changes at a tick. At 1000 ms both move to begun + 1000 together, while the disabled
  // reader is not redrawn and keeps its time.
  expect(second.result.current).toBe(begun)
  await pass(500)
  expect([first.result.current, second.result.current]).toEqual([begun + 1000, begun + 1000])
  expect(idle.result.current).toBe(drawn)
  expect(clocks()).toHaveLength(1)
  first.unmount()
  second.unmount()
  await pass(10)
  expect(clocks()).toHaveLength(0)
})

// The cases run for 3500 ms: beats at 1000, 2000 and 3000 make 3 calls, and an immediate one makes
// 4. A null or zero interval and a disabled hook give no period, and the loop returns before it
// looks at `immediate`.
test.each([
  ['at each interval', 1000, {}, 3],
  ['at once too', 1000, { immediate: true }, 4],
  ['never without an interval', null, { immediate: true }, 0],
  ['never with none to wait', 0, { immediate: true }, 0],
  ['never while disabled', 1000, { immediate: true, enabled: false }, 0],
])('an interval calls %s', async (_case, interval, options, calls) => {
  const callback = vi.fn()
  renderHook(() => useInterval(callback, interval, options))
  await pass(3500)
  expect(callback).toHaveBeenCalledTimes(calls)
})

test('a hidden window skips its beats, a background task does not, and the latest callback is called', async () => {
  const [old, latest, background] = [vi.fn(), vi.fn(), vi.fn()]
  const { rerender } = renderHook(({ callback }) => useInterval(callback, 1000), {
    initialProps: { callback: old },
  })
  renderHook(() => useInterval(background, 1000, { runInBackground: true }))
  await pass(600)
  // A new callback must not restart the interval. The beats stay at 1000 (hidden, so only the
  // background task runs) and 2000 (visible, so both run). A restart at 600 would put them at
  // 1600, still hidden, and 2600, after the end of the test, leaving `latest` without a call.
  rerender({ callback: latest })
  isHidden = true
  await pass(1000)
  isHidden = false
  expect(latest).not.toHaveBeenCalled()
  await pass(500)
  expect([old, latest, background].map(({ mock }) => mock.calls.length)).toEqual([0, 1, 2])
})

test('a slow task is awaited, whether it succeeds or not; a plain one that throws ends', async () => {
  const logged = vi.spyOn(console, 'error').mockReturnValue()
  const task = vi.fn(async () => {
    await new Promise((resolve) => setTimeout(resolve, 1500))
    throw new Error('no')
  })
  const broken = vi.fn(() => {
    throw new Error('broken')
  })
  renderHook(() => useAsyncInterval(task, 1000))
  renderHook(() => useInterval(broken, 1000))
  await pass(6100)
  // Each round of the task takes 1000 ms of waiting and 1500 ms of work, so it starts at 1000,
  // 3500 and 6000. The plain callback throws at 1000 and its loop ends there. That is also the
  // single logged error, because the task's rejections are ignored.
  expect([task, broken].map(({ mock }) => mock.calls.length)).toEqual([3, 1])
  expect(logged).toHaveBeenCalledExactlyOnceWith('useScopedEffect failed', expect.anything())
  logged.mockRestore()
})
