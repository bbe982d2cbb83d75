// @vitest-environment happy-dom
import { cleanup, waitFor } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import { queryClient } from '@/core/query/query-cache'
import { activeThreads } from '@/workspace/lists/project-threads'
import { company, playBackend, showPage, thread } from '@/workspace/testing'
import { useDiscussionCounts } from './use-discussion-counts'

afterEach(() => {
  cleanup()
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

test('replies are counted anew for what is said in a discussion, not for the rest of the workspace', async () => {
  let reply_count = 1
  // Given as a function, so each request answers with the current `reply_count` and the later
  // change to 2 can be seen.
  playBackend({
    'GET /threads/a/discussions': () => [{ anchor_message_id: 'm', reply_count }],
  })
  activeThreads.change('P', () => [thread('a'), thread('b')])
  const { value } = showPage(() => useDiscussionCounts('P', 'a').get('m'), {
    topics: [{ id: 'channel' }],
    dms: [{ id: 'dm' }],
  })
  await waitFor(() => expect(value()).toBe(1))
  // Spied on only after the first count has arrived, so earlier calls don't matter. `a` is the
  // open thread, `b` is a listed one, and the other two are found in the cached topics and direct
  // messages; `discussion` is in none of these and so causes the new read.
  const outdate = vi.spyOn(queryClient, 'invalidateQueries')
  for (const thread_key of ['a', 'b', 'channel', 'dm']) company('thread_activity', { thread_key })
  expect(outdate).not.toHaveBeenCalled()

  reply_count = 2
  company('thread_activity', { thread_key: 'discussion' })
  await waitFor(() => expect(value()).toBe(2))
})
