// @vitest-environment happy-dom
import { afterEach, expect, it, vi } from 'vitest'
import { ScrollKeeper } from './scroll-keeper'

afterEach(() => void vi.useRealTimers())

it('comes to the end also where the glide there takes its time', () => {
  vi.useFakeTimers()
  const area = document.createElement('section')
  Object.defineProperties(area, { scrollHeight: { value: 5000 }, clientHeight: { value: 500 } })
  area.scrollTo = () => {}
  const keeper = new ScrollKeeper()
  const detach = keeper.attach(area, () => {})
  keeper.keepPlace()
  area.scrollTop = 1000
  keeper.scrolled()
  keeper.glideToEnd()
  // Stands for a glide that is only part of the way when its 400 ms timer fires. The keeper must
  // not take 4000 for the user's scrolling, but go on to the end, which begins at 5000 − 500 =
  // 4500.
  area.scrollTop = 4000
  vi.advanceTimersByTime(1000)
  // The browser stops at the last line.
  expect(area.scrollTop).toBeGreaterThanOrEqual(4500)
  detach()
})
