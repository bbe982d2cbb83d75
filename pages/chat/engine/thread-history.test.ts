/*
 * Checks how a conversation's history reaches ChatEngine when part of it was read ahead or arrives
 * late. The engine is real, while spies on messagesApi play the server: the first tests change the
 * shared variable words to correct a message there, the later ones store an answer whose agent run
 * is asked for separately. Each test starts an engine, polls its snapshots and ends it, or loads
 * the history directly.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { messagesApi } from '@/core/endpoints/messages'
import { wait } from '@/core/wait'
import { ChatEngine } from './chat-engine'
import type { ChatMessage } from './message/chat-message'
import { parseHistoryMessages } from './rows/history-rows'
import { engineOptions, PlayedBackend } from './testing'
import { loadThreadHistory, prefetchThreadHistory, takePageAhead } from './thread-history'

const backend = new PlayedBackend()
const conversation = { threadId: 'T', isTopic: true }
/**
 * What the server would answer at this moment. A test sets it before it asks for anything.
 */
let words = ''

beforeEach(() => {
  backend.connect()
  vi.spyOn(messagesApi, 'listThreadToolCalls').mockResolvedValue([])
  // The message is built before the wait, so an answer holds the words from when it was asked for,
  // even if they change during the 50 milliseconds.
  vi.spyOn(messagesApi, 'listTopic').mockImplementation(async () => {
    const messages = [{ id: crypto.randomUUID(), role: 'user', content: words }]
    await wait(50)
    return { messages }
  })
})
// Restoring here rather than at the end of a test also covers one that fails halfway, which would
// otherwise leave fake timers to the next.
afterEach(() => {
  backend.lose()
  vi.useRealTimers()
  vi.restoreAllMocks()
})

/**
 * The options replace the whole history member, so the default one is spread in first to keep its
 * other settings. Only the cache key and the two ways to read differ.
 */
const newEngine = (cacheKey: string | null = null): ChatEngine =>
  new ChatEngine(
    engineOptions(backend, {
      history: {
        ...engineOptions(backend).history,
        cacheKey,
        fetch: (page) => loadThreadHistory({ ...conversation, page }),
        takeAhead: (shownAt) => takePageAhead(conversation, shownAt),
      },
    }),
  )

test('what was read ahead, once, shows until it has been read again', async () => {
  words = 'Old'
  prefetchThreadHistory(conversation)
  prefetchThreadHistory(conversation)
  // Nobody tells a page of it that doesn't show the conversation.
  words = 'Corrected'
  const engine = newEngine()
  // A set keeps the order of first appearance and drops repeats, so the test doesn't depend on how
  // many snapshots the engine sends.
  const shown = new Set<string>()
  engine.subscribe(() => {
    const { messages, isHistoryCurrent } = engine.getSnapshot()
    for (const { message } of messages) shown.add(`${message} ${isHistoryCurrent}`)
  })
  engine.start()
  await expect.poll(() => engine.getSnapshot().isHistoryCurrent).toBe(true)
  engine.end()
  // The corrected text shows before the history counts as current. The two calls of listTopic are
  // one for both prefetches together and one for the engine's own reading.
  expect([...shown]).toEqual(['Old false', 'Corrected false', 'Corrected true'])
  expect(messagesApi.listTopic).toHaveBeenCalledTimes(2)
})

test('what was read ahead replaces nothing that the conversation has shown since', async () => {
  const shown: string[] = []
  const open = () => {
    const engine = newEngine('read ahead')
    engine.subscribe(() => shown.push(...engine.getSnapshot().messages.map(({ message }) => message)))
    engine.start()
    return engine
  }
  words = 'Old'
  prefetchThreadHistory(conversation)
  const first = open()
  // Asked for while words is still "Old", so what it brings is older than the text set on the next
  // line.
  prefetchThreadHistory(conversation)
  words = 'Corrected'
  await expect.poll(() => first.getSnapshot().isHistoryCurrent).toBe(true)
  first.end()
  // Empties the same array that the listeners push to, so only what the second engine shows is
  // judged.
  shown.length = 0
  const second = open()
  await expect.poll(() => second.getSnapshot().isHistoryCurrent).toBe(true)
  second.end()
  expect(new Set(shown)).toEqual(new Set(['Corrected']))
})

const asking = { type: 'tool_call', name: 'ask', arguments: '{}' }
/**
 * The texts joined by a blank line are exactly the content that storeAnswer stores. The call in
 * between carries no id, unlike the stored one.
 */
const steps = [{ type: 'message', content: 'May I?' }, asking, { type: 'message', content: 'Done.' }]

/** An agent has asked somebody, and gone on. */
function storeAnswer(): void {
  // The stored answer has its text in one piece and its call apart, so the call's place between
  // the sentences can be learned only from the steps of the run.
  const answer = { id: crypto.randomUUID(), role: 'assistant', status: 'done', content: 'May I?\n\nDone.' }
  const tool_calls = [{ id: 'a', function: { name: 'ask', arguments: '{}' } }]
  vi.mocked(messagesApi.listTopic).mockResolvedValue({ messages: [{ ...answer, tool_calls }] })
}

/**
 * Shows a call by its id and a text by its content, which makes the order readable as "May I?",
 * "a", "Done."
 */
const orderOf = (row: ChatMessage | undefined) =>
  row?.agentTrace?.map(({ toolCallId, content }) => toolCallId ?? content)

test('knows what an agent had said when somebody decided, and asks for it once', async () => {
  const run = vi.spyOn(messagesApi, 'getThreadMessageAgentRun').mockResolvedValue({ steps })
  storeAnswer()
  // The second round gets the same stored message, so it must find the place of the call without
  // another request for the run.
  for (let count = 0; count < 2; count++) {
    const { rawMessages } = await loadThreadHistory(conversation)
    const [row] = parseHistoryMessages(rawMessages, {
      workerId: 'main',
      workerName: 'Orvel',
      resolveUserId: String,
    })
    expect(orderOf(row)).toEqual(['May I?', 'a', 'Done.'])
  }
  expect(run).toHaveBeenCalledOnce()
})

// A failed request must not cost the message: the text stays in one piece, with the decision after
// it.
test('has a decision below the text where nobody tells what an agent had said', async () => {
  vi.spyOn(messagesApi, 'getThreadMessageAgentRun').mockRejectedValue(new Error('Busy'))
  storeAnswer()
  const engine = newEngine()
  engine.start()
  await expect.poll(() => orderOf(engine.getSnapshot().messages[0])).toEqual(['May I?\n\nDone.', 'a'])
  engine.end()
})

test('shows messages without what an agent had said when that is late, and puts it into its place', async () => {
  // Comes before the engine starts, so that the waits it begins run on the fake clock.
  vi.useFakeTimers()
  let answer = (_run: { steps: typeof steps }) => {}
  // Hands out the promise's resolve function, so the test itself decides when the run is told.
  const run = new Promise<{ steps: typeof steps }>((resolve) => (answer = resolve))
  vi.spyOn(messagesApi, 'getThreadMessageAgentRun').mockReturnValue(run)
  storeAnswer()
  const engine = newEngine()
  engine.start()
  const order = () => orderOf(engine.getSnapshot().messages[0])
  // By now the message is shown though the run is still unanswered, and its trace holds the call
  // alone.
  await vi.advanceTimersByTimeAsync(3000)
  expect(order()).toEqual(['a'])
  answer({ steps })
  // The asynchronous advance also lets promise callbacks run, which the late answer needs to reach
  // the snapshot.
  await vi.advanceTimersByTimeAsync(1)
  expect(order()).toEqual(['May I?', 'a', 'Done.'])
  engine.end()
})
