/*
 * Runs the realtime connection against played servers and a fake clock, to check when it pings,
 * gives up, reconnects and replays subscriptions. `beforeEach` forks the connection with its
 * services replaced; a test then changes `target`, and each socket the connection opens lands in
 * `sockets`, where the test plays the server's part. Timers stand still unless fake time is
 * advanced, so a change of the target is followed by `settle`.
 */
import { Effect, Fiber, SubscriptionRef } from 'effect'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { AuthToken } from '../api/auth-token'
import { ApiClient } from '../api/client'
import { NoAuthToken } from '../api/errors'
import { ApiConfig } from '../config'
import {
  reconnectDelay,
  runSocketConnection,
  type SocketTarget,
  WebSocketConstructor,
} from './realtime-socket'
import { SocketRegistry } from './socket-registry'

const SECOND = 1000

/** A server's end of each connection that the page opened. */
class PlayedSocket extends EventTarget {
  /**
   * Numbered as in a browser's WebSocket: 0 connecting, 1 open, 3 closed.
   */
  readyState = 0
  closedAt = 0
  readonly openedAt = Date.now()
  readonly sent: string[] = []
  constructor(readonly url: string) {
    super()
  }
  send(text: string) {
    this.sent.push(text)
  }
  open() {
    this.readyState = 1
    this.dispatchEvent(new Event('open'))
  }
  receive(data: unknown) {
    this.dispatchEvent(Object.assign(new Event('message'), { data }))
  }
  close() {
    if (this.readyState > 1) return
    this.readyState = 3
    this.closedAt = Date.now()
    this.dispatchEvent(new Event('close'))
  }
}

const hooks = { onConnectionChange: vi.fn(), onConfirmedChange: vi.fn() }
let sockets: PlayedSocket[]
let registry: SocketRegistry
let token: string | undefined
let target: SubscriptionRef.SubscriptionRef<SocketTarget>
let connection: Fiber.Fiber<void>
/**
 * Never answers, so a connection that waited for this request would stand still.
 */
const ask = vi.fn<(request: object) => Effect.Effect<never>>(() => Effect.never)

const pass = (milliseconds: number) => vi.advanceTimersByTimeAsync(milliseconds)
/** Lets the fibers go on until they wait again. */
const settle = () => pass(1)
const setTarget = async (next: SocketTarget) => {
  Effect.runSync(SubscriptionRef.set(target, next))
  await settle()
}

beforeEach(async () => {
  vi.useFakeTimers()
  sockets = []
  // The `&` shows whether the token is encoded in the address.
  token = 'T&1'
  registry = new SocketRegistry(hooks)
  target = Effect.runSync(SubscriptionRef.make<SocketTarget>({ enabled: false, companyId: null }))
  connection = Effect.runFork(
    runSocketConnection(registry, target).pipe(
      Effect.provideService(AuthToken, {
        get: Effect.suspend(() => (token ? Effect.succeed(token) : Effect.fail(new NoAuthToken()))),
      }),
      Effect.provideService(ApiClient, { request: ask } as never),
      Effect.provideService(ApiConfig, { apiBase: '', wsBase: 'ws://orvel.test/api', decodeMode: 'strict' }),
      Effect.provideService(WebSocketConstructor, (url) => {
        sockets.push(new PlayedSocket(url))
        return sockets.at(-1) as unknown as WebSocket
      }),
    ),
  )
  await settle()
})

afterEach(async () => {
  // Only started here: the fiber may need fake time to end, so waiting for it before `settle`
  // could last forever.
  const ended = Effect.runPromise(Fiber.interrupt(connection))
  await settle()
  await ended
  vi.useRealTimers()
  vi.clearAllMocks()
})

test('a silent server is left after 45 to 60 s and tried again 1.2 to 1.8 s later, with all subscriptions', async () => {
  const warned = vi.spyOn(console, 'warn').mockReturnValue()
  registry.subscribe('chat', 'S', () => {})
  await setTarget({ enabled: true, companyId: 'W' })
  const [silent] = sockets as [PlayedSocket]
  expect(silent.url).toBe('ws://orvel.test/api/ws?token=T%261&company_id=W')
  silent.open()
  await pass(20 * SECOND)
  silent.receive('{"type":"pong"}')
  const lastSign = Date.now()

  // Room for the longest case: 60 s until the silence is noticed and 1.8 s until the next attempt.
  await pass(62 * SECOND)
  const [, next] = sockets as [PlayedSocket, PlayedSocket]
  expect(silent.closedAt - lastSign).toBeGreaterThan(45 * SECOND)
  expect(silent.closedAt - lastSign).toBeLessThanOrEqual(60 * SECOND)
  expect(next.openedAt - silent.closedAt).toBeGreaterThanOrEqual(1200)
  expect(next.openedAt - silent.closedAt).toBeLessThanOrEqual(1800)
  expect(warned).toHaveBeenCalledExactlyOnceWith('[ChatWS] no pong within timeout; forcing reconnect')
  next.open()
  // The subscription was made once, before there was any socket; the second one is told of it
  // without a new call.
  expect(next.sent).toEqual(['{"type":"subscribe","channel":"chat","session_id":"S"}'])
  warned.mockRestore()
})

