// @vitest-environment happy-dom
import { act, cleanup, renderHook } from '@testing-library/react'
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { messagesApi } from '@/core/endpoints/messages'
import type { InitialMessage } from '@/chat/engine/engine-contract'
import { engineOptions, PlayedBackend, SESSION } from '@/chat/engine/testing'
import { useConversationEngine } from '@/chat/conversation/use-chat-engine'
import { useLocalAgentWake } from './use-local-agent-wake'

/**
 * Hoisted because `vi.mock` is moved above the imports and its factory needs this object. It is
 * shared by the tests, which set `status` on it to play another agent.
 */
const agent = vi.hoisted(() => ({
  status: 'running',
  isDesktopEnv: true,
  sendPing: vi.fn(),
  startAgent: vi.fn(),
}))
vi.mock('@/core/desktop/local-agent-provider', () => ({ useLocalAgent: () => agent }))

let backend: PlayedBackend
beforeEach(() => {
  vi.useFakeTimers()
  vi.spyOn(console, 'info').mockReturnValue()
  vi.spyOn(messagesApi, 'listThreadToolCalls').mockResolvedValue([])
  backend = new PlayedBackend()
  backend.latency = () => 100
  backend.connect()
})
afterEach(() => {
  cleanup()
  backend.lose()
  vi.useRealTimers()
  vi.restoreAllMocks()
})

test('the first message of a new thread wakes its agent once', async () => {
  const { rerender } = renderHook(
    (initialMessage: InitialMessage | undefined) => {
      const engine = useConversationEngine(engineOptions(backend, { initialMessage: initialMessage ?? null }))
      useLocalAgentWake(engine, { agentType: 'local', sessionId: SESSION, workspaceId: 'W' })
    },
    { initialProps: { content: 'Speed it up' } },
  )
  // The backend answers after 100 ms, so 150 ms are enough for the first message to arrive.
  await act(() => vi.advanceTimersByTimeAsync(150))
  expect(backend.received).toHaveLength(1)
  // The initial message goes away, as when a page has handed it over. The further second gives a
  // repeated wake time to show up, and there must be none.
  rerender(undefined)
  await act(() => vi.advanceTimersByTimeAsync(1000))
  expect(agent.sendPing.mock.calls).toEqual([['W', SESSION]])
})

test('what waits for an agent that has ended starts it, once, and is told as long as it waits', async () => {
  agent.status = 'stopped'
  // The object outlives the test, so the status is put back even if an expectation fails.
  onTestFinished(() => void (agent.status = 'running'))
  const [id, timestamp] = ['00000000-0000-4000-8000-000000000001', 1]
  backend.rows = [{ id, timestamp, role: 'user', content: 'Speed it up', status: 'queued' }]
  const { result } = renderHook(() => {
    const engine = useConversationEngine(engineOptions(backend))
    useLocalAgentWake(engine, { agentType: 'local', sessionId: SESSION, workspaceId: 'W' })
    return engine
  })
  const shown = () => result.current.getSnapshot().error
  await act(() => vi.advanceTimersByTimeAsync(150))
  expect(shown()).toContain('queued messages are waiting')
  // One start only, although the hook evaluates after each render and each engine change: it
  // remembers the id of the newest message it started the agent for, and that id stays the same
  // here.
  expect(agent.startAgent.mock.calls).toEqual([['W']])
  // The user's other computer has answered.
  act(() => backend.tell({ type: 'message_status', message_id: id, status: 'done', timestamp }))
  // The agent is still stopped. The notice goes because the only row is now `done`, so no work
  // waits and the hook clears the error that it had set itself.
  expect(shown()).toBeNull()
})
