// @vitest-environment happy-dom
import { act, cleanup, waitFor } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import { topicsApi } from '@/core/endpoints/topics'
import { queryClient } from '@/core/query/query-cache'
import { playBackend, showPage } from '@/workspace/testing'
import { useConversationMembers } from './use-conversation-members'

afterEach(() => {
  cleanup()
  vi.restoreAllMocks()
})

test('members that were saved stay, whatever an older reading brings', async () => {
  type Entries = Awaited<ReturnType<typeof topicsApi.listMembers>>
  const before = [{ subject_type: 'user', subject_id: 'me' }] as Entries
  // The promise executor runs as soon as the promise is built, so `answer` is set long before the
  // test calls it.
  let answer!: (entries: Entries) => void
  vi.spyOn(topicsApi, 'listMembers')
    .mockResolvedValueOnce(before)
    .mockReturnValueOnce(new Promise((resolve) => (answer = resolve)))
  // Null is no list, and for such an answer the hook's save step falls back to the ids that it
  // sent.
  vi.spyOn(topicsApi, 'updateMembers').mockResolvedValue(null as never)
  const { value: members } = showPage(() =>
    useConversationMembers({ kind: 'topic', conversationId: 'c', onError: vi.fn() }),
  )
  await waitFor(() => expect(members().userIds).toEqual(['me']))
  act(() => void queryClient.invalidateQueries())
  // `added` puts ada into the choice from the start, on top of the stored me.
  act(() => members().open(['ada']))
  await act(() => members().save())
  // The reading held back since the mock was set up is let go after save() has returned. It lists
  // me alone, so taking it over would drop ada.
  await act(async () => answer(before))
  expect(members().userIds).toEqual(['me', 'ada'])
})

test('adds to a channel without taking out who has joined since its page was opened', async () => {
  // The route handler reads this array at each request, so a later push changes what the next
  // reading brings.
  const listed = ['ann']
  const { written } = playBackend({
    'GET /topics/T/members': () =>
      listed.map((subject_id) => ({ id: subject_id, subject_type: 'user', subject_id })),
  })
  const page = showPage(() =>
    useConversationMembers({ kind: 'topic', conversationId: 'T', onError: () => {} }),
  )
  await waitFor(() => expect(page.value().userIds).toEqual(['ann']))
  // Ben joins behind the page's back. Toggling cid must add to ann and ben, not to the list that
  // was first read.
  listed.push('ben')
  act(() => page.value().open())
  act(() => page.value().toggleUser('cid'))
  await waitFor(() => expect(page.value().userIds).toEqual(['ann', 'ben', 'cid']))
  await act(() => page.value().save())
  // The request carries the whole membership, which is why a missing ben here would mean that he
  // was thrown out.
  expect(written()).toEqual(['PUT /topics/T/members {"users":["ann","ben","cid"],"groups":[]}'])
})
