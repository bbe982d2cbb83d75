/*
 * Checks how a conversation's messages are chosen, ordered, grouped and marked as news, with
 * made-up messages whose ids tell who wrote them. Results are boiled down to short strings of ids,
 * so that a whole layout can be compared at a glance. The first tests take the steps one by one;
 * later ones check that groups keep their identity, and that a builder which remembers its last
 * layout gives the same result as a fresh one.
 */
import { describe, expect, it, test } from 'vitest'
import { formatDayLabel } from '@/core/time-text'
import type { ChatMessage } from '../engine/message/chat-message'
import {
  firstNews,
  groupMessages,
  isListedMessage,
  orderTimelineMessages,
  splitTimeline,
  timelineBuilder,
} from './timeline'

/**
 * Months count from zero, so 4 is May: noon UTC on a Tuesday.
 */
const NOON = Date.UTC(2026, 4, 5, 12)
const MINUTE = 60_000

/** A message some minutes after noon: "a" agents', others by people of that name. */
const message = (id: string, minutes: number, fields: Partial<ChatMessage> = {}): ChatMessage => {
  const isUser = !id.startsWith('a')
  // `fields` comes last, so a test can also take something away, as with `senderUserId:
  // undefined`.
  return {
    id,
    message: id,
    timestamp: new Date(NOON + minutes * MINUTE),
    isUser,
    workerName: isUser ? id[0]! : 'Orvel',
    ...(isUser && { senderUserId: id[0]! }),
    status: 'done',
    ...fields,
  }
}

const order = (...messages: ChatMessage[]) =>
  orderTimelineMessages(messages)
    .map(({ id }) => id)
    .join(' ')

describe('the order of messages', () => {
  // In the case of answers to one another, a1 waits for a2 and a2 for a1, so only u1 is placed at
  // first. The two are then added at the end in order of time: "u1 a1 a2".
  test.each([
    ['by time, people first', [message('a1', 1), message('u2', 1), message('u1', 0)], 'u1 u2 a1'],
    [
      'an answer whose clock is behind',
      [message('a1', 0, { in_reply_to: 'u1' }), message('u1', 1), message('u2', 2)],
      'u1 a1 u2',
    ],
    [
      'an answer that is being written',
      [message('a1', 0, { isStreaming: true }), message('u1', 1, { status: 'processing' }), message('u2', 2)],
      'u1 a1 u2',
    ],
    [
      'answers to an answer that moves',
      [message('a1', 0, { in_reply_to: 'u1' }), message('a2', 0, { in_reply_to: 'a1' }), message('u1', 1)],
      'u1 a1 a2',
    ],
    [
      'answers to one another',
      [message('a1', 0, { in_reply_to: 'a2' }), message('a2', 1, { in_reply_to: 'a1' }), message('u1', 2)],
      'u1 a1 a2',
    ],
    ['an answer to what is not there', [message('a1', 0, { in_reply_to: 'u0' }), message('u1', 1)], 'a1 u1'],
  ])('%s', (_, messages, expected) => {
    expect(order(...messages)).toBe(expected)
    // For reversed input only the set of ids is compared: no message may be lost or doubled,
    // whatever the order.
    expect(
      order(...messages.toReversed())
        .split(' ')
        .toSorted(),
    ).toEqual(expected.split(' ').toSorted())
  })
})

it('keeps back what shows nothing, and the answer to a message that waits for its turn', () => {
  const progress = 'ORVEL_PROGRESS:{"type":"message"}'
  const listed = [
    message('u1', 0, { message: progress }),
    message('a1', 0, { message: progress }),
    message('a2', 0, { message: ' ' }),
    message('a3', 0, { message: '', hasTrace: true, status: 'processing' }),
    message('a4', 0, { message: '', hasTrace: true }),
  ].filter(isListedMessage)
  // u1 stays because people's text is not taken for an agent's event. a4 has no text but a trace,
  // and unlike a3 it is no longer processing.
  expect(listed.map(({ id }) => id)).toEqual(['u1', 'a4'])

  const queue = [
    message('u1', 0, { status: 'queued' }),
    message('a1', 1, { status: 'queued', in_reply_to: 'u1' }),
    message('a2', 1, { status: 'queued', in_reply_to: 'elsewhere' }),
  ]
  // a1 is held back because u1, which it answers, is queued here. Nothing queued here has the id
  // "elsewhere", so a2 stays.
  expect(splitTimeline(queue).map(({ id }) => id)).toEqual(['u1', 'a2'])
})

