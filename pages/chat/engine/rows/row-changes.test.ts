/*
 * Checks how the rows of a conversation come to be: stored messages are parsed into rows, local
 * echoes are matched with their stored copies, and streamed answers are merged, typed out and
 * settled. Most tests build small rows with `row`, call one or two functions and compare just the
 * fields that matter. The signed-in user, the timers and the remembered streaming snapshots live
 * outside the rows, so tests that set the first two also put them back.
 */
import { afterEach, describe, expect, test, vi } from 'vitest'
import { authState } from '@/core/accounts/auth-state'
import type { ChatMessage } from '../message/chat-message'
import { mergeReconciledHistory } from './history-merge'
import { parseHistoryMessages, toHistoryPage } from './history-rows'
import { applyMessageStatus, historyHasActiveRun, isEmptyAssistantMessage } from './row-changes'
import { rememberStreamingSnapshots, restoreStreamingSnapshots } from './streaming-snapshots'
import { parseSubagentList, resolveSubagents } from './subagent-runs'
import { ME, uuid } from '../message/testing'
import { createTypeOut } from './type-out'
import { findCopies, reconcileUserEcho, type WrittenMessage } from './written-messages'

/**
 * An agent's empty row at time zero unless the fields say otherwise. The id is uuid(1) by default,
 * so tests that need two distinct rows must name another id for one of them.
 */
const row = (fields: Partial<ChatMessage>): ChatMessage => ({
  id: uuid(1),
  message: '',
  timestamp: new Date(0),
  isUser: false,
  ...fields,
})
/**
 * Before the backend has answered, the row's own id and its `clientId` are the same. After
 * reconciliation the `clientId` alone still carries the old value.
 */
const echo = (id: string, message: string): ChatMessage =>
  row({ id, clientId: id, message, isUser: true, status: 'processing' })

// One test switches to fake timers. Restoring them here works even when that test fails halfway,
// so later tests don't inherit a stopped clock.
afterEach(() => void vi.useRealTimers())

describe('the user’s own message', () => {
  const written = (text: string): WrittenMessage => ({
    row: { ...echo('user-local-1', text), senderUserId: ME },
    payload: { content: text },
    times: 1,
    sentAfter: { time: 0, ids: [uuid(7)] },
  })
  // Has no `clientId`, unlike an echo, so that a copy has to be found by its words, author, id and
  // time.
  const stored = (id: number, message: string, fields: Partial<ChatMessage> = {}) =>
    row({ id: uuid(id), message, isUser: true, ...fields })

  // Each case holds the typed text, the stored row and whether they are the same message. The text
  // counts as sent after time 0 and after row uuid(7), so a stored 'a' with that id, or one
  // stamped -1 ms, is too old to be its copy although the words agree. Masking of an address is
  // tolerated, but a mention of another user is not.
  test.each([
    ['in the same words', 'a', stored(9, 'a'), true],
    ['tidied', "It's  on: 1 < 2", stored(9, 'It&#39;s on: 1 &lt; 2'), true],
    ['without its tags', 'So <b>big</b>, if a<b and c>d', stored(9, 'So big, if a&lt;b and c&gt;d'), true],
    ['as HTML', 'Hi, Bo', stored(9, '<p class="x">Hi, Bo</p>'), true],
    ['for somebody else', '<<user:1>>', stored(9, '<<user:2>>'), false],
    ['masked', 'Write to a@b.example', stored(9, 'Write to <<email::1>>'), true],
    ['in other words', 'a', stored(9, 'b'), false],
    ['before it was written', 'a', stored(7, 'a'), false],
    ['long ago', 'a', stored(9, 'a', { timestamp: new Date(-1) }), false],
    ['as somebody else’s', 'a', stored(9, 'a', { senderUserId: 'other', workerName: 'Noam' }), false],
    ['under somebody else’s name alone', 'a', stored(9, 'a', { workerName: 'Noam' }), false],
    ['as what arrived before', 'a', stored(9, 'a', { clientId: 'user-local-0' }), false],
  ])('stored %s', (_how, text, copy, hasArrived) =>
    expect(findCopies([copy], [written(text)])).toHaveLength(hasArrived ? 1 : 0),
  )

  // The answer stands before its question here and points at the local id. Reconciling has to move
  // it behind the question, since the order is compared too, and to point it at uuid(9); otherwise
  // it would refer to an id that no row has any more.
  test('gives way to its stored copy, and its answer follows', () => {
    const rows = [row({ in_reply_to: 'user-local-1' }), echo('user-local-1', 'To a@b.example'), stored(9, '')]
    const copy = stored(9, 'To <<email::1>>')
    const named = reconcileUserEcho(rows.with(2, copy), written('To a@b.example'), copy)
    expect(named.map(({ id, clientId, in_reply_to }) => [id, clientId, in_reply_to])).toEqual([
      [uuid(9), 'user-local-1', undefined],
      [uuid(1), undefined, uuid(9)],
    ])
    // The stored text has lost the address to masking, so the copy takes the real value from what
    // was typed. The echo's status survives as well, because the stored row brings none.
    expect(named[0]).toMatchObject({ piiValues: { '<<email::1>>': 'a@b.example' }, status: 'processing' })
  })

  // No time is given, so the resumed answer counts from the later of now (50) and the begun rows
  // (10). With the answer at 50, the queued message at 20 would sort above it; `keepQueueBehind`
  // therefore moves it to 50 + 1 - 0 = 51.
  test('waits below an answer that goes on', () => {
    const waiting = { ...echo(uuid(2), 'b'), status: 'queued' as const, timestamp: new Date(20) }
    const rows = [row({ status: 'paused', timestamp: new Date(10) }), waiting]
    const times = applyMessageStatus(rows, uuid(1), 'processing', null, 50).map(({ timestamp }) => +timestamp)
    expect(times[1]).toBeGreaterThan(times[0]!)
  })
})

