/**
 * A conversation over a bad connection: frames come late, twice, in halves, in another order or not at all, the socket
 * breaks, and people go on typing. Whatever happens, the page ends with what a fresh load shows.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { socketRegistry } from '@/core/realtime/realtime-socket'
import { messagesApi } from '@/core/endpoints/messages'
import { ChatEngine } from './chat-engine'
import { outboxOf } from './outbox'
import { engineOptions, type Frame, PlayedBackend, type Row, SESSION } from './testing'
import { ME, uuid } from './message/testing'

/** The same faults for the same number. */
function randomOf(seed: number) {
  let state = seed * 2_654_435_761 + 1
  const next = () => {
    state = (Math.imul(state ^ (state >>> 15), 0x2c1b3c6d) + 0x6d2b79f5) | 0
    return ((state ^ (state >>> 13)) >>> 0) / 2 ** 32
  }
  return {
    chance: (probability: number) => next() < probability,
    upTo: (limit: number) => Math.floor(next() * limit),
    of: <Item>(items: readonly Item[]): Item => items[Math.floor(next() * items.length)]!,
  }
}
type Random = ReturnType<typeof randomOf>

const pass = (milliseconds: number) => vi.advanceTimersByTimeAsync(milliseconds)

const WORDS = [
  'Sure',
  ', I',
  ' look',
  ' into',
  ' it',
  '.\n\n',
  'The',
  ' page',
  ' is',
  ' slow',
  ' `a`',
  '.',
  ' ',
]

/** Answers each message in its turn, one step whenever it is let. */
class PlayedAgent {
  private lastId = 0
  private steps: (() => void)[] = []
  private readonly seen = new Set<unknown>()

  constructor(
    private readonly backend: PlayedBackend,
    private readonly random: Random,
  ) {
    backend.onMessage = (frame) => this.take(frame)
  }

  private store(row: { role: string } & Frame): Row {
    const stored: Row = { id: uuid(++this.lastId), timestamp: Date.now(), ...row }
    this.backend.rows.push(stored)
    return stored
  }

  say(content: string, sender: string, status: string): Row {
    const row = this.store({ role: 'user', content, sender_user_id: sender, sender_name: sender, status })
    this.backend.tell({ type: 'message', data: { ...row } })
    return row
  }

  private take({ content, request_id }: Frame): void {
    if (this.seen.has(request_id)) return
    this.seen.add(request_id)
    const isBusy = this.backend.rows.some(({ status }) => status === 'processing' || status === 'queued')
    this.say(String(content), ME, isBusy ? 'queued' : 'processing')
  }

  private setStatus(row: Row, status: string): void {
    row.status = status
    this.backend.tell({ type: 'message_status', message_id: row.id, status, timestamp: Date.now() })
  }

  get isIdle(): boolean {
    return this.steps.length === 0 && !this.nextQuestion
  }

  private get nextQuestion(): Row | undefined {
    return this.backend.rows.find(({ role, status }) => role === 'user' && status !== 'done')
  }

  step(): void {
    const question = this.nextQuestion
    if (this.steps.length === 0 && question) this.steps = this.turnFor(question)
    this.steps.shift()?.()
  }

