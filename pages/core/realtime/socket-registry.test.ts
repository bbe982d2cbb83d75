/*
 * Checks the routing of frames and the registry behind the one shared socket, without a network or
 * a server. A plain object plays the socket and records, already parsed, what the registry sends;
 * the server's side is played by passing text to `handleMessage`. Most expectations therefore
 * compare the whole list of sent frames, in which the subscribe frames come first. The retry and
 * unsubscribe delays run on fake timers, so a test has to move the clock itself. The hook spies
 * and the global desktop bridge are shared between tests and are put back after each one.
 */
import type { DesktopBridge } from '@host/bridge'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { type RealtimeFrame, routeFrameKeys } from './frame-routes'
import { SocketRegistry } from './socket-registry'

/**
 * `readyState` 1 is the value the registry takes for open. The object stays mutable, so a test can
 * let the socket die before the registry is told by `detach`. `sent` keeps growing after this
 * returns.
 */
function connect(registry: SocketRegistry, companyId: string | null = 'W') {
  const sent: unknown[] = []
  const socket = { readyState: 1, send: (text: string) => void sent.push(JSON.parse(text)) }
  registry.attach(socket as never, companyId)
  return { socket: socket as typeof socket & WebSocket, sent }
}

const hooks = { onConnectionChange: vi.fn(), onConfirmedChange: vi.fn() }
const newRegistry = () => new SocketRegistry(hooks)
const subscribed = (key: string) => JSON.stringify({ type: 'subscribed', channel: 'chat', session_id: key })

// The registry looks up `setTimeout` when it starts a timer, so the fake one must be in place
// before a test subscribes to anything.
beforeEach(() => {
  vi.useFakeTimers()
})
// `hooks` is one object for all registries made here: without the clearing, a later test would
// also count the connection changes of earlier ones.
afterEach(() => {
  vi.useRealTimers()
  vi.clearAllMocks()
  globalThis.desktopBridge = undefined
})

// The order of the keys counts, because `toEqual` compares arrays position by position. A frame
// without a usable channel falls to `chat`, and a project id that is no string, such as 7, leaves
// the key empty, which stands for the whole workspace.
test.each<[string, RealtimeFrame, string[]]>([
  ['its own session', { session_id: 'S' }, ['chat:S']],
  ['the chat session before the session', { chat_session_id: 'C', session_id: 'S' }, ['chat:C']],
  ['the session of its data', { data: { session_id: 'D' } }, ['chat:D']],
  [
    'a subagent and who started it',
    { session_id: 'P', data: { session_id: 'D', parent_session_id: 'P' } },
    ['chat:P', 'chat:D'],
  ],
  [
    'the parent first when only the data names sessions',
    { data: { session_id: 'D', parent_session_id: 'P' } },
    ['chat:P', 'chat:D'],
  ],
  [
    'three sessions',
    { channel: 'chat', session_id: 'S', data: { session_id: 'D', parent_session_id: 'P' } },
    ['chat:S', 'chat:P', 'chat:D'],
  ],
  ['a project', { channel: 'company', project_id: 'P', session_id: 'S' }, ['company:P']],
  ['the whole workspace', { channel: 'company', project_id: 7 }, ['company:']],
  ['the workspace by its type', { type: 'thread_read', project_id: 'P' }, ['company:P']],
  ['the user', { channel: 'user' }, ['user:global']],
  ['another channel', { channel: 'canvas', session_id: 'a/b:../c' }, ['canvas:a/b:../c']],
  ['nobody in particular', { type: 'toast', data: 'half' }, ['chat:']],
])('a frame is routed to %s', (_case, frame, keys) => {
  expect(routeFrameKeys(frame)).toEqual(keys)
})

