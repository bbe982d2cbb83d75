import { mainWindowBridge } from '../desktop/bridge'
import { parseJsonRecord, withFewMarks } from '../json-record'
import { channelKey, primaryFrameKey, type RealtimeFrame, routeFrameKeys } from './frame-routes'

export type RealtimeListener = (text: string, frame: RealtimeFrame) => void

/** What the registry needs of a socket. */
export type RegistrySocket = Pick<WebSocket, 'readyState' | 'send'>

interface SocketRegistryHooks {
  onConnectionChange: (connected: boolean, isReconnect: boolean) => void
  /** The set of confirmed subscriptions may have changed. */
  onConfirmedChange: () => void
  now?: () => number
  setTimer?: (callback: () => void, milliseconds: number) => unknown
  clearTimer?: (timer: unknown) => void
}

interface Subscription {
  channel: string
  key: string
  /** Replaced at each change, so a frame goes to those who listened when it came. */
  listeners: readonly RealtimeListener[]
}

const OPEN = 1
const UNSUBSCRIBE_DELAY = 200
const FIRST_PAUSE = 5000
const MOST_QUEUED = 50

export const subscriptionFrame = (type: 'subscribe' | 'unsubscribe', channel: string, key: string) => {
  if (key === '') return { type, channel }
  return channel === 'company' ? { type, channel, project_id: key } : { type, channel, session_id: key }
}

/**
 * Stands between the page's one realtime socket and the many listeners that share it. It outlives connections:
 * listeners and the frames queued for a chat session survive a lost one.
 */
export class SocketRegistry {
  /** When the server last gave a sign of life, by the wall clock. */
  lastPongAt = 0
  private ws: RegistrySocket | undefined
  private companyId: string | null = null
  private hasConnected = false
  private readonly subscribers = new Map<string, Subscription>()
  private readonly userHandlers = new Set<RealtimeListener>()
  private readonly pendingOutbound = new Map<string, object[]>()
  // What the server was asked for and what it confirmed on the present connection.
  private readonly pendingSubscribe = new Set<string>()
  private readonly serverSubscribed = new Set<string>()
  private readonly unsubscribeTimers = new Map<string, unknown>()
  private readonly nextAskings = new Map<string, unknown>()
  private readonly hooks: Required<SocketRegistryHooks>

  constructor(hooks: SocketRegistryHooks) {
    this.hooks = {
      now: Date.now,
      setTimer: (callback, milliseconds) => setTimeout(callback, milliseconds),
      clearTimer: (timer) => clearTimeout(timer as number),
      ...hooks,
    }
  }

  get connected(): boolean {
    return this.ws?.readyState === OPEN
  }

  get activeCompanyId(): string | null {
    return this.companyId
  }

  attach(socket: RegistrySocket, companyId: string | null): void {
    const isReconnect = this.hasConnected
    this.ws = socket
    this.companyId = companyId
    this.lastPongAt = this.hooks.now()
    this.hasConnected = true
    this.serverSubscribed.clear()
    this.pendingSubscribe.clear()
    this.hooks.onConnectionChange(true, isReconnect)
    for (const { channel, key } of this.subscribers.values()) this.sendSubscribe(channel, key)
    this.hooks.onConfirmedChange()
  }

  /** A socket that another one has replaced changes nothing any more. */
  detach(socket: RegistrySocket): void {
    if (socket === this.ws) this.disconnect()
  }

  /** Forgets the connection for good: what was queued was meant for it. */
  reset(): void {
    this.companyId = null
    this.pendingOutbound.clear()
    this.disconnect()
  }

  private disconnect(): void {
    this.ws = undefined
    for (const timer of this.unsubscribeTimers.values()) this.hooks.clearTimer(timer)
    this.unsubscribeTimers.clear()
    this.serverSubscribed.clear()
    this.pendingSubscribe.clear()
    this.hooks.onConfirmedChange()
    this.hooks.onConnectionChange(false, false)
  }

  /** Answers the function that removes the listener. */
  subscribe(channel: string, key: string, listener: RealtimeListener): () => void {
    const id = channelKey(channel, key)
    const subscription = this.subscribers.get(id) ?? { channel, key, listeners: [] }
    this.subscribers.set(id, subscription)
    subscription.listeners = [...new Set([...subscription.listeners, listener])]
    if (subscription.listeners.length === 1) {
      this.cancelUnsubscribe(id)
      if (!this.pendingSubscribe.has(id)) this.sendSubscribe(channel, key)
    }
    return () => {
      if (!subscription.listeners.includes(listener)) return
      subscription.listeners = subscription.listeners.filter((other) => other !== listener)
      if (subscription.listeners.length === 0) this.leave(subscription)
    }
  }

  private leave(subscription: Subscription): void {
    const { channel, key } = subscription
    const id = channelKey(channel, key)
    this.subscribers.delete(id)
    this.pendingSubscribe.delete(id)
    if (channel === 'chat') this.pendingOutbound.delete(key)
    if (this.serverSubscribed.has(id)) this.scheduleUnsubscribe(channel, key)
  }

  subscribeUserEvents(listener: RealtimeListener): () => void {
    this.userHandlers.add(listener)
    return () => void this.userHandlers.delete(listener)
  }

  isConfirmed(channel: string, key: string): boolean {
    return this.serverSubscribed.has(channelKey(channel, key))
  }

  /** Asks the server again for a key that has listeners and stands unconfirmed. */
  ensureSubscribed(channel: string, key: string): void {
    if (this.subscribers.has(channelKey(channel, key))) this.sendSubscribe(channel, key)
  }

