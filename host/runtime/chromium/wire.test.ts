/*
 * Sends values through encode and back through decode of one wire and expects them unchanged. The
 * 9,000 bytes exceed the 8,192 that toBase64 takes at a time, so they also cover the joining of
 * two chunks.
 */
import { describe, expect, it } from 'vitest'

import { createWire } from './wire'

const { encode, decode } = createWire()

describe('the wire between host and pages', () => {
  it.each([
    ['plain data', { list: [1, 'two', null, true], record: { text: 'ä"\0' } }],
    ['an absent argument before others', [undefined, 1]],
    ['no value', undefined],
    ['bytes within a record', { frame: Uint8Array.from({ length: 9_000 }, (_, index) => index % 256) }],
    ['a record that looks like a mark', { $bytes: 'AAAA', inner: { $undefined: true, $record: [] } }],
  ])('brings %s over unchanged', (_, value) => {
    expect(decode(encode(value))).toEqual(value)
  })

  it('takes only the part of memory that a buffer shows', () => {
    const whole = Uint8Array.of(1, 2, 3, 4)
    // The subarray shares its memory with all four bytes; a view comes back as a plain Uint8Array.
    expect(decode(encode([whole.subarray(1, 3), Buffer.from('a'), whole.buffer]))).toEqual([
      Uint8Array.of(2, 3),
      Uint8Array.of(97),
      whole,
    ])
  })
})
