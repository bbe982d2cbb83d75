/*
 * Checks the rules of the wake decision as plain functions, with no hook or page around them.
 * Tables of cases cover which rows count as waiting work and which conditions hold a wake back; a
 * played course of states covers how often a wake goes out. The cases for waking each change at
 * most one field of `ready`, so a failing one points to a single condition.
 */
import { expect, it } from 'vitest'
import type { ChatMessage } from '@/chat/engine/message/chat-message'
import {
  hasQueuedAgentWork,
  localAgentOfflineWithQueuedWork,
  shouldSendLocalWake,
  shouldWakeLocalAgent,
  type WakeInputs,
  type WakeState,
} from './local-wake'

const row = (fields: Partial<ChatMessage>): ChatMessage => ({
  id: 'm',
  message: '',
  timestamp: new Date(0),
  isUser: true,
  ...fields,
})

// A queued row counts only when the user wrote it, while processing, paused or streaming rows
// count whoever wrote them.
it.each<[expected: boolean, fields: Partial<ChatMessage>]>([
  [true, { status: 'queued' }],
  [true, { status: 'paused' }],
  [true, { isUser: false, status: 'processing' }],
  [true, { isUser: false, isStreaming: true }],
  [false, { isUser: false, status: 'queued' }],
  [false, { status: 'done' }],
])('work waits: %s for %o', (expected, fields) => {
  expect(hasQueuedAgentWork([row({ status: 'done' }), row(fields)])).toBe(expected)
})

const ready: WakeInputs = {
  agentType: 'local',
  localAgentStatus: 'running',
  sessionId: 'S',
  workspaceId: 'W',
  isSessionReady: true,
  isLoadingHistory: false,
  messages: [row({ status: 'queued' })],
}

// The session id of one space is trimmed to nothing and so counts as missing.
it.each<[expected: boolean, change: Partial<WakeInputs>]>([
  [true, {}],
  [false, { agentType: 'cloud' }],
  [false, { agentType: null }],
  [false, { localAgentStatus: 'starting' }],
  [false, { sessionId: ' ' }],
  [false, { isSessionReady: false }],
  [false, { isLoadingHistory: true }],
  [false, { messages: [] }],
])('an agent is woken: %s with %o', (expected, change) => {
  expect(shouldWakeLocalAgent({ ...ready, ...change })).toBe(expected)
})

it('wakes once each time that it becomes possible', () => {
  const course: WakeState[] = [
    { shouldWake: false, localAgentStatus: 'starting' },
    { shouldWake: true, localAgentStatus: 'running' },
    { shouldWake: true, localAgentStatus: 'running' },
    { shouldWake: false, localAgentStatus: 'running' },
    { shouldWake: true, localAgentStatus: 'running' },
  ]
  const sent = course.map((state, at) =>
    shouldSendLocalWake(state, course[at - 1] ?? { shouldWake: false, localAgentStatus: null }),
  )
  // The second state sends because the status has just become running, the third repeats it and
  // stays silent. The fifth sends again because `shouldWake` had dropped in between, although the
  // agent ran all along.
  expect(sent).toEqual([false, true, false, false, true])
})

it('calls an agent offline only while nothing streams', () => {
  const offline = { ...ready, localAgentStatus: 'error' as const }
  expect(localAgentOfflineWithQueuedWork({ ...offline, isStreaming: false })).toBe(true)
  expect(localAgentOfflineWithQueuedWork({ ...offline, isStreaming: true })).toBe(false)
})
