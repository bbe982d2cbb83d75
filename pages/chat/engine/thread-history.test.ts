import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { messagesApi } from '@/core/endpoints/messages'
import { wait } from '@/core/wait'
import { ChatEngine } from './chat-engine'
import { parseHistoryMessages } from './rows/history-rows'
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

test('knows what an agent had said when somebody decided, and asks for it once', async () => {
  const asking = { type: 'tool_call', name: 'ask', arguments: '{}' }
  const run = vi.spyOn(messagesApi, 'getThreadMessageAgentRun').mockResolvedValue({
    steps: [{ type: 'message', content: 'May I?' }, asking, { type: 'message', content: 'Done.' }],
  })
  const answer = { id: crypto.randomUUID(), role: 'assistant', status: 'done', content: 'May I?\n\nDone.' }
  const tool_calls = [{ id: 'a', function: { name: 'ask', arguments: '{}' } }]
  vi.mocked(messagesApi.listTopic).mockResolvedValue({ messages: [{ ...answer, tool_calls }] })
  for (let count = 0; count < 2; count++) {
    const { rawMessages } = await loadThreadHistory(conversation)
    const [row] = parseHistoryMessages(rawMessages, {
      workerId: 'main',
      workerName: 'Orvel',
      resolveUserId: String,
    })
    expect(row!.agentTrace!.map(({ toolCallId, content }) => toolCallId ?? content)).toEqual([
      'May I?',
      'a',
      'Done.',
    ])
  }
  expect(run).toHaveBeenCalledOnce()
})
