// @vitest-environment happy-dom
import { act, cleanup } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import { dmsApi } from '@/core/endpoints/dms'
import { queryClient } from '@/core/query/query-cache'
import { queryKeys } from '@/core/query/query-keys'
import type { DmConversation } from '@/core/records'
import { company, showPage } from '@/workspace/testing'
import { useDmsUpkeep } from './use-dms-upkeep'

afterEach(() => {
  cleanup()
  vi.restoreAllMocks()
})

/**
 * Shows the hook with three cached conversations of equal time. The faked backend answers any id
 * with '<id> from the backend', so a name that was read can be told from one that came with an
 * event.
 */
function showDms(openDmId: string | null = null) {
  const read = async (id: string) =>
    ({ id, title: '', display_name: `${id} from the backend` }) as DmConversation
  vi.spyOn(dmsApi, 'get').mockImplementation(read)
  const dms = ['a', 'b', 'c'].map((id) => ({ id, title: 'old', display_name: id, last_message_at: '1' }))
  showPage(() => useDmsUpkeep(openDmId), { dms })
}
const list = () => queryClient.getQueryData(queryKeys.discuss.dms('W'))!
const recordKey = (id: string) => queryKeys.discuss.dm('W', id)
const names = () => list().map(({ display_name }) => display_name)

test('a message brings its conversation to the front', () => {
  showDms()
  // The key has spaces around it and must still find 'c'.
  company('thread_activity', { thread_key: ' c ', last_message_at: '2' })
  expect(list().map(({ id, last_message_at }) => id + last_message_at)).toEqual(['c2', 'a1', 'b1'])
  // A repeated time and an unlisted conversation change nothing, so the cached array has to remain
  // the same object. A fresh copy would redraw whatever reads it.
  const before = list()
  company('thread_activity', { thread_key: 'c', last_message_at: '2' })
  company('thread_activity', { thread_key: 'elsewhere', last_message_at: '2' })
  expect(list()).toBe(before)
})

test('a conversation has the name that it was given last, or that of its people', async () => {
  showDms()
  // Gives each conversation its own cached record beside the list, so that the renames can be
  // checked in both places.
  for (const dm of list()) queryClient.setQueryData(recordKey(dm.id), dm)
  company('thread_renamed', { thread_id: 'a', title: ' Lunch ' })
  window.dispatchEvent(new CustomEvent('dm:renamed', { detail: { thread_id: ' b ', display_name: ' Bea ' } }))
  // A blank title leaves no name to show, so that of 'c' is read from the backend. 'elsewhere'
  // isn't listed and must cause no read.
  for (const thread_id of ['c', 'elsewhere']) company('thread_renamed', { thread_id, title: ' ' })
  await act(async () => {})
  expect(names()).toEqual(['Lunch', 'Bea', 'c from the backend'])
  // The window event carries a display name alone, so 'b' keeps its title.
  expect(list().map(({ title }) => title)).toEqual(['Lunch', 'old', ''])
  // So does the page of each.
  const pageNames = list().map(({ id }) => queryClient.getQueryData(recordKey(id))!.display_name)
  expect(pageNames).toEqual(names())
  expect(vi.mocked(dmsApi.get).mock.calls).toEqual([['c']])
})

test('the conversation that is open is listed, though the list doesn’t know it yet', async () => {
  // 'd' is missing from the cached list, so it has to be fetched, and it goes to the front.
  showDms('d')
  await act(async () => {})
  expect(names()).toEqual(['d from the backend', 'a', 'b', 'c'])
})
