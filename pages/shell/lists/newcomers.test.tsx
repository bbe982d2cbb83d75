// @vitest-environment happy-dom
import { act, cleanup } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import { queryClient } from '@/core/query/query-cache'
import { queryKeys } from '@/core/query/query-keys'
import { fillCache } from '@/core/query/testing'
import { presenceStore } from '@/core/realtime/presence'
import { showPage } from '@/workspace/testing'
import { useNewcomers } from './use-newcomers'

afterEach(cleanup)

test('the people are read again when somebody comes online whom the list doesn’t know, and once for each', () => {
  // Both of those who come online first are listed here already, so they must cause no read.
  fillCache(queryKeys.org.users('W'), [{ id: 'ada' }, { id: 'me' }])
  const outdated = vi.spyOn(queryClient, 'invalidateQueries')
  showPage(useNewcomers)
  // Replaces the whole set of people online, so whoever is not named goes offline.
  const online = (...ids: string[]) => act(() => presenceStore.setState({ onlineUserIds: new Set(ids) }))
  online('me', 'ada')
  expect(outdated).not.toHaveBeenCalled()
  online('me', 'mo')
  for (const keyOf of [queryKeys.org.users, queryKeys.org.invites])
    expect(outdated).toHaveBeenCalledWith({ queryKey: keyOf('W'), exact: true })
  // Forgets the calls for 'mo' so far, to leave only what the return below causes.
  outdated.mockClear()
  // 'mo' leaves and comes back; having been looked up once, they must not make the lists outdated
  // again.
  online('me')
  online('me', 'mo')
  expect(outdated).not.toHaveBeenCalled()
})
