// @vitest-environment happy-dom
import { act, cleanup, waitFor } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import { openDm } from '@/core/data/shared-lists'
import { dmsApi } from '@/core/endpoints/dms'
import { queryKeys } from '@/core/query/query-keys'
import { playBackend, refuse, showPage, thread } from '@/workspace/testing'
import { useOpenedRecord } from '../parts/follow-others'
import { useConversationRecord } from './use-conversation-record'

afterEach(() => {
  cleanup()
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

test('a direct message that a link names as a thread opens on its own page', async () => {
  playBackend({ 'GET /threads/d': thread('d', { thread_type: 'dm' }) })
  const page = showPage(() => useConversationRecord('thread', 'd'), { path: '/threads/d?message=m' })
  await waitFor(() => expect(page.path()).toBe('/dms/d'))
  // The hook still runs for the thread, but withholds the record for as long as the conversation
  // belongs on another page.
  expect(page.value().record).toBeNull()
})

test('a conversation that cannot be read leaves its reason in the log', async () => {
  playBackend({ 'GET /topics/gone': refuse(404, {}) })
  const log = vi.spyOn(console, 'error').mockImplementation(() => {})
  const page = showPage(() => useConversationRecord('topic', 'gone'))
  await waitFor(() => expect(page.value().error).not.toBeNull())
  // Comparing the whole list of calls also proves that the reason is logged once, not at each
  // render.
  expect(log.mock.calls).toEqual([['[ThreadChat] Failed to load conversation:', page.value().error]])
})

// The second case answers the creation with an id alone, so the participants can't come from the
// service there.
test.each([
  ['', { id: 'new', session_id: 's' }],
  [' and has told its id alone', { id: 'newer' }],
])('a new direct message opens though the service doesn’t find it yet%s', async (_what, told) => {
  vi.spyOn(console, 'error').mockReturnValue()
  // The route calls whatever this variable holds at that moment, so the test can let the service
  // find the conversation later.
  let answer = refuse(404, {})
  playBackend({
    'POST /dms': told,
    'GET /dms/old': { id: 'old' },
    [`GET /dms/${told.id}`]: () => answer(),
  })
  // Read anew at each render: after the assignment below, rerender() makes the same hook move from
  // the old conversation to the new one.
  let id = 'old'
  const read = () =>
    useOpenedRecord(id, {
      queryKey: (company) => queryKeys.discuss.dm(company, id),
      queryFn: () => dmsApi.get(id),
      failure: '',
      listKey: queryKeys.discuss.dms,
    })
  const page = showPage(read)
  await act(async () => ({ id } = await openDm(['ada'])))
  page.rerender()
  await waitFor(() => expect(page.value().error).not.toBeNull())
  // Error and record stand side by side: the read got its 404, while ada is known from the call
  // that opened the conversation.
  expect(page.value().record?.participant_user_ids).toContain('ada')
  answer = () => Response.json({ id: told.id, title: 'Ada' })
  // The return of the network makes the failed read run again, and now the service's own record
  // with its title replaces the provisional one.
  act(() => void window.dispatchEvent(new Event('online')))
  await waitFor(() => expect(page.value().record).toMatchObject({ title: 'Ada' }))
})
