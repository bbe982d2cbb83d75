/*
 * Follows the byte count of `keptFetch` through six requests whose answers are held back until the
 * test releases one.
 */
import { expect, it, vi } from 'vitest'
import { keptFetch } from './kept-fetch'

it('keeps as many requests alive as a browser allows together, and sends the others all the same', async () => {
  const answers: (() => void)[] = []
  const send = vi.fn(
    (_url: unknown, _init?: RequestInit) =>
      new Promise<Response>((resolve) => answers.push(() => resolve(new Response()))),
  )
  const fetch = keptFetch(send)
  const put = (body: BodyInit | null) => fetch('/x', { method: 'PUT', body })
  // Each é takes two bytes: with 40,000 under way, 30,000 more exceed the 65,536 allowed, while
  // 20,000 still fit.
  const first = put('é'.repeat(20_000))
  void put('x'.repeat(30_000))
  void put('x'.repeat(20_000))
  void put(new Blob())
  void put(null)
  answers[0]!()
  await first
  void put('x'.repeat(30_000))
  expect(send.mock.calls.map(([, init]) => init?.keepalive)).toEqual([
    true,
    undefined,
    true,
    undefined,
    true,
    true,
  ])
})
