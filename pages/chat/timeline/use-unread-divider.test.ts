/*
 * Follows one divider record through a conversation, feeding each result into the next call:
 * opened, watched, missed, then left for another thread. Times are whole seconds, so a boundary
 * names the last message read.
 */
import { expect, test } from 'vitest'
import type { ChatMessage } from '../engine/message/chat-message'
import { followDivider, NO_DIVIDER } from './use-unread-divider'

/**
 * Sent by somebody other than `me`, or it would never count as news.
 */
const at = (second: number): ChatMessage => ({
  id: `m${second}`,
  message: 'a',
  timestamp: new Date(second * 1000),
  isUser: true,
  senderUserId: 'other',
})
const time = (second: number) => new Date(second * 1000).toISOString()
const seen = { threadKey: 'T', lastReadAt: time(2), hasFocus: true, currentUserId: 'me' }

test('news that arrives while somebody looks gets no line; news behind their back does', () => {
  const opened = followDivider(NO_DIVIDER, { ...seen, messages: [at(1), at(2)] })
  expect(opened).toMatchObject({ boundary: time(2), isFrozen: false })
  const watched = followDivider(opened, { ...seen, messages: [at(2), at(3)] })
  expect(watched).toMatchObject({ boundary: time(3), isFrozen: false })
  // The hook stores a record whenever it is a different object, so an unchanged line must return
  // the same one.
  expect(followDivider(watched, { ...seen, messages: [at(2), at(3)] })).toBe(watched)

  const missed = followDivider(watched, { ...seen, hasFocus: false, messages: [at(3), at(4)] })
  expect(missed).toMatchObject({ boundary: time(3), isFrozen: true })
  expect(followDivider(missed, { ...seen, messages: [at(4), at(5)] })).toBe(missed)
  // Another thread starts afresh, and without messages it isn't opened yet, so `lastReadAt` isn't
  // taken over.
  expect(followDivider(missed, { ...seen, threadKey: 'U', messages: [] })).toMatchObject({ boundary: null })
})
