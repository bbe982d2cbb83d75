// @vitest-environment happy-dom
import { act, cleanup, waitFor } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import { trackEvent } from '@/core/analytics'
import { searchApi, type SearchResults } from '@/core/endpoints/search'
import { showPage } from '@/workspace/testing'
import { useSearch } from './use-search'

// Lets the last test count the reports.
vi.mock('@/core/analytics', () => ({ trackEvent: vi.fn() }))
afterEach(() => {
  // Unmounting comes first, because it makes the hook report its last total. Cleared the other way
  // round, that call would count in the next test.
  cleanup()
  vi.mocked(trackEvent).mockClear()
})

/** The service answers each search when the test says so. */
function openSearch() {
  // By query, the function that settles its request. Asking the same text again would replace the
  // earlier one.
  const answers = new Map<string, (results: SearchResults, degraded?: boolean) => Promise<void>>()
  vi.spyOn(searchApi, 'global').mockImplementation(
    (query) =>
      new Promise((resolve) => {
        // Within `act`, so the hook has taken in the answer when the test goes on.
        answers.set(query, (data, degraded = false) => act(async () => resolve({ data, degraded })))
      }),
  )
  const { value: search, unmount: close } = showPage(() => useSearch())
  return {
    search,
    close,
    // Waits out the typing pause until the request is made, then returns the means to answer it.
    type: async (text: string) => {
      act(() => search().setText(text))
      await waitFor(() => expect(answers.has(text)).toBe(true))
      return answers.get(text)!
    },
  }
}

test('what was found stays until there is an answer to more, unless the search is down', async () => {
  const { search, type } = openSearch()
  expect(search().isIdle).toBe(true)
  const answerAb = await type('ab')
  expect(search()).toMatchObject({ isIdle: false, results: undefined, status: 'Searching…' })
  await answerAb({ total: 2 })
  const answerAbc = await type('abc')
  // Still the answer to 'ab', as 'abc' has none yet.
  expect(search().results).toEqual({ total: 2 })
  await answerAbc({ total: 0 })
  expect(search()).toMatchObject({ results: { total: 0 }, status: 'No matches for “abc”.' })
  const answerAbcd = await type('abcd')
  // Marked as degraded, so its one hit isn't shown and the status speaks of the outage.
  await answerAbcd({ total: 1 }, true)
  expect(search()).toMatchObject({ results: undefined, status: 'Search is unavailable right now.' })
  // The length is judged by the typed text, so the hint shows without waiting for the pause.
  act(() => search().setText('a'))
  expect(search().status).toBe('Type at least 2 characters to search.')
})

test('whoever waits for the answer goes on with it, also those who have asked twice', async () => {
  const { search, type } = openSearch()
  const answer = await type('twice')
  // Both promises wait in one list, and the single answer has to resolve the two of them.
  const waits = [search().awaitAnswer(), search().awaitAnswer()]
  await answer({ total: 1 })
  expect(await Promise.all(waits)).toHaveLength(2)
})

test('a search is reported once, when it is over, by its last answer', async () => {
  // Closed before any answer there is no total, and so nothing to report.
  openSearch().close()
  expect(trackEvent).not.toHaveBeenCalled()
  const { type, close } = openSearch()
  const answerX = await type('xx')
  await answerX({ total: 5 })
  const answerY = await type('xxy')
  await answerY({ total: 3 })
  close()
  // The 3 took the place of the 5, and closing sent it.
  expect(vi.mocked(trackEvent).mock.calls).toEqual([
    ['search_performed', { result_count: 3, has_results: true }],
  ])
})