describe('subscriptions', () => {
  test('are asked for once, kept for a view that comes back at once and given up 200 ms after the last one', () => {
    const registry = newRegistry()
    const { sent } = connect(registry)
    const removeFirst = registry.subscribe('chat', 'S', () => {})
    const removeSecond = registry.subscribe('chat', 'S', () => {})
    expect(sent).toEqual([{ type: 'subscribe', channel: 'chat', session_id: 'S' }])

    // Only a confirmed key gets a delayed unsubscribe; without this answer the last view would
    // leave without a frame being sent.
    registry.handleMessage(subscribed('S'))
    removeFirst()
    removeSecond()
    // One millisecond short of the 200: the third view cancels the running timer, so the 1000 ms
    // that follow send nothing. The first retry, due 5000 ms after the request, isn't reached in
    // this test either.
    vi.advanceTimersByTime(199)
    const removeThird = registry.subscribe('chat', 'S', () => {})
    vi.advanceTimersByTime(1000)
    expect(sent).toHaveLength(1)
    expect(registry.isConfirmed('chat', 'S')).toBe(true)

    removeThird()
    vi.advanceTimersByTime(200)
    expect(sent.slice(1)).toEqual([{ type: 'unsubscribe', channel: 'chat', session_id: 'S' }])
    expect(registry.isConfirmed('chat', 'S')).toBe(false)
  })

  test('are renewed on every connection, and a stale socket can end none', () => {
    const registry = newRegistry()
    // Subscribed before there is a socket, so nothing goes out yet; `attach` asks for both keys on
    // each connection.
    registry.subscribe('company', '', () => {})
    registry.subscribe('company', 'P', () => {})
    const first = connect(registry)
    const second = connect(registry, null)
    // The empty key is sent without a `project_id`, which is how the whole workspace is asked for.
    const frames = [
      { type: 'subscribe', channel: 'company' },
      { type: 'subscribe', channel: 'company', project_id: 'P' },
    ]
    expect([first.sent, second.sent]).toEqual([frames, frames])

    // The registry already holds the second socket, so letting go of the first adds no call to the
    // list checked below.
    registry.detach(first.socket)
    expect(registry.connected).toBe(true)
    registry.detach(second.socket)
    expect(registry.connected).toBe(false)
    expect(hooks.onConnectionChange.mock.calls).toEqual([
      [true, false],
      [true, true],
      [false, false],
    ])
  })

  test('that an error leaves unconfirmed can be asked for again', () => {
    const registry = newRegistry()
    const listener = vi.fn()
    const other = vi.fn()
    const { sent } = connect(registry)
    registry.subscribe('chat', 'S', listener)
    registry.subscribe('company', '', other)
    // An error that names no channel counts as one for `chat`, so the listener of `company` must
    // not hear of it.
    registry.handleMessage('{"type":"error","message":"no"}')
    expect(listener).toHaveBeenCalledOnce()
    expect(other).not.toHaveBeenCalled()

    // Only the first of these two sends a frame, since the other key has no listener. With the
    // original request that makes two for `chat`.
    registry.ensureSubscribed('chat', 'S')
    registry.ensureSubscribed('chat', 'nobody listens')
    expect(sent.filter((frame) => (frame as { channel: string }).channel === 'chat')).toHaveLength(2)
  })
})

