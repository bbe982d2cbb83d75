// @vitest-environment happy-dom
import { act, cleanup } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import { queryClient } from '@/core/query/query-cache'
import { queryKeys } from '@/core/query/query-keys'
import { company, playBackend, showPage } from '@/workspace/testing'
import { useTopicJam } from './use-jam'

// The query cache is shared by all tests here, and they use the same key, so an answer left behind
// would be served to the next one.
afterEach(() => {
  cleanup()
  queryClient.removeQueries()
  vi.unstubAllGlobals()
})

const jam = { id: 'j', anchor_type: 'topic', anchor_id: 't', status: 'active', participants: [] }

test.each([
  ['has ended', jam, { status: 'ended' }, undefined],
  ['has begun', null, { jam_id: 'j' }, 'j'],
])('a call that %s while it was asked for shows as it is', async (_case, answer, news, shown) => {
  // The answer is the older state and the event sent below the newer one; the event comes before
  // the answer has been stored.
  playBackend({ 'GET /topics/t/jam': answer })
  const { value } = showPage(() => useTopicJam({ companyId: 'W', topicId: 't' }))
  company('jam_update', { ...jam, ...news })
  // A null answer counts as defined, so this also waits properly in the second case. Checking
  // earlier could pass before the old answer arrives.
  const hasAnswered = () =>
    expect(queryClient.getQueryData(queryKeys.jams.running('W', 'topic', 't'))).toBeDefined()
  await act(() => vi.waitFor(hasAnswered))
  expect(value().activeJam?.id).toBe(shown)
})

test('the call that one has joined shows, whatever was answered to an earlier question', async () => {
  // Resolved by hand, so the first question is still open while the user joins.
  let answerLate!: (jam: null) => void
  const late = new Promise<null>((resolve) => (answerLate = resolve))
  playBackend({
    'GET /topics/t/jam': () => late,
    'POST /topics/t/jam': { jam, livekit: { url: 'u', token: 't' } },
  })
  const { value } = showPage(() => useTopicJam({ companyId: 'W', topicId: 't', popup: false }))
  await act(() => value().startOrJoin())
  expect(value().activeJam?.id).toBe('j')
  // The late null must not remove the joined call.
  await act(async () => answerLate(null))
  expect(value().activeJam?.id).toBe('j')
})