  private turnFor(question: Row): (() => void)[] {
    const { backend, random } = this
    let answer: Row
    let text = ''
    backend.streamSnapshot = () =>
      answer?.status === 'processing' ? { message_id: answer.id, content: text } : null
    const tell = (type: string, data: Frame = {}) =>
      backend.tellAgent(type, { message_id: answer.id, in_reply_to: question.id, ...data })
    const words = Array.from({ length: 3 + random.upTo(8) }, () => () => {
      const piece = random.of(WORDS)
      text += piece
      tell('agent_message', { content: piece, delta: true })
    })
    const tool = { tool_call_id: `call-${question.id}`, tool_name: 'read', tool_arguments: '{"path":"a.ts"}' }
    const tools = random.chance(0.5)
      ? [
          () => tell('agent_tool_call', { ...tool, tool_status: 'running' }),
          () => {
            tell('agent_tool_call', { ...tool, tool_status: 'completed', content: '12 lines' })
            text = ''
          },
        ]
      : []
    return [
      () => {
        this.setStatus(question, 'processing')
        answer = this.store({
          role: 'assistant',
          content: '[pending]',
          status: 'processing',
          in_reply_to: question.id,
        })
        tell('agent_start')
      },
      ...words.slice(0, 2),
      ...tools,
      ...words.slice(2),
      () => {
        answer.content = text.trim() || 'Done.'
        question.status = 'done'
        answer.status = 'done'
        tell('agent_end', { content: answer.content })
      },
      () => this.setStatus(question, 'done'),
      () => this.setStatus(answer, 'done'),
      () => backend.tell({ type: 'message', data: { ...answer } }),
    ]
  }
}

/** Delivers what the backend tells as badly as the random numbers want. */
function spoil(backend: PlayedBackend, random: Random): void {
  const late: string[] = []
  backend.deliver = (text) => {
    const now = random.chance(0.15) ? [] : [text]
    if (now.length === 0 && random.chance(0.8)) late.push(text)
    if (random.chance(0.1)) now.push(text)
    if (random.chance(0.05)) now.push(text.slice(0, random.upTo(text.length)))
    if (random.chance(0.05)) now.push(text.replace('"session"', '"another"'))
    if (random.chance(0.3)) now.push(...late.splice(0))
    for (const frame of now) socketRegistry.handleMessage(frame)
  }
}

const visible = (engine: ChatEngine) =>
  engine.getSnapshot().messages.map(({ id, message, isUser, status, isStreaming, in_reply_to }) => ({
    id,
    message: message.trim(),
    isUser,
    status,
    isStreaming: Boolean(isStreaming),
    in_reply_to,
  }))

let backend: PlayedBackend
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
  for (const engine of engines.splice(0)) engine.end()
  backend.lose()
  vi.useRealTimers()
  vi.restoreAllMocks()
})

test.each(Array.from({ length: 60 }, (_, seed) => seed))(
  'after the faults of number %i the page shows what a fresh load shows',
  async (seed) => {
    const random = randomOf(seed)
    const agent = new PlayedAgent(backend, random)
    backend.latency = () => random.upTo(600)
    if (random.chance(0.5)) agent.say('Earlier', 'other', 'done')
    backend.connect()
    const engine = open()
    if (random.chance(0.5)) await pass(random.upTo(700))
    spoil(backend, random)

    const typed: string[] = []
    /** Every moment at which a row stood twice, or a typed message wasn't there exactly once. */
    const wrongMoments: unknown[] = []
    engine.subscribe(() => {
      const { messages } = engine.getSnapshot()
      const texts = messages.filter(({ isUser }) => isUser).map(({ message }) => message)
      const isTwice = new Set(messages.map(({ id }) => id)).size < messages.length
      const isLost = typed.some((text) => texts.filter((other) => other === text).length !== 1)
      if (isTwice || isLost) wrongMoments.push(messages.map(({ id, message }) => [id, message]))
    })
    const type = () => {
      if (typed.length === 6) return
      typed.push(`Question ${typed.length + 1}`)
      void engine.operations.sendMessage({ content: typed.at(-1)!, invokesAgent: true })
    }
    for (let moment = 0; moment < 120; moment++) {
      if (random.chance(0.06)) type()
      if (random.chance(0.03)) agent.say(`News ${moment}`, 'other', 'done')
      if (random.chance(0.04)) {
        backend.isDeaf = random.chance(0.5)
        if (random.chance(0.5)) type()
        await pass(random.upTo(3000))
        backend.lose()
        if (random.chance(0.5)) agent.step()
        if (random.chance(0.3)) type()
        await pass(random.upTo(3000))
        backend.connect()
      }
      agent.step()
      await pass(random.upTo(200))
    }
    backend.deliver = (text) => socketRegistry.handleMessage(text)
    backend.lose()
    backend.connect()
    await pass(2000)
    while (!agent.isIdle) {
      agent.step()
      await pass(20)
    }
    await pass(2000)

    expect(wrongMoments).toEqual([])
    const fresh = open()
    await pass(1000)
    expect(visible(engine)).toEqual(visible(fresh))
    expect(engine.getSnapshot()).toMatchObject({ isProcessing: false, isStreaming: false })
    const asked = backend.rows.filter(({ sender_user_id }) => sender_user_id === ME)
    expect(asked.map(({ content }) => String(content)).toSorted()).toEqual(typed)
  },
)

