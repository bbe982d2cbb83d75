// @vitest-environment happy-dom
import { act, cleanup, waitFor } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import { topicsApi } from '@/core/endpoints/topics'
import { queryClient } from '@/core/query/query-cache'
import { showPage } from '@/workspace/testing'
import { useTopicNotificationPrefs } from './use-topic-notification-prefs'

afterEach(() => {
  cleanup()
  vi.restoreAllMocks()
  // The cache is shared by the whole module, so prefs left in it would be there before the next
  // test has read its own.
  queryClient.removeQueries()
})

test('the last of two quick choices stays, whatever becomes of the one before', async () => {
  // After the first reading each further one fails, so the levels checked below come from what the
  // hook itself shows.
  vi.spyOn(topicsApi, 'listNotificationPrefs')
    .mockResolvedValueOnce({ prefs: [] })
    .mockRejectedValue(new Error('Offline'))
  // One function per request, in the order of sending: ends[0] settles the first, with an error if
  // it gets one.
  const ends: ((failure?: Error) => void)[] = []
  const send = vi
    .spyOn(topicsApi, 'setNotificationPrefs')
    .mockImplementation(
      () =>
        new Promise((resolve, reject) => ends.push((failure) => (failure ? reject(failure) : resolve(null)))),
    )
  const { value } = showPage(useTopicNotificationPrefs)
  await waitFor(() => expect(value().loaded).toBe(true))
  const level = () => value().prefFor('t').level
  // The promises are wrapped in an array so that act() does not wait for them; they can't settle
  // before `ends` is used.
  const choices = await act(async () => [
    value().save('t', 'mentions', null),
    value().save('t', 'none', null),
  ])
  // Two choices but one request: the second waits for the first, yet is already what shows.
  expect([send.mock.calls.length, level()]).toEqual([1, 'none'])
  // The failure of the first must not bring back an older level. It makes way for the second
  // request instead.
  await act(async () => ends[0]!(new Error('Busy')))
  expect([send.mock.lastCall![1].level, level()]).toEqual(['none', 'none'])
  await act(async () => ends[1]!())
  await Promise.all(choices)
  expect(level()).toBe('none')

  // The catch is attached at once, so the later refusal is not an unhandled rejection.
  const refused = await act(async () => [
    value()
      .save('t', 'all', null)
      .catch((error: Error) => error.message),
  ])
  expect(level()).toBe('all')
  await act(async () => ends[2]!(new Error('Not now')))
  expect(await Promise.all(refused)).toEqual(['Not now'])
  // Back to the last level that was saved, not to the state without a pref.
  expect(level()).toBe('none')
})