test('a server that answers keeps its connection, also when the clock is set back', async () => {
  await setTarget({ enabled: true, companyId: null })
  const [socket] = sockets as [PlayedSocket]
  expect(socket.url).toBe('ws://orvel.test/api/ws?token=T%261')
  socket.open()
  // Eight beats make two minutes, twice the longest silence allowed, so only the answers keep this
  // connection.
  for (let beat = 0; beat < 8; beat++) {
    await pass(15 * SECOND)
    if (beat === 4) vi.setSystemTime(Date.now() - 3600 * SECOND)
    socket.receive('{"type":"pong"}')
  }
  expect(socket.sent).toEqual(Array(8).fill('{"type":"ping"}'))
  expect(sockets).toHaveLength(1)

  // Now the last pong lies an hour ahead of the clock. The silence still has to be noticed within
  // seconds, not after that hour: 32 s cover it and the wait before the next attempt.
  vi.setSystemTime(Date.now() - 3600 * SECOND)
  vi.spyOn(console, 'warn').mockReturnValueOnce()
  await pass(32 * SECOND)
  expect(sockets).toHaveLength(2)
})

test('a hidden page, whose beats come a minute apart, keeps a connection that answers', async () => {
  await setTarget({ enabled: true, companyId: null })
  const [socket] = sockets as [PlayedSocket]
  socket.open()
  for (let beat = 0; beat < 5; beat++) {
    // Moves the clock without firing timers: with the 15 s below, a timer due every 15 s sees 60 s
    // go by.
    vi.setSystemTime(Date.now() + 45 * SECOND)
    await pass(15 * SECOND)
    socket.receive('{"type":"pong"}')
  }
  expect([socket.sent.length, sockets.length]).toEqual([5, 1])
  vi.spyOn(console, 'warn').mockReturnValueOnce()
  for (let beat = 0; beat < 2; beat++) {
    vi.setSystemTime(Date.now() + 45 * SECOND)
    await pass(15 * SECOND)
  }
  await pass(2 * SECOND)
  expect(sockets).toHaveLength(2)
})

test('a new target closes the old socket first, and what that one still says is not heard', async () => {
  const listener = vi.fn()
  registry.subscribe('chat', 'S', listener)
  await setTarget({ enabled: true, companyId: 'W1' })
  await setTarget({ enabled: true, companyId: 'W1' })
  expect(sockets).toHaveLength(1)
  sockets[0]!.open()
  await setTarget({ enabled: true, companyId: 'W2' })
  expect(sockets.map(({ readyState }) => readyState)).toEqual([3, 0])
  sockets[0]!.receive('{"session_id":"S"}')
  expect(listener).not.toHaveBeenCalled()
  sockets[1]!.open()
  expect(registry.activeCompanyId).toBe('W2')

  registry.sendToSession('S', { text: 'for W2' })
  await setTarget({ enabled: false, companyId: null })
  expect([registry.connected, registry.activeCompanyId]).toEqual([false, null])
  // Far more than the longest wait between attempts, 18 s, so a retry left running would show.
  await pass(600 * SECOND)
  expect(sockets).toHaveLength(2)
})

test('an attempt that does not open within 15 s is given up, and without a token there is none', async () => {
  await setTarget({ enabled: true, companyId: 'W' })
  await pass(15 * SECOND)
  expect(sockets[0]!.readyState).toBe(3)
  token = undefined
  await pass(600 * SECOND)
  expect(sockets).toHaveLength(1)
  token = 'T2'
  // Without a token the waits have grown to their cap: 15 s and at most a fifth more makes 18 s.
  await pass(18 * SECOND)
  expect(sockets).toHaveLength(2)
})

test('refusals in a row have one request find out whether the session still holds, and go on meanwhile', async () => {
  await setTarget({ enabled: true, companyId: 'W' })
  // The random part at 1 gives the longest wait, such as 1.2 x 1500 = 1800 ms after one failure,
  // so the next attempt has begun by then.
  const fail = async (failures: number) => {
    sockets.at(-1)!.close()
    await pass(reconnectDelay(failures, 1))
  }
  sockets[0]!.open()
  for (const failures of [1, 2]) await fail(failures)
  expect(ask).not.toHaveBeenCalled()
  for (const failures of [3, 4]) await fail(failures)
  expect(ask).toHaveBeenCalledExactlyOnceWith({ path: '/auth/me', companyId: null })
  // The first socket and one for each of the four failures, while the request was still open.
  expect(sockets).toHaveLength(5)
})

// The wait doubles from 1500 ms: 3000, 6000, 12 000; the next would be 24 000 and is held at 15
// 000. The second argument spreads it from 0.8 to 1.2 times that.
test.each([
  [0, 1500],
  [1, 1500],
  [2, 3000],
  [3, 6000],
  [4, 12_000],
  [5, 15_000],
  [50, 15_000],
])('after %i failures in a row the next attempt waits about %i ms', (failures, delay) => {
  expect(reconnectDelay(failures, 0)).toBe(0.8 * delay)
  expect(reconnectDelay(failures, 0.5)).toBe(delay)
  expect(reconnectDelay(failures, 0.999_99)).toBeLessThanOrEqual(1.2 * delay)
})
