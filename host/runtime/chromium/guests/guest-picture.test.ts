/*
 * Takes a GuestPicture through a start, a told frame and a refit on fake timers, and checks that
 * the last picture shown matches the page and that nothing follows.
 */
import { afterEach, expect, it, vi } from 'vitest'

import type { Session } from '../connection'
import { GuestPicture } from './guest-picture'

afterEach(() => vi.useRealTimers())

it('shows what a page has come to, whatever the engine leaves out, and then leaves it at rest', async () => {
  vi.useFakeTimers()
  const shown: string[] = []
  let tell: (frame: string) => void = () => {}
  const session = {
    on: (_: string, listener: (frame: object) => void) => {
      // Equals the default surface, so no frame counts as one of a wrong size.
      const metadata = { deviceWidth: 1280, deviceHeight: 800 }
      tell = (data) => listener({ data, sessionId: 1, metadata })
    },
    tell() {},
  } as unknown as Session
  let page = 'blank'
  const picture = new GuestPicture(
    (...[method]) => {
      // The engine draws the page anew for a picture, and tells that frame too.
      if (method === 'Page.captureScreenshot') setTimeout(() => tell(page), 30)
      return Promise.resolve({ data: `${page}, taken` } as never)
    },
    (jpeg) => shown.push(jpeg),
  )
  picture.isShown = true
  const changes: [name: string, change: () => void][] = [
    ['begun', () => picture.start(session)],
    ['changed', () => tell('changing')],
    ['of another size', () => picture.refit()],
  ]
  for (const [name, change] of changes) {
    page = name
    change()
    // A capture at 1000 ms brings a new frame at 1030, hence a second capture at 2030, whose frame
    // repeats and starts no third.
    await vi.advanceTimersByTimeAsync(5000)
    // Emptied here, so that the last check sees only later pictures.
    expect(shown.splice(0).at(-1)).toContain(name)
    await vi.advanceTimersByTimeAsync(60_000)
    expect(shown).toEqual([])
  }
})
