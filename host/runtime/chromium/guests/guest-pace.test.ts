/*
 * Feeds events to a session under `keepPace` and collects the rates it sends to a stub connection,
 * with fake timers so that each batch falls into a known turn.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'

import { Session, type Connection } from '../connection'
import { keepPace } from './guest-pace'

beforeEach(() => vi.useFakeTimers())
afterEach(() => vi.useRealTimers())

function startPage() {
  const rates: number[] = []
  const request = async (_: string, { rate }: { rate: number }) => void rates.push(rate)
  const session = new Session({ request } as unknown as Connection, 'page')
  keepPace(session)
  const tell = (count: number, method = 'Runtime.consoleAPICalled', length = 200) => {
    for (let event = 0; event < count; event++) session.receive({ method, params: {} }, length)
  }
  return { rates, tell }
}
const SECOND = 1000

it.each([
  ['many short events', 2000, 200],
  ['a few long ones', 5, 2_000_000],
])('slows a page down that goes on telling, in %s, until it stops', (_, count, length) => {
  const { rates, tell } = startPage()
  for (let turn = 0; turn < 12; turn++) {
    tell(count, undefined, length)
    vi.advanceTimersByTime(SECOND / 4)
  }
  // Five long events weigh 5 × 201 = 1005, which leaves 905 after the first turn, so their
  // doubling starts a turn later than with short ones.
  expect(rates).toEqual([2, 4, 8, 16, 32, 64])
  vi.advanceTimersByTime(10 * SECOND)
  expect(rates.at(-1)).toBe(1)
  expect(vi.getTimerCount(), 'a quiet page costs nothing').toBe(0)
})

it('leaves a site alone that loads, tells something all the time, or is drawn', () => {
  const { rates, tell } = startPage()
  // These weigh 918 and the first 90 another 92, so 910 stay after the turn, under the 1000 that
  // slow a page.
  tell(900)
  for (let turn = 0; turn < 100; turn++) {
    tell(90)
    tell(15, 'Page.screencastFrame', 300_000)
    vi.advanceTimersByTime(SECOND / 4)
  }
  expect(rates).toEqual([])
})
