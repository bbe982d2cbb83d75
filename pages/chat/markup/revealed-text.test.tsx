// @vitest-environment happy-dom
import { act, cleanup, renderHook } from '@testing-library/react'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { recentlyFinishedStreaming, revealStep, useRevealedText } from './revealed-text'

it('moves fast over a large gap and never crawls over a small one', () => {
  // In one frame of 16 ms about 9.5% of the gap of 1000 is covered.
  expect(revealStep(0, 1000, 16)).toBeCloseTo(95.2, 1)
  // The same share of a gap of 10 would be less than 1, but 1.44 is expected: there is a least
  // speed.
  expect(revealStep(990, 1000, 16)).toBeCloseTo(991.44, 2)
  expect(revealStep(999, 1000, 1000)).toBe(1000)
  // A position beyond the end, as after a text got shorter, comes back to the end.
  expect(revealStep(12, 10, 16)).toBe(10)
})

describe('a text that arrives in bursts', () => {
  beforeEach(() => vi.useFakeTimers())
  // The hook is unmounted while the clock is still the fake one, and only then does the real one
  // return.
  afterEach(() => {
    cleanup()
    vi.useRealTimers()
  })
  const frames = (count: number) =>
    act(() => {
      // Sixteen milliseconds stand for one frame, so 300 frames are 4.8 seconds.
      vi.advanceTimersByTime(count * 16)
    })

  // The key stays the same through each rerender. Progress is remembered under it beyond an
  // unmount, so each test takes a key of its own.
  const reveal = (text: string, key: string, live = true) =>
    renderHook((props) => useRevealedText(props.text, key, props.live), { initialProps: { text, live } })

  it('shows bit by bit, and goes on where it was when it is drawn anew', () => {
    const first = reveal('', 'a')
    const text = 'word '.repeat(100)
    first.rerender({ text, live: true })
    frames(3)
    const shown = first.result.current
    expect(shown.length).toBeGreaterThan(0)
    expect(shown.length).toBeLessThan(text.length)
    first.unmount()

    // No longer live, yet the text is not whole at once: the key brings back the progress of the
    // first mount.
    const second = reveal(text, 'a', false)
    expect(second.result.current.length).toBeGreaterThanOrEqual(shown.length)
    expect(second.result.current.length).toBeLessThan(text.length)
    frames(300)
    expect(second.result.current).toBe(text)
  })

  it('shows at once what nobody saw arrive, and what got shorter', () => {
    const { result, rerender } = reveal('all of it', 'b', false)
    expect(result.current).toBe('all of it')
    rerender({ text: 'all', live: false })
    expect(result.current).toBe('all')
  })

  // The new text doesn't begin with what was shown, so there is no place in it to go on from.
  it('begins nothing anew that stood in parts before the turn waited or ended', () => {
    const { result, rerender } = reveal('', 'd')
    rerender({ text: 'the second part', live: true })
    frames(2)
    rerender({ text: 'the first part, the second part', live: false })
    expect(result.current).toBe('the first part, the second part')
  })

  it('never shows half a character', () => {
    const { result, rerender } = reveal('', 'c')
    rerender({ text: '🙂👩‍👩‍👧'.repeat(40), live: true })
    // Looks after every single frame, since a cut within a joined emoji might show for one frame
    // only.
    for (let n = 0; n < 100; n++) {
      frames(1)
      expect(result.current).toMatch(/^(?:🙂👩‍👩‍👧)*🙂?$/u)
    }
  })
})

it('knows for a moment that a message has stopped streaming', () => {
  const ask = (key: string, streaming: boolean, now: number) => recentlyFinishedStreaming(key, streaming, now)
  expect([ask('m', false, 0), ask('m', true, 10), ask('m', false, 20)]).toEqual([false, false, true])
  // The first ask after the streaming came at 20 and the answer holds for 1500 ms: 1519 is still
  // within, 1520 no longer. The asks build on each other, so their order matters.
  expect([ask('m', false, 1519), ask('m', false, 1520)]).toEqual([true, false])
})