describe('a stored page shows an agent at work', () => {
  const at = (seconds: number, fields: object) => ({
    id: uuid(1),
    role: 'user',
    content: 'a',
    timestamp: seconds * 1000,
    ...fields,
  })
  // Answers the question that `at` builds, by its id uuid(1). It carries no timestamp, which
  // matters in the last case below.
  const reply = { id: uuid(2), role: 'assistant', content: 'b', in_reply_to: uuid(1) }
  // With a window of 180,000 ms and now at 180,500, the cutoff is 500 ms: a question at 1,000
  // still counts as work and one at 0 doesn't. A finished reply ends both processing and queued
  // questions. The pending reply counts although it has no time, because that check comes before
  // the one for age.
  test.each([
    [true, [at(1, { status: 'processing' })]],
    [false, [at(0, { status: 'processing' })]],
    [false, [at(9, { status: 'processing' }), { ...reply, status: 'done' as const }]],
    [false, [at(9, { status: 'queued' }), { ...reply, status: 'done' as const }]],
    [true, [at(9, { status: 'queued' })]],
    [true, [{ ...reply, content: ' [pending] ' }]],
  ])('%s: %j', (isActive, rows) =>
    expect(historyHasActiveRun(rows as never, 180_000, 180_500)).toBe(isActive),
  )
})

