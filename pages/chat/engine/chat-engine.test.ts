import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { messagesApi } from '@/core/endpoints/messages'
import { ChatEngine } from './chat-engine'
import { engineOptions, ME, PlayedBackend, SESSION, uuid } from './testing'

let backend: PlayedBackend
const engines: ChatEngine[] = []

const open = async (options: Parameters<typeof engineOptions>[1] = {}) => {
  const engine = new ChatEngine(engineOptions(backend, options))
  engines.push(engine)
  engine.start()
  await pass(1)
  return engine
}
const pass = (milliseconds: number) => vi.advanceTimersByTimeAsync(milliseconds)
const shown = (engine: ChatEngine) =>
  engine.getSnapshot().messages.map(({ id, message, status, isStreaming }) => ({
    id,
    message,
    status,
    isStreaming: Boolean(isStreaming),
  }))

beforeEach(() => {
  vi.useFakeTimers()
  backend = new PlayedBackend()
  vi.spyOn(messagesApi, 'listThreadToolCalls').mockImplementation(async () => backend.toolCalls as never)
})
afterEach(() => {
  for (const engine of engines.splice(0)) engine.end()
  backend.lose()
  vi.useRealTimers()
  vi.restoreAllMocks()
})

test('a message typed before the session is confirmed goes out once after it, and the answer is one row', async () => {
  const engine = await open()
  void engine.operations.sendMessage({ content: 'Hello', invokesAgent: true, modelType: 'thinking' })
  void engine.operations.sendMessage({ content: 'Hello', invokesAgent: true })
  expect(backend.received).toEqual([])
  backend.connect()
  await pass(1)
  expect(backend.received).toEqual([
    {
      type: 'message',
      content: 'Hello',
      session_id: SESSION,
      request_id: expect.any(String),
      model_type: 'thinking',
    },
  ])
  const [question, answer] = [uuid(1), uuid(2)]
  const drawn = engine.getSnapshot().messages.map(({ clientId }) => clientId)
  backend.tell({
    type: 'message',
    data: { id: question, role: 'user', content: 'Hello', sender_user_id: ME, status: 'processing' },
  })
  backend.tellAgent('agent_start', { message_id: answer, in_reply_to: question })
  backend.tellAgent('agent_message', { message_id: answer, content: 'Hel', delta: true })
  backend.tellAgent('agent_message', { message_id: answer, content: 'lo', delta: true })
  await pass(250)
  expect(shown(engine)).toEqual([
    { id: question, message: 'Hello', status: 'processing', isStreaming: false },
    { id: answer, message: 'Hello', status: undefined, isStreaming: true },
  ])
  backend.tellAgent('agent_tool_call', {
    message_id: answer,
    tool_call_id: 't',
    tool_name: 'read',
    tool_arguments: '{"path":"a.ts"}',
    tool_status: 'running',
  })
  backend.tellAgent('agent_message', { message_id: answer, content: 'Done.', delta: true })
  backend.tellAgent('agent_end', { message_id: answer, content: 'Done.' })
  await pass(250)
  expect(shown(engine)).toEqual([
    { id: question, message: 'Hello', status: 'done', isStreaming: false },
    { id: answer, message: 'Done.', status: 'done', isStreaming: false },
  ])
  const { messages, isProcessing } = engine.getSnapshot()
  expect(messages[1]!.agentTrace!.map(({ type, content }) => [type, content])).toEqual([
    ['message', 'Hello'],
    ['tool_call', 'Read a.ts…'],
    ['message', 'Done.'],
  ])
  expect(isProcessing).toBe(false)
  expect(messages.map(({ clientId }) => clientId)).toEqual(drawn)
})
