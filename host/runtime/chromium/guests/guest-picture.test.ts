import { afterEach, expect, it, vi } from 'vitest'

import type { Session } from '../connection'
import { GuestPicture } from './guest-picture'

afterEach(() => vi.useRealTimers())

it('takes a picture when a motion has ended, whose last frame may be missing', async () => {
  vi.useFakeTimers()
  const shown: string[] = []
  let hear: (frame: object) => void = () => {}
  const session = {
    on: (_: string, listener: (frame: object) => void) => (hear = listener),
    tell() {},
  } as unknown as Session
  const answer = { data: 'moved' } as never
  const picture = new GuestPicture(
    () => Promise.resolve(answer),
    (jpeg) => shown.push(jpeg),
  )
  picture.isShown = true
  picture.start(session)
  const draw = async (...frames: string[]) => {
    for (const data of frames)
      hear({ data, sessionId: 1, metadata: { deviceWidth: 1280, deviceHeight: 800 } })
    await vi.advanceTimersByTimeAsync(5000)
    return shown.splice(0)
  }
  await vi.advanceTimersByTimeAsync(5000)
  expect(await draw('still')).toEqual(['still'])
  expect(await draw('moves', 'moves on')).toEqual(['moves', 'moves on', 'moved'])
})
