/*
 * Checks how one answer from the server changes the known hosts: valid ids replace the list, a
 * failure keeps it, and both count as loaded.
 */
import { expect, it } from 'vitest'
import type { AgentActiveEvent } from '@/core/realtime/event-frames'
import { afterAnswer, NO_AGENT_HOSTS } from './active-agent-hosts'

const known = { activeUserIds: ['a', 'b'], hasLoaded: true }

it.each([
  ['keeps the ids that are texts', NO_AGENT_HOSTS, { user_ids: ['a', 5, 'b'] }, known],
  ['a failed answer is an answer', NO_AGENT_HOSTS, { error: 'no' }, { activeUserIds: [], hasLoaded: true }],
  ['an answer may empty the list', known, { user_ids: [] }, { activeUserIds: [], hasLoaded: true }],
  ['a failure leaves what was known', known, { error: 'no' }, known],
])('%s', (_case, before, fields, after) => {
  // The cast lets malformed fields through, such as the number 5.
  expect(afterAnswer(before, fields as AgentActiveEvent)).toEqual(after)
})