describe('frames of a session', () => {
  test('wait for its confirmation, the newest 50, and go out before anybody hears of it', () => {
    const registry = newRegistry()
    const { sent } = connect(registry)
    let sentBefore = 0
    registry.subscribe('chat', 'S', () => {
      // The listener is called after the queue was flushed: one subscribe frame and 50 payloads
      // make the 51 expected below. What it sends itself goes straight out, behind them.
      sentBefore = sent.length
      registry.sendToSession('S', { text: 'last' })
    })
    // These are 51 payloads, 0 to 50, for a queue of 50: adding 50 pushes out 0, so 1 to 50
    // remain. The registry writes its own `session_id` over the wrong one.
    for (let n = 0; n <= 50; n++) registry.sendToSession('S', { text: n, session_id: 'wrong' })
    registry.handleMessage(subscribed('S'))

    const payloads = sent.slice(1) as { text: unknown; session_id: string }[]
    expect(sentBefore).toBe(51)
    expect(payloads.map(({ text }) => text)).toEqual(
      [...Array(50).keys()].map((n) => n + 1).concat('last' as never),
    )
    expect(new Set(payloads.map(({ session_id }) => session_id))).toEqual(new Set(['S']))
  })

  test('survive a socket that dies, but not a reset', () => {
    const registry = newRegistry()
    registry.subscribe('chat', 'S', () => {})
    const dying = connect(registry)
    registry.handleMessage(subscribed('S'))
    // The socket is closed but not yet detached. The session still counts as confirmed, so only
    // the check of `readyState` sends the payload to the queue instead of into a dead socket.
    dying.socket.readyState = 3 as never
    registry.sendToSession('S', { text: 'kept' })
    registry.detach(dying.socket)
    expect(dying.sent).toHaveLength(1)

    const next = connect(registry)
    registry.handleMessage(subscribed('S'))
    // Index 0 is the renewed subscribe frame; the kept payload follows once the session is
    // confirmed on the new connection.
    expect(next.sent[1]).toEqual({ text: 'kept', session_id: 'S' })

    registry.detach(next.socket)
    registry.sendToSession('S', { text: 'dropped' })
    // Empties the queue but leaves the listeners, which is why the last connection still asks for
    // `S` and sends nothing else.
    registry.reset()
    const last = connect(registry)
    registry.handleMessage(subscribed('S'))
    expect(last.sent).toEqual([{ type: 'subscribe', channel: 'chat', session_id: 'S' }])
  })
})

describe('an incoming frame', () => {
  test('reaches each listener once, whatever another one does', () => {
    const registry = newRegistry()
    const logged = vi.spyOn(console, 'error').mockReturnValue()
    const listener = vi.fn()
    registry.subscribe('chat', 'P', () => {
      throw new Error('broken screen')
    })
    registry.subscribe('chat', 'P', listener)
    // The same function listens under both keys the frame is routed to. The registry gathers
    // listeners in a set before calling them, so it is called once, even after the first listener
    // has thrown.
    registry.subscribe('chat', 'D', listener)
    const frame = { session_id: 'P', data: { session_id: 'D', parent_session_id: 'P' } }
    registry.handleMessage(JSON.stringify(frame))
    expect(listener.mock.calls).toEqual([[JSON.stringify(frame), frame]])
    expect(logged).toHaveBeenCalledWith('[ChatWS] subscriber error:', new Error('broken screen'))
    logged.mockRestore()
  })

  // `null`, `[]` and `7` are valid JSON but no records. The listener sits on the empty `chat` key,
  // where a frame without channel and session would arrive if one of them got through.
  test.each(['{"type":"mess', '', 'null', '[]', '7'])('that is damaged is ignored: %s', (text) => {
    const registry = newRegistry()
    const listener = vi.fn()
    registry.subscribe('chat', '', listener)
    registry.handleMessage(text)
    expect(listener).not.toHaveBeenCalled()
  })

  test('for the local agent goes to the host, unless it is on the user channel', () => {
    const bridge = { agentPing: vi.fn(), agentStopSession: vi.fn() }
    const registry = newRegistry()
    const onUserEvent = vi.fn()
    registry.subscribeUserEvents(onUserEvent)
    connect(registry, 'W')
    const ping = (fields: object) => registry.handleMessage(JSON.stringify({ type: 'agent_ping', ...fields }))
    // There is no bridge yet, so this ping is dropped and is missing from the calls expected
    // below.
    ping({ session_id: 'in a browser' })

    globalThis.desktopBridge = bridge as unknown as DesktopBridge
    // Without a `company_id` the workspace of the connection, `W`, is used; the next ping names
    // its own. The third lacks a session and goes nowhere. The fourth reaches the user listener
    // instead, because the channel is looked at before the type.
    ping({ session_id: 'S' })
    ping({ session_id: 'S', company_id: 'W2' })
    ping({ company_id: 'W2' })
    ping({ session_id: 'S', channel: 'user' })
    registry.handleMessage('{"type":"agent_stop","session_id":"S"}')
    expect(bridge.agentPing.mock.calls).toEqual([
      ['W', 'S'],
      ['W2', 'S'],
    ])
    expect(bridge.agentStopSession.mock.calls).toEqual([['W', 'S']])
    expect(onUserEvent).toHaveBeenCalledOnce()
  })
})
