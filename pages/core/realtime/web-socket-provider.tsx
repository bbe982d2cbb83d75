/*
 * Connects the signed-in user's active workspace to the realtime socket and gives screens hooks
 * for it. The provider hands the socket service a target on sign-in, workspace change and unmount,
 * and feeds frames of the company channel to the presence store. The context carries only the
 * fixed operations; connection status and confirmed subscriptions reach the hooks through atoms,
 * so a status change needs no new context value.
 */
import { useAtomValue } from '@effect/atom-react'
import { Atom } from 'effect/reactivity'
import { createContext, type ReactNode, useEffect, useMemo } from 'react'
import { followAttention, hasAttention } from '../attention'
import { useAuth } from '../accounts/auth-provider'
import { pageRuntime } from '../page-runtime'
import { useProvided } from '../provided'
import { channelKey } from './frame-routes'
import { presenceStore } from './presence'
import {
  RealtimeSocket,
  socketConfirmedVersion,
  socketRegistry,
  socketStatus,
  type SocketTarget,
} from './realtime-socket'

/** The same functions for the page's whole life, so screens may depend on them. */
const operations = {
  subscribe: socketRegistry.subscribe.bind(socketRegistry),
  subscribeUserEvents: socketRegistry.subscribeUserEvents.bind(socketRegistry),
  sendToSession: socketRegistry.sendToSession.bind(socketRegistry),
  sendRaw: socketRegistry.sendRaw.bind(socketRegistry),
  isSessionSubscribed: socketRegistry.isConfirmed.bind(socketRegistry),
  ensureSubscribed: socketRegistry.ensureSubscribed.bind(socketRegistry),
}

const WebSocketContext = createContext<typeof operations | null>(null)

const useOperations = () =>
  useProvided(WebSocketContext, 'useWebSocket must be used within WebSocketProvider')

/** The page's realtime connection; a change of `reconnectEpoch` means that events may have been missed. */
export function useWebSocket() {
  const operations = useOperations()
  const { connected, reconnectEpoch } = useAtomValue(socketStatus)
  return useMemo(
    () => ({ ...operations, isConnected: connected, reconnectEpoch }),
    [operations, connected, reconnectEpoch],
  )
}

const subscriptionConfirmed = Atom.family((id: string) =>
  Atom.make((get) => {
    // Read only to register the dependency: `isConfirmed` is a plain call, so without this the
    // atom would keep its first answer.
    get(socketConfirmedVersion)
    // Only the first colon divides, so the key may hold more of them: "session:a:b" gives
    // "session" and "a:b".
    const [channel] = id.split(':', 1) as [string]
    return socketRegistry.isConfirmed(channel, id.slice(channel.length + 1))
  }),
)

/** Whether the server has confirmed the subscription of a key. */
export function useSubscriptionConfirmed(channel: string, key = ''): boolean {
  useOperations()
  return useAtomValue(subscriptionConfirmed(channelKey(channel, key)))
}

const setSocketTarget = (target: SocketTarget) => {
  pageRuntime.runFork(RealtimeSocket.use((socket) => socket.setTarget(target)))
}

/** Tells the server whether somebody is looking at this window. */
const sendAttention = () => socketRegistry.sendRaw({ type: 'attention', active: hasAttention() })

/** Keeps the active workspace connected, and knows who of it is online. */
export function WebSocketProvider({ children }: { children?: ReactNode }) {
  const { isAuthenticated, isLoading, activeWorkspaceId: companyId } = useAuth()
  const enabled = isAuthenticated && !isLoading

  useEffect(() => setSocketTarget({ enabled, companyId }), [enabled, companyId])
  // Kept apart from the effect above so that its cleanup waits for the unmount: a change of
  // workspace goes straight to the new target, with no disabled one between.
  useEffect(() => () => setSocketTarget({ enabled: false, companyId: null }), [])

  useEffect(() => {
    // Comes before the early return, so that signing out or having no workspace also empties the
    // store.
    presenceStore.getState().reset()
    if (!enabled || !companyId) return undefined
    return socketRegistry.subscribe('company', '', (_text, frame) =>
      presenceStore.getState().applyFrame(frame, companyId),
    )
  }, [enabled, companyId])

  const status = useAtomValue(socketStatus)
  // Depends on the whole status, not just `connected`, so a new status object while connected
  // tells the server again.
  useEffect(() => {
    if (!status.connected) return undefined
    sendAttention()
    return followAttention(sendAttention)
  }, [status])

  return <WebSocketContext value={operations}>{children}</WebSocketContext>
}
