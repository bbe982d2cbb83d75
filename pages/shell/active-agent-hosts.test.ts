import { expect, it } from 'vitest'
import { afterFrame, NO_AGENT_HOSTS } from './active-agent-hosts'

const known = { activeUserIds: ['a', 'b'], hasLoaded: true }

it.each([
  ['keeps the ids that are texts', NO_AGENT_HOSTS, { user_ids: ['a', 5, 'b'] }, known],
  ['a failed answer is an answer', NO_AGENT_HOSTS, { error: 'no' }, { activeUserIds: [], hasLoaded: true }],
  ['an answer may empty the list', known, { user_ids: [] }, { activeUserIds: [], hasLoaded: true }],
  [
    'an id more is news',
    known,
    { user_ids: ['a', 'a', 'b'] },
    { activeUserIds: ['a', 'a', 'b'], hasLoaded: true },
  ],
])('%s', (_case, before, fields, after) => {
  expect(afterFrame(before, { type: 'agent_active', ...fields }, 'north')).toEqual(after)
})

it.each([
  ['the same hosts in another order', { type: 'agent_active', user_ids: ['b', 'a'] }],
  ['a failure after an answer', { type: 'agent_active', error: 'no' }],
  ['an answer for another workspace', { type: 'agent_active', user_ids: ['c'], company_id: 'south' }],
  ['another frame', { type: 'thread_read', user_ids: ['c'] }],
])('redraws nobody for %s', (_case, frame) => {
  expect(afterFrame(known, frame, 'north')).toBe(known)
})