test('a message that waited when the service ended the session goes out after the next sign-in', async () => {
  const agent = new PlayedAgent(backend, randomOf(1))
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

test.each([
  ['after the first page', 0],
  ['while it was on its way', 3000],
])('what was said %s and before the session was confirmed shows, too', async (_when, latency) => {
  const agent = new PlayedAgent(backend, randomOf(1))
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
  const agent = new PlayedAgent(backend, randomOf(1))
  const fetch = vi.spyOn(backend, 'fetch')
  const shown = () => engine.getSnapshot().messages.map(({ message }) => message)
  agent.say('Before', 'other', 'done')
  backend.connect()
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
  ['', false],
  [' and its screen has gone', true],
])('after a line that has died%s, what was written arrives in its order', async (_when, hasGone) => {
  const agent = new PlayedAgent(backend, randomOf(1))
  backend.connect()
  const engine = open()
  await pass(1000)
  const write = (content: string) => engine.operations.sendMessage({ content, invokesAgent: true })
  backend.isDeaf = true
  void write('First')
  await pass(1000)
  backend.lose()
  void write('Then')
  void write('Last')
  if (hasGone) engine.end()
  await pass(1000)
  backend.connect()
  await pass(5000)
  expect(agent.isIdle).toBe(false)
  expect(backend.rows.map(({ content }) => content)).toEqual(['First', 'Then', 'Last'])
})

test('what a living line has swallowed goes out again, but not for ever', async () => {
  const agent = new PlayedAgent(backend, randomOf(1))
  const { onMessage } = backend
  backend.connect()
  const engine = open()
  await pass(1000)
  backend.onMessage = () => {}
  void engine.operations.sendMessage({ content: 'First', invokesAgent: true })
  await pass(1000)
  expect(backend.received).toHaveLength(1)
  await pass(300_000)
  expect(backend.received).toHaveLength(2)

  void engine.operations.sendMessage({ content: 'Then', invokesAgent: true })
  await pass(1000)
  backend.onMessage = onMessage
  await pass(90_000)
  expect(agent.isIdle).toBe(false)
  expect(backend.rows).toMatchObject([{ content: 'Then' }])
})

test('a service that stores what is written in words of its own gets few copies, and the text stays', async () => {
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
  expect(fetch).not.toHaveBeenCalled()
  engine.start()
  await pass(1000)

  void write()
  await pass(0)
  expect(backend.received).toHaveLength(copies + 1)
  expect(outboxOf(SESSION, ME).all).toHaveLength(1)
})

test.each([
  ['late', 45_000, "It's  on: 1 < 2"],
  ['tidied', 0, 'It&#39;s on: 1 &lt; 2'],
])('what a service stores %s goes out once, though it knows no request ids', async (_how, delay, content) => {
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
  const agent = new PlayedAgent(backend, randomOf(1))
  backend.connect()
  const before = open()
  await pass(1000)
  agent.say('Go on', 'other', 'processing')
  agent.step()
  await pass(1000)
  before.end()
  agent.step()
  const engine = open()
  await pass(1000)
  agent.step()
  await pass(1000)
  const said = String(backend.streamSnapshot()?.content).trim()
  expect(said).not.toBe('')
  expect(engine.getSnapshot().messages.at(-1)?.message.trim()).toBe(said)
})
