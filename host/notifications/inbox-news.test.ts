/*
 * Pins down how loosely shaped inbox payloads are read and how a body becomes text for the system.
 * Each table pairs an input with the exact result, so a new payload shape or body form needs only
 * another row.
 */
import { expect, test } from 'vitest'

import { asNotification, extractUnreadCount, formatOsNotification } from './inbox-news'

// null means that the payload names no count, which differs from a count of 0. The string '9'
// gives null because Number.isFinite converts nothing.
test.each([
  [4.7, 4],
  [-2, 0],
  [{ result: 3 }, 3],
  [{ result: { total: 5, severity: {} } }, 5],
  [{ data: { count: 6, filter: {} } }, 6],
  [{ data: { unreadCount: 7 } }, 7],
  [{ count: 8 }, 8],
  [{}, null],
  ['9', null],
  [null, null],
])('%j says that %j are unread', (payload, count) => expect(extractUnreadCount(payload)).toBe(count))

test.each([
  [
    { result: { id: 'a', subject: 'S', body: 'B', isRead: true } },
    { id: 'a', subject: 'S', body: 'B', isRead: true },
  ],
  [{ notification: { id: 'a' } }, { id: 'a', subject: null, body: null, isRead: false }],
  [
    { id: 'a', subject: 1 },
    { id: 'a', subject: null, body: null, isRead: false },
  ],
  [{ result: { subject: 'S' } }, null],
  [undefined, null],
])('the event %j tells of %j', (payload, notification) =>
  expect(asNotification(payload)).toEqual(notification),
)

// The first row is cut at 200 characters: "Hello " takes 6, which leaves 194. In the table, the
// row of dashes loses all its cells and disappears, while "2 ** 3" stays because no second "**"
// closes it.
test.each([
  [`<p>Hello</p>\n ${'a'.repeat(300)}`, `Hello ${'a'.repeat(194)}`],
  ['2 < 3', '2 < 3'],
  ['{"v":1,"kind":"approval"}', 'Needs your approval'],
  ['{"v":1,"kind":"approval","content_preview":"Publish?"}', 'Publish?'],
  ['{"v":1,"kind":"topic_mention","content_preview":"<<user:u1>> Ready?"}', 'Ready?'],
  ['{"v":1,"kind":"topic_mention","content_preview":"&lt;&lt;user:u1&gt;&gt; R&amp;D?"}', 'R&D?'],
  ['{"v":1,"kind":"topic_mention","content_preview":"<<user:u1>>"}', 'Someone mentioned you'],
  [
    JSON.stringify({
      kind: 'thread_message',
      content_preview:
        '## Done\n**All** of `it`, see [the log](https://a.example)\n\n| Land | Now |\n|---|--:|\n| EE | 2 ** 3',
    }),
    'Done\nAll of it, see the log\nLand · Now\nEE · 2 ** 3',
  ],
  ['{"v":1,"kind":"constructor"}', 'New notification'],
  ['{"v":1}', 'Launch'],
  [' ', 'New notification'],
])('the body %j shows as %j', (body, text) =>
  expect(formatOsNotification({ subject: ' Launch ', body }, ' ')).toEqual({
    title: 'Orvel',
    subtitle: 'Launch',
    body: text,
  }),
)