  /** Sends now, or as soon as the server has confirmed the session; of what waits, the newest 50 are kept. */
  sendToSession(sessionId: string, payload: object): void {
    if (this.connected && this.isConfirmed('chat', sessionId)) {
      this.sendRaw({ ...payload, session_id: sessionId })
      return
    }
    const queue = this.pendingOutbound.get(sessionId) ?? []
    queue.push(payload)
    if (queue.length > MOST_QUEUED) queue.shift()
    this.pendingOutbound.set(sessionId, queue)
  }

  /** Dropped while disconnected. */
  sendRaw(frame: object): void {
    if (this.connected) this.ws!.send(JSON.stringify(frame))
  }

  handleMessage(sent: string): void {
    const text = withFewMarks(sent)
    const frame = parseJsonRecord(text)
    if (!frame) return
    if (frame.channel === 'user') {
      deliver(text, frame, [...this.userHandlers])
      return
    }
    switch (frame.type) {
      case 'agent_ping':
      case 'agent_stop':
        this.forwardToLocalAgent(frame)
        break
      case 'pong':
      case 'ping':
      case 'connected':
        this.lastPongAt = this.hooks.now()
        break
      case 'unsubscribed':
        this.setConfirmed(frame, false)
        break
      case 'error':
        this.handleError(text, frame)
        break
      case 'subscribed':
        this.setConfirmed(frame, true)
        this.dispatch(text, frame)
        break
      default:
        this.dispatch(text, frame)
    }
  }

  private dispatch(text: string, frame: RealtimeFrame): void {
    const listeners = new Set<RealtimeListener>()
    for (const id of routeFrameKeys(frame)) {
      for (const listener of this.subscribers.get(id)?.listeners ?? []) listeners.add(listener)
    }
    deliver(text, frame, listeners)
  }

  private setConfirmed(frame: RealtimeFrame, isConfirmed: boolean): void {
    const id = primaryFrameKey(frame)
    this.pendingSubscribe.delete(id)
    if (isConfirmed) this.serverSubscribed.add(id)
    else if (this.serverSubscribed.delete(id)) {
      const { channel, key } = this.subscribers.get(id) ?? {}
      if (channel !== undefined && key !== undefined) this.sendSubscribe(channel, key)
    }
    this.hooks.onConfirmedChange()
    if (isConfirmed) this.flushPendingOutbound(id)
  }

  /** In one step with the confirmation, so that whatever is sent afterwards goes out behind the queue. */
  private flushPendingOutbound(id: string): void {
    const { channel, key } = this.subscribers.get(id) ?? {}
    if (channel !== 'chat' || !key || !this.connected) return
    const queue = this.pendingOutbound.get(key) ?? []
    this.pendingOutbound.delete(key)
    for (const payload of queue) this.sendToSession(key, payload)
  }

  /** Whatever its channel still waited for counts as refused, and may be asked for again. */
  private handleError(text: string, frame: RealtimeFrame): void {
    const channel = typeof frame.channel === 'string' ? frame.channel : 'chat'
    for (const id of this.pendingSubscribe) {
      if (id.startsWith(channelKey(channel, ''))) this.pendingSubscribe.delete(id)
    }
    this.hooks.onConfirmedChange()
    const concerned = [...this.subscribers.values()].filter((other) => other.channel === channel)
    deliver(text, frame, new Set(concerned.flatMap(({ listeners }) => listeners)))
  }

  private forwardToLocalAgent(frame: RealtimeFrame): void {
    const { session_id: session, company_id: company, type } = frame
    const workspace = typeof company === 'string' && company !== '' ? company : this.companyId
    const bridge = mainWindowBridge()
    if (typeof session !== 'string' || !session || !workspace || !bridge) return
    if (type === 'agent_ping') bridge.agentPing?.(workspace, session)
    else bridge.agentStopSession?.(workspace, session)
  }

  /** The server may refuse for a moment, or its answer get lost: it is asked until it confirms, ever more rarely. */
  private sendSubscribe(channel: string, key: string, pause = FIRST_PAUSE): void {
    const id = channelKey(channel, key)
    if (!this.connected || this.serverSubscribed.has(id)) return
    this.sendRaw(subscriptionFrame('subscribe', channel, key))
    this.pendingSubscribe.add(id)
    this.hooks.clearTimer(this.nextAskings.get(id))
    this.nextAskings.set(
      id,
      this.hooks.setTimer(() => {
        this.nextAskings.delete(id)
        if (this.subscribers.has(id)) this.sendSubscribe(channel, key, 2 * pause)
      }, pause),
    )
  }

  /** Waits a moment, so that a view that comes back at once keeps its subscription. */
  private scheduleUnsubscribe(channel: string, key: string): void {
    const id = channelKey(channel, key)
    const unsubscribe = () => {
      this.unsubscribeTimers.delete(id)
      if (!this.connected || !this.serverSubscribed.delete(id)) return
      this.sendRaw(subscriptionFrame('unsubscribe', channel, key))
      this.hooks.onConfirmedChange()
    }
    this.unsubscribeTimers.set(id, this.hooks.setTimer(unsubscribe, UNSUBSCRIBE_DELAY))
  }

  private cancelUnsubscribe(id: string): void {
    this.hooks.clearTimer(this.unsubscribeTimers.get(id))
    this.unsubscribeTimers.delete(id)
  }
}

/** A listener that throws is its own affair. */
function deliver(text: string, frame: RealtimeFrame, listeners: Iterable<RealtimeListener>): void {
  for (const listener of listeners) {
    try {
      listener(text, frame)
    } catch (error) {
      console.error('[ChatWS] subscriber error:', error)
    }
  }
}
