/*
 * Checks what the composer decides about token usage, drops, calls to the agent, queued messages
 * and typing notices, by calling plain functions without rendering anything. Times are passed in
 * as numbers, so no clock has to be faked, and the typing tests feed the map from one call into
 * the next. The one state shared with the app is `authState`, which a single test sets and clears
 * again.
 */
import { expect, test } from 'vitest'
import { authState } from '@/core/accounts/auth-state'
import type { ChatMessage } from '../engine/message/chat-message'
import { contextUsageLevel, formatTokenCount, readContextUsage } from './context-usage'
import { CHAT_MEDIA_DRAG_TYPE, PROJECT_FILE_DRAG_TYPE, PROJECT_FILE_META_DRAG_TYPE } from '../media/drag-data'
import { classifyComposerDrop } from './drops'
import { invokesAgent } from './invokes-agent'
import { canEditQueuedMessage, queuedMessagePreview } from './queued-messages-panel'
import { NOBODY_TYPING, stillTyping, typingAfterFrame, typingSentence } from './typing'

// The unit is chosen before rounding: 999,999 stays in thousands and reads 1000k, not 1M.
test.each([
  [999, '999'],
  [1000, '1k'],
  [1500, '1.5k'],
  [99_999, '100k'],
  [999_999, '1000k'],
  [1_250_000, '1.3M'],
  [-1, '?'],
])('%d tokens read %j', (count, text) => expect(formatTokenCount(count)).toBe(text))

test('the context is measured by what was asked last, else by all tokens', () => {
  // A prompt count of 0 counts as unknown, so the total is used: 5000 of 200,000 is 2.5 percent,
  // which only the summary rounds to 3.
  expect(readContextUsage({ promptTokens: 0, totalTokens: 5000, contextLimit: 200_000 })).toEqual({
    percent: 2.5,
    summary: 'context-usage: 5k / 200k - 3%',
  })
  // 3 of 2 would be 150 percent; the value stops at 100.
  expect(readContextUsage({ promptTokens: 3, contextLimit: 2 })).toMatchObject({ percent: 100 })
  expect(readContextUsage({ promptTokens: 3 })).toBeNull()
  // Each level begins at its bound: 60, 80 and 90 already belong to the higher one.
  expect([59.9, 60, 80, 90].map(contextUsageLevel)).toEqual(['normal', 'warning', 'orange', 'critical'])
})

const drag = (data: Record<string, string>, files: unknown[] = []) =>
  classifyComposerDrop({
    types: Object.keys(data),
    files: files as never,
    // Like a real `DataTransfer`, answers an empty string for a type that is absent.
    getData: (type) => data[type] ?? '',
  })

test('a drop is a file of the project, files from outside, or nothing', () => {
  // The slash at the end marks a folder; both outer slashes are dropped from the path.
  expect(drag({ [PROJECT_FILE_DRAG_TYPE]: '/src/lib/' })).toEqual({
    kind: 'project-file',
    path: 'src/lib',
    isFolder: true,
  })
  // The metadata lacks its closing brace, and unreadable JSON must not make the drop fail.
  expect(
    drag({ [PROJECT_FILE_DRAG_TYPE]: 'a.ts', [PROJECT_FILE_META_DRAG_TYPE]: '{"isFolder":"yes"' }),
  ).toMatchObject({ isFolder: false })
  // Media dragged within the chat stays ignored even when the browser adds a file to it.
  expect(drag({ [CHAT_MEDIA_DRAG_TYPE]: '{}', Files: '' }, [1])).toEqual({ kind: 'none' })
  // The type alone decides, as browsers keep the file list empty until the drop.
  expect(drag({ Files: '' })).toEqual({ kind: 'os-files' })
  expect(drag({ 'text/plain': 'x' })).toEqual({ kind: 'none' })
})

test.each([
  ['  ', false],
  ['ping @ORVEL, please', true],
  ['see @orvelish', false],
  ['<<orvel>>', true],
])('whether %j calls the agent', (text, calls) => expect(invokesAgent(text)).toBe(calls))

const queued: ChatMessage = {
  id: '01a6dba7-886e-407e-a4b0-99e98fa676d1',
  message: '',
  timestamp: new Date(0),
  isUser: true,
  status: 'queued',
  senderUserId: 'me',
}

test('only the author may change a queued message, once the backend has it', () => {
  expect(canEditQueuedMessage(queued, 'me')).toBe(true)
  expect(canEditQueuedMessage(queued, undefined)).toBe(false)
  expect(canEditQueuedMessage(queued, 'other')).toBe(false)
  expect(canEditQueuedMessage({ ...queued, id: 'local-1' }, 'me')).toBe(false)
  expect(canEditQueuedMessage({ ...queued, status: 'processing' }, 'me')).toBe(false)
})

// Length counts UTF-16 units: 50 emoji are 100, over the limit of 96. A cut at 93 would halve the
// 47th, so 46 remain.
test.each([
  [{ message: 'x'.repeat(96) }, 'x'.repeat(96)],
  [{ message: 'x'.repeat(97) }, `${'x'.repeat(93)}…`],
  [{ message: '😀'.repeat(50) }, `${'😀'.repeat(46)}…`],
  [{ message: ' ', media: ['a'] }, 'Attachment'],
  [{ message: '', media: ['a', 'b'] }, '2 attachments'],
  [{ message: '' }, 'Empty message'],
])('a queued message %#', (message, preview) => expect(queuedMessagePreview(message, [])).toBe(preview))

test('people count as writing until they send or pause', () => {
  const typing = (user: string) => ({ type: 'typing', sender_user_id: user })
  let users = typingAfterFrame(NOBODY_TYPING, typing('me'), 'me', 0)
  expect(users).toBe(NOBODY_TYPING)
  users = typingAfterFrame(users, typing('a'), 'me', 0)
  users = typingAfterFrame(users, typing('b'), 'me', 1000)
  const sent = { type: 'message', data: { role: 'user', sender_user_id: 'b' } }
  // The result is not kept, so `b` is still in `users` below.
  expect([...typingAfterFrame(users, sent, 'me', 2000).keys()]).toEqual(['a'])
  // Nobody has lapsed yet, so the same map comes back. At 5000 `a`, seen at 0, goes, while `b`,
  // seen at 1000, stays.
  expect(stillTyping(users, 4999)).toBe(users)
  expect([...stillTyping(users, 5000).keys()]).toEqual(['b'])
})

test('the user is not told of their own typing, whichever of their ids it comes under', () => {
  authState.setState({ dbUser: { id: 'me', zitadel_user_id: 'z-1', email: 'yara@x.example', name: 'Yara' } })
  const users = typingAfterFrame(NOBODY_TYPING, { type: 'typing', sender_user_id: 'z-1' }, 'me', 0)
  // Cleared before the assertion, so that a failure leaves no signed-in user to later tests.
  authState.setState({ dbUser: null })
  expect(users).toBe(NOBODY_TYPING)
})

test.each([
  [['A'], 'A is typing…'],
  [['A', 'B'], 'A and B are typing…'],
  [['A', 'B', 'C'], 'A, B, and C are typing…'],
  [['A', 'B', 'C', 'D'], 'Several people are typing…'],
])('%j', (names, sentence) =>
  expect(
    typingSentence(names)
      .map(({ text }) => text)
      .join(''),
  ).toBe(sentence),
)
