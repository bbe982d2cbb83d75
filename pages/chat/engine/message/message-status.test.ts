/*
 * Checks how the status of a row is merged, raised and settled, and what that means for the next
 * message and for an idle run. Small builders make question and answer rows, and each case puts
 * together its own list, so the cases don't depend on order. Where nothing should change, `toBe`
 * demands the very same object, because the engine tells a change by identity.
 */
import { describe, expect, it } from 'vitest'
import type { ChatMessage, MessageStatus, ToolDetail } from './chat-message'
import { fileConflictKey } from './file-conflicts'
import {
  isUnconfirmedLocalEcho,
  isRunIdle,
  markReplyTargetDone,
  mergeMessageStatus,
  raiseMessageStatus,
  repointReplies,
  settleAnsweredUserMessages,
  statusForNewUserMessage,
} from './message-status'

const timestamp = new Date(1000)
/**
 * The status is left out, not set to undefined, when none is given.
 */
const asked = (id: string, status?: MessageStatus): ChatMessage => ({
  id,
  message: id,
  isUser: true,
  timestamp,
  ...(status && { status }),
})
const answer = (id: string, fields: Partial<ChatMessage> = {}): ChatMessage => ({
  id,
  message: id,
  isUser: false,
  timestamp,
  ...fields,
})
const held = (status: string): ToolDetail => ({
  name: 'run_tool',
  policy: { tool_call_id: 't', status, revision: 1, viewer_actions: [] },
})
/**
 * Puts a whole list into one string, with "-" for a row without a status.
 */
const statuses = (messages: readonly ChatMessage[]) => messages.map(({ status }) => status ?? '-').join(' ')

// "stopped" wins from either side, and "done" isn't reopened by "processing", while "paused" and
// "processing" replace each other. A missing status gives way to the one that is there.
it.each([
  ['stopped', 'done', 'stopped'],
  ['done', 'stopped', 'stopped'],
  ['done', 'processing', 'done'],
  ['paused', 'processing', 'processing'],
  ['processing', 'paused', 'paused'],
  [undefined, 'queued', 'queued'],
  ['queued', undefined, 'queued'],
] as const)('%s meets %s: %s', (current, incoming, merged) => {
  expect(mergeMessageStatus(current, incoming)).toBe(merged)
})

it('gives a message that is begun its place in time, with the answer behind its question', () => {
  expect(raiseMessageStatus(asked('q', 'queued'), 'processing', 5000).timestamp.getTime()).toBe(5000)
  // Without a start time, the answer is placed one millisecond after the question's 7000, so it
  // sorts behind it.
  expect(raiseMessageStatus(answer('a'), 'processing', null, 7000).timestamp.getTime()).toBe(7001)
  const done = asked('q', 'done')
  expect(raiseMessageStatus(done, 'processing', 5000)).toBe(done)
})

it('lets answers follow a question that the backend names', () => {
  const messages = [asked('user-local-1', 'done'), asked('user-local-2'), asked('user-local-3')]
  // The first row is passed over because it is done, which leaves the second as the first
  // unconfirmed one.
  expect(messages.findIndex(isUnconfirmedLocalEcho)).toBe(1)
  const list = [...messages, answer('a', { in_reply_to: 'user-local-2' })]
  const moved = repointReplies(list, 'user-local-2', 'q2')
  expect(moved[3]?.in_reply_to).toBe('q2')
  expect(moved[0]).toBe(list[0])
  // No answer points to the old id any more, so the second call returns its input.
  expect(repointReplies(moved, 'user-local-2', 'q2')).toBe(moved)
})

describe('an answered question', () => {
  const finished = (message: string) => answer('a', { in_reply_to: 'q', status: 'done', message })

  it('is done once its answer is written', () => {
    const open = [asked('q', 'queued'), asked('r', 'queued'), finished('Yes.')]
    const settled = settleAnsweredUserMessages(open)
    // r stays queued, since no answer names it.
    expect(statuses(settled)).toBe('done queued done')
    expect(settleAnsweredUserMessages(settled)).toBe(settled)
    // An answer that holds just the pending mark, even with spaces around it, doesn't count as
    // written although its status is "done".
    const pending = [asked('q', 'processing'), finished(' [pending] ')]
    expect(settleAnsweredUserMessages(pending)).toBe(pending)
  })

  it('is the newest open one when the answer names none', () => {
    const messages = [asked('1', 'queued'), asked('2', 'processing'), asked('3', 'stopped'), answer('a')]
    // 3 is newer but stopped, so 2 is the newest open question; 1 keeps waiting.
    expect(statuses(markReplyTargetDone(messages, 'a'))).toBe('queued done stopped -')
    const named = [...messages, answer('b', { in_reply_to: '3' })]
    // An answer that names a stopped question changes nothing and doesn't fall back to 2, which is
    // still open here.
    expect(markReplyTargetDone(named, 'b')).toBe(named)
  })
})

it('keeps a new message waiting behind work, others that wait, and conflicts', () => {
  const conflict = { path: 'a.md', conflictPath: 'a (2).md' }
  const conflicted = answer('a', { fileConflicts: [conflict] })
  const isProcessing = false
  expect(statusForNewUserMessage([], { isProcessing })).toBe('processing')
  expect(statusForNewUserMessage([], { isProcessing: true })).toBe('queued')
  expect(statusForNewUserMessage([asked('q', 'queued')], { isProcessing })).toBe('queued')
  // A question that follows the conflict doesn't lift it.
  expect(statusForNewUserMessage([conflicted, asked('q')], { isProcessing })).toBe('queued')
  const resolvedConflictKeys = [fileConflictKey('a', conflict)]
  expect(statusForNewUserMessage([conflicted], { isProcessing, resolvedConflictKeys })).toBe('processing')
  const again = [conflicted, answer('b', { fileConflicts: [conflict] })]
  // The key contains the message's id, so settling the conflict of a leaves the same paths open
  // under b.
  expect(statusForNewUserMessage(again, { isProcessing, resolvedConflictKeys })).toBe('queued')
  // A later answer without conflicts ends the wait, though the earlier conflict was never settled.
  expect(statusForNewUserMessage([conflicted, answer('b')], { isProcessing })).toBe('processing')
})

it('counts a run as idle while it waits for a person', () => {
  const queue = [asked('q', 'queued')]
  expect(isRunIdle(queue)).toBe(false)
  // The wait for approval makes the run idle even with a question in the queue; a wait for the
  // client, below, doesn't.
  expect(isRunIdle([...queue, answer('a', { toolDetails: [held('waiting_approval')] })])).toBe(true)
  expect(isRunIdle([...queue, answer('a', { toolDetails: [held('waiting_client')] })])).toBe(false)
})