describe('a stored message', () => {
  // Goes through `toHistoryPage` first, so the cases can be written in the backend's form and take
  // both steps on their way to rows.
  const parse = (...messages: object[]) =>
    parseHistoryMessages(toHistoryPage(messages).rawMessages, {
      workerId: 'main',
      workerName: 'Orvel',
      resolveUserId: (id) => `user ${id}`,
    })
  const agent = { id: uuid(2), role: 'assistant', status: 'done' }

  // Markers in the text turn into fields and vanish from the message. Malformed parts are dropped
  // one by one: of the missed `[1,"u"]` the string stays, and the conflict without a
  // `conflict_path` goes. Members that a call record lacks get empty defaults.
  test.each([
    ['[[reply_to_current]] Hi', { message: 'Hi', hasTrace: true }],
    ['Hi\nUsage reported (12 in / 3 out)', { message: 'Hi' }],
    [`Come! <!-- jam:${uuid(5)} -->`, { message: 'Come!', jamId: uuid(5) }],
    [
      '<!-- jam-record:{"jam_id":"j","missed":[1,"u"]} -->',
      { jamRecord: { jamId: 'j', startedBy: '', participants: [], missed: ['u'], durationSec: 0 } },
    ],
    [
      'Oh.<!-- orvel:file_conflicts:[{"path":"a","conflict_path":"b"},{"path":"c"}] -->',
      { message: 'Oh.', fileConflicts: [{ path: 'a', conflictPath: 'b' }] },
    ],
  ])('%s', (content, fields) => expect(parse({ ...agent, content })[0]).toMatchObject(fields))

  test("knows who missed a call by each of the user's ids", () => {
    // The record names the user by the second id, 'z-1', and the row must say ME instead. The
    // state is shared between tests, so it is cleared before the expectation, where a mismatch
    // can't leave the user signed in.
    authState.setState({ dbUser: { id: ME, zitadel_user_id: 'z-1', email: 'yara@x.example', name: 'Yara' } })
    const record = '{"jam_id":"j","started_by":"ann","participants":["ann"],"missed":["z-1"]}'
    const [row] = parse({ ...agent, content: `<!-- jam-record:${record} -->` })
    authState.setState({ dbUser: null })
    expect(row!.jamRecord).toMatchObject({ startedBy: 'ann', participants: ['ann'], missed: [ME] })
  })

  test('shows nothing while it is to be written, unless that is going on', () => {
    expect(parse({ ...agent, content: '[pending]' })).toEqual([])
    expect(parse({ ...agent, content: '[pending]', status: 'processing' })).toMatchObject([
      { message: '', isStreaming: true },
    ])
  })

  // The same instant as a number, as digits in a string and as ISO text. A date without a time is
  // read as UTC, so the expected value doesn't depend on the machine's time zone.
  test.each([1_767_225_600_000, '1767225600000', '2026-01-01T00:00:00Z'])('is of %j', (timestamp) =>
    expect(parse({ ...agent, content: 'Hi', timestamp })[0]!.timestamp).toEqual(new Date('2026-01-01')),
  )

  test('is neither a person’s nor an agent’s, and stays out', () =>
    expect(parse({ role: 'system', content: 'You are an agent.' })).toEqual([]))

  test('has its tools, its plan and its files', () => {
    const call = (id: string, name: string, input: object) => ({
      id,
      function: { name, arguments: JSON.stringify(input) },
    })
    const rows = parse(
      {
        ...agent,
        content: 'Done.',
        tool_calls: [
          call('1', 'todo', { todos: [{ content: 'A', status: 'completed' }] }),
          call('2', 'bash', { command: 'ls' }),
          call('3', 'upload_file', {}),
          call('4', 'load_skill', {}),
        ],
      },
      { role: 'tool', tool_call_id: '2', content: 'no', isError: true },
      { role: 'toolResult', content: [{ type: 'text', text: 'Stored "key": "k1"', toolCallId: '3' }] },
    )
    expect(rows.map(({ id, media }) => [id, media])).toEqual([
      [uuid(2), undefined],
      [`${uuid(2)}:media`, ['k1']],
    ])
    expect(rows[0]).toMatchObject({ plan: [{ content: 'A' }], message: 'Done.' })
    // Arrays must match in length here, so this also proves that the other three calls leave no
    // step. The result's `isError` makes the step failed.
    expect(rows[0]!.agentTrace).toMatchObject([
      { name: 'bash', status: 'failed', content: 'no', seeded: true },
    ])
  })

  test('says its words where it said them', () => {
    const content = [
      { type: 'text', text: 'May I? ' },
      { type: 'toolCall', id: '1', name: 'ask' },
      { type: 'text', text: 'Done.' },
    ]
    const [shown] = parse({ ...agent, content })
    expect(shown!.message).toBe('May I? Done.')
    // The message joins the texts, while the trace keeps the call between them. Each step is
    // reduced to its call id or, for words, to its trimmed text, which makes the order visible.
    expect(shown!.agentTrace!.map(({ content, toolCallId }) => toolCallId ?? content)).toEqual([
      'May I?',
      '1',
      'Done.',
    ])
  })

  test('names who posted it', () => {
    const posted = (fields: object) => parse({ id: uuid(3), role: 'user', content: 'a', ...fields })[0]
    expect(posted({ sender_user_id: 'u' })).toMatchObject({ workerName: 'user u', senderUserId: 'u' })
    expect(posted({ metadata: { icon_url: 'http://x', source: 'agent_post' } })).toMatchObject({
      senderIsAgent: true,
    })
    // The same icon without the source `agent_post` is ignored, so a sender's metadata alone
    // doesn't give a row its picture.
    expect(posted({ metadata: { icon_url: 'http://x' } })?.senderIconUrl).toBeUndefined()
  })
})

