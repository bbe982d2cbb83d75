/**
 * A conversation over a bad connection: faults that somebody has met. `chance/conversations.test.ts` looks for those that
 * nobody has thought of.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { ServerError } from '@/core/api/errors'
import { socketRegistry } from '@/core/realtime/realtime-socket'
import { messagesApi } from '@/core/endpoints/messages'
import { wait as pause } from '@/core/wait'
import { ChatEngine } from './chat-engine'
import { outboxOf } from './outbox'
import { engineOptions, type Frame, PlayedBackend, type Row, SESSION } from './testing'
import { ME, uuid } from './message/testing'

/**
 * Moves the fake clock on and lets promises settle between the timers, so answers and retries
 * interleave as they would in real time.
 */
const pass = (milliseconds: number) => vi.advanceTimersByTimeAsync(milliseconds)

/** Stores what it is told, and answers a word whenever it is let. */
class PlayedAgent {
  /**
   * Counted up before use: the first stored row gets uuid(1), and later ids follow the order of
   * storing.
   */
  private lastId = 0
  /**
   * Made by the first `step` and never reset, so later steps go on with the same row.
   */
  private answer: Row | null = null

  constructor(private readonly backend: PlayedBackend) {
    // Request ids that were already taken. A frame that comes again under a known id adds no row,
    // so a repeated send can't show as a second message in tests with this agent.
    const seen = new Set<unknown>()
    backend.onMessage = ({ content, request_id }) => {
      if (seen.has(request_id)) return
      seen.add(request_id)
      this.say(String(content), ME, 'processing')
    }
    // Reads `answer` when it is called, so the snapshot holds the text up to that moment, and null
    // before the first step.
    backend.streamSnapshot = () => this.answer && { message_id: this.answer.id, content: this.answer.content }
  }

  /**
   * Stores without telling anybody. The spread comes last, so fields that are passed in win over
   * the generated id and timestamp. The returned object is the one in the list: `step` relies on
   * this to lengthen the stored answer.
   */
  private store(row: { role: string } & Frame): Row {
    const stored: Row = { id: uuid(++this.lastId), timestamp: Date.now(), ...row }
    this.backend.rows.push(stored)
    return stored
  }

  /**
   * Stores first and tells second, so a row is there to be read even when nobody hears of it. A
   * copy is told, which keeps later changes of the row out of a frame that was handed over before.
   */
  say(content: string, sender: string, status: string): Row {
    const row = this.store({ role: 'user', content, sender_user_id: sender, sender_name: sender, status })
    this.backend.tell({ type: 'message', data: { ...row } })
    return row
  }

  /**
   * Messages to the agent are stored as processing and nothing in this class ends that status. A
   * test that expects `false` here therefore proves that something has arrived.
   */
  get isIdle(): boolean {
    return !this.backend.rows.some(({ status }) => status === 'processing')
  }

  /**
   * The stored text grows before the word is told, so a snapshot is never behind the stream. After
   * two steps the row holds "word word ", while the second frame carries just "word ".
   */
  step(): void {
    const in_reply_to = this.backend.rows.findLast(({ role }) => role === 'user')?.id
    this.answer ??= this.store({ role: 'assistant', content: '', status: 'processing', in_reply_to })
    this.answer.content += 'word '
    const data = { message_id: this.answer.id, in_reply_to, content: 'word ', delta: true }
    this.backend.tellAgent('agent_message', data)
  }
}

let backend: PlayedBackend
/**
 * Kept so that the cleanup can end them even when a test fails halfway.
 */
const engines: ChatEngine[] = []
const open = () => {
  const engine = new ChatEngine(engineOptions(backend))
  engines.push(engine)
  engine.start()
  return engine
}

beforeEach(() => {
  vi.useFakeTimers()
  backend = new PlayedBackend()
  vi.spyOn(messagesApi, 'listThreadToolCalls').mockResolvedValue([])
})
afterEach(() => {
  // `splice(0)` hands over the engines and empties the list in one go, so the next test begins
  // with none. They end while the clock is still fake, since their timers were set on it.
  for (const engine of engines.splice(0)) engine.end()
  backend.lose()
  vi.useRealTimers()
  vi.restoreAllMocks()
})

