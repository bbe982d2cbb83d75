// @vitest-environment happy-dom
import { act, renderHook } from '@testing-library/react'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { CHAT_SCROLL_ATTRIBUTE, type DeepLinkHistory, useMessageDeepLink } from './use-message-deep-link'

// The hook's interval has to start on the fake clock, and a fresh scroll area drops the rows of
// the test before.
beforeEach(() => {
  vi.useFakeTimers()
  document.body.innerHTML = `<div ${CHAT_SCROLL_ATTRIBUTE}></div>`
})
afterEach(() => vi.useRealTimers())

const area = () => document.querySelector(`[${CHAT_SCROLL_ATTRIBUTE}]`)!

/** A conversation whose older pages each bring one message, shown at once. */
function openConversation(messageId: string, pages: number) {
  // The call under way is already counted, so the first one brings "page 1". Each page replaces
  // the one before, in the history as in the document.
  const loadOlder = vi.fn(() => {
    const page = loadOlder.mock.calls.length
    history = { ...history, messages: [{ id: `page ${page}` }], hasOlder: page < pages }
    area().innerHTML = `<p data-message-id="page ${page}"></p>`
    // Declared further down, which works because the hook calls this only from a later tick, once
    // `renderHook` has returned.
    rerender()
  })
  let history: DeepLinkHistory = { messages: [], hasOlder: pages > 0, isLoadingOlder: false, loadOlder }
  const { result, rerender } = renderHook(() => useMessageDeepLink({ messageId, ready: true, history }))
  return { result, loadOlder }
}

/**
 * One step is one tick of the hook, each in its own `act`, so that React has applied its updates
 * before the next tick.
 */
const pass = (seconds: number) => {
  for (let tick = 0; tick < seconds * 10; tick++)
    act(() => {
      vi.advanceTimersByTime(100)
    })
}

it('loads older history until it holds the message, and marks it when the view has come to rest', () => {
  const { result, loadOlder } = openConversation('page 3', 9)
  expect(result.current).toEqual({ highlightId: null, suppressAutoScroll: true })
  // Three ticks load pages, the fourth finds the element, and four more see the scroll position
  // unchanged: 0.8 of the 2 seconds.
  pass(2)
  expect(loadOlder).toHaveBeenCalledTimes(3)
  expect(result.current).toEqual({ highlightId: 'page 3', suppressAutoScroll: false })
})

it('goes there again for somebody who follows the same link again', () => {
  area().innerHTML = '<p data-message-id="one"></p>'
  const { result, rerender } = renderHook(
    ({ visitKey }) => useMessageDeepLink({ messageId: 'one', visitKey, ready: true }),
    { initialProps: { visitKey: 'first' } },
  )
  pass(2)
  expect(result.current).toEqual({ highlightId: 'one', suppressAutoScroll: false })
  rerender({ visitKey: 'second' })
  // The new key makes the visit pending in this very render, so the mark goes before any tick.
  expect(result.current).toEqual({ highlightId: null, suppressAutoScroll: true })
  pass(2)
  expect(result.current).toEqual({ highlightId: 'one', suppressAutoScroll: false })
})

it('gives up after twenty pages, at the end of the conversation', () => {
  const { result, loadOlder } = openConversation('page 25', 99)
  // Twenty ticks load pages and twenty more search in vain, so it ends after about 4 seconds.
  pass(10)
  expect(loadOlder).toHaveBeenCalledTimes(20)
  expect(result.current).toEqual({ highlightId: null, suppressAutoScroll: false })
})

it('does nothing without a message', () => {
  const { result } = renderHook(() => useMessageDeepLink({ ready: true }))
  expect(result.current).toEqual({ highlightId: null, suppressAutoScroll: false })
})
