/*
 * Checks the order and the batching of `Inbox` with a mocked clock and frames that the test runs
 * itself.
 */
import { expect, test, vi } from 'vitest'
import { Inbox } from './inbox'

test('what arrives is handled in its order, together, and a burst over several frames', () => {
  const frames: (() => void)[] = []
  const handled: string[] = []
  let now = 0
  const clock = vi.spyOn(performance, 'now').mockImplementation(() => now)
  const inbox = new Inbox(
    (text) => {
      handled.push(text)
      now += 1.5
    },
    (work) => void frames.push(work),
  )
  for (const text of ['a', 'b', 'c', 'd', 'e']) inbox.add(text)
  // Five texts ask for one frame, and none is handled before it.
  expect([handled, frames.length]).toEqual([[], 1])
  frames.shift()!()
  expect(handled).toEqual(['a', 'b', 'c'])
  inbox.add('f')
  expect(frames).toHaveLength(1)
  inbox.empty()
  frames.shift()!()
  expect([handled.join(''), frames.length]).toEqual(['abcdef', 0])
  clock.mockRestore()
})
