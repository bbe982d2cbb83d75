import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { messagesApi } from '@/core/endpoints/messages'
import { wait } from '@/core/wait'
import { ChatEngine } from './chat-engine'
import { engineOptions, PlayedBackend } from './testing'
import { loadThreadHistory, prefetchThreadHistory, takePageAhead } from './thread-history'

const backend = new PlayedBackend()
const conversation = { threadId: 'T', isTopic: true }
let words = ''

beforeEach(() => {
  backend.connect()
  vi.spyOn(messagesApi, 'listThreadToolCalls').mockResolvedValue([])
  vi.spyOn(messagesApi, 'listTopic').mockImplementation(async () => {
    const messages = [{ id: crypto.randomUUID(), role: 'user', content: words }]
    await wait(50)
    return { messages }
  })
})
afterEach(() => {
  backend.lose()
  vi.restoreAllMocks()
})

test('what was read ahead, once, shows until it has been read again', async () => {
  words = 'Old'
  prefetchThreadHistory(conversation)
  prefetchThreadHistory(conversation)
  // Nobody tells a page of it that doesn't show the conversation.
  words = 'Corrected'
  const engine = new ChatEngine(
    engineOptions(backend, {
      history: {
        ...engineOptions(backend).history,
        fetch: (page) => loadThreadHistory({ ...conversation, page }),
        takeAhead: () => takePageAhead(conversation),
      },
    }),
  )
  const shown = new Set<string>()
  engine.subscribe(() => {
    const { messages, isHistoryCurrent } = engine.getSnapshot()
    for (const { message } of messages) shown.add(`${message} ${isHistoryCurrent}`)
  })
  engine.start()
  await expect.poll(() => engine.getSnapshot().isHistoryCurrent).toBe(true)
  engine.end()
  expect([...shown]).toEqual(['Old false', 'Corrected false', 'Corrected true'])
  expect(messagesApi.listTopic).toHaveBeenCalledTimes(2)
})