// The line is already down when the message is written, so it can leave only after the second
// `connect`, by way of an engine that did not write it. The agent being busy shows that it was
// stored. The list of own rows shows that this happened once, as `toMatchObject` compares the
// lengths of arrays too.
test('a message that waited when the service ended the session goes out after the next sign-in', async () => {
  const agent = new PlayedAgent(backend)
  backend.connect()
  const before = open()
  await pass(1000)
  backend.lose()
  void before.operations.sendMessage({ content: 'Still here?', invokesAgent: true })
  await pass(1000)
  // Signed out, the page shows no conversation, and its socket is given up.
  for (const engine of engines.splice(0)) engine.end()
  socketRegistry.reset()
  await pass(1000)
  backend.connect()
  open()
  await pass(5000)
  expect(agent.isIdle).toBe(false)
  expect(backend.rows.filter(({ sender_user_id }) => sender_user_id === ME)).toMatchObject([
    { content: 'Still here?' },
  ])
})

test('what waits keeps no more of a long conversation than the names of what its writer has said there', async () => {
  const agent = new PlayedAgent(backend)
  backend.connect()
  const engine = open()
  await pass(1000)
  const own = agent.say('Morning', ME, 'done')
  for (let n = 0; n < 5; n++) agent.say(`News ${n}`, 'other', 'done')
  await pass(1000)
  backend.lose()
  void engine.operations.sendMessage({ content: 'Later', invokesAgent: false })
  await pass(1000)
  // Six rows are on the screen when the message is written, one of the user's and five of somebody
  // else's. The entry names just the user's own.
  expect(outboxOf(SESSION, ME).all.map(({ seen }) => seen)).toEqual([[own.id]])
})

// The second message is stored a second after the engine has started. With no latency the first
// page has been read by then and can't hold it; with 3000 ms the page is still under way. Both
// times it has to come by another reading, as it is told while the line is deaf.
test.each([
  ['after the first page', 0],
  ['while it was on its way', 3000],
])('what was said %s and before the session was confirmed shows, too', async (_when, latency) => {
  const agent = new PlayedAgent(backend)
  agent.say('Shown at once', 'other', 'done')
  backend.latency = () => latency
  backend.connect()
  backend.isDeaf = true
  const engine = open()
  await pass(1000)
  agent.say('Told to nobody', 'other', 'done')
  backend.isDeaf = false
  await pass(10_000)
  const shown = engine.getSnapshot().messages.map(({ message }) => message)
  expect(shown).toEqual(['Shown at once', 'Told to nobody'])
})

test('what a reading that failed would have shown comes with a later one', async () => {
  const agent = new PlayedAgent(backend)
  const fetch = vi.spyOn(backend, 'fetch')
  // Names `engine` before its declaration. That works because the first call comes after `open()`
  // has returned.
  const shown = () => engine.getSnapshot().messages.map(({ message }) => message)
  agent.say('Before', 'other', 'done')
  backend.connect()
  // Fails a single reading; the following ones go through to the backend again. It is set before
  // `open()`, so it meets the very first reading.
  fetch.mockRejectedValueOnce(new Error('Busy'))
  const engine = open()
  await pass(30_000)
  expect(shown()).toEqual(['Before'])
  backend.lose()
  agent.say('Told to nobody', 'other', 'done')
  fetch.mockRejectedValueOnce(new Error('Busy'))
  backend.connect()
  await pass(30_000)
  expect(shown()).toEqual(['Before', 'Told to nobody'])
})

test.each([
  ['', false, 1000],
  [' and its screen has gone', true, 1000],
  [', with the whole service, and its screen has gone', true, 10_000],
  [', while the last reading still fails', true, 42_000],
])('after a line that has died%s, what was written arrives in its order', async (_when, hasGone, away) => {
  const agent = new PlayedAgent(backend)
  const fetch = vi.spyOn(backend, 'fetch')
  backend.connect()
  const engine = open()
  await pass(1000)
  const write = (content: string) => engine.operations.sendMessage({ content, invokesAgent: true })
  backend.isDeaf = true
  void write('First')
  await pass(1000)
  backend.lose()
  // What is asked for until then fails when all is well again.
  if (away > 1000)
    fetch.mockImplementation(async () => {
      // A reading that began less than three seconds before the line returns still fails after it.
      // Restoring the spy changes later calls, not those that already wait here.
      await pause(3000)
      throw new Error('Away')
    })
  // "First" was written to a deaf line and may count as sent, whereas these two are written with
  // no line at all. The exact order at the end demands that "First" is made up for before they go.
  void write('Then')
  void write('Last')
  if (hasGone) engine.end()
  await pass(away)
  fetch.mockRestore()
  backend.connect()
  await pass(5000)
  expect(agent.isIdle).toBe(false)
  expect(backend.rows.map(({ content }) => content)).toEqual(['First', 'Then', 'Last'])
})

