/*
 * Checks the status, body and Content-Range that a ranged read gives for a ten-byte response
 * arriving as a stream.
 */
import { describe, expect, it } from 'vitest'

import { readRange } from './ranges'

const bytes = Buffer.from('0123456789')

/** Ten bytes that arrive in chunks of four. */
const respond = () =>
  new Response(
    new ReadableStream({
      start(controller) {
        // The chunks begin at 0, 4 and 8, so the range 3-8 takes one byte from the first, the
        // whole second and one byte from the third.
        for (let start = 0; start < 10; start += 4) controller.enqueue(bytes.subarray(start, start + 4))
        controller.close()
      },
    }),
    { headers: { 'Content-Length': '10' } },
  )

describe('ranges of a response', () => {
  it.each([
    [undefined, 200, '0123456789', null],
    ['bytes=0-', 206, '0123456789', 'bytes 0-9/10'],
    ['bytes=3-8', 206, '345678', 'bytes 3-8/10'],
    ['bytes=9-200', 206, '9', 'bytes 9-9/10'],
    ['bytes=10-', 416, '', 'bytes */10'],
    ['bytes=-3', 200, '0123456789', null],
  ])('%s', async (range, status, text, contentRange) => {
    const read = await readRange(respond(), range)
    expect([read.status, read.body.toString(), read.headers.get('Content-Range')]).toEqual([
      status,
      text,
      contentRange,
    ])
  })
})
