import { atomRegistry } from '@/core/atom-registry'
import { deepEqual } from '@/core/deep-equal'
import { type RealtimeListener, subscriptionFrame } from '@/core/realtime/socket-registry'
import { socketConfirmedVersion, socketRegistry, socketStatus } from '@/core/realtime/realtime-socket'
import { useOpenChatSessions } from './open-chat-sessions'

export interface ChatSessionStatus {
  isConnected: boolean
  /** The server has confirmed that it sends what happens here. */
  isSessionReady: boolean
  /** Rises with each new connection: something may have been missed before it. */
  reconnectEpoch: number
}

export interface ChatSession {
  readonly status: ChatSessionStatus
  /** Goes out as soon as the session is ready, also when its screen has gone by then. */
  send(payload: object): void
  close(): void
}

const CHANNEL = 'chat'

function chatSessionStatus(sessionId: string | null): ChatSessionStatus {
  const { connected, reconnectEpoch } = atomRegistry.get(socketStatus)
  const isSessionReady = sessionId !== null && socketRegistry.isConfirmed(CHANNEL, sessionId)
  return { isConnected: connected, isSessionReady, reconnectEpoch }
}

/** The registry forgets what waits for a session that nobody listens to: somebody does until all is sent. */
function listenUntilSent(sessionId: string): void {
  const workspace = socketRegistry.activeCompanyId
  const stop = () => {
    unsubscribe()
    unwatch()
  }
  const unsubscribe = socketRegistry.subscribe(CHANNEL, sessionId, (_text, { type }) => {
    if (type === 'subscribed') stop()
  })
  const unwatch = atomRegistry.subscribe(socketStatus, ({ connected }) => {
    const isOthers = workspace !== null && socketRegistry.activeCompanyId !== workspace
    if (connected && isOthers) stop()
  })
}

/** A conversation on the page's socket, until it is closed. Without one, only the socket is watched. */
export function openChatSession(
  sessionId: string | null,
  onMessage: RealtimeListener,
  onStatusChange: (status: ChatSessionStatus) => void,
  /** Nobody looks at it. */
  isUnseen = false,
): ChatSession {
  let status = chatSessionStatus(sessionId)
  const update = () => {
    const next = chatSessionStatus(sessionId)
    if (deepEqual(next, status)) return
    status = next
    onStatusChange(next)
  }
  const ends = [
    atomRegistry.subscribe(socketStatus, update),
    atomRegistry.subscribe(socketConfirmedVersion, update),
    ...(sessionId
      ? [
          socketRegistry.subscribe(CHANNEL, sessionId, onMessage),
          ...(isUnseen ? [] : [useOpenChatSessions.getState().open(sessionId)]),
        ]
      : []),
  ]
  // Only at the beginning of a subscription is it told what an agent is in the middle of saying, and others began this one.
  if (sessionId && status.isSessionReady)
    socketRegistry.sendRaw(subscriptionFrame('subscribe', CHANNEL, sessionId))

  return {
    get status() {
      return chatSessionStatus(sessionId)
    },
    send(payload) {
      if (!sessionId) throw new Error('No session id')
      if (!chatSessionStatus(sessionId).isSessionReady) listenUntilSent(sessionId)
      socketRegistry.sendToSession(sessionId, payload)
    },
    close() {
      for (const end of ends) end()
    },
  }
}