test('what a living line has swallowed goes out again, ever more rarely, until it arrives', async () => {
  const agent = new PlayedAgent(backend)
  // The agent's handler is put back later. It drops known request ids, so copies that arrive after
  // that leave one row.
  const { onMessage } = backend
  backend.connect()
  const engine = open()
  await pass(1000)
  backend.onMessage = () => {}
  void engine.operations.sendMessage({ content: 'First', invokesAgent: true })
  await pass(1000)
  expect(backend.received).toHaveLength(1)
  await pass(3_600_000)
  // An hour on a living line that stores nothing. A repeat each minute would make about sixty
  // frames, so fewer than eight means that the pauses have to grow.
  expect(backend.received.length).toBeLessThan(8)

  backend.onMessage = onMessage
  void engine.operations.sendMessage({ content: 'Then', invokesAgent: true })
  await pass(7_200_000)
  expect(agent.isIdle).toBe(false)
  // The set leaves the order open, since "Then" may arrive before the next try of "First". The
  // length below rules out copies.
  expect(new Set(backend.rows.map(({ content }) => content))).toEqual(new Set(['First', 'Then']))
  expect(backend.rows).toHaveLength(2)
})

test('what a service never stores holds up nothing for good, also when it is written twice', async () => {
  const agent = new PlayedAgent(backend)
  const { onMessage } = backend
  // "Lost" gets neither a row nor an echo; other frames reach the agent as usual.
  backend.onMessage = (frame) => frame.content !== 'Lost' && onMessage(frame)
  backend.connect()
  const engine = open()
  await pass(1000)
  for (const content of ['Lost', 'Lost', 'Then']) {
    void engine.operations.sendMessage({ content, invokesAgent: false })
    await pass(1000)
  }
  await pass(7_200_000)
  expect(agent.isIdle).toBe(false)
  expect(backend.rows.map(({ content }) => content)).toEqual(['Then'])
})

test('what may have arrived holds up nothing while the messages cannot be read, also when it is written twice', async () => {
  const agent = new PlayedAgent(backend)
  const fetch = vi.spyOn(backend, 'fetch')
  backend.connect()
  const engine = open()
  await pass(1000)
  const write = (content: string) => engine.operations.sendMessage({ content, invokesAgent: false })
  // From here on no reading can tell whether the first "Lost" was stored. "Then" must not wait for
  // that answer, though both copies of "Lost" do.
  fetch.mockRejectedValue(new ServerError({ message: 'Broken', status: 500, body: null, path: '' }))
  backend.isDeaf = true
  void write('Lost')
  await pass(1000)
  backend.lose()
  backend.connect()
  await pass(60_000)
  void write('Lost')
  void write('Then')
  await pass(60_000)
  expect(agent.isIdle).toBe(false)
  expect(backend.rows.map(({ content }) => content)).toEqual(['Then'])
  fetch.mockRestore()
  await pass(600_000)
  // Readings work again and show no "Lost", so both copies go out now, behind the message that has
  // overtaken them.
  expect(backend.rows.map(({ content }) => content)).toEqual(['Then', 'Lost', 'Lost'])
})

test('a service that stores what is written in words of its own gets few copies, and the text stays', async () => {
  // Each frame makes a row, and its words match nothing that was sent. Neither the echo nor a
  // reading can therefore confirm "/run" by its text, which invites endless repeats.
  backend.onMessage = () => {
    const id = uuid(backend.rows.length + 1)
    const row = { id, role: 'user', content: 'Ran a command', sender_user_id: ME, timestamp: Date.now() }
    backend.rows.push(row)
    backend.tell({ type: 'message', data: row })
  }
  const fetch = vi.spyOn(backend, 'fetch')
  backend.connect()
  const engine = open()
  const write = () => engine.operations.sendMessage({ content: '/run', invokesAgent: true })
  const unsent = () => engine.getSnapshot().messages.filter(({ message }) => message === '/run')
  await pass(1000)
  void write()
  // Ten broken lines, 200 seconds apart, are ten occasions to send again. Fewer than six copies
  // shows that a reconnect alone is not enough reason for another one.
  for (let line = 0; line < 10; line++) {
    await pass(200_000)
    backend.lose()
    backend.connect()
  }
  await pass(200_000)
  const copies = backend.received.length
  expect(copies).toBeLessThan(6)
  expect(unsent()).toHaveLength(1)
  engine.end()
  fetch.mockClear()
  await pass(200_000)
  // Once the screen has gone, an entry that was tried often enough must not keep the readings
  // going.
  expect(fetch).not.toHaveBeenCalled()
  engine.start()
  await pass(1000)

  void write()
  await pass(0)
  // Writing the same text anew is a new wish and goes out without a pause, whatever the count of
  // earlier copies. The outbox then holds one entry, not one for each writing.
  expect(backend.received).toHaveLength(copies + 1)
  expect(outboxOf(SESSION, ME).all).toHaveLength(1)
})

