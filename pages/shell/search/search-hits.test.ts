/*
 * Checks what the rows say of their hits and which paths the hits open. The names of conversations
 * and the lists of channels and direct messages come from the query cache, which is filled for the
 * workspace 'W'. A conversation in neither list is asked for through a mocked `threadsApi.get`.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { authState } from '@/core/accounts/auth-state'
import { threadsApi } from '@/core/endpoints/threads'
import { queryKeys } from '@/core/query/query-keys'
import { fillCache } from '@/core/query/testing'
import type { AgentThread } from '@/core/records'
import { messagePath, messageTexts, threadPath, threadTexts, userTexts } from './search-hits'

/**
 * A hundred characters, more than the 80 that a cut text may have: 79 of them and the ellipsis
 * remain.
 */
const LONG = 'word '.repeat(20)

// Object.values compares by position, so the texts must keep the order of title, then detail.
test.each([
  [
    'the found piece',
    { highlight: { title: ['New <em>log</em>o'] }, source: { title: 'x', description: LONG } },
    ['New logo', `${LONG.slice(0, 79)}…`],
  ],
  ['its title', { source: { title: 'Logo' } }, ['Logo', '']],
  ['that it has none', { source: { title: null } }, ['(untitled thread)', '']],
])('a thread shows %s', (_case, hit, texts) =>
  expect(Object.values(threadTexts({ id: 't', ...hit }))).toEqual(texts),
)

beforeEach(() => {
  authState.setState({ activeWorkspaceId: 'W' })
  fillCache(queryKeys.discuss.topics('W'), [{ id: 'channel', title: 'launch' }])
})

const lookups = { users: [{ id: 'u', name: 'Mina' }] }

// In the second case "parka" starts at 113, beyond the 55 characters in sight. The search for a
// space starts at 82 and finds one at 84, so the title begins at 85, with three of the twenty
// words left.
test.each([
  [
    'the found piece, without the mention that it cuts',
    { highlight: { content: ['er:x>> ask\n<<user:u>> <em>now</em>'] }, source: { sender_name: 'Teo' } },
    ['ask @Mina now', 'Teo'],
  ],
  [
    'the found word within what is seen, and in which conversation it stands',
    {
      highlight: { content: [`${LONG}of the **green <em>parka</em>** \`now\``] },
      source: { sender_name: 'Orvel', thread_id: 'channel' },
    },
    ['…word word word of the green parka now', 'Orvel · #launch'],
  ],
  ['its beginning', { source: { content: LONG, sender_user_id: 'u2' } }, [`${LONG.slice(0, 79)}…`, 'u2']],
  ['that it is empty', { source: { content: ' ' } }, ['(empty message)', 'Unknown']],
])('a message shows %s', (_case, hit, texts) =>
  expect(Object.values(messageTexts({ id: 'm', ...hit }, lookups))).toEqual(texts),
)

test('a person without a name is called by their address', () => {
  expect(userTexts({ id: 'u', source: { email: 'a@b' } })).toEqual({
    label: 'a@b',
    title: 'a@b',
    detail: 'a@b',
  })
  expect(userTexts({ id: 'u', source: {} }).title).toBe('(unnamed user)')
})

test('hits lead to their conversations', () => {
  const thread = (source: object) => threadPath({ id: 't', source })
  // The first has a project too, but being a channel is decided before that.
  expect([
    thread({ thread_type: 'topic', project_id: 'p' }),
    thread({ project_id: 'p' }),
    thread({}),
  ]).toEqual(['/topics/t', '/p/p/t', '/threads/t'])
})

test('a found message opens the page that its conversation has', async () => {
  fillCache(queryKeys.discuss.dms('W'), [{ id: 'dm' }])
  // Reached only by 'thread' and 'gone', as the cached lists settle 'channel' and 'dm'.
  vi.spyOn(threadsApi, 'get').mockImplementation(async (id) => {
    // The failure is caught and leads to the plain thread path, so opening a message doesn't
    // reject.
    if (id === 'gone') throw new Error('There is no such thread.')
    return { id, thread_type: 'agent', project_id: 'p' } as AgentThread
  })
  const path = (thread_id: string | null, text = '') => messagePath({ id: 'm', source: { thread_id } }, text)
  expect(await path('channel', 'new logo')).toBe('/topics/channel?messageId=m&q=new%20logo')
  expect(await path('dm')).toBe('/dms/dm?messageId=m')
  expect(await path('thread')).toBe('/p/p/thread?messageId=m')
  expect(await path('gone')).toBe('/threads/gone?messageId=m')
  expect(await path(null, 'x')).toBeNull()
})
