// @vitest-environment happy-dom
import { act, cleanup } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import { jamsApi } from '@/core/endpoints/jams'
import { queryClient } from '@/core/query/query-cache'
import type { Jam } from '@/core/records'
import { company, showPage } from '@/workspace/testing'
import { useCallEvents } from '../lists/use-call-events'
import { useActiveTopicJams } from './active-jams'

afterEach(() => {
  cleanup()
  // The client is shared by the tests, so a list left in it could be there before the next case
  // has given its own.
  queryClient.removeQueries()
  vi.restoreAllMocks()
})

/**
 * `useActiveTopicJams` has no listener of its own, so `useCallEvents` is mounted beside it to let
 * the events count.
 */
function useFollowedJams() {
  useCallEvents()
  return useActiveTopicJams()
}

const jam = { anchor_type: 'topic', anchor_id: 't', status: 'active' } as const

// The list starts with 2 people in the call of 't'. A count sent as text comes out as a number,
// and a missing one leaves the 2 that was known. The end of a direct message's call changes
// nothing, though it has the same id 't'.
test.each([
  ['begins', { ...jam, anchor_id: 'new', participant_count: 1 }, { t: 2, new: 1 }],
  ['grows', { ...jam, participant_count: 3 }, { t: 3 }],
  ['tells the number as a text', { ...jam, participant_count: '3' }, { t: 3 }],
  ['does not say how many take part', jam, { t: 2 }],
  ['ends', { ...jam, status: 'ended' }, {}],
  ['is one of a direct message', { ...jam, anchor_type: 'dm', status: 'ended' } as const, { t: 2 }],
])('a call that %s', async (_case, update, jams) => {
  vi.spyOn(jamsApi, 'listActive').mockResolvedValue([{ ...jam, participant_count: 2 } as Jam])
  const { value } = showPage(useFollowedJams)
  // The event comes only after the list has been read; the next test takes the other order.
  await vi.waitFor(() => expect(value().size).toBe(1))
  company('jam_update', update)
  expect(Object.fromEntries(value())).toEqual(jams)
})

test('a list that was read before a call ended does not bring it back', async () => {
  // Keeps the promise's resolver, so that the list arrives when the test says so.
  let answer!: (jams: Jam[]) => void
  vi.spyOn(jamsApi, 'listActive').mockReturnValue(new Promise((resolve) => (answer = resolve)))
  const { value } = showPage(useFollowedJams)
  company('jam_update', { ...jam, status: 'ended' })
  company('jam_update', { ...jam, anchor_id: 'new', participant_count: 1 })
  // This answer is older than both events: in it 't' still runs and 'new' is absent. For those two
  // the events win, while 'other', of which no event spoke, is taken from the list.
  const running = [jam, { ...jam, anchor_id: 'other', participant_count: 2 }]
  await act(async () => answer(running as Jam[]))
  expect(Object.fromEntries(value())).toEqual({ other: 2, new: 1 })
})
