/*
 * Checks that changes made to the channel list while it is still being fetched are applied to the
 * answer once it comes.
 */
import { expect, test } from 'vitest'
import { authState } from '@/core/accounts/auth-state'
import { queryClient } from '@/core/query/query-cache'
import { queryKeys } from '@/core/query/query-keys'
import type { Topic } from '@/core/records'
import { addEntry, changeEntry, changeTopics, removeEntry } from './cached-lists'

test('an answer that was on its way doesn’t undo what changed meanwhile', async () => {
  authState.setState({ activeWorkspaceId: 'W' })
  const queryKey = queryKeys.discuss.topics('W')
  const topic = (id: string) => ({ id, title: id }) as Topic
  let answer: (topics: Topic[]) => void
  const read = queryClient.fetchQuery({
    queryKey,
    queryFn: () => new Promise<Topic[]>((resolve) => (answer = resolve)),
  })
  changeTopics(addEntry(topic('new')))
  changeTopics(removeEntry('gone'))
  changeTopics(changeEntry<Topic>('old', { title: 'renamed' }))
  // With no list cached, the three changes must wait; 'new' alone must not pass for the whole
  // list.
  expect(queryClient.getQueryData(queryKey)).toBeUndefined()
  answer!([topic('old'), topic('gone')])
  await read
  // The answer lacks 'new', which is put in front; 'gone' is dropped and 'old' keeps its place
  // under its new title.
  expect(queryClient.getQueryData<Topic[]>(queryKey)?.map(({ title }) => title)).toEqual(['new', 'renamed'])
})