// The stored answer has newer words but lacks media and conflicts, and knows its subagent just by
// the provisional id 'pending-0-a'. The merge must take the words from the store and the rest from
// the known row.
test('an answer that goes on keeps what only its events have told', () => {
  const subagent = { sessionId: 's', name: 'a', status: 'running' as const, startedAt: 1 }
  const fileConflicts = [{ path: 'a.md', conflictPath: 'a (2).md' }]
  const told = { media: ['key'], fileConflicts, subagents: [subagent] }
  const known = row({ isStreaming: true, ...told })
  const sentOut = [{ ...subagent, sessionId: 'pending-0-a' }]
  const stored = row({ isStreaming: true, message: 'So far', subagents: sentOut })
  expect(mergeReconciledHistory([stored], [known])).toMatchObject([{ message: 'So far', ...told }])
  const files = row({ id: `${uuid(1)}:media`, media: ['key'] })
  // Once the page holds a separate media row for the answer, the answer must not carry the files
  // as well, or they would appear twice.
  expect(mergeReconciledHistory([stored, files], [known])[0]).not.toHaveProperty('media')
  // The second way to the same outcome: the known rows aren't passed to the restoring call, so
  // what the stream told has to come from what was remembered just before.
  rememberStreamingSnapshots([known])
  expect(restoreStreamingSnapshots([stored])).toMatchObject([{ message: 'So far', ...told }])
})

// A trace alone doesn't fill a row until its status is finished, so `hasTrace` without a status is
// still empty and with 'done' it is not. Words, a call, streaming or a running subagent each show
// something by themselves.
test.each([
  [true, {}],
  [true, { hasTrace: true }],
  [false, { hasTrace: true, status: 'done' as const }],
  [false, { message: 'a' }],
  [false, { jamId: 'call', hasTrace: true }],
  [false, { isStreaming: true }],
  [false, { subagents: [{ sessionId: 's', name: '', status: 'running' as const }] }],
])('a row of an agent is empty: %s %j', (isEmpty, fields) =>
  expect(isEmptyAssistantMessage(row(fields))).toBe(isEmpty),
)

test('a whole answer is written out letter by letter, and settles', () => {
  vi.useFakeTimers()
  let rows = [row({ isStreaming: true })]
  const onDone = vi.fn()
  // The updater gets the current rows and its result replaces them, so `rows` must be
  // reassignable. Each 16 ms tick writes 12 letters: 12, 24, then the remaining 6 of 30, and that
  // same tick ends the streaming.
  createTypeOut().typeOutMessage(uuid(1), 'x'.repeat(30), (update) => (rows = update(rows)), onDone)
  const lengths = [16, 32, 48].map((time) => {
    vi.advanceTimersByTime(16)
    return [time, rows[0]!.message.length, rows[0]!.isStreaming]
  })
  expect(lengths).toEqual([
    [16, 12, true],
    [32, 24, true],
    [48, 30, false],
  ])
  expect(onDone).toHaveBeenCalledOnce()
})

// Without a result, the arguments of the dispatch yield a running subagent with a provisional id.
// Once the result names a session, that id takes over and the trimmed result becomes the latest
// activity.
test('subagents are known by what was sent out until they have begun', () => {
  const sent = { name: 'dispatch_subagents', arguments: '{"agents":[{"name":"a","title":" T "}]}' }
  const result = JSON.stringify([{ session_id: 's', name: 'a', status: 'done', result: ' ok ' }])
  expect(resolveSubagents([], [sent], [])).toMatchObject([
    { sessionId: 'pending-0-a', title: 'T', status: 'running' },
  ])
  expect(resolveSubagents([], [{ ...sent, result }], [])).toMatchObject([
    { sessionId: 's', latestActivity: 'ok' },
  ])
  // An entry without a session id is left out, since the list must have exactly one member. A
  // missing name falls back to 'subagent', and waiting for approval counts as paused.
  expect(parseSubagentList([{ session_id: 's', status: 'waiting_approval' }, { name: 'x' }])).toMatchObject([
    { sessionId: 's', name: 'subagent', status: 'paused' },
  ])
})
