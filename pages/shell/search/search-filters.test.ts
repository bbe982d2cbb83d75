/*
 * Checks which request options the chosen filters turn into. Each row is laid over NO_FILTERS, so
 * it names only what differs.
 */
import { expect, test } from 'vitest'
import { NO_FILTERS, searchOptions } from './search-filters'

// With `fromMe` the types of the kind give way to messages but its threadType stays, which leaves
// one's own messages in channels.
test.each([
  ['nothing', {}, {}],
  ['channels', { result: 'topics' }, { types: ['thread'], threadType: 'topic' }],
  ['agents', { result: 'agents' }, { types: ['thread'], threadType: 'agent' }],
  ['people', { result: 'people' }, { types: ['user'] }],
  [
    'my messages, then channels',
    { result: 'topics', fromMe: true },
    { types: ['message'], threadType: 'topic', senderUserId: 'me' },
  ],
  ['the last week', { last7Days: true }, { since: '2026-02-22T12:00:00.000Z' }],
  ['a project', { projectId: 'p' }, { types: ['thread', 'message'], projectId: 'p' }],
  ['messages of a project', { result: 'messages', projectId: 'p' }, { types: ['message'], projectId: 'p' }],
] as const)('narrowed to %s', (_case, filters, options) => {
  // Fixed, as `since` is counted back from it.
  const now = new Date('2026-03-01T12:00:00Z')
  expect(searchOptions({ ...NO_FILTERS, ...filters }, 'me', now)).toEqual(options)
})

test('without a user nothing is theirs', () =>
  expect(searchOptions({ ...NO_FILTERS, fromMe: true }, null, new Date())).toEqual({}))
