// @vitest-environment happy-dom
import { act, cleanup, renderHook } from '@testing-library/react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { useSpeechRecognition } from './speech'

type Handler = (event?: unknown) => void

/** A recogniser that hears what the test says. */
class Recogniser {
  /**
   * The hook builds its recogniser inside an effect, so a test can't hold the instance itself. The
   * constructor leaves it here, and the test speaks through it.
   */
  static latest: Recogniser
  declare onstart: Handler
  declare onresult: Handler
  declare onerror: Handler
  declare onend: Handler
  abort = vi.fn()
  constructor() {
    Recogniser.latest = this
  }
  /**
   * Calls the handler within the same call, so one act around the toggle is enough to reach the
   * listening state.
   */
  start = () => this.onstart()
  stop = () => this.onend()
  /**
   * Each call stands for a whole event: resultIndex 0 makes the hook read all the pieces as news.
   */
  hear = (...pieces: [transcript: string, isFinal: boolean][]) =>
    this.onresult({
      resultIndex: 0,
      results: pieces.map(([transcript, isFinal]) => ({ 0: { transcript }, isFinal })),
    })
}

beforeEach(() => vi.useFakeTimers())
afterEach(() => {
  cleanup()
  vi.useRealTimers()
  // The stubs must go between tests, since the last one relies on finding neither global name.
  vi.unstubAllGlobals()
})

test('finished words are handed on, the others shown meanwhile', () => {
  // This test offers the prefixed name and the next one the plain name, so both ways of the lookup
  // are walked.
  vi.stubGlobal('webkitSpeechRecognition', Recogniser)
  const heard = vi.fn()
  const { result, unmount } = renderHook(() => useSpeechRecognition(heard))
  act(() => result.current.toggleListening())
  expect(result.current).toMatchObject({ isSupported: true, isListening: true })
  act(() => Recogniser.latest.hear(['good mor', false]))
  expect(result.current.interimTranscript).toBe('good mor')
  // One event with a finished and an unfinished piece: "good morning" is handed on, and " ever" is
  // dropped from the display, because finished text empties the interim.
  act(() => Recogniser.latest.hear(['good morning', true], [' ever', false]))
  expect(heard.mock.calls).toEqual([['good morning']])
  expect(result.current.interimTranscript).toBe('')
  act(() => result.current.toggleListening())
  expect(result.current.isListening).toBe(false)
  unmount()
  expect(Recogniser.latest.abort).toHaveBeenCalled()
})

test('a failure is told for five seconds, an abort not at all', () => {
  vi.stubGlobal('SpeechRecognition', Recogniser)
  const { result } = renderHook(() => useSpeechRecognition(() => {}))
  act(() => result.current.startListening())
  act(() => Recogniser.latest.onerror({ error: 'aborted' }))
  expect(result.current).toMatchObject({ isListening: false, error: null })
  act(() => Recogniser.latest.onerror({ error: 'no-speech' }))
  expect(result.current.error).toBe('No speech detected. Please try again.')
  act(() => void vi.advanceTimersByTime(5000))
  expect(result.current.error).toBeNull()
  // A code that is not in the table is shown as it came.
  act(() => Recogniser.latest.onerror({ error: 'odd' }))
  expect(result.current.error).toBe('Error: odd')
})

test('without a recogniser there is nothing to start', () => {
  const { result } = renderHook(() => useSpeechRecognition(() => {}))
  act(() => result.current.startListening())
  expect(result.current).toMatchObject({ isSupported: false, isListening: false })
})
