// @vitest-environment happy-dom
import { act, renderHook } from '@testing-library/react'
import type { LocalAudioTrack } from 'livekit-client'
import { expect, test, vi } from 'vitest'
import { useProcessor } from './noise-suppression'

// Vitest moves this above the imports, and it also covers the dynamic import within the hook, so
// no audio worklet is needed here.
vi.mock('./noise-suppression-processor', () => ({
  JamNoiseSuppressionProcessor: class {
    readonly level = 0
    destroy = () => Promise.resolve()
  },
}))

/** Makes one change after the other, as the media client does. A new processor takes a while to come up. */
function playTrack() {
  let processor: unknown
  // The tail of the queue: each change starts when the one before has ended.
  let changes = Promise.resolve()
  const setUps: (() => void)[] = []
  const change = (work: () => void | Promise<void>) => (changes = changes.then(work))
  const track = {
    getProcessor: () => processor,
    setProcessor: (next: unknown) =>
      change(async () => {
        // Hangs until the test calls the function pushed here, which lets it decide when a
        // processor has come up.
        await new Promise<void>((resolve) => setUps.push(resolve))
        processor = next
      }),
    stopProcessor: () => change(() => void (processor = undefined)),
  }
  return {
    track: track as unknown as LocalAudioTrack,
    setUps,
    isOn: () => processor !== undefined,
    // A function, because every change replaces the promise and an earlier reading would miss
    // later work.
    settled: () => changes,
  }
}

test('the last of quick choices is what others hear', async () => {
  const { track, setUps, isOn, settled } = playTrack()
  const { rerender } = renderHook(({ isWanted }) => useProcessor(track, isWanted), {
    initialProps: { isWanted: true },
  })
  await vi.waitFor(() => expect(setUps).toHaveLength(1))
  // Off and on again while the first processor is still coming up. The hook has to queue a stop
  // and a second set-up behind it, which is why a second entry appears only after the first one is
  // released.
  rerender({ isWanted: false })
  rerender({ isWanted: true })
  await act(() => vi.dynamicImportSettled())
  await act(async () => setUps[0]!())
  await vi.waitFor(() => expect(setUps).toHaveLength(2))
  await act(async () => setUps[1]!())
  await act(settled)
  expect(isOn()).toBe(true)
  rerender({ isWanted: false })
  await vi.waitFor(() => expect(isOn()).toBe(false))
})
