import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { messagesApi } from '@/core/endpoints/messages'
import { loadThreadHistory, prefetchThreadHistory } from './thread-history'
import { PlayedBackend } from './testing'

const backend = new PlayedBackend()
const conversation = { threadId: 'T', isTopic: true }
let stored: string[]

beforeEach(() => {
  backend.connect()
  stored = ['Hello']
  vi.spyOn(messagesApi, 'listTopic').mockImplementation(async () => ({
    messages: stored.map((content) => ({ role: 'user', content })),
  }))
  vi.spyOn(messagesApi, 'listThreadToolCalls').mockResolvedValue([])
})
afterEach(() => {
  backend.lose()
  vi.restoreAllMocks()
})

const texts = async () => (await loadThreadHistory(conversation)).rawMessages.map(({ content }) => content)

test('what was read ahead is read once', async () => {
  prefetchThreadHistory(conversation)
  prefetchThreadHistory(conversation)
  expect(await texts()).toEqual(['Hello'])
  expect(messagesApi.listTopic).toHaveBeenCalledTimes(1)
})

test.each([
  ['somebody has written since', () => backend.tell({ type: 'thread_activity', thread_key: 'T' })],
  [
    'the connection was lost since',
    () => {
      backend.lose()
      backend.connect()
    },
  ],
])('it is read again when %s', async (_case, happen) => {
  prefetchThreadHistory(conversation)
  stored = ['Hello', 'News']
  happen()
  expect(await texts()).toEqual(['Hello', 'News'])
})