test('an app that is called like the user is not taken for them', async () => {
  backend.connect()
  const engine = open()
  await pass(1000)
  // Has a name but no sender id. A name alone must not make it a message of the user's, so the
  // sender stays undefined.
  const row = { id: uuid(1), role: 'user', content: 'Deployed', sender_name: 'Yara', timestamp: Date.now() }
  backend.rows.push(row)
  backend.tell({ type: 'message', data: row })
  await pass(2000)
  expect(engine.getSnapshot().messages.map(({ senderUserId }) => senderUserId)).toEqual([undefined])
})

test.each([
  ['late', 45_000, "It's  on: 1 < 2"],
  ['tidied', 0, 'It&#39;s on: 1 &lt; 2'],
])('what a service stores %s goes out once, though it knows no request ids', async (_how, delay, content) => {
  // This service stores a row for each frame and ignores its request id, so a needless repeat
  // would leave a second row. The late case answers with the same words after 45 seconds. The
  // tidied one answers at once, but with escaped signs and one space where two were written.
  backend.onMessage = () =>
    void setTimeout(() => {
      const id = uuid(backend.rows.length + 1)
      const row = {
        id,
        role: 'user',
        content,
        sender_user_id: ME,
        status: 'processing',
        timestamp: Date.now(),
      }
      backend.rows.push(row)
      backend.tell({ type: 'message', data: row })
    }, delay)
  backend.connect()
  const engine = open()
  await pass(1000)
  void engine.operations.sendMessage({ content: "It's  on: 1 < 2", invokesAgent: true })
  await pass(100_000)
  backend.lose()
  backend.connect()
  await pass(30_000)
  expect(backend.received).toHaveLength(1)
  expect(engine.getSnapshot().messages.filter(({ isUser }) => isUser)).toHaveLength(1)
})

test.each([
  ['in sight', false],
  ['closed', true],
])(
  'a message whose echo was lost with its page %s, and that was corrected since, has arrived',
  async (_how, isClosed) => {
    // The first frame is stored without an echo. Another frame stores nothing and has the known
    // row told again, so a repeated send does no harm here.
    backend.onMessage = ({ content }) => {
      // A service that knows the request tells again what has become of it.
      const [known] = backend.rows
      if (known) backend.tell({ type: 'message', data: known })
      else
        backend.rows.push({
          id: uuid(1),
          role: 'user',
          content,
          sender_user_id: ME,
          status: 'done',
          timestamp: Date.now(),
        })
    }
    backend.connect()
    let engine = open()
    await pass(1000)
    void engine.operations.sendMessage({ content: 'Helo', invokesAgent: false })
    await pass(1000)
    if (isClosed) engine.end()
    backend.lose()
    // The stored words no longer equal those that were sent, so comparing texts can't show that
    // "Helo" has arrived. The emptied outbox at the end proves that it was recognised all the
    // same.
    Object.assign(backend.rows[0]!, { content: 'Good morning', edited_at: new Date().toISOString() })
    await pass(1000)
    if (isClosed) engine = open()
    backend.connect()
    await pass(5000)
    expect(engine.getSnapshot().messages.map(({ message }) => message)).toEqual(['Good morning'])
    expect(outboxOf(SESSION, ME).all).toEqual([])
  },
)

test('whoever comes to a session that others have just left hears what was said in between', async () => {
  const agent = new PlayedAgent(backend)
  backend.connect()
  const before = open()
  await pass(1000)
  agent.say('Go on', 'other', 'processing')
  agent.step()
  await pass(1000)
  before.end()
  // This word is told between the two engines. The new one has to get it from the snapshot and
  // then add the third as a delta: "word word word" in the end.
  agent.step()
  const engine = open()
  await pass(1000)
  agent.step()
  await pass(1000)
  const said = String(backend.streamSnapshot()?.content).trim()
  // Guards the comparison below, which two empty texts would pass as well.
  expect(said).not.toBe('')
  expect(engine.getSnapshot().messages.at(-1)?.message.trim()).toBe(said)
})
