/*
 * Checks how the events of an agent's turn change the rows of a conversation. Most tests build
 * rows with `question` and `answer`, pass short events through `fold`, and compare the text, the
 * trace or the identity of the rows that come back. Row 0 is usually the question and row 1 the
 * answer, which is why so many checks read `[1]`. Several tests feed the result of one `fold` into
 * the next, to stand for events that arrive in separate batches.
 */
import { expect, test } from 'vitest'
import type { ChatMessage, ToolCallPolicy } from '../message/chat-message'
import { wordsSoFar } from './narration'
import { applyMessageStatus, settleOnRunStatus, upsertStreamingText } from './row-changes'
import { applyProgressEvent, applyProgressEvents } from './progress-reducer'
import type { ProgressEvent } from './stream-events'
import { uuid } from '../message/testing'

const WORKER = { workerId: 'main', workerName: 'Orvel' }
const [QUESTION, ANSWER, OTHER, NEXT] = [uuid(1), uuid(2), uuid(3), uuid(4)]

const question = (fields: Partial<ChatMessage> = {}): ChatMessage => ({
  id: QUESTION,
  message: 'Why?',
  timestamp: new Date(0),
  isUser: true,
  status: 'processing',
  ...fields,
})
/**
 * An open row without a status. A test that needs a finished or paused answer has to set both
 * `status` and `isStreaming`, as the defaults leave it streaming.
 */
const answer = (fields: Partial<ChatMessage> = {}): ChatMessage => ({
  id: ANSWER,
  message: '',
  timestamp: new Date(1),
  isUser: false,
  isStreaming: true,
  in_reply_to: QUESTION,
  ...fields,
})
/**
 * Loose on purpose: a test names only the fields it is about, and the cast in `event` lets the
 * rest be absent.
 */
type Given = { type: ProgressEvent['type'] } & Record<string, unknown>
/**
 * The given fields are spread last, so a `message_id` of the test's own wins over `ANSWER`.
 */
const event = (given: Given) => ({ message_id: ANSWER, ...given }) as ProgressEvent
/**
 * The events of one call form one batch, in which neighbouring text pieces are joined before they
 * are applied. A test that has to see each piece arrive alone must call this once for every piece.
 */
const fold = (messages: ChatMessage[], ...events: Given[]) =>
  applyProgressEvents(messages, events.map(event), WORKER)
/**
 * With `delta` false the content is the whole text so far and not a further piece of it.
 */
const said = (content: string, delta = true): Given => ({ type: 'stream_chunk', content, delta })
/**
 * Calls share the id 't' unless a test gives another, so repeated events without an id of their
 * own speak of the same call.
 */
const tool = (fields: object = {}): Given => ({
  type: 'agent_step',
  step_type: 'tool_call',
  tool_call_id: 't',
  name: 'read',
  arguments: '{"path":"a.ts"}',
  status: 'running',
  ...fields,
})
/**
 * The fields come last here too, so a test can replace the status 'completed' with a failed one.
 */
const result = (fields: object = {}) =>
  tool({ step_type: 'tool_result', status: 'completed', content: '9 lines', ...fields })
/**
 * A step without a status gives a pair and one with a status a triple, so what was said and what
 * was run are easy to tell apart in the expected lists.
 */
const trace = ({ agentTrace = [] }: ChatMessage) =>
  agentTrace.map(({ type, content, status }) => [type, content, ...(status ? [status] : [])])

test('pieces go on, whole texts take each other’s place', () => {
  expect(fold([question()], said('Hel'), said('lo'))[1]!.message).toBe('Hello')
  // Whole texts are not joined with each other: the second replaces the first, where adding it
  // would give 'HelHello'.
  expect(fold([question()], said('Hel', false), said('Hello', false))[1]!.message).toBe('Hello')
})

