import { Context, Deferred, Effect, Layer, Random, Stream, SubscriptionRef } from 'effect'
import { Atom } from 'effect/reactivity'
import { AuthToken } from '../api/auth-token'
import { ApiClient } from '../api/client'
import { atomRegistry } from '../atom-registry'
import { ApiConfig } from '../config'
import { Arrivals } from './arrivals'
import { SocketRegistry } from './socket-registry'

const OPENING_TIME = 15_000
const HEARTBEAT = 15_000
const LONGEST_SILENCE = 45_000
const SHORTEST_DELAY = 1500
const LONGEST_DELAY = 15_000
const FAILURES_BEFORE_QUESTION = 3

/** For whom the page wants to be connected. */
export interface SocketTarget {
  enabled: boolean
  companyId: string | null
}

/** `reconnectEpoch` rises with each connection after the first: what was shown before may have missed something. */
export const socketStatus = Atom.make({ connected: false, reconnectEpoch: 0 }).pipe(
  Atom.keepAlive,
  Atom.withLabel('socketStatus'),
)

/** Rises whenever a subscription may have been confirmed or lost. */
export const socketConfirmedVersion = Atom.make(0).pipe(
  Atom.keepAlive,
  Atom.withLabel('socketConfirmedVersion'),
)

/** The page's one registry, for all its connections. */
export const socketRegistry = new SocketRegistry({
  onConnectionChange: (connected, isReconnect) =>
    atomRegistry.update(socketStatus, (status) => {
      const reconnectEpoch = status.reconnectEpoch + (isReconnect ? 1 : 0)
      const isSame = status.connected === connected && status.reconnectEpoch === reconnectEpoch
      return isSame ? status : { connected, reconnectEpoch }
    }),
  onConfirmedChange: () => atomRegistry.update(socketConfirmedVersion, (version) => version + 1),
})

export class WebSocketConstructor extends Context.Reference<(url: string) => WebSocket>(
  'orvel/WebSocketConstructor',
  { defaultValue: () => (url) => new WebSocket(url) },
) {}

/** Milliseconds before the next attempt, after so many failures in a row; `random` lies in [0, 1). */
export const reconnectDelay = (failures: number, random: number): number =>
  Math.round(Math.min(SHORTEST_DELAY * 2 ** Math.max(0, failures - 1), LONGEST_DELAY) * (0.8 + 0.4 * random))

const acquireSocket = (url: string, registry: SocketRegistry) =>
  Effect.acquireRelease(
    Effect.flatMap(WebSocketConstructor, (open) => Effect.try(() => open(url))),
    (socket) =>
      Effect.sync(() => {
        socket.close()
        registry.detach(socket)
      }),
  )

const listen = <Type extends keyof WebSocketEventMap>(
  socket: WebSocket,
  type: Type,
  handler: (event: WebSocketEventMap[Type]) => void,
) =>
  Effect.acquireRelease(
    Effect.sync(() => socket.addEventListener(type, handler)),
    () => Effect.sync(() => socket.removeEventListener(type, handler)),
  )

/**
 * Ends when the server has been silent for too long. Only a ping without an answer tells of silence: the beats of
 * a hidden page may come a minute apart, and the machine may have slept.
 */
const watchHeartbeat = Effect.fnUntraced(function* (registry: SocketRegistry) {
  let signBeforePing = 0
  while (true) {
    yield* Effect.sleep(HEARTBEAT)
    // A clock that was set back must not hide the silence either.
    const silence = Math.abs(Date.now() - registry.lastPongAt)
    if (registry.lastPongAt === signBeforePing && silence > LONGEST_SILENCE) break
    signBeforePing = registry.lastPongAt
    registry.sendRaw({ type: 'ping' })
  }
  console.warn('[ChatWS] no pong within timeout; forcing reconnect')
})

/** One connection from its opening to its end; answers whether it had opened. */
const connectOnce = Effect.fnUntraced(function* (registry: SocketRegistry, companyId: string | null) {
  const token = yield* AuthToken.use((auth) => auth.get)
  const { wsBase } = yield* ApiConfig
  const query = new URLSearchParams({ token, ...(companyId && { company_id: companyId }) })
  const socket = yield* acquireSocket(`${wsBase}/ws?${query}`, registry)

  const arrivals = new Arrivals((text) => registry.handleMessage(text))
  const opened = yield* Deferred.make<boolean>()
  const closed = yield* Deferred.make<void>()
  yield* listen(socket, 'open', () => {
    registry.attach(socket, companyId)
    Deferred.doneUnsafe(opened, Effect.succeed(true))
  })
  yield* listen(socket, 'message', ({ data }) => {
    if (typeof data === 'string') arrivals.add(data)
  })
  yield* listen(socket, 'close', () => {
    arrivals.empty()
    Deferred.doneUnsafe(opened, Effect.succeed(false))
    Deferred.doneUnsafe(closed, Effect.void)
  })
  const isOpen = yield* Deferred.await(opened).pipe(
    Effect.timeoutOrElse({ duration: OPENING_TIME, orElse: () => Effect.succeed(false) }),
  )
  if (isOpen) yield* Effect.raceFirst(Deferred.await(closed), watchHeartbeat(registry))
  return isOpen
}, Effect.scoped)

/** A socket that is refused doesn't say why. Where the session has ended, any request finds out, and tells the page. */
const askForSession = Effect.ignore(
  ApiClient.use((client) => client.request({ path: '/auth/me', companyId: null })),
)

/** Keeps one workspace connected until it is interrupted. */
const stayConnected = Effect.fnUntraced(function* (registry: SocketRegistry, companyId: string | null) {
  let failures = 0
  while (true) {
    const hadOpened = yield* connectOnce(registry, companyId).pipe(Effect.orElseSucceed(() => false))
    failures = hadOpened ? 1 : failures + 1
    if (failures % FAILURES_BEFORE_QUESTION === 0) yield* Effect.forkChild(askForSession)
    yield* Effect.sleep(reconnectDelay(failures, yield* Random.next))
  }
})

/** Each new target ends the work for the one before it, which lets go of its socket first. */
export const runSocketConnection = (
  registry: SocketRegistry,
  target: SubscriptionRef.SubscriptionRef<SocketTarget>,
) =>
  SubscriptionRef.changes(target).pipe(
    Stream.changesWith((a, b) => a.enabled === b.enabled && a.companyId === b.companyId),
    Stream.switchMap(({ enabled, companyId }) =>
      Stream.fromEffect(enabled ? stayConnected(registry, companyId) : Effect.sync(() => registry.reset())),
    ),
    Stream.runDrain,
  )

export class RealtimeSocket extends Context.Service<
  RealtimeSocket,
  { readonly setTarget: (target: SocketTarget) => Effect.Effect<void>; readonly registry: SocketRegistry }
>()('orvel/RealtimeSocket') {}

export const RealtimeSocketLive = Layer.effect(
  RealtimeSocket,
  Effect.gen(function* () {
    const target = yield* SubscriptionRef.make<SocketTarget>({ enabled: false, companyId: null })
    yield* Effect.forkScoped(runSocketConnection(socketRegistry, target))
    return { setTarget: (next) => SubscriptionRef.set(target, next), registry: socketRegistry }
  }),
)
