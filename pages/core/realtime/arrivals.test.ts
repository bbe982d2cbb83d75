/*
 * Drives `Arrivals` by hand: scheduled work is collected in `frames` and run when the test says
 * so, and each handled text moves a mocked clock.
 */
import { expect, test, vi } from 'vitest'
import { Arrivals } from './arrivals'

test('what arrives is handled at once, then together and in its order after each drawing', () => {
  const frames: (() => void)[] = []
  const handled: string[] = []
  let now = 0
  const clock = vi.spyOn(performance, 'now').mockImplementation(() => now)
  const arrivals = new Arrivals(
    (text) => {
      handled.push(text)
      now += 0.5
    },
    (work) => void frames.push(work),
  )
  for (const text of ['a', 'b', 'c', 'd', 'e']) arrivals.add(text)
  expect([handled, frames.length]).toEqual([['a'], 1])
  frames.shift()!()
  // At 0.5 ms each, b and c use up the budget of 1 ms; d and e wait for the next frame.
  expect(handled).toEqual(['a', 'b', 'c'])
  arrivals.add('f')
  expect(frames).toHaveLength(1)
  arrivals.empty()
  frames.shift()!()
  expect([handled.join(''), frames.length]).toEqual(['abcdef', 0])
  arrivals.add('g')
  expect(handled.at(-1)).toBe('g')
  clock.mockRestore()
})

test('more than the frames have time for is handled all the same', () => {
  const frames: (() => void)[] = []
  let handled = 0
  let now = 0
  const clock = vi.spyOn(performance, 'now').mockImplementation(() => now)
  const arrivals = new Arrivals(
    () => {
      handled += 1
      now += 10
    },
    (work) => void frames.push(work),
  )
  for (let n = 0; n < 901; n++) arrivals.add('')
  frames.shift()!()
  // The first is handled at once. Of the 900 left a frame takes at least 900 / 120 = 7.5, thus 8,
  // though one alone overruns the budget.
  expect(handled).toBe(1 + 8)
  clock.mockRestore()
})