test('the next answer takes nothing from one whose end nobody has told', () => {
  const rows = [question(), answer({ message: 'One, and more.' })]
  const told = fold(rows, { ...said('Two.'), message_id: OTHER })
  // A new answer can begin through an event or through `upsertStreamingText`. Both must close the
  // older open row and leave its text alone.
  for (const next of [told, upsertStreamingText(rows, OTHER, 'Two.', WORKER)])
    expect(next.slice(1).map(({ id, message, isStreaming }) => [id, message, isStreaming])).toEqual([
      [ANSWER, 'One, and more.', false],
      [OTHER, 'Two.', true],
    ])
})

test('what is said before a tool becomes a step, and what is said after it is the answer', () => {
  const during = fold([question()], said('Let me see.'), tool())
  // The words have left `message` for the trace, and `streamStatus` keeps them in view while the
  // tool runs.
  expect(during[1]).toMatchObject({ message: '', streamStatus: 'Let me see.', isStreaming: true })
  const [, row] = fold(during, result(), said('Let'), said(' us go.'), {
    type: 'done',
    content: 'Let us go.',
  })
  expect(row).toMatchObject({ message: 'Let us go.', status: 'done', isStreaming: false })
  // The result lands on the step that the call opened, so there are two steps and not three. The
  // final answer is not among them.
  expect(trace(row!)).toEqual([
    ['message', 'Let me see.'],
    ['tool_call', '9 lines', 'completed'],
  ])
})

test('an answer that goes on behind what was said before a tool keeps the blanks between its words', () => {
  const asked = fold([question(), answer({ message: 'I ask first.' })], tool(), result())
  // Puts the narration back into `message`, so that the same words stand in the trace and in the
  // row at once.
  const again = asked.map((row) => (row.isUser ? row : { ...row, message: 'I ask first.' }))
  let rows = again
  // One `fold` for each piece keeps them from being joined. The blank lines before 'Done: ' must
  // go, while the blank behind it must stay, or the next piece would give 'Done:the preview'.
  for (const piece of ['\n\nDone: ', 'the preview ', 'is up.']) rows = fold(rows, said(piece))
  expect(rows[1]!.message).toBe('Done: the preview is up.')
})

test('what was said before each decision stays, and the answer goes on behind it', () => {
  const asks = (id: string) => tool({ tool_call_id: id, name: 'run_tool', status: 'waiting_approval' })
  const isDone = (id: string) => result({ tool_call_id: id, name: 'run_tool' })
  /** The row as it is while somebody decides, and the text that is then before them. */
  const pause = (rows: ChatMessage[], id: string) => {
    const paused = settleOnRunStatus(applyMessageStatus(rows, ANSWER, 'paused'), ANSWER, 'paused')
    const policy = { tool_call_id: id, status: 'paused', revision: 0 } as ToolCallPolicy
    // The record carries the id of the call. That is how the reducer knows, when the result comes,
    // that this row was waiting for just that call.
    return paused.map((row) =>
      row.isUser ? row : { ...row, toolDetails: [{ id, name: 'run_tool', policy }] },
    )
  }
  const first = pause(fold([question()], said('One.'), asks('a')), 'a')
  expect(wordsSoFar(first[1]!)).toBe('One.')
  const second = pause(fold(first, isDone('a'), said('Two.'), asks('b')), 'b')
  // The words before the first decision are in the trace by now and those before the second still
  // in `message`. Read together, each must appear once and in order.
  expect(wordsSoFar(second[1]!)).toBe('One.\n\nTwo.')
  expect(fold(second, isDone('b'), said('Thr'), said('ee.'))[1]!.message).toBe('Three.')

  // A page that was loaded meanwhile knows of the steps at most the one that waits.
  for (const agentTrace of [[], fold([question()], asks('b'))[1]!.agentTrace!]) {
    // Here `message` holds everything said so far as one text, and the trace is empty or knows
    // only the open call.
    const loaded = second.map((row) => (row.isUser ? row : { ...row, message: 'One.\n\nTwo.', agentTrace }))
    const [, last] = fold(loaded, isDone('b'), said('Thr'), said('ee.'))
    expect(last!.message).toBe('Three.')
    // The loaded words become one step, and it has to stand before the call although the call may
    // have been in the trace first.
    expect(trace(last!).map(([type]) => type)).toEqual(['message', 'tool_call'])
    expect(wordsSoFar(last!)).toBe('One.\n\nTwo.\n\nThree.')
  }
})

