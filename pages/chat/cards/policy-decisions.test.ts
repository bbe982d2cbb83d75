/*
 * Plays a decision through `decideToolCall` against a faked endpoint and checks two things: the
 * text it answers, and the order in which the callbacks hear of it. `heard` is shared by the whole
 * file, so it is emptied before each test. Each test gives `approve` its own behaviour before it
 * decides.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { ServerError } from '@/core/api/errors'
import { messagesApi } from '@/core/endpoints/messages'
import type { ToolCallPolicy } from '../engine/message/chat-message'
import { decideToolCall } from './policy-decisions'

/**
 * `vi.mock` is lifted above the imports, so the function that its factory uses has to be lifted
 * with it.
 */
const approve = vi.hoisted(() => vi.fn())
vi.mock('@/core/endpoints/messages', () => ({ messagesApi: { approveToolCall: approve } }))

const held: ToolCallPolicy = { tool_call_id: 't', status: 'paused', revision: 4, viewer_actions: ['allow'] }
const heard: string[] = []
const callbacks = {
  // One string for each record, so that a single comparison covers status, revision and order.
  onToolCallUpdated: ({ status, revision }: ToolCallPolicy) => void heard.push(`${status} ${revision}`),
  onDecisionSubmitted: () => void heard.push('submitted'),
}
const refusal = (body: Record<string, unknown> | null, message = 'HTTP 500') =>
  new ServerError({ message, status: 500, body, path: '/' })

beforeEach(() => {
  heard.length = 0
})
afterEach(() => vi.useRealTimers())

it('shows a call at work before the backend knows, then what the backend says', async () => {
  approve.mockImplementation(() => {
    // Checked while the request is being made: the call must already show as at work. If this
    // throws, `decideToolCall` answers a text and the `toBeNull` below fails.
    expect(heard).toEqual(['executing 4'])
    return Promise.resolve({ ...held, status: 'completed', revision: 6 })
  })
  expect(await decideToolCall(held, 'approve', callbacks)).toBeNull()
  expect(messagesApi.approveToolCall).toHaveBeenCalledWith('t', { signal: expect.any(AbortSignal) })
  expect(heard).toEqual(['executing 4', 'completed 6', 'submitted'])
})

it('shows what came of a call whose revision the backend calls null', async () => {
  approve.mockResolvedValue({ ...held, status: 'completed', revision: null })
  expect(await decideToolCall(held, 'approve', callbacks)).toBeNull()
  // Null would count as older than what is shown.
  expect(heard).toEqual(['executing 4', 'completed undefined', 'submitted'])
})

// A reason in the body ends the call at its own revision, 4. Otherwise it reopens at (4 + 4 + 1) /
// 2 = 4.5, which is above the 4 shown at work and below a next 5.
it.each([
  [refusal({ error_message: 'The app is gone' }), 'The app is gone', ['executing 4', 'failed 4']],
  [refusal(null, 'Out of order'), 'Out of order', ['executing 4', 'paused 4.5']],
  [new Error(''), 'Failed to approve tool call', ['executing 4', 'paused 4.5']],
])('tells why a decision failed: %s', async (error, text, told) => {
  approve.mockRejectedValue(error)
  expect(await decideToolCall(held, 'approve', callbacks)).toBe(text)
  expect(heard).toEqual(told)
})

it('gives up on an agent that does not answer', async () => {
  // Has to come before the decision, or its time limit would run on the real clock.
  vi.useFakeTimers()
  approve.mockImplementation(
    (_id: string, { signal }: { signal: AbortSignal }) =>
      new Promise((_, reject) => signal.addEventListener('abort', () => reject(signal.reason as Error))),
  )
  const decision = decideToolCall(held, 'approve', callbacks)
  await vi.advanceTimersByTimeAsync(70_000)
  expect(await decision).toBe(
    "Approval request timed out after 70s — the local agent didn't respond. Check the agent status panel and try again.",
  )
  expect(vi.getTimerCount()).toBe(0)
})
