/*
 * Checks the order in which the cache drops entries, its byte count through replacing, refusing
 * and deleting, and how values are measured when no `sizeOf` is given.
 */
import { expect, test, vi } from 'vitest'
import { ByteBoundedLruCache } from './byte-bounded-lru'

test('what was used longest ago goes first, by count and by bytes', () => {
  const onEvict = vi.fn()
  const cache = new ByteBoundedLruCache<string, number>({
    maxEntries: 3,
    maxBytes: 100,
    // Each number stands for its own size.
    sizeOf: (bytes) => bytes,
    onEvict,
  })
  cache.set('a', 10).set('b', 10).set('c', 10)
  // Reading moves 'a' to the end, so 'b' is the oldest when 'd' arrives.
  cache.get('a')
  cache.set('d', 10)
  expect([...cache.keys()]).toEqual(['c', 'a', 'd'])

  // 10 + 10 + 81 is 101, one too many, so 'c' goes and 91 stay. Replacing 'd' itself is not told
  // as an eviction.
  cache.set('d', 81)
  expect([[...cache.keys()], cache.bytes]).toEqual([['a', 'd'], 91])
  expect(onEvict.mock.calls).toEqual([
    ['b', 10],
    ['c', 10],
  ])

  // Larger than the whole cache: it is refused, and the old 'd' goes too.
  cache.set('d', 101)
  expect([cache.has('d'), cache.bytes, cache.size]).toEqual([false, 10, 1])
  expect([cache.delete('a'), cache.delete('a'), cache.bytes]).toEqual([true, false, 0])
})

test('texts, blobs and buffers are measured by themselves', () => {
  const cache = new ByteBoundedLruCache<string, unknown>({ maxEntries: 9 })
  cache
    .set('text', 'abc')
    .set('blob', new Blob(['abcd']))
    .set('buffer', new Uint8Array(5))
    .set('record', {})
  expect(cache.bytes).toBe(6 + 4 + 5 + 64)
  cache.clear()
  expect([cache.bytes, cache.size]).toEqual([0, 0])
})