test('a page that was loaded while somebody decides is not told the same words again by a slow line', () => {
  const call = { tool_call_id: 'a', name: 'run_tool', status: 'waiting_approval' }
  const policy = { tool_call_id: 'a', status: 'waiting_approval', revision: 0 } as ToolCallPolicy
  // The state a page loads during a wait: the words are in `message`, the trace has only the call,
  // and its record hangs on the row.
  const loaded = {
    ...answer({ message: 'It is ready.', status: 'paused', isStreaming: false }),
    agentTrace: fold([question()], tool(call))[1]!.agentTrace!,
    toolDetails: [{ id: 'a', name: 'run_tool', policy }],
  }
  const start = { type: 'stream_start', in_reply_to: QUESTION } as const
  let rows = [question(), loaded]
  const label = { type: 'agent_status', status_label: 'Publishing' } as const
  // Each late event is folded alone and checked at once, as a repeated word could be hidden again
  // by a later event.
  for (const late of [start, said('It '), said('is '), said('ready.'), label, tool(call)]) {
    rows = fold(rows, late)
    expect(wordsSoFar(rows[1]!)).toBe('It is ready.')
  }
  const [, last] = fold(rows, result(call), said('Done: '), said('it is up.'))
  expect(last!.message).toBe('Done: it is up.')
  expect(trace(last!).map(([type]) => type)).toEqual(['message', 'tool_call'])
})

test('a short piece is kept, though an earlier text ends like it', () => {
  // The narration ends in 'd', the letter with which the answer begins. Cutting off whatever
  // overlaps with that end would leave 'oor'.
  const rows = fold([question()], said('It is a word'), tool(), result(), said('d'), said('oor'))
  expect(rows[1]!.message).toBe('door')
})

test.each(['failed', 'error', 'denied', 'cancelled', 'stopped'])(
  'a tool that ends as %s has failed',
  (status) => {
    // Whatever word the event used for the failure, the trace shows the one status 'failed'.
    expect(trace(fold([question()], tool(), result({ status }))[1]!)).toEqual([
      ['tool_call', '9 lines', 'failed'],
    ])
  },
)

test('one call is one step, in whatever order it is told', () => {
  // The result comes first here. The late calls must neither open a second step nor set the
  // finished one back to running.
  expect(trace(fold([question()], result(), tool(), tool(), result())[1]!)).toEqual([
    ['tool_call', '9 lines', 'completed'],
  ])
  // Only 'u' has a result, so the earlier step 't' must still be running.
  const parallel = fold([question()], tool(), tool({ tool_call_id: 'u' }), result({ tool_call_id: 'u' }))
  expect(trace(parallel[1]!).map(([, , status]) => status)).toEqual(['running', 'completed'])
})

test.each<[string, ChatMessage]>([
  ['was stopped', answer({ isStreaming: false, status: 'stopped' })],
  ['is done', answer({ isStreaming: false, status: 'done', message: 'Done.' })],
])('nothing more is heard of an answer that %s', (_what, row) => {
  const rows = [question({ status: 'done' }), row]
  // `toBe` asks for the very same array, so not even an equal copy of the rows will do.
  expect(
    fold(rows, said('x'), tool(), { type: 'stream_start' }, { type: 'agent_status', status_label: 'y' }),
  ).toBe(rows)
})

test('an end without words leaves the row open, unless the turn was stopped', () => {
  const rows = fold([question()], tool(), result())
  // Without words the turn is not taken as finished, and the row goes on streaming.
  expect(fold(rows, { type: 'done' })[1]).toMatchObject({ isStreaming: true })
  expect(fold(rows, { type: 'done', status: 'stopped' })[1]).toMatchObject({
    isStreaming: false,
    status: 'stopped',
  })
})