/** "Monday, May 4: u1 u2 | a1" */
const groups = (messages: ChatMessage[], timeZone = 'UTC') =>
  groupMessages(messages, timeZone)
    .map((item) =>
      item.kind === 'date'
        ? `[${formatDayLabel(item.day, timeZone)}]`
        : item.group.messages.map(({ id }) => id).join('+'),
    )
    .join(' ')

describe('groups', () => {
  const day = '[Tuesday, May 5]'
  // The gap is measured from the message just before, and must be under five minutes: u2 comes
  // 4.99 after u1 and joins it, u3 comes exactly 5 after u2 and does not. Answers are compared
  // with their neighbour too, so a2, which answers nothing, links a1 and a3.
  test.each([
    [
      'one sender within five minutes',
      [message('u1', 0), message('u2', 4.99), message('u3', 9.99)],
      'u1+u2 u3',
    ],
    ['another sender', [message('u1', 0), message('v1', 0), message('a1', 0)], 'u1 v1 a1'],
    [
      'senders known by name alone',
      ['x', 'x', '', ''].map((workerName, n) => message(`u${n}`, 0, { workerName, senderUserId: undefined })),
      'u0+u1 u2+u3',
    ],
    [
      'answers to different messages',
      [message('a1', 0, { in_reply_to: 'u1' }), message('a2', 0), message('a3', 0, { in_reply_to: 'u2' })],
      'a1+a2+a3',
    ],
    [
      'what stands alone',
      [
        message('u1', 0),
        message('a1', 0, { isToolCall: true }),
        message('u2', 0),
        message('u3', 0, { isError: true }),
      ],
      'u1 a1 u2 u3',
    ],
  ])('%s', (_, messages, expected) => expect(groups(messages)).toBe(`${day} ${expected}`))

  it('parts days where the viewer lives', () => {
    const late = [message('u1', 11 * 60), message('u2', 11 * 60 + 4)]
    expect(groups(late)).toBe(`${day} u1+u2`)
    // 23:59 and 00:01: two minutes apart would be one group, but midnight parts them.
    expect(groups([message('u1', 12 * 60 - 1), message('u2', 12 * 60 + 1)])).toBe(
      `${day} u1 [Wednesday, May 6] u2`,
    )
    // Auckland is twelve hours ahead in May, so noon UTC is midnight there.
    expect(groups([message('u1', -1), message('u2', 1)], 'Pacific/Auckland')).toBe(
      `${day} u1 [Wednesday, May 6] u2`,
    )
  })

  it('stay the same objects while their messages do', () => {
    const first = [message('u1', 0), message('a1', 1)]
    const before = groupMessages(first, 'UTC')
    const after = groupMessages([...first, message('a2', 2)], 'UTC', before)
    // Item 0 is the date, item 1 holds u1 and item 2 holds a1. The new a2 joins a1, so only that
    // group has to be made anew.
    expect(after[1]).toBe(before[1])
    expect(after[2]).not.toBe(before[2])
  })

  it('are found again as they would be anew while a text grows', () => {
    const layOut = timelineBuilder()
    const answer = message('a2', 2, { isStreaming: true, in_reply_to: 'u1' })
    const first = [message('u1', 0), message('a1', 0), answer, message('u2', 3)]
    const before = layOut(first, 'UTC')
    // Only the first change keeps everything but the text and can swap a single group. The others
    // alter the streaming state, the time or the number of messages, which calls for a full
    // layout.
    for (const changed of [
      first.with(2, { ...answer, message: 'a2 grows' }),
      first.with(2, { ...answer, message: '', isStreaming: false }),
      first.with(2, { ...answer, timestamp: new Date(NOON + 5 * MINUTE) }),
      [...first, message('a3', 4)],
    ]) {
      const after = layOut(changed, 'UTC')
      expect(after).toEqual(timelineBuilder()(changed, 'UTC'))
      // The group of u1 survives the full layouts as well, because they reuse earlier items that
      // hold the same messages.
      expect(after.items[1]).toBe(before.items[1])
    }
  })
})

// Only what is later than the time read counts, and not the viewer's own: u skips u1 and starts at
// a1. Having read up to minute 2 covers a1, and without a time nothing is news.
test.each([
  [0, 'u', 'a1'],
  [0, 'v', 'u1'],
  [2, 'v', undefined],
  [null, 'v', undefined],
])('for who has read up to minute %s and is %s, the news begins at %s', (minutes, viewer, expected) => {
  const items = groupMessages([message('v0', 0), message('u1', 1), message('a1', 2)], 'UTC')
  const lastReadAt = minutes === null ? null : new Date(NOON + minutes * MINUTE).toISOString()
  expect(firstNews(items, lastReadAt, viewer)?.id).toBe(expected)
})
