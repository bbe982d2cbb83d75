/*
 * Opens a chat session for the given id in an effect, holds it in a ref and closes it when the id
 * changes, `enabled` turns false or the component unmounts. `sendJson` sends through the session
 * in that ref, so it throws until the effect has run with an id.
 */
import { useCallback, useEffect, useRef } from 'react'
import type { RealtimeListener } from '@/core/realtime/socket-registry'
import { useSubscriptionConfirmed, useWebSocket } from '@/core/realtime/web-socket-provider'
import { useLatest } from '@/core/use-latest'
import { type ChatSession, openChatSession } from './chat-session'

interface ChatSessionOptions {
  onMessage: RealtimeListener
  enabled?: boolean
}

/** Listens to a conversation while the screen stands. */
export function useChatSession(sessionId: string | null, { onMessage, enabled = true }: ChatSessionOptions) {
  const { isConnected, reconnectEpoch } = useWebSocket()
  const isConfirmed = useSubscriptionConfirmed('chat', sessionId ?? '')
  const latest = useLatest(onMessage)
  const session = useRef<ChatSession>(null)
  useEffect(() => {
    if (!enabled || !sessionId) return undefined
    // The listener is looked up for each message, so a new `onMessage` takes over without closing
    // and reopening the session.
    const opened = openChatSession(
      sessionId,
      (text, frame) => latest()(text, frame),
      () => {},
    )
    session.current = opened
    return () => {
      opened.close()
      session.current = null
    }
  }, [enabled, sessionId, latest])

  const sendJson = useCallback((payload: object) => {
    if (!session.current) throw new Error('No session id')
    session.current.send(payload)
  }, [])
  return { isConnected, isSessionReady: Boolean(sessionId) && isConfirmed, sendJson, reconnectEpoch }
}