test('a failed attempt is taken back', () => {
  // Taking 'Secon' off 'First. Secon' leaves 'First.' with its end trimmed. The next piece brings
  // its own leading blank, which gives 'First. Second.'.
  const rows = fold(
    [question()],
    said('First. Secon'),
    { type: 'turn_retried', content: 'Secon' },
    said(' Second.'),
  )
  expect(rows[1]!.message).toBe('First. Second.')
})

test('the placeholder of the page and the row of the backend are one, and the drawn row stays', () => {
  const placeholder = answer({ id: 'assistant-local-1-a', clientId: 'assistant-local-1-a' })
  const rows = fold([question(), placeholder], { type: 'stream_start', in_reply_to: QUESTION }, said('Hi'))
  // The row takes the id of the backend, while `clientId` stays what it was.
  expect(rows.map(({ id, clientId }) => [id, clientId])).toEqual([
    [QUESTION, undefined],
    [ANSWER, 'assistant-local-1-a'],
  ])
})

test('a question that the agent begins with stands after what was said, also where the page’s clock is behind', () => {
  // Two hours ahead of the clock that this test runs on.
  const served = new Date(Date.now() + 7_200_000)
  const done = answer({ id: OTHER, isStreaming: false, status: 'done', message: 'Done.', timestamp: served })
  const rows = [
    question({ status: 'done' }),
    question({ id: NEXT, status: 'queued', timestamp: served }),
    done,
  ]
  const [, next] = fold(rows, { type: 'stream_start', in_reply_to: NEXT })
  expect(next!.status).toBe('processing')
  // The question has this time already. Stamping it with the local clock would move it two hours
  // back, before the answer that is finished.
  expect(+next!.timestamp).toBeGreaterThanOrEqual(+served)
})

test('the answer to the next question swallows no finished one', () => {
  const done = answer({ id: OTHER, isStreaming: false, status: 'done', message: 'The first answer.' })
  const rows = [question({ status: 'done' }), question({ id: NEXT, status: 'queued' }), done]
  const next = fold(rows, { type: 'stream_start', in_reply_to: NEXT }, said('The second.'))
  // The finished answer keeps its row and its text, and the second answer gets a new row at the
  // end. It has no status yet because it is still streaming.
  expect(next.map(({ message, status }) => [message, status])).toEqual([
    ['Why?', 'done'],
    ['Why?', 'processing'],
    ['The first answer.', 'done'],
    ['The second.', undefined],
  ])
})

test('an event of a message that a person wrote changes nothing', () => {
  const rows = [question()]
  expect(applyProgressEvent(rows, event({ ...said('x'), message_id: QUESTION }), WORKER)).toBe(rows)
})

test('subagents count their tools, and go on after a pause', () => {
  const run = { subagent_session_id: 's', subagent_name: '' }
  const progress = (status: string, subagent_activity?: string): Given => ({
    type: 'subagent_progress',
    ...run,
    status,
    subagent_activity,
  })
  // The repeated start adds no second run. 'read' and 'bash' make two tool uses, the pause adds
  // none, and the 'running' after 'done' finds no run left to change.
  const [, row] = fold(
    [question(), answer()],
    { type: 'subagent_started', ...run },
    { type: 'subagent_started', ...run },
    progress('running', 'Running tool: read'),
    progress('paused'),
    progress('running', 'Running tool: bash'),
    progress('done'),
    progress('running'),
  )
  expect(row!.subagents).toEqual([
    expect.objectContaining({ sessionId: 's', name: 'subagent', status: 'done', toolUses: 2 }),
  ])
})

test('what doesn’t change stays the same object', () => {
  const rows = [question({ status: 'done' }), answer()]
  // These events have nothing to tell the row: its message is empty, so the failed attempt 'x' is
  // not found at its end.
  expect(fold(rows, { type: 'stream_end' }, { type: 'usage' }, { type: 'turn_retried', content: 'x' })).toBe(
    rows,
  )
  // A change to the answer must not copy the question beside it.
  expect(fold(rows, said('x'))[0]).toBe(rows[0])
})
