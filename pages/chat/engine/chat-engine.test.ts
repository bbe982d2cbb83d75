/*
 * Drives an engine against a played backend on a fake clock, and compares what it shows, sends and
 * reports. A scenario acts from three sides: operations called on the engine, frames told and rows
 * stored by the backend, and time let go by with `pass`. Telling and storing are separate steps,
 * so a row without a frame, or a frame without a row, plays a gap between the live line and the
 * history. Some tests use the outbox alone, with storage and locks that stand for several windows.
 * The engines of a test are ended before the real clock returns.
 */
import { afterEach, beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest'
import { authState } from '@/core/accounts/auth-state'
import * as userKey from '@/core/accounts/user-key'
import { NetworkError } from '@/core/api/errors'
import * as snapshots from '@/core/chat-snapshots'
import { type HistoryQuery, messagesApi } from '@/core/endpoints/messages'
import type { AgentThread } from '@/core/records'
import { conversationDraftKey } from '@/core/stores/drafts'
import { wait } from '@/core/wait'
import { ChatEngine, sendUnseen } from './chat-engine'
import type { ChatEngineOptions } from './engine-contract'
import { sendFirstMessage } from './first-message'
import { toHistoryPage } from './rows/history-rows'
import { Outbox, outboxOf } from './outbox'
import { engineOptions, openOutbox, PlayedBackend, SESSION } from './testing'
import { ME, uuid } from './message/testing'

let backend: PlayedBackend
const engines: ChatEngine[] = []

/**
 * Lets one millisecond go by after the start, so a first page that is answered without delay is in
 * when the test goes on. `pass` is declared further down, which is fine as it is needed only when
 * this runs.
 */
const open = async (options: Parameters<typeof engineOptions>[1] = {}) => {
  const engine = new ChatEngine(engineOptions(backend, options))
  engines.push(engine)
  engine.start()
  await pass(1)
  return engine
}
const pass = (milliseconds: number) => vi.advanceTimersByTimeAsync(milliseconds)
/**
 * Keeps the fields that the tests compare. A missing `isStreaming` becomes false, so rows that
 * never had the field equal those where it was cleared.
 */
const shown = (engine: ChatEngine) =>
  engine.getSnapshot().messages.map(({ id, message, status, isStreaming }) => ({
    id,
    message,
    status,
    isStreaming: Boolean(isStreaming),
  }))

beforeEach(() => {
  vi.useFakeTimers()
  backend = new PlayedBackend()
  // Reads `toolCalls` at each request, so a test can exchange the list between two readings.
  vi.spyOn(messagesApi, 'listThreadToolCalls').mockImplementation(async () => backend.toolCalls as never)
})
afterEach(() => {
  for (const engine of engines.splice(0)) engine.end()
  backend.lose()
  vi.useRealTimers()
  vi.restoreAllMocks()
})

test('a message typed before the session is confirmed goes out once after it, and the answer is one row', async () => {
  const engine = await open()
  void engine.operations.sendMessage({ content: 'Hello', invokesAgent: true, modelType: 'thinking' })
  // The same words while the first message still waits: taken for a second press of the button.
  // One frame goes out, and it carries the model type of the first call.
  void engine.operations.sendMessage({ content: 'Hello', invokesAgent: true })
  expect(backend.received).toEqual([])
  backend.connect()
  await pass(1)
  expect(backend.received).toEqual([
    {
      type: 'message',
      content: 'Hello',
      session_id: SESSION,
      request_id: expect.any(String),
      model_type: 'thinking',
    },
  ])
  const [question, answer] = [uuid(1), uuid(2)]
  // The client ids before the backend has named anything. They are compared again at the end: a
  // row changes its id when it is stored, but must keep the name under which it was drawn.
  const drawn = engine.getSnapshot().messages.map(({ clientId }) => clientId)
  backend.tell({
    type: 'message',
    data: { id: question, role: 'user', content: 'Hello', sender_user_id: ME, status: 'processing' },
  })
  backend.tellAgent('agent_start', { message_id: answer, in_reply_to: question })
  backend.tellAgent('agent_message', { message_id: answer, content: 'Hel', delta: true })
  backend.tellAgent('agent_message', { message_id: answer, content: 'lo', delta: true })
  // Streamed text is not necessarily drawn at once, so the test gives it a quarter of a second.
  // "Hel" and "lo" then stand in one row.
  await pass(250)
  expect(shown(engine)).toEqual([
    { id: question, message: 'Hello', status: 'processing', isStreaming: false },
    { id: answer, message: 'Hello', status: undefined, isStreaming: true },
  ])
  // With this call the words said so far become a step of the trace. The text after it starts
  // afresh, so the message ends as "Done." and not as "HelloDone.".
  backend.tellAgent('agent_tool_call', {
    message_id: answer,
    tool_call_id: 't',
    tool_name: 'read',
    tool_arguments: '{"path":"a.ts"}',
    tool_status: 'running',
  })
  backend.tellAgent('agent_message', { message_id: answer, content: 'Done.', delta: true })
  // Also ends the question: its status turns from processing to done below, though no frame has
  // told that.
  backend.tellAgent('agent_end', { message_id: answer, content: 'Done.' })
  await pass(250)
  expect(shown(engine)).toEqual([
    { id: question, message: 'Hello', status: 'done', isStreaming: false },
    { id: answer, message: 'Done.', status: 'done', isStreaming: false },
  ])
  const { messages, isProcessing } = engine.getSnapshot()
  expect(messages[1]!.agentTrace!.map(({ type, content }) => [type, content])).toEqual([
    ['message', 'Hello'],
    ['tool_call', 'Read a.ts…'],
    ['message', 'Done.'],
  ])
  expect(isProcessing).toBe(false)
  expect(messages.map(({ clientId }) => clientId)).toEqual(drawn)
})

/**
 * Derives a row from one number: stored(3) has uuid(3), the text "Message 3" and a timestamp of 3
 * ms after the epoch. Where its age matters, a test passes a timestamp of its own, as `fields`
 * come last and win.
 */
const stored = (id: number, fields: object = {}) => ({
  id: uuid(id),
  role: 'user',
  content: `Message ${id}`,
  timestamp: id,
  status: 'done',
  sender_user_id: ME,
  ...fields,
})
/**
 * Takes the sender away again that `stored` sets, since an answer is by no user.
 */
const answerTo = (question: number, id: number, fields: object = {}) =>
  stored(id, { role: 'assistant', in_reply_to: uuid(question), sender_user_id: undefined, ...fields })
const texts = (engine: ChatEngine) => engine.getSnapshot().messages.map(({ message }) => message)
/** A storage of the page: it lists what it holds. */
function stubStorage(): Record<string, string> {
  // The methods lie on the prototype and the entries on the object itself, so `Object.keys` lists
  // the stored keys alone.
  const storage: Record<string, string> = Object.create({
    getItem: (key: string) => storage[key] ?? null,
    setItem: (key: string, text: string) => void (storage[key] = text),
    removeItem: (key: string) => delete storage[key],
  })
  vi.stubGlobal('localStorage', storage)
  // Takes back all stubbed globals, including the `navigator` of `stubLocks`, which has no cleanup
  // of its own. Tests with locks therefore stub the storage too.
  onTestFinished(() => void vi.unstubAllGlobals())
  return storage
}
/**
 * Carries a status, which makes it a definite no. Errors without one stand for an answer that got
 * lost, after which the change may have happened all the same.
 */
const refusal = Object.assign(new Error('You may not.'), { status: 403 })

test('a refusal takes back the refused change alone', async () => {
  backend.rows = [stored(1), stored(2, { status: 'queued', media: ['file'] })]
  backend.connect()
  const engine = await open()
  const { operations } = engine
  const answers: (() => void)[] = []
  // Each request hangs until its entry in `answers` is called. The entries stand in the order of
  // the calls: edit, update, delete.
  for (const call of ['edit', 'updateQueued', 'deleteQueued'] as const)
    vi.spyOn(messagesApi, call).mockImplementation(
      () => new Promise((_resolve, reject) => answers.push(() => reject(refusal))) as never,
    )
  const edited = operations.editMessage(uuid(1), 'Edited')
  void operations.updateQueued(uuid(2), 'Changed', [])
  expect(messagesApi.updateQueued).toHaveBeenCalledWith(uuid(2), 'Changed', [])
  // The empty list of files takes the file off at once, before the backend has answered. It has to
  // be back after the refusal.
  expect(engine.getSnapshot().messages[1]).toMatchObject({ message: 'Changed', media: undefined })
  void operations.deleteQueued(uuid(2))
  expect(texts(engine)).toEqual(['Edited'])

  backend.tell({ type: 'message', data: stored(3, { sender_user_id: 'other' }) })
  // The refusals come in the opposite order, the deletion first. Putting back a copy of the whole
  // list would bring earlier changes back to life or lose message 3, which came in between. Each
  // refusal may therefore undo just its own change.
  for (const answer of answers.toReversed()) answer()
  expect(await edited).toEqual({ ok: false, error: 'You may not.' })
  await pass(1)
  expect(texts(engine)).toEqual(['Message 1', 'Message 2', 'Message 3'])
  expect(engine.getSnapshot()).toMatchObject({ error: 'You may not.', queuedMessageCount: 1 })
  expect(engine.getSnapshot().messages[1]!.media).toEqual(['file'])
})

test('an answer that has streamed in is one row, also when its whole message names no id', async () => {
  backend.connect()
  const engine = await open()
  // Without an id it can be matched only by its place and words.
  const whole = { type: 'message', data: { role: 'assistant', content: 'Done.' } }
  backend.tell({ type: 'message', data: stored(1, { content: 'Is it done?' }) })
  backend.tellAgent('agent_message', { message_id: uuid(2), content: 'Done.', delta: true })
  backend.tellAgent('agent_end', { message_id: uuid(2), content: 'Done.' })
  await pass(250)
  backend.tell(whole)
  await pass(250)
  expect(texts(engine)).toEqual(['Is it done?', 'Done.'])
  backend.tell({ type: 'message', data: stored(3, { content: 'Really?', timestamp: Date.now() }) })
  // The same frame, but now a new question stands before it. It must count as a second answer, not
  // as an echo of the first.
  backend.tell(whole)
  await pass(250)
  expect(texts(engine)).toEqual(['Is it done?', 'Done.', 'Really?', 'Done.'])
})

test('an answer of which only its end was told is read', async () => {
  backend.connect()
  const engine = await open()
  const question = stored(1, { timestamp: Date.now() })
  backend.tell({ type: 'message', data: { ...question, status: 'processing' } })
  backend.rows = [question, answerTo(1, 2, { timestamp: Date.now() + 1 })]
  // Names an answer that the engine has not seen, and carries no text. A reading has to fetch the
  // row that was stored just before.
  backend.tell({ type: 'message_status', message_id: uuid(2), status: 'done' })
  await pass(1000)
  expect(texts(engine)).toEqual(['Message 1', 'Message 2'])
})

test('a message of which only the status was told is read', async () => {
  backend.connect()
  const engine = await open()
  backend.rows = [stored(1, { status: 'queued' })]
  // No row on the screen has this id, so there is nothing to update and the message itself has to
  // be read.
  backend.tell({ type: 'message_status', message_id: uuid(1), status: 'queued' })
  await pass(3000)
  expect(texts(engine)).toEqual(['Message 1'])
})

test('a whole answer to one question leaves the answer to another one alone', async () => {
  backend.rows = [stored(1, { status: 'processing' }), stored(2, { status: 'done' })]
  backend.connect()
  const engine = await open()
  const words = { message_id: uuid(3), in_reply_to: uuid(1), content: 'Still at it', delta: true }
  backend.tellAgent('agent_message', words)
  await pass(300)
  // Answers question 2, while answer 3 to question 1 is still being streamed. `in_reply_to` is
  // what tells them apart: ending or replacing the last open answer would lose "Still at it".
  backend.tell({ type: 'message', data: answerTo(2, 4) })
  await pass(300)
  expect(texts(engine)).toContain('Still at it')
})

test('an answer of which a broken line has swallowed a part is whole when it ends without its text', async () => {
  const pending = answerTo(1, 2, { content: '[pending]', status: 'processing' })
  backend.rows = [stored(1, { status: 'processing' }), pending]
  backend.connect()
  const engine = await open()
  const say = (content: string) =>
    backend.tellAgent('agent_message', { message_id: uuid(2), content, delta: true })
  say('One, ')
  backend.lose()
  backend.connect()
  await pass(2000)
  say('three.')
  // On the line only "One, " and "three." were heard. The end brings no text that could mend it,
  // so the stored row has to win over what was put together here.
  backend.rows = [stored(1), answerTo(1, 2, { content: 'One, two, three.' })]
  backend.tellAgent('agent_end', { message_id: uuid(2) })
  await pass(2000)
  expect(texts(engine)).toEqual(['Message 1', 'One, two, three.'])
})

test('an answer that ends without its text and is stored late stays as it was heard', async () => {
  backend.rows = [stored(1), answerTo(1, 2), stored(3, { status: 'processing' })]
  backend.connect()
  const engine = await open()
  backend.tellAgent('agent_start', { message_id: uuid(4) })
  backend.tellAgent('agent_message', { message_id: uuid(4), content: 'One more thing.', delta: true })
  // Neither this frame nor the stored rows hold the answer: row 4 is not there yet. What was heard
  // is the only copy, and a reading must not remove it.
  backend.tellAgent('agent_end', { message_id: uuid(4) })
  await pass(2000)
  expect(texts(engine)).toEqual(['Message 1', 'Message 2', 'Message 3', 'One more thing.'])
})

test('a reaction stays where the backend takes it without a word', async () => {
  backend.rows = [stored(1)]
  const engine = await open({ sessionId: null })
  // The answer is null and so holds no list of reactions. The one that was set at once has to
  // stand; taking null for an empty list would clear it.
  vi.spyOn(messagesApi, 'toggleReaction').mockResolvedValue(null)
  await engine.operations.toggleReaction(uuid(1), '👍')
  expect(engine.getSnapshot().messages[0]!.reactions).toEqual([{ emoji: '👍', count: 1, user_ids: [ME] }])
})

test('what the backend tells of the user’s own changes takes back no later ones', async () => {
  backend.rows = [stored(1)]
  backend.connect()
  const engine = await open()
  vi.spyOn(messagesApi, 'edit').mockResolvedValue({})
  for (const emoji of ['👍', '🎉']) void engine.operations.toggleReaction(uuid(1), emoji)
  for (const text of ['First', 'Second']) await engine.operations.editMessage(uuid(1), text)
  const change = { message_id: uuid(1), sender_user_id: ME }
  const reactions = [{ emoji: '👍', count: 1, user_ids: [ME] }]
  // Both frames are late reports of the user's own first steps: one knows nothing of 🎉 yet, the
  // other still says "First". Taking them as they are would undo the second step for a moment.
  backend.tell({ type: 'reaction_updated', ...change, reactions })
  backend.tell({ type: 'message_edited', ...change, content: 'First', edited_at: '2026-05-05T12:00:00Z' })
  const shown = () => {
    const { message, reactions } = engine.getSnapshot().messages[0]!
    return [message, ...(reactions ?? []).map(({ emoji }) => emoji)]
  }
  expect(shown()).toEqual(['Second', '👍', '🎉'])
  // Done in another window.
  const both = ['👍', '🎉', '❤️'].map((emoji) => ({ emoji, count: 1, user_ids: [ME] }))
  // The three reactions include both of the user's own, so nothing is outstanding any more. The
  // next list, with ❤️ alone, then counts as a real removal elsewhere. The correction counts
  // because its time is later than that of the user's last one.
  backend.tell({ type: 'reaction_updated', ...change, reactions: both })
  backend.tell({ type: 'reaction_updated', ...change, reactions: both.slice(2) })
  backend.tell({ type: 'message_edited', ...change, content: 'Third', edited_at: '2999-05-05T12:00:00Z' })
  expect(shown()).toEqual(['Third', '❤️'])
})

test('a first message stays where nothing is stored of the conversation yet', async () => {
  backend.connect()
  let refuse!: () => void
  const missing = Object.assign(new Error('Nothing here'), { status: 404 })
  // Holds back the first reading until `refuse` is called, so the message is on the screen before
  // the 404 comes. That status means here that nothing is stored yet: it must neither empty the
  // list nor show as an error.
  vi.spyOn(backend, 'fetch').mockReturnValueOnce(
    new Promise((_resolve, reject) => (refuse = () => reject(missing))),
  )
  const engine = await open()
  backend.tell({ type: 'message', data: stored(1, { sender_user_id: ME }) })
  refuse()
  await pass(1)
  expect(texts(engine)).toEqual(['Message 1'])
  expect(engine.getSnapshot().historyError).toBeNull()
})

test('a late answer to a correction takes back nothing that was corrected since', async () => {
  backend.rows = [stored(1)]
  backend.connect()
  const engine = await open()
  let answer!: (value: object) => void
  vi.spyOn(messagesApi, 'edit').mockReturnValue(new Promise((resolve) => (answer = resolve)))
  const edited = engine.operations.editMessage(uuid(1), 'First')
  const later = { content: 'Second', edited_at: '2999-05-05T12:00:00Z' }
  backend.tell({ type: 'message_edited', message_id: uuid(1), sender_user_id: ME, ...later })
  // Tells of success with the older words and the older time. Since "Second" bears a later
  // `edited_at`, the answer confirms the request but leaves the text alone.
  answer({ message_id: uuid(1), content: 'First', edited_at: '2026-05-05T12:00:00Z' })
  expect(await edited).toEqual({ ok: true })
  expect(texts(engine)).toEqual(['Second'])
})

test.each([
  ['edit', 'editMessage', 'done', ['Corrected']],
  ['updateQueued', 'updateQueued', 'queued', ['Corrected']],
  ['deleteQueued', 'deleteQueued', 'queued', []],
] as const)(
  'what %s has done shows, though its answer got lost',
  async (request, operation, status, left) => {
    backend.rows = [stored(1, { status })]
    backend.connect()
    const engine = await open()
    // Changes the stored rows and then fails without a status, so the change was made and the
    // caller can't know it. Undoing it on the screen would be wrong until the rows have been read
    // again.
    vi.spyOn(messagesApi, request).mockImplementation(async () => {
      backend.rows = left.map((content) => stored(1, { content, status }))
      throw new Error('Gateway timeout')
    })
    await engine.operations[operation](uuid(1), 'Corrected')
    await pass(1000)
    // Leaves out rows without text, such as the empty one that waits for an answer.
    expect(texts(engine).filter(Boolean)).toEqual(left)
  },
)

test('after a correction whose answer got lost, the messages are read until that succeeds, or the screen goes', async () => {
  backend.rows = [stored(1)]
  backend.connect()
  const fetch = vi.fn(backend.fetch)
  const engine = await open({ history: { ...engineOptions(backend).history, fetch } })
  await pass(1000)
  vi.spyOn(messagesApi, 'edit').mockRejectedValue(new Error('Gateway timeout'))
  // The reading that should clear things up fails as well. Row 1 is changed only after that, so
  // "Corrected" can come from a further reading alone.
  fetch.mockRejectedValueOnce(new Error('Gateway timeout'))
  await engine.operations.editMessage(uuid(1), 'Corrected')
  backend.rows = [stored(1, { content: 'Corrected' })]
  await pass(30_000)
  expect(texts(engine)).toEqual(['Corrected'])
  fetch.mockClear()
  const correction = engine.operations.editMessage(uuid(1), 'Again')
  // The screen goes while the correction is under way. Its failure comes to an engine that has
  // ended, which must not begin to read.
  engine.end()
  await correction
  await pass(1000)
  expect(fetch).not.toHaveBeenCalled()
})

test('a reaction that a broken line has swallowed doesn’t come back with the next one', async () => {
  backend.rows = [stored(1)]
  backend.connect()
  const engine = await open()
  // The reaction shows here but never reaches the backend. When the line is back it must be
  // forgotten, or it would be added to the list that tells of Ann's.
  backend.isDeaf = true
  await engine.operations.toggleReaction(uuid(1), '👍')
  backend.lose()
  backend.connect()
  await pass(2000)
  const reactions = [{ emoji: '🎉', count: 1, user_ids: ['ann'] }]
  backend.tell({ type: 'reaction_updated', message_id: uuid(1), reactions })
  expect(engine.getSnapshot().messages[0]!.reactions).toEqual(reactions)
})

test('what isn’t stored yet can’t be changed, and says so', async () => {
  const engine = await open()
  const { operations } = engine
  // A local id names no stored row, so there is nothing to ask the backend for. Editing says so in
  // its result, the other operations in the `error` of the state.
  expect(await operations.editMessage('user-local-1', 'x')).toMatchObject({ ok: false })
  await operations.toggleReaction('user-local-1', '👍')
  expect(engine.getSnapshot().error).toContain('Refresh the page')
  await operations.deleteQueued('user-local-1')
  expect(engine.getSnapshot().error).toContain('Wait a moment')
  await operations.stopAgentRun()
  expect(engine.getSnapshot().error).toBe('No active agent run to stop.')
})

// The backend may name the stopped answer or leave it open. With null the engine has to find the
// pending answer by its question.
test.each([uuid(2), null])(
  'a stopped turn ends for good, its answer named as %s',
  async (assistant_message_id) => {
    backend.rows = [
      stored(1, { status: 'processing', timestamp: Date.now() }),
      answerTo(1, 2, { content: '[pending]', status: 'processing', timestamp: Date.now() }),
    ]
    backend.connect()
    const onRunStop = vi.fn()
    const engine = await open({ onRunStop })
    expect(engine.getSnapshot()).toMatchObject({
      isProcessing: true,
      isStreaming: true,
      canStopAgentRun: true,
    })
    const answer = { message_id: uuid(1), assistant_message_id }
    vi.spyOn(messagesApi, 'stopRun').mockResolvedValue(answer)
    await engine.operations.stopAgentRun()
    // A word that was already on its way when the run was stopped. It must neither show nor set
    // the answer streaming again.
    backend.tellAgent('agent_message', { message_id: uuid(2), content: 'late', delta: true })
    await pass(300)
    expect(shown(engine).map(({ status }) => status)).toEqual(['done', 'stopped'])
    expect(engine.getSnapshot()).toMatchObject({
      isProcessing: false,
      isStreaming: false,
      canStopAgentRun: false,
    })
    expect(onRunStop).toHaveBeenCalledWith('thread')
  },
)

test('an agent that says nothing is given up after the time that the screen allows', async () => {
  backend.connect()
  const engine = await open({ timeoutMs: 120_000 })
  void engine.operations.sendMessage({ content: 'Hello', invokesAgent: true })
  await pass(100_000)
  backend.tellAgent('agent_message', { message_id: uuid(2), content: 'Let me see', delta: true })
  // Silence counts from the last sign of life, not from the question. The word at 100 seconds
  // moves the limit to 220: at 219 the agent still counts as working, at 221 it is given up.
  await pass(119_000)
  expect(engine.getSnapshot()).toMatchObject({ isProcessing: true, error: null })
  await pass(2000)
  expect(engine.getSnapshot().isProcessing).toBe(false)
  expect(engine.getSnapshot().error).toContain("didn't respond in time")
  // The agent was only slow. Its next word takes back the error, so nobody is told to ask again
  // while the answer comes in.
  backend.tellAgent('agent_message', { message_id: uuid(2), content: 'Here it is', delta: true })
  await pass(300)
  expect(engine.getSnapshot()).toMatchObject({ isStreaming: true, error: null })
})

test.each(['error frame', 'silence'])('after an %s the same can be asked again', async (failure) => {
  backend.connect()
  const engine = await open({ timeoutMs: 1000 })
  const ask = () => engine.operations.sendMessage({ content: 'Why?', invokesAgent: true })
  void ask()
  // The echo gives the question the status processing. `fail` looks for that status when it notes
  // which questions are given up, and a given-up question no longer swallows its repetition.
  backend.tell({ type: 'message', data: stored(1, { content: 'Why?', status: 'processing' }) })
  void ask()
  expect(backend.received).toHaveLength(1)
  if (failure === 'silence') await pass(1000)
  else backend.tell({ type: 'error', message: 'The model is overloaded.' })
  expect(engine.getSnapshot()).toMatchObject({ isProcessing: false, error: expect.any(String) })
  void ask()
  expect(backend.received).toHaveLength(2)
  expect(engine.getSnapshot().isProcessing).toBe(true)
})

test('what was refused and is written again goes out once more, and no third time', async () => {
  backend.connect()
  const engine = await open()
  const ask = () => void engine.operations.sendMessage({ content: 'Why?', invokesAgent: true })
  // Refuses the message instead of storing it. A refusal is an answer, so 100 seconds bring no try
  // of the engine's own.
  backend.onMessage = () => backend.tell({ type: 'error', message: 'The model is overloaded.' })
  ask()
  await pass(100_000)
  expect(backend.received).toHaveLength(1)
  backend.onMessage = () => {
    backend.rows = [stored(1, { content: 'Why?', timestamp: Date.now() })]
    backend.tell({ type: 'message', data: backend.rows[0] })
  }
  ask()
  // The line breaks right after the echo, before any page was read. The reconnect must count the
  // echo as arrival, for an entry that is left over would go out a third time.
  backend.lose()
  backend.connect()
  await pass(3000)
  expect(backend.received).toHaveLength(2)
  expect(texts(engine).filter(Boolean)).toEqual(['Why?'])
})

test('a message whose files were under way when the connection broke still goes out', async () => {
  backend.connect()
  const engine = await open({ requireSessionReadyToSend: true })
  const id = 'user-local-1'
  const row = { id, clientId: id, message: 'The plan', timestamp: new Date(), isUser: true }
  engine.operations.setMessages((messages) => [...messages, row])
  backend.lose()
  // Takes over the row that already shows the message instead of adding another. There is no
  // session at this moment, though the screen demands one: the message has to wait, not fail.
  void engine.operations.sendMessage({ content: 'The plan', invokesAgent: false, existingOptimisticId: id })
  backend.connect()
  await pass(1)
  expect(backend.received).toMatchObject([{ content: 'The plan' }])
})

test('a message between people stays when a page is read that doesn’t hold it yet', async () => {
  backend.connect()
  const engine = await open()
  void engine.operations.sendMessage({ content: 'Hi', invokesAgent: false })
  backend.rows = [stored(1, { content: 'Hello', sender_user_id: 'other' })]
  // The reading needs the clock to go on, so both are awaited together. Awaiting it alone could
  // wait forever, as nothing else moves the fake time.
  await Promise.all([engine.operations.reloadHistory('load'), pass(1)])
  expect(texts(engine)).toEqual(['Hello', 'Hi'])
  // Some backends store a message without telling of it.
  backend.rows.push(stored(2, { content: 'Hi', timestamp: Date.now() }))
  // Long enough for another reading to come by itself. It ties the stored row to the one on the
  // screen, which takes the id uuid(2) and is not shown twice.
  await pass(26_000)
  expect(engine.getSnapshot().messages.map(({ id }) => id)).toEqual([uuid(1), uuid(2)])
})

test('a decision that is answered after the agent has ended begins nothing', async () => {
  const call = { tool_call_id: 't', chat_message_id: uuid(2), revision: 1, status: 'waiting_approval' }
  backend.rows = [stored(1), { ...answerTo(1, 2), content: '', status: 'paused' }]
  backend.toolCalls = [call]
  backend.connect()
  const engine = await open()
  // The call has left the waiting state, so the agent should be at work again. The backend then
  // finishes before the screen has told the engine to start.
  engine.operations.applyToolCallSnapshot({ ...call, status: 'executing', revision: 2 } as never)
  backend.toolCalls = [{ ...call, status: 'completed', revision: 3 }]
  // The final answer is stored under another id than the paused one. Both the question and this
  // answer are told to be done.
  backend.rows = [stored(1), { ...answerTo(1, 3), content: 'Sent.' }]
  for (const id of [1, 3]) backend.tell({ type: 'message_status', message_id: uuid(id), status: 'done' })
  await pass(1000)
  // Comes late, as the screen calls it once its own request is answered. A run that began here
  // would have no end to wait for.
  engine.operations.startProcessing()
  expect(engine.getSnapshot()).toMatchObject({ isProcessing: false, isStreaming: false })
})

test('several reasons to read the history again make one request', async () => {
  backend.connect()
  await open()
  // Counts the readings of the second engine alone, since the first one keeps the backend's own
  // `fetch`.
  const fetched = vi.fn(backend.fetch)
  const engine = await open({ history: { ...engineOptions(backend).history, fetch: fetched } })
  expect(fetched).toHaveBeenCalledTimes(1)
  backend.tell({ type: 'resync_required' })
  backend.lose()
  backend.connect()
  // The demand to read again, the loss and the reconnect fall on the same moment of the fake
  // clock. They share one pause that ends between 740 and 760 ms, and then one reading.
  await pass(740)
  expect(fetched).toHaveBeenCalledTimes(1)
  await pass(20)
  expect(fetched).toHaveBeenCalledTimes(2)
  expect(engine.getSnapshot().messages).toEqual([])
})

test('a silent agent has its messages read again after 20 seconds', async () => {
  backend.connect()
  const fetched = vi.fn(backend.fetch)
  const engine = await open({ history: { ...engineOptions(backend).history, fetch: fetched } })
  // A minute without a run brings no reading at all. After a question the silence counts: none at
  // 19 seconds, one by 26.
  await pass(60_000)
  expect(fetched).toHaveBeenCalledTimes(1)
  void engine.operations.sendMessage({ content: 'Hello', invokesAgent: true })
  await pass(19_000)
  expect(fetched).toHaveBeenCalledTimes(1)
  await pass(7000)
  expect(fetched).toHaveBeenCalledTimes(2)
})

test('a message from another screen shows at once and is sent once', async () => {
  const initialMessage = { content: 'Begin', requestId: 'r' }
  const onInitialMessageConsumed = vi.fn()
  const options = { initialMessage, onInitialMessageConsumed }
  // Without a session and not enabled, the engine must neither show the message nor use it up.
  const engine = await open({ ...options, sessionId: null, enabled: false })
  expect(texts(engine)).toEqual([])
  engine.setOptions(engineOptions(backend, options))
  // The second, empty row is the place where the answer is going to appear.
  expect(texts(engine)).toEqual(['Begin', ''])
  // From now on it would outlast the page.
  expect(outboxOf(SESSION, ME).all).toMatchObject([{ payload: { request_id: 'r' } }])
  backend.connect()
  await pass(10)
  // A screen passes its options again whenever it is drawn, with the first message or already
  // without it. Neither may send or consume it a second time.
  engine.setOptions(engineOptions(backend, options))
  engine.setOptions(engineOptions(backend))
  await pass(1000)
  expect(backend.received).toEqual([
    { type: 'message', content: 'Begin', request_id: 'r', session_id: SESSION },
  ])
  expect(onInitialMessageConsumed).toHaveBeenCalledOnce()
  expect(texts(engine)).toEqual(['Begin', ''])
})

test('the first message of a thread goes out once, whether its page opens or not', async () => {
  const initialMessage = { content: 'Begin', requestId: 'r' }
  // Files the first message under the same user key that the engine uses, so both work on one
  // outbox.
  vi.spyOn(userKey, 'userKeyOf').mockReturnValue(ME)
  sendFirstMessage({ id: 'thread', session_id: SESSION } as AgentThread, initialMessage)
  const engine = await open({ initialMessage })
  expect(texts(engine)).toEqual(['Begin', ''])
  // The page leaves before there is a connection, so nothing but the outbox is left to send the
  // message.
  engine.end()
  backend.connect()
  await pass(1000)
  const sent = () => backend.received.map(({ request_id }) => request_id)
  expect(sent()).toEqual(['r'])

  // The page opens only when all has happened, as on a slow line.
  const echo = { content: 'Begin', timestamp: Date.now(), status: 'processing' }
  backend.rows = [stored(1, echo)]
  backend.tell({ type: 'message', data: backend.rows[0] })
  // Removes what is left of the sending, so the late page can know only from the history that "r"
  // has gone out. It is still given the message to begin with.
  outboxOf(SESSION, ME).delete('user-local-r')
  const late = await open({ initialMessage })
  await pass(3000)
  expect(texts(late)).toEqual(['Begin', ''])
  expect(sent()).toEqual(['r'])
})

test.each([
  ['empty', []],
  ['unknown', refusal],
])('a message from another screen begins a conversation whose history is %s', async (_what, answer) => {
  vi.spyOn(console, 'warn').mockReturnValue()
  backend.connect()
  const missing = Object.assign(new Error('Nothing here'), { status: 404 })
  // `refusal` is just the mark of the second case here; what the reading fails with is a 404. An
  // empty history and an unknown one must both let the first message go.
  const fetch = () => (answer === refusal ? Promise.reject(missing) : backend.fetch())
  const initialMessage = { content: 'Begin' }
  await open({ initialMessage, history: { ...engineOptions(backend).history, fetch } })
  await pass(1000)
  expect(backend.received.map(({ content }) => content)).toEqual(['Begin'])
})

test('what was typed offline goes out when the connection is back, also when its screen has gone', async () => {
  const engine = await open()
  void engine.operations.sendMessage({ content: 'Hello', invokesAgent: true })
  engine.end()
  backend.connect()
  await pass(10)
  expect(backend.received.map(({ content }) => content)).toEqual(['Hello'])
})

test.each(['before', 'after'])(
  'what was left unsent %s another account came goes out in nobody else’s name',
  async (moment) => {
    const engine = await open()
    void engine.operations.sendMessage({ content: 'Hello', invokesAgent: true })
    if (moment === 'before') engine.end()
    // Another account has come. In the first case the message was already left to the outbox, in
    // the second its engine is still open. Both have to see the change before the connection
    // returns, or the message would go out under the new account.
    authState.setState({ dataEpoch: authState.getState().dataEpoch + 1 })
    engine.end()
    backend.connect()
    await pass(3000)
    expect(backend.received).toEqual([])
  },
)

test('what waits is asked for no more often when every new connection sees to it again', async () => {
  const fetch = vi.spyOn(backend, 'fetch')
  const engine = await open()
  void engine.operations.sendMessage({ content: 'Hello', invokesAgent: true })
  engine.end()
  // Ten connections see to the same waiting message. If each started asking by itself, a minute
  // would bring many times the readings of one. The limit of four holds them to a shared rhythm.
  for (let connection = 0; connection < 10; connection++) sendUnseen(engineOptions(backend))
  await pass(1000)
  fetch.mockClear()
  await pass(60_000)
  expect(fetch.mock.calls.length).toBeLessThan(5)
  backend.connect()
  await pass(10)
  expect(backend.received).toHaveLength(1)
})

test('what waits on one screen is not taken for lost by another one of the conversation', async () => {
  // Both engines have the same session and user, so they share one outbox. The second one reads a
  // history without "Hello", and that must not lead it to send what the first still holds.
  const [one, other] = [await open(), await open()]
  void one.operations.sendMessage({ content: 'Hello', invokesAgent: true })
  void other.operations.reloadHistory('reconcile')
  await pass(10)
  backend.connect()
  await pass(10)
  expect(backend.received).toHaveLength(1)
})

test.each([
  ['for a moment', 2, ['First', 'Then']],
  ['any more', Infinity, ['Then']],
])(
  'where nobody can tell %s what has arrived, what is written later goes out all the same',
  async (_, failures, sent) => {
    // "First" went to a deaf line and may have arrived, while "Then" certainly has not. After two
    // failed readings the third settles the matter and both go out. When no reading succeeds,
    // "First" is held back for fear of a copy, and "Then" no longer waits for it.
    vi.spyOn(console, 'warn').mockReturnValue()
    backend.connect()
    const engine = await open()
    backend.isDeaf = true
    void engine.operations.sendMessage({ content: 'First', invokesAgent: true })
    backend.lose()
    void engine.operations.sendMessage({ content: 'Then', invokesAgent: true })
    let asked = 0
    const fetch = () => (asked++ < failures ? Promise.reject(new Error('Busy')) : backend.fetch())
    // Exchanges the reading of a running engine. The load key stays the same, so it remains the
    // same conversation.
    engine.setOptions(engineOptions(backend, { history: { ...engineOptions(backend).history, fetch } }))
    backend.connect()
    await pass(3000)
    void engine.operations.sendMessage({ content: 'Last', invokesAgent: true })
    expect(backend.received.map(({ content }) => content)).toEqual([...sent, 'Last'])
  },
)

test('what is written while nobody answers goes out only when it is known what was there', async () => {
  vi.spyOn(console, 'warn').mockReturnValue()
  backend.connect()
  backend.rows = [stored(1, { content: 'ok', timestamp: Date.now() })]
  let isAway = true
  // Says that nobody could be reached at all, unlike a failure that the service itself reports.
  // The engine keeps the message back for as long as that lasts.
  const lost = new NetworkError({ path: '', cause: null })
  const fetch = () => (isAway ? Promise.reject(lost) : backend.fetch())
  const engine = await open({ history: { ...engineOptions(backend).history, fetch } })
  void engine.operations.sendMessage({ content: 'ok', invokesAgent: false })
  await pass(60_000)
  expect(backend.received).toEqual([])
  isAway = false
  await pass(60_000)
  expect(backend.received[0]).toMatchObject({ content: 'ok' })
  // The stored "ok" was there before the user wrote the same word. Had the message gone out first,
  // nobody could tell afterwards which of the two the row stands for.
  expect(texts(engine)).toEqual(['ok', 'ok'])
})

test('what a broken line has swallowed goes out once, in its order, however much has been written since', async () => {
  backend.connect()
  // Gives two rows at a time, counted from the end. With the eight rows below, the first page
  // holds rows 7 and 8, and three more with `before` lead to rows 1 and 2, where `has_more`
  // becomes false. "Arrived" is thus found on the fourth page.
  const fetch = async ({ before }: HistoryQuery = {}) => {
    const end = before ? backend.rows.findIndex(({ id }) => id === before) : backend.rows.length
    const messages = backend.rows.slice(Math.max(0, end - 2), end)
    return toHistoryPage({ messages, has_more: end > 2, next_before: messages[0]?.id })
  }
  const engine = await open({ history: { ...engineOptions(backend).history, fetch } })
  const write = (content: string) => void engine.operations.sendMessage({ content, invokesAgent: false })
  write('Arrived')
  backend.rows = [stored(1, { content: 'Arrived', timestamp: Date.now() })]
  backend.isDeaf = true
  write('Lost')
  backend.lose()
  write('Then')
  const others = Array.from({ length: 7 }, (_, n) =>
    stored(n + 2, { content: `News ${n}`, timestamp: Date.now() + 3_600_000, sender_user_id: 'other' }),
  )
  backend.rows = [...backend.rows, ...others]
  backend.connect()
  await pass(3000)
  expect(backend.received.map(({ content }) => content)).toEqual(['Arrived', 'Lost', 'Then'])
  // The row on the screen still has its client id, but the outbox must have let go of it: it was
  // found in the history.
  expect(outboxOf(SESSION, ME).has(engine.getSnapshot().messages[0]!.clientId!)).toBe(false)
})

test('what the user writes elsewhere is not taken for what a broken line has swallowed here', async () => {
  backend.connect()
  const engine = await open()
  const write = (content: string) => void engine.operations.sendMessage({ content, invokesAgent: false })
  backend.isDeaf = true
  write('ok')
  backend.lose()
  write('Then')
  // Contains the word "ok" but is another message. The comparison has to take the whole text.
  backend.rows = [stored(1, { content: 'Is that ok', timestamp: Date.now() })]
  backend.connect()
  // Also by the user and new, but written on another device. It must show as a third row instead
  // of confirming one of the two that wait.
  const elsewhere = stored(2, { content: 'On the phone', timestamp: Date.now() })
  backend.tell({ type: 'message', data: elsewhere })
  backend.rows = [...backend.rows, elsewhere]
  expect(texts(engine)).toEqual(['ok', 'Then', 'On the phone'])
  await pass(3000)
  expect(backend.received.map(({ content }) => content)).toEqual(['ok', 'Then'])
  expect(texts(engine).toSorted()).toEqual(['Is that ok', 'On the phone', 'Then', 'ok'])
})

test.each([-3, 3])('sends nothing twice where the clock is %s hours off', async (hours) => {
  const engine = await open()
  // Both messages are stored with a time that is three hours off. "Told" comes back on the line,
  // so the engine could learn the difference from it. "Cut off" loses the line instead, and only a
  // reading can show that it was stored.
  backend.onMessage = ({ content }) => {
    const timestamp = Date.now() + hours * 3_600_000
    const row = stored(backend.rows.length + 1, { content, timestamp, status: 'done' })
    backend.rows.push(row)
    if (content === 'Told') backend.tell({ type: 'message', data: row })
    else backend.lose()
  }
  backend.connect()
  await pass(1000)
  for (const content of ['Told', 'Cut off']) {
    void engine.operations.sendMessage({ content, invokesAgent: false })
    await pass(1000)
  }
  backend.connect()
  await pass(60_000)
  expect(backend.received.map(({ content }) => content)).toEqual(['Told', 'Cut off'])
  expect(texts(engine)).toEqual(['Told', 'Cut off'])
})

test('a message goes out again though another one has taken its row', async () => {
  backend.connect()
  const engine = await open()
  const write = (content: string) => void engine.operations.sendMessage({ content, invokesAgent: false })
  const elsewhere = stored(1, { content: 'On the phone', timestamp: Date.now() })
  backend.rows = [elsewhere]
  write('Lost')
  // By the user, but in other words than "Lost". Even if the row of the waiting message is given
  // to it on the screen, the outbox has to remember that "Lost" was never confirmed.
  backend.tell({ type: 'message', data: elsewhere })
  backend.lose()
  backend.connect()
  await pass(3000)
  expect(backend.received.map(({ content }) => content)).toEqual(['Lost', 'Lost'])
  expect(texts(engine)).toEqual(['On the phone', 'Lost'])
})

test('of two equal messages the one that was swallowed goes out again', async () => {
  backend.connect()
  const engine = await open()
  const write = () => void engine.operations.sendMessage({ content: 'Yes', invokesAgent: false })
  write()
  // Between people equal words are two messages, so both go out, unlike the repeated question to
  // an agent.
  write()
  backend.rows = [stored(1, { content: 'Yes', timestamp: Date.now() })]
  backend.tell({ type: 'message', data: backend.rows[0] })
  backend.lose()
  backend.connect()
  await pass(3000)
  // Two sendings and one repeat. Two frames would mean that one stored "Yes" has confirmed both,
  // four that it has confirmed neither.
  expect(backend.received).toHaveLength(3)
})

test('a status that has named the wrong one of several messages costs none of them', async () => {
  backend.connect()
  const engine = await open()
  for (const content of ['First', 'Then']) void engine.operations.sendMessage({ content, invokesAgent: true })
  // Says which id was queued but not which words belong to it. It is the row of "Then", although
  // "First" has waited longer. A reading later shows the true pairs, and a wrong guess must not
  // cost either message.
  backend.tell({ type: 'message_status', message_id: uuid(2), status: 'queued' })
  backend.rows = ['First', 'Then'].map((content, place) =>
    stored(place + 1, { content, timestamp: Date.now() + place, status: 'queued' }),
  )
  backend.lose()
  backend.connect()
  await pass(3000)
  expect(texts(engine).filter(Boolean)).toEqual(['First', 'Then'])
  expect(backend.received).toHaveLength(2)
})

test('statuses in another order than the messages leave each of them there once', async () => {
  backend.connect()
  const engine = await open()
  // The last two have the same words, so text alone can't tell their rows apart.
  const written = ['First', 'Then', 'Then']
  for (const [place, content] of written.entries()) {
    const existingOptimisticId = `user-local-${place}`
    void engine.operations.sendMessage({ content, invokesAgent: true, existingOptimisticId })
    backend.rows.push(stored(place + 1, { content, timestamp: Date.now(), status: 'queued' }))
    await pass(1000)
  }
  // The ids come in the order 2, 1 and the messages then in the order 1, 2, 3. An id that was
  // given to the wrong row has to be moved when the words arrive.
  for (const id of [2, 1]) backend.tell({ type: 'message_status', message_id: uuid(id), status: 'queued' })
  for (const data of backend.rows) backend.tell({ type: 'message', data })
  expect(texts(engine).filter(Boolean)).toEqual(written)
  await pass(3000)
  expect(texts(engine).filter(Boolean)).toEqual(written)
})

test('a message that was corrected elsewhere to the words of one on its way stays itself', async () => {
  backend.connect()
  const engine = await open()
  void engine.operations.sendMessage({ content: 'Look', invokesAgent: false })
  const look = stored(1, { content: 'Look', timestamp: Date.now() })
  backend.tell({ type: 'message', data: look })
  void engine.operations.sendMessage({ content: 'Yes', invokesAgent: false })
  // Row 1 was "Look" and is now called like the message that is still on its way. Since its id is
  // known from the echo, it has to update its own row and may not confirm the new "Yes".
  backend.rows = [{ ...look, content: 'Yes' }]
  void engine.operations.reloadHistory('reconcile')
  await pass(1)
  expect(texts(engine)).toEqual(['Yes', 'Yes'])
})

test.each([
  ['has just gone out', false],
  ['waits for its files', true],
])(
  'somebody else’s message shows beside one of the user’s that %s, also when its status came first',
  async (_how, hasFiles) => {
    backend.connect()
    const engine = await open()
    const mine = { invokesAgent: true }
    // Shows a message whose files are still under way. `giveWay` takes that row back and is left
    // to the cleanup, so it stays for the whole test.
    if (hasFiles) onTestFinished(engine.operations.showAhead({ text: 'Mine', ...mine }).giveWay)
    else void engine.operations.sendMessage({ content: 'Mine', ...mine })
    const theirs = stored(1, { content: 'Theirs', sender_user_id: 'other', status: 'processing' })
    backend.rows = [theirs]
    // Names an id without a sender. The only message that waits is the user's, which makes it
    // tempting to give the id to that one; the frame after it shows that it is somebody else's.
    backend.tell({ type: 'message_status', message_id: uuid(1), status: 'processing' })
    backend.tell({ type: 'message', data: theirs })
    await pass(1000)
    expect(texts(engine).filter(Boolean)).toEqual(['Theirs', 'Mine'])
  },
)

test('what the user has written is not read again where the service names its sender in another form', async () => {
  const fetch = vi.spyOn(backend, 'fetch')
  backend.connect()
  const engine = await open()
  await pass(1000)
  fetch.mockClear()
  void engine.operations.sendMessage({ content: 'Hello', invokesAgent: true })
  backend.tell({ type: 'message_status', message_id: uuid(1), status: 'processing' })
  backend.tell({
    type: 'message',
    data: stored(1, { content: 'Hello', sender_user_id: 'other', status: 'processing' }),
  })
  await pass(2000)
  expect(fetch).not.toHaveBeenCalled()
})

test('a status that names the answer first leaves the user’s message its own name', async () => {
  backend.connect()
  const engine = await open()
  void engine.operations.sendMessage({ content: 'First', invokesAgent: true })
  // This is the id of the answer, though just the question waits for one. The echo then brings
  // uuid(1) for the question, and the name given too early must be free for the answer again.
  backend.tell({ type: 'message_status', message_id: uuid(2), status: 'processing' })
  backend.tell({ type: 'message', data: stored(1, { content: 'First' }) })
  backend.tellAgent('agent_message', { message_id: uuid(2), in_reply_to: uuid(1), content: 'Done.' })
  await pass(250)
  expect(texts(engine)).toEqual(['First', 'Done.'])
})

test('what the agent was seen doing stays when its stored answer tells less', async () => {
  backend.connect()
  const engine = await open()
  const call = { tool_call_id: 't', tool_name: 'read', tool_arguments: '{"path":"a.ts"}' }
  backend.tellAgent('agent_message', { message_id: uuid(77), content: 'I look.', delta: true })
  await pass(250)
  backend.tellAgent('agent_tool_call', { message_id: uuid(77), ...call, tool_status: 'running' })
  backend.tellAgent('agent_end', { message_id: uuid(77), content: 'Done.' })
  await pass(250)
  const steps = () =>
    engine
      .getSnapshot()
      .messages.at(-1)!
      .agentTrace!.map(({ type }) => type)
  const seen = steps()
  expect(seen).toContain('message')
  const tool_calls = [{ id: 't', function: { name: call.tool_name, arguments: call.tool_arguments } }]
  backend.rows = [stored(1), answerTo(1, 77, { content: 'Done.', tool_calls })]
  void engine.operations.reloadHistory('reconcile')
  await pass(10)
  expect(steps()).toEqual(seen)
})

test('nobody goes on asking for a conversation that was left and is gone', async () => {
  const fetch = vi.fn(() => Promise.reject(refusal))
  vi.spyOn(console, 'warn').mockReturnValue()
  const engine = await open()
  void engine.operations.sendMessage({ content: 'Hello', invokesAgent: true })
  engine.setOptions(engineOptions(backend, { history: { ...engineOptions(backend).history, fetch } }))
  engine.end()
  await pass(600_000)
  // A refusal with a status is final, so ten minutes bring no second request. The message itself
  // stays in the outbox and is not thrown away.
  expect(fetch).toHaveBeenCalledOnce()
  expect(outboxOf(SESSION, ME).all).toHaveLength(1)
})

test('what was typed offline is there again for whoever comes back, and still goes out once', async () => {
  const first = await open()
  void first.operations.sendMessage({ content: 'Hello', invokesAgent: true })
  first.end()
  const second = await open()
  expect(texts(second)).toEqual(['Hello'])
  backend.onMessage = ({ content }) =>
    void backend.rows.push(stored(Date.now(), { content, status: 'processing' }))
  backend.connect()
  await pass(3000)
  expect(backend.received).toHaveLength(1)
  expect(texts(second)).toEqual(['Hello', ''])
})

test('what had just gone out is known again among messages that come before the session', async () => {
  backend.connect()
  const first = await open()
  backend.onMessage = ({ content }) => void backend.rows.push(stored(Date.now(), { content, status: 'done' }))
  await first.operations.sendMessage({ content: 'Hello', invokesAgent: false })
  first.end()
  // Without a session the messages are read but nothing can be sent. The stored "Hello" and the
  // one that was just written must already be one row, and stay one when the session comes.
  const second = await open({ sessionId: null })
  expect(texts(second)).toEqual(['Hello'])
  second.setOptions(engineOptions(backend))
  expect(texts(second)).toEqual(['Hello'])
  backend.lose()
  backend.connect()
  await pass(3000)
  expect(backend.received).toHaveLength(1)
  expect(texts(second)).toEqual(['Hello'])
})

test('the same words written again are not taken for those that were said before', async () => {
  const history = { ...engineOptions(backend).history, cacheKey: 'said before' }
  // Said a minute before the new message, in the same words. The second engine finds this row in
  // the history and the new message in the outbox. It must show both and send the one that waits.
  backend.rows = [stored(Date.now() - 60_000, { content: 'Yes', status: 'done' })]
  const first = await open({ history })
  await first.operations.sendMessage({ content: 'Yes', invokesAgent: false })
  first.end()
  const second = await open({ history })
  expect(texts(second)).toEqual(['Yes', 'Yes'])
  backend.connect()
  await pass(3000)
  expect(backend.received).toHaveLength(1)
})

test('what was typed before the application was closed offline goes out in its next run', () => {
  const storage = stubStorage()
  const endFirst = stubLocks()
  const row = { id: 'user-local-1', message: 'Hello', isUser: true, timestamp: new Date(5) }
  const payload = { type: 'message', content: 'Hello', request_id: 'r' } as const
  openOutbox('key').add(row, payload)
  // The first page gives up its lock without having sent anything, as if it had been closed. The
  // next outbox may then take over what it finds in the storage.
  endFirst()
  const next = openOutbox('key')
  expect(next.all).toMatchObject([{ row, payload }])
  // The first call hands out the frame, the second finds it already on its way.
  expect([next.take(0, true), next.take(0, true)]).toEqual([[payload], []])
  const otherWindow = openOutbox('key')
  otherWindow.add({ ...row, id: 'user-local-2' }, payload)
  // Both windows write to the same storage. Deleting one entry must leave the other window's
  // alone, which a list that is written back as a whole would not.
  next.delete(row.id)
  expect(openOutbox('key').all.map(({ row }) => row.id)).toEqual(['user-local-2'])
  otherWindow.delete('user-local-2')
  // Nothing is left behind, not even an empty list.
  expect(Object.keys(storage)).toEqual([])
})

test.each([
  ['has arrived doesn’t go out', true],
  ['was lost goes out', false],
])('what a former version of the page has sent and %s again', async (_how, hasArrived) => {
  const storage = stubStorage()
  stubLocks()
  const now = Date.now()
  const timestamp = new Date(now - 60_000)
  const row = { id: 'user-local-1', message: 'Yes', isUser: true, timestamp, senderUserId: ME }
  const payload = { type: 'message', content: 'Yes', request_id: 'r' }
  // Sent once already, by a page that no longer exists. The entry does not say which rows had been
  // seen before it, so the times have to decide.
  const kept = { row, payload, owner: 'another page', times: 1 }
  storage[`${conversationDraftKey(ME, 'unsent', `former ${hasArrived}`)}:${row.id}`] = JSON.stringify(kept)
  // Equal words, but an hour old while the message was written a minute ago: this row can't be it.
  // The second row, one second younger than the message, can.
  backend.rows = [stored(1, { content: 'Yes', timestamp: now - 3_600_000 })]
  if (hasArrived) backend.rows.push(stored(2, { content: 'Yes', timestamp: now - 59_000 }))
  backend.connect()
  // The name of the session differs between the two cases, so they don't share an outbox.
  const engine = await open({ sessionId: `former ${hasArrived}` })
  await pass(30_000)
  expect(texts(engine)).toEqual(['Yes', 'Yes'])
  expect(backend.received).toMatchObject(hasArrived ? [] : [payload])
})

/** The locks of several pages. Answers how to end the one that has asked first of all. */
function stubLocks(): () => void {
  const queues = new Map<string, (() => Promise<void>)[]>()
  // Drops the holder that is done and lets the next one begin. When that one ends by itself, the
  // same happens again until the queue is empty.
  const goOn = (queue: (() => Promise<void>)[]): void => {
    queue.shift()
    void queue[0]?.().then(() => goOn(queue))
  }
  const request = (name: string, hold: () => Promise<void>) => {
    const queue = queues.get(name) ?? []
    queues.set(name, queue)
    // `push` answers the new length: 1 means that nobody held the lock, so the holder begins at
    // once. Later ones wait for `goOn`.
    if (queue.push(hold) === 1) void hold().then(() => goOn(queue))
    return new Promise(() => {})
  }
  vi.stubGlobal('navigator', { locks: { request } })
  // Moves on although the holder has not finished, as when a browser frees the locks of a closed
  // page. The queue is looked up at the call, so some outbox must have asked for a lock by then.
  return () => goOn([...queues.values()][0]!)
}

test.each([
  ['is gone', (end: () => void) => end()],
  ['shows another workspace', (_end: () => void, leave: () => void) => leave()],
])('what one window has written the others send only when it %s, and one of them alone', async (_, go) => {
  stubStorage()
  const endFirst = stubLocks()
  const row = { id: 'user-local-1', message: 'Hello', isUser: true, timestamp: new Date(5) }
  const payload = { type: 'message', content: 'Hello', request_id: 'r' } as const
  const first = new Outbox('key')
  // Answers how to stop attending. In the second case the window lives on but no longer shows this
  // conversation, and that has to free its messages just as well.
  const leave = first.attend(() => {})
  first.add(row, payload)
  first.take(0, true)
  const others = [openOutbox('key'), openOutbox('key')]
  const sendLost = () =>
    others.map((outbox) => {
      outbox.sendAgain(0, () => 0)
      return outbox.take(0, true)
    })
  expect(sendLost()).toEqual([[], []])
  go(endFirst, leave)
  await pass(0)
  const sent = [sendLost(), sendLost()]
  // Gathers the frames of each window over two rounds. The first window that waits gets the
  // message once and nothing in the second round, and the other one goes empty both times.
  expect([0, 1].map((window) => sent.flatMap((frames) => frames[window]!))).toEqual([[payload], []])
})

test('a message has arrived also where that of another window came first', async () => {
  backend.connect()
  const engine = await open()
  void engine.operations.sendMessage({ content: 'From here', invokesAgent: false })
  // `entries` numbers them 0 and 1. The first echo is by the same user, so it is only the words
  // that say it does not belong to the waiting message.
  for (const [id, content] of ['From there', 'From here'].entries())
    backend.tell({ type: 'message', data: stored(id, { content }) })
  await pass(1)
  expect(texts(engine)).toEqual(['From there', 'From here'])
  expect(outboxOf(SESSION, ME).all).toEqual([])
})

test('what a window has written that is gone goes out at once where the conversation is open', async () => {
  stubStorage()
  const endFirst = stubLocks()
  const row = { id: 'user-local-1', message: 'Hello', isUser: true, timestamp: new Date() }
  const payload = { type: 'message', content: 'Hello', request_id: 'r' } as const
  openOutbox(conversationDraftKey(ME, 'unsent', 'shared')).add(row, payload)
  backend.connect()
  const engine = await open({ sessionId: 'shared' })
  await pass(3000)
  // The message shows in this window too, but the window that wrote it still holds the lock and is
  // the one to send it.
  expect([texts(engine), backend.received]).toEqual([['Hello'], []])
  endFirst()
  await pass(1000)
  // This backend stores nothing, so the message would stay in the outbox after the test. The frame
  // that was received is checked after that.
  outboxOf('shared', ME).delete(row.id)
  expect(backend.received).toMatchObject([payload])
})

test('a message that was shown in other words is not sent again', async () => {
  backend.connect()
  const engine = await open()
  backend.isDeaf = false
  backend.onMessage = ({ content }) => void backend.rows.push(stored(Date.now(), { content, status: 'done' }))
  // What goes out and what is shown differ. The stored row bears the sent words, so it has to be
  // compared with `content`; against "See a" it would look like a stranger and the message would
  // go out again.
  await engine.operations.sendMessage({
    content: 'See <<file:a>>',
    displayContent: 'See a',
    invokesAgent: false,
  })
  backend.lose()
  backend.connect()
  await pass(3000)
  expect(backend.received).toHaveLength(1)
  expect(texts(engine)).toEqual(['See <<file:a>>'])
})

test('a message that nobody could take leaves no row that would swallow the next try', async () => {
  const engine = await open({ enabled: false })
  const hello = { content: 'Hello', invokesAgent: true }
  await engine.operations.sendMessage(hello)
  // The row of the message has gone and one that tells of the failure stands in its place. If the
  // message were left, the same words below would count as a repetition and be dropped.
  expect(texts(engine)).toEqual(['Failed to send message: No session id'])
  engine.setOptions(engineOptions(backend))
  backend.connect()
  await engine.operations.sendMessage(hello)
  await pass(10)
  expect(backend.received).toHaveLength(1)
})

test('an engine that turns to another conversation takes nothing along but what is to be sent there', async () => {
  backend.connect()
  const engine = await open()
  void engine.operations.sendMessage({ content: 'For the first', invokesAgent: true })
  // Changes the session and the load key together, as when a screen moves to another conversation
  // without being built anew.
  const turnTo = (loadKey: string) =>
    engine.setOptions(
      engineOptions(backend, { sessionId: loadKey, history: { ...engineOptions(backend).history, loadKey } }),
    )
  turnTo('second')
  // Both the message and the run belong to the first conversation. They must not appear under the
  // second.
  expect(engine.getSnapshot()).toMatchObject({ messages: [], isProcessing: false })
  const typed = {
    ...stored(1),
    id: 'user-local-1',
    message: 'For the third',
    isUser: true,
    timestamp: new Date(),
  }
  // A row with a local id, typed before the third conversation was there. It has no counterpart in
  // a history, so dropping it on the turn would lose it.
  engine.operations.setMessages(() => [{ ...typed, status: 'processing' }])
  turnTo('third')
  await pass(10)
  expect(texts(engine)).toEqual(['For the third'])
})

test('without a history the list stays as the screen has it', async () => {
  const history = { ...engineOptions(backend).history, enabled: false }
  const engine = await open({ history })
  engine.operations.setMessages(() => [{ id: 'a', message: 'Hi', isUser: false, timestamp: new Date() }])
  // Passing the options again must not count as a turn to another conversation, which would clear
  // the rows.
  engine.setOptions(engineOptions(backend, { history }))
  expect(texts(engine)).toEqual(['Hi'])
})

test('two conversations live side by side and share nothing', async () => {
  backend.connect()
  const one = await open()
  const other = await open({
    sessionId: 'discussion',
    workerId: 'discussion',
    history: { ...engineOptions(backend).history, loadKey: 'discussion' },
  })
  void one.operations.sendMessage({ content: 'Hello', invokesAgent: true })
  const data = { id: uuid(7), role: 'assistant', content: 'x'.repeat(500) }
  // The frame names its session, and that alone decides which engine takes it. Its 500 letters may
  // be typed out bit by bit, hence the two seconds.
  backend.tell({ type: 'message', session_id: 'discussion', data })
  // Ending one engine must not take the line away from the other.
  one.end()
  await pass(2000)
  expect(texts(other)).toEqual(['x'.repeat(500)])
  expect(other.getSnapshot().isProcessing).toBe(false)
  expect(texts(one)[0]).toBe('Hello')
})

test('a pasted record is a message like any other, and no word of the agent', async () => {
  backend.connect()
  backend.rows = [stored(1, { content: '{"type":"done"}' })]
  const engine = await open()
  const content = '{"type":"done","message_id":"x"}'
  backend.tell({ type: 'message', data: stored(2, { content, sender_user_id: 'other' }) })
  // Here the fields of the message lie beside the type and not under `data`. The text looks like a
  // record of the agent's progress, but a person has written it, so it must stay text.
  backend.tell({
    type: 'message',
    ...stored(3, { content: `ORVEL_PROGRESS:${content}`, sender_user_id: 'other' }),
  })
  await pass(300)
  expect(texts(engine)).toEqual(['{"type":"done"}', content, `ORVEL_PROGRESS:${content}`])
})

test('a held call is looked for twice, and told to the lists at once', async () => {
  backend.rows = [stored(1, { status: 'processing', timestamp: Date.now() })]
  backend.connect()
  const onPendingApprovalChange = vi.fn()
  const engine = await open({ onPendingApprovalChange })
  const call = {
    tool_call_id: 't',
    chat_message_id: uuid(2),
    status: 'waiting_approval',
    revision: 1,
    viewer_actions: ['allow'],
  }
  // Carries the id of the call and no record. The lists are told at once that somebody is asked,
  // without waiting for the record.
  backend.tell({ type: 'tool_call_updated', data: { tool_call_id: 't' } })
  expect(onPendingApprovalChange.mock.lastCall).toEqual(['thread', true])
  await pass(100)
  // The first look, within 100 ms, found nothing, as the record was not stored yet. The second one
  // has to come within the next 700.
  backend.toolCalls = [call]
  await pass(700)
  expect(engine.getSnapshot()).toMatchObject({ hasPendingToolInteraction: true, isStreaming: false })
  expect(onPendingApprovalChange.mock.lastCall).toEqual(['thread', true])

  // What is sent meanwhile waits, though the page could not know.
  void engine.operations.sendMessage({ content: 'And then?', invokesAgent: true })
  // The page has taken the message for one that starts the agent. The echo corrects that: it is
  // queued behind the held call, so nothing is processing and one message waits.
  backend.tell({
    type: 'message',
    data: stored(3, { content: 'And then?', status: 'queued', timestamp: Date.now() }),
  })
  expect(engine.getSnapshot()).toMatchObject({ isProcessing: false, queuedMessageCount: 1 })

  engine.operations.applyToolCallSnapshot({ ...call, status: 'executing', revision: 2, viewer_actions: [] })
  expect(engine.getSnapshot()).toMatchObject({ hasPendingToolInteraction: false, isStreaming: true })
})

test.each([
  { type: 'agent_step', name: 'read', arguments: null, tool_call_id: null },
  { type: 'agent_step', name: 4, tool_call_id: 5 },
  { type: 'message', content: { text: 'x' } },
  { type: 'plan_update', plan: null },
  { type: 'project_file_conflicts', conflicts: [null] },
  { type: 'agent_media', media: [null] },
  { type: 'turn_retried' },
])('a broken event costs nothing of what arrives with it: %j', async (event) => {
  backend.connect()
  const engine = await open()
  const say = (content: string) =>
    backend.tellAgent('agent_message', { message_id: uuid(2), content, delta: true })
  say('Hello')
  // The event's own fields come last, but none of the cases brings a `message_id`, so each of them
  // is aimed at the answer that is streaming.
  backend.tell({ message_id: uuid(2), ...event })
  say(' you')
  await pass(250)
  const { thinkingSteps = [], message } = engine.getSnapshot().messages[0]!
  // An event may close the text so far and move it to a thinking step. The steps and the message
  // are therefore joined, and the `s` flag lets the gap span line breaks.
  expect([...thinkingSteps, message].join('')).toMatch(/Hello.*you/s)
})

test('a broken record of a held call costs neither the other records nor the messages', async () => {
  vi.spyOn(console, 'warn').mockReturnValue()
  const held = { tool_call_id: 'c', kind: 'ask', chat_message_id: uuid(2) }
  const policyOf = (engine: ChatEngine) => engine.getSnapshot().messages.at(-1)?.toolDetails?.[0]?.policy
  backend.rows = [stored(1), answerTo(1, 2)]
  // One record is no object, one is empty, and the third is usable though it has no revision. Only
  // the third can leave a trace, and it has to.
  backend.toolCalls = [null, {}, { ...held, status: 'paused', arguments_canonical: {} }] as never
  backend.connect()
  const engine = await open()
  expect(texts(engine)).toEqual(['Message 1', 'Message 2'])
  expect(policyOf(engine)).toMatchObject({ status: 'paused' })

  // Decided, with an answer that holds no record; the backend counts no revisions.
  engine.operations.applyToolCallSnapshot({ ...policyOf(engine)!, status: 'executing', revision: NaN })
  engine.operations.applyToolCallSnapshot(undefined as never)
  backend.toolCalls = [{ ...held, status: 'completed' }]
  backend.tell({ type: 'tool_call_updated', data: { tool_call_id: 'c' } })
  await pass(1)
  expect(policyOf(engine)).toMatchObject({ status: 'completed' })
})

// In the first case the longer plan was seen here, with nothing done, and the stored one has one
// step done. In the second the seen plan is ahead. The number of completed steps decides, not the
// length or the place it comes from.
test.each([
  { seen: ['', '', ''], stored: ['completed', ''], shown: ['completed', ''] },
  { seen: ['completed', ''], stored: ['', ''], shown: ['completed', ''] },
])('whoever comes back finds the plan of which more is done: $seen, $stored', async (plans) => {
  const todo = (statuses: string[]) =>
    JSON.stringify({ todos: statuses.map((status) => ({ content: 'Do it', status })) })
  backend.rows = [stored(1, { status: 'processing' })]
  backend.connect()
  const before = await open()
  backend.tellAgent('agent_start', { message_id: uuid(2), in_reply_to: uuid(1) })
  backend.tellAgent('agent_tool_call', {
    message_id: uuid(2),
    tool_name: 'todo',
    tool_arguments: todo(plans.seen),
  })
  await pass(250)
  before.end()
  const call = { id: 'plan', function: { name: 'todo', arguments: todo(plans.stored) } }
  backend.rows.push(answerTo(1, 2, { content: '[pending]', status: 'processing', tool_calls: [call] }))
  const { messages } = (await open()).getSnapshot()
  expect(messages.at(-1)?.plan?.map(({ status }) => status)).toEqual(plans.shown)
})

test('a turn that ends without a word ends, and what the agent did stays', async () => {
  backend.connect()
  const engine = await open()
  void engine.operations.sendMessage({ content: 'Tidy up', invokesAgent: true })
  backend.tell({ type: 'message_status', message_id: uuid(1), status: 'processing' })
  const call = { message_id: uuid(2), tool_call_id: 't', tool_name: 'bash' }
  // Both frames bear the same call id, so they are one step that changes from running to
  // completed, not two steps.
  backend.tellAgent('agent_tool_call', { ...call, tool_status: 'running' })
  backend.tellAgent('agent_tool_call', { ...call, tool_status: 'completed' })
  backend.tellAgent('agent_end', { message_id: uuid(2) })
  // The stored answer is empty. The row must not vanish for that, since its trace is all that
  // shows what was done.
  backend.rows = [stored(1, { content: 'Tidy up' }), answerTo(1, 2, { content: '' })]
  backend.tell({ type: 'message_status', message_id: uuid(1), status: 'done' })
  await pass(1000)
  expect(engine.getSnapshot()).toMatchObject({ isProcessing: false, isStreaming: false })
  expect(engine.getSnapshot().messages.at(-1)).toMatchObject({
    status: 'done',
    agentTrace: [{ name: 'bash', status: 'completed' }],
  })
})

test('an answer that is quicker than the echo of its question leaves the question answered', async () => {
  backend.connect()
  const engine = await open()
  const ask = () => engine.operations.sendMessage({ content: 'Again?', invokesAgent: true })
  void ask()
  backend.tellAgent('agent_end', { message_id: uuid(2), content: 'Yes.' })
  await pass(250)
  const echo = { id: uuid(1), role: 'user', content: 'Again?', sender_user_id: ME, status: 'processing' }
  // Says processing, but the answer has already ended. The question has to stay done, or it would
  // wait for an end that has passed and swallow the same words when they are asked again.
  backend.tell({ type: 'message', data: echo })
  expect(shown(engine).map(({ status }) => status)).toEqual(['done', 'done'])
  void ask()
  expect(backend.received).toHaveLength(2)
})

test('a message that a page of the history holds twice shows once', async () => {
  backend.rows = [stored(1), answerTo(1, 2), stored(1), answerTo(1, 2)]
  backend.connect()
  expect(texts(await open())).toEqual(['Message 1', 'Message 2'])
})

test.each([
  ['named, and still typed out', { id: uuid(2) }, 50],
  ['unnamed, and still typed out', {}, 50],
  ['unnamed, and typed out', {}, 2000],
])('an answer told whole keeps its words when the next one begins: %s', async (_case, name, time) => {
  backend.connect()
  const engine = await open()
  // 599 letters, too many to be typed out within 50 ms. In the first two cases the next answer
  // therefore begins while this one is only partly on the screen.
  const content = 'Some words. '.repeat(50).trim()
  backend.tell({ type: 'message', data: { ...name, role: 'assistant', content } })
  await pass(time)
  // Begins another answer. The former one must then stand whole and no longer stream, also where
  // it has no id that would set it apart from the new one.
  backend.tellAgent('agent_start', { message_id: uuid(4) })
  await pass(2000)
  expect(shown(engine).map(({ message, isStreaming }) => [message, isStreaming])).toEqual([
    [content, false],
    ['', true],
  ])
})

test('an answer that is typed out and ends meanwhile stands whole from then on', async () => {
  backend.connect()
  const engine = await open()
  const content = 'x'.repeat(100)
  backend.tell({ type: 'message', data: { id: uuid(2), role: 'assistant', content } })
  await pass(50)
  expect(texts(engine)[0]!.length).toBeLessThan(100)
  backend.tell({ type: 'message_status', message_id: uuid(2), status: 'done', content })
  // Collects the length at each change after the end was told. If the typing went on, lengths
  // under 100 would be among them, even though the final text is right.
  const lengths = new Set<number>()
  engine.subscribe(() => lengths.add(texts(engine)[0]!.length))
  await pass(500)
  expect(texts(engine)).toEqual([content])
  expect([...lengths].filter((length) => length < 100)).toEqual([])
})

test('a page that was read before the agent had ended leaves no mark of a run', async () => {
  backend.rows = [stored(1, { status: 'processing', timestamp: Date.now() })]
  backend.connect()
  let isMarked = false
  const engine = await open({ onRunStart: () => (isMarked = true), onRunStop: () => (isMarked = false) })
  expect(isMarked).toBe(true)
  // Makes the reading slow, and the stored question keeps its status processing. The page thus
  // comes after the end with news from before it, and must not call `onRunStart` again.
  backend.latency = () => 500
  void engine.operations.reloadHistory('load')
  backend.tell({ type: 'message', data: answerTo(1, 2, { timestamp: Date.now() }) })
  backend.tell({ type: 'message_status', message_id: uuid(1), status: 'done' })
  expect(isMarked).toBe(false)
  await pass(600)
  expect([engine.getSnapshot().isProcessing, isMarked]).toEqual([false, false])
})

test('the lists learn from the stored records whether somebody is asked', async () => {
  backend.rows = [stored(1)]
  const call = { tool_call_id: 't', chat_message_id: uuid(2), revision: 1, viewer_actions: [] }
  const onPendingApprovalChange = vi.fn()
  // A record that waits tells `true` and a completed one `false`. The third conversation has no
  // records and tells nothing, as it could not know better than the lists.
  backend.toolCalls = [{ ...call, status: 'waiting_approval' }]
  await open({ onPendingApprovalChange })
  backend.toolCalls = [{ ...call, status: 'completed' }]
  await open({ onPendingApprovalChange })
  backend.toolCalls = []
  await open({ onPendingApprovalChange })
  expect(onPendingApprovalChange.mock.calls).toEqual([
    ['thread', true],
    ['thread', false],
  ])
})

test('files that a turn has written are told once it ends', async () => {
  backend.connect()
  const onFileWritten = vi.fn()
  await open({ onFileWritten, toolCallProjectId: 'P' })
  const write = (path: string, tool_status: string) =>
    backend.tellAgent('agent_tool_call', {
      message_id: uuid(2),
      tool_name: 'write',
      tool_arguments: JSON.stringify({ path }),
      tool_status,
    })
  // "/a.md" and "a.md" are the same file and are told once, without the slash. "b.md" was not
  // written, since its call failed.
  for (const [path, status] of [
    ['/a.md', 'completed'],
    ['a.md', 'completed'],
    ['b.md', 'error'],
  ] as const)
    write(path, status)
  await pass(300)
  expect(onFileWritten).not.toHaveBeenCalled()
  backend.tellAgent('agent_end', { message_id: uuid(2), content: 'Done.' })
  await pass(300)
  expect(onFileWritten.mock.calls).toEqual([['a.md', 'P']])
})

test('a turn that fails tells why, unless the user has stopped it', async () => {
  backend.connect()
  const engine = await open()
  const fail = (message_id: string) =>
    backend.tellAgent('agent_end', { message_id, success: false, error: 'The model is busy.' })
  const question = { id: uuid(1), role: 'user', content: 'Hello', sender_user_id: ME, status: 'processing' }
  backend.tell({ type: 'message', data: question })
  backend.tellAgent('agent_start', { message_id: uuid(2), in_reply_to: uuid(1) })
  await pass(250)
  vi.spyOn(messagesApi, 'stopRun').mockImplementation(async () => {
    // The failed end arrives while the request to stop is still under way. The user has caused it,
    // so it is no error, nor is the same frame after the request. That of another answer is.
    fail(uuid(2))
    return { message_id: uuid(1), assistant_message_id: uuid(2) }
  })
  await engine.operations.stopAgentRun()
  fail(uuid(2))
  expect(engine.getSnapshot().error).toBeNull()
  fail(uuid(3))
  expect(engine.getSnapshot().error).toBe('The model is busy.')
})

test("the user's own messages and reactions are known by each of the user's ids", async () => {
  // The store outlasts a test, so the user is taken out again before the checks, where a failure
  // would skip it.
  authState.setState({ dbUser: { id: ME, zitadel_user_id: 'z-1', email: 'yara@x.example', name: 'Yara' } })
  backend.connect()
  const engine = await open()
  for (const [index, sender_user_id] of ['z-1', 'yara@x.example'].entries()) {
    const content = `Hello ${index}`
    void engine.operations.sendMessage({ content, invokesAgent: false })
    // The user stands in the list of reactions under the same foreign id as in the message. Both
    // places must be turned into `ME`, or the user's own reaction would look like somebody else's.
    const reactions = [{ emoji: '👀', count: 2, user_ids: ['ann', sender_user_id] }]
    backend.tell({
      type: 'message',
      data: { id: uuid(index), role: 'user', content, sender_user_id, reactions },
    })
  }
  authState.setState({ dbUser: null })
  const { messages } = engine.getSnapshot()
  expect(messages.map(({ id, senderUserId }) => [id, senderUserId])).toEqual([
    [uuid(0), ME],
    [uuid(1), ME],
  ])
  expect(messages.map(({ reactions }) => reactions?.[0]?.user_ids)).toEqual([
    ['ann', ME],
    ['ann', ME],
  ])
})

describe('the history', () => {
  // The end is exclusive: page(5, 8) holds the messages 5, 6 and 7. Its `next_before` is "5", with
  // which the next older page is asked for.
  const page = (from: number, to: number) => ({
    ...toHistoryPage({
      messages: Array.from({ length: to - from }, (_, n) => stored(from + n)),
      has_more: from > 1,
      next_before: `${from}`,
    }),
  })
  const paged = (fetch: ChatEngineOptions['history']['fetch'], options: object = {}) =>
    open({ history: { ...engineOptions(backend).history, fetch, ...options } })
  // In rows made by `stored` the timestamp equals the number, so this gives the numbers in the
  // order shown.
  const ids = (engine: ChatEngine) =>
    engine.getSnapshot().messages.map(({ timestamp }) => timestamp.getTime())

  test('keeps older pages when the newest one is read again, and unchanged rows as they are', async () => {
    backend.connect()
    const engine = await paged(async ({ before }) => (before === '5' ? page(3, 5) : page(5, 8)))
    await engine.operations.loadOlderMessages()
    const before = engine.getSnapshot().messages
    expect(ids(engine)).toEqual([3, 4, 5, 6, 7])
    await engine.operations.reloadHistory('reconcile')
    // Compares the array itself, not its content. A reading that brings nothing new must leave it
    // untouched, so that nothing is drawn again.
    expect(engine.getSnapshot().messages).toBe(before)
    expect(engine.getSnapshot().hasOlderMessages).toBe(true)
  })

  test('keeps old answers and what was decided for them, also where the backend lists only what waits', async () => {
    backend.connect()
    const decided = { tool_call_id: 't', chat_message_id: uuid(4), status: 'denied', revision: 2 }
    let toolCalls = [decided] as never[]
    const rows = [stored(3), answerTo(3, 4), stored(5), answerTo(5, 6)]
    // The newest page brings a decision for message 4, which is on the older page. It has to be
    // kept until that message is loaded, as the older page lists no records.
    const engine = await paged(async ({ before }) => ({
      ...toHistoryPage({
        messages: before ? rows.slice(0, 2) : rows.slice(2),
        has_more: !before,
        next_before: '5',
      }),
      toolCalls: before ? [] : toolCalls,
    }))
    const told = () =>
      engine
        .getSnapshot()
        .messages.map(({ message, toolDetails }) => [message, toolDetails?.[0]?.policy?.status])
    await engine.operations.loadOlderMessages()
    const whole = [
      ['Message 3', undefined],
      ['Message 4', 'denied'],
      ['Message 5', undefined],
      ['Message 6', undefined],
    ]
    expect(told()).toEqual(whole)
    await engine.operations.reloadHistory('reconcile')
    expect(told()).toEqual(whole)
    // A backend that lists only what waits leaves out the call once it is decided. Its absence
    // must not erase the decision that is known.
    toolCalls = []
    await engine.operations.reloadHistory('reconcile')
    expect(told()).toEqual(whole)
  })

  test('says that an older page did not come, and asks no further where the backend stays', async () => {
    backend.connect()
    vi.spyOn(console, 'warn').mockReturnValue()
    const older = vi.fn(async () => page(3, 5))
    // The first try fails, the second brings 3 and 4, and the third brings the same page again
    // although that says there is more. Without a stop at that point the engine would ask for it
    // forever.
    older.mockRejectedValueOnce(refusal)
    const engine = await paged(async ({ before }) => (before ? older() : page(5, 8)))
    await engine.operations.loadOlderMessages()
    expect(engine.getSnapshot()).toMatchObject({ hasOlderFailed: true, hasOlderMessages: true })
    await engine.operations.loadOlderMessages()
    expect(engine.getSnapshot()).toMatchObject({ hasOlderFailed: false, hasOlderMessages: true })
    await engine.operations.loadOlderMessages()
    expect(engine.getSnapshot()).toMatchObject({ hasOlderFailed: false, hasOlderMessages: false })
    expect(ids(engine)).toEqual([3, 4, 5, 6, 7])
  })

  test('shows a correction that was made while the older messages were on their way', async () => {
    backend.connect()
    const rows = [stored(3), stored(4), stored(5)]
    const engine = await paged(async ({ before }) => {
      // Copied before the wait, so the older page still says "Message 3" when it arrives. The
      // correction is told for a row that is not on the screen yet and has to be applied later.
      const part = structuredClone(before ? rows.slice(0, 2) : rows.slice(2))
      await wait(before ? 50 : 0)
      return toHistoryPage({ messages: part, has_more: !before, next_before: '5' })
    })
    await pass(1)
    void engine.operations.loadOlderMessages()
    await pass(10)
    rows[0]!.content = 'Corrected'
    const edit = { message_id: uuid(3), content: 'Corrected', edited_at: '2026-05-05T12:00:00Z' }
    backend.tell({ type: 'message_edited', sender_user_id: 'b', ...edit })
    await pass(200)
    expect(texts(engine)).toEqual(['Corrected', 'Message 4', 'Message 5'])
  })

  test('takes nothing back for an answer that is older than what it shows', async () => {
    backend.connect()
    let isSlow = false
    const engine = await paged(async () => {
      // The answer is fixed when the reading begins. The first one holds "Old" and takes 500 ms;
      // the second begins later and is in at once. What began earlier must not replace it.
      const answer = toHistoryPage({ messages: structuredClone(backend.rows) })
      await wait(isSlow ? 500 : 0)
      return answer
    })
    backend.rows = [stored(1, { content: 'Old' })]
    isSlow = true
    void engine.operations.reloadHistory('reconcile')
    backend.rows = [stored(1, { content: 'New' })]
    isSlow = false
    void engine.operations.reloadHistory('reconcile')
    await pass(10)
    expect(texts(engine)).toEqual(['New'])
    await pass(600)
    expect(texts(engine)).toEqual(['New'])
  })

  test('doesn’t take a message that is still to be sent for one that was said before', async () => {
    backend.connect()
    backend.rows = [stored(1, { content: 'Here', timestamp: Date.now() })]
    const history = { ...engineOptions(backend).history, enabled: false }
    const engine = await open({ history })
    const id = 'user-local-1'
    // Only put into the list, not sent. When the history is switched on, the stored "Here" has the
    // same words and the same time, yet the two must stay apart.
    const row = { id, clientId: id, message: 'Here', timestamp: new Date(), isUser: true }
    engine.operations.setMessages((messages) => [...messages, row])
    engine.setOptions(engineOptions(backend))
    await pass(1000)
    expect(texts(engine)).toEqual(['Here', 'Here'])
  })

  test('forgets an answer about a conversation that has been left', async () => {
    backend.connect()
    let answer = () => {}
    const fetch = async ({ before }: { before?: string | null }) => {
      // Holds the older page until the test lets it go, which happens after the engine has turned
      // to another conversation.
      if (before) await new Promise<void>((resolve) => (answer = resolve))
      return before ? page(3, 5) : page(5, 8)
    }
    const engine = await paged(fetch)
    void engine.operations.loadOlderMessages()
    const { history } = engineOptions(backend)
    engine.setOptions(engineOptions(backend, { history: { ...history, loadKey: 'other' } }))
    // The loading ends with the turn and not with the answer. Otherwise the new conversation would
    // seem to load until the old request came back.
    expect(engine.getSnapshot().isLoadingOlderMessages).toBe(false)
    answer()
    await pass(1)
    expect(ids(engine)).toEqual([])
  })

  test('shows what is remembered, without the personal data on the disk, until it is refused', async () => {
    const saved = vi.spyOn(snapshots, 'saveChatSnapshot')
    backend.connect()
    const engine = await paged(async () => page(5, 8), { cacheKey: 'key' })
    engine.operations.setMessages((rows) =>
      rows.with(0, { ...rows[0]!, piiValues: { '<<email::1>>': 'a@b.example' } }),
    )
    // Two versions are saved: one for this run with the personal values, and one for the disk
    // without them.
    const [, whole, onDisk] = saved.mock.lastCall!
    expect(JSON.stringify(whole)).toContain('a@b.example')
    expect(JSON.stringify(onDisk)).not.toContain('a@b.example')
    engine.end()

    vi.spyOn(console, 'warn').mockReturnValue()
    let refuse = () => {}
    const again = await paged(() => new Promise((_resolve, reject) => (refuse = () => reject(refusal))), {
      cacheKey: 'key',
    })
    expect(ids(again)).toEqual([5, 6, 7])
    // The remembered rows are there before any answer, so no loading is shown. The 403 then takes
    // away both the rows and what was remembered, as the user may no longer see them.
    expect(again.getSnapshot().isLoadingHistory).toBe(false)
    refuse()
    await pass(1)
    expect(ids(again)).toEqual([])
    expect(snapshots.getCachedChatSnapshot('key')).toBeUndefined()
  })

  test('shows what is remembered above what is still to be sent', async () => {
    const first = await paged(async () => page(5, 8))
    // Taken before "Unsent" is written, so that message can reach the second engine through the
    // outbox alone.
    const remembered = { ...first.getSnapshot(), hasMore: false, nextBefore: null, savedAt: 1 }
    await first.operations.sendMessage({ content: 'Unsent', invokesAgent: false })
    first.end()
    // Comes from the disk after 5 ms, when the waiting message already shows. The older rows have
    // to be put above it, not below.
    vi.spyOn(snapshots, 'loadChatSnapshot').mockImplementation(() => wait(5).then(() => remembered as never))
    const again = await paged(() => new Promise(() => {}), { cacheKey: 'on disk' })
    await pass(10)
    expect(texts(again)).toEqual([...remembered.messages.map(({ message }) => message), 'Unsent'])
  })

  test('loses no message that somebody has changed before it was shown', async () => {
    const row = {
      id: uuid(1),
      role: 'user',
      content: 'Old',
      timestamp: 1,
      status: 'done',
      sender_user_id: 'b',
    }
    const answer = { id: uuid(2), role: 'assistant', content: 'Yes', timestamp: 2, in_reply_to: uuid(1) }
    backend.connect()
    backend.rows = [row, answer]
    // `open` lets just 1 ms go by, so the page is still on its way when it returns.
    backend.latency = () => 50
    const engine = await open()
    // Told while the page, which was read before, is on its way.
    backend.rows = [{ ...row, content: 'New' }, answer]
    const edit = {
      message_id: uuid(1),
      sender_user_id: 'b',
      content: 'New',
      edited_at: '2026-05-05T12:00:00Z',
    }
    backend.tell({ type: 'message_edited', ...edit })
    await pass(60)
    // The correction names a row that isn't there yet. The message has to appear in its old words
    // rather than not at all; a further reading then brings the new ones.
    expect(shown(engine).map(({ message }) => message)).toEqual(['Old', 'Yes'])
    await pass(1000)
    expect(shown(engine).map(({ message }) => message)).toEqual(['New', 'Yes'])
  })
})
