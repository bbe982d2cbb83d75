// @vitest-environment happy-dom
import { act, renderHook } from '@testing-library/react'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { useVoiceHighlight, VoiceHighlightProvider } from './voice-highlight'

// The highlight ends by `setTimeout`, which the tests move on by hand.
beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

it('clears itself, and a second target starts the clock anew', () => {
  const { result } = renderHook(useVoiceHighlight, { wrapper: VoiceHighlightProvider })
  const after = (ms: number) => {
    act(() => void vi.advanceTimersByTime(ms))
    return result.current.highlightTarget
  }

  act(() => result.current.setHighlight('integrations'))
  expect(after(7999)).toBe('integrations')
  act(() => result.current.setHighlight('skills'))
  // 15998 ms after the first call. Had its timer been left running, 'skills' would have gone after
  // 1 ms.
  expect(after(7999)).toBe('skills')
  expect(after(1)).toBeNull()

  act(() => result.current.setHighlight('skills'))
  act(() => result.current.clearHighlight())
  expect(result.current.highlightTarget).toBeNull()
  // Clearing by hand has to stop the timer too, or it could cut a later highlight short.
  expect(vi.getTimerCount()).toBe(0)
})
