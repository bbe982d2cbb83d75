import type { Connection, Message } from './connection'

export type RelayedSession = ReturnType<typeof relaySession>

/**
 * Lets a debugging client work in a session of its own, which it knows by no name, and in all that open below it. The
 * host's own sessions are out of its reach.
 */
export function relaySession(connection: Connection, own: string, tell: (message: Message) => void) {
  const sessions = new Set([own])
  const unwatch = connection.watch(({ sessionId, method, params }) => {
    if (!sessionId || !sessions.has(sessionId)) return
    if (method === 'Target.attachedToTarget') sessions.add((params as { sessionId: string }).sessionId)
    tell({ sessionId: sessionId === own ? undefined : sessionId, method, params })
  })
  return {
    receive({ id, method, params = {}, sessionId }: Message, onDone = () => {}): void {
      if (sessionId && !sessions.has(sessionId)) return
      const command = { method, params, sessionId: sessionId ?? own }
      connection.post(command, {
        resolve(result) {
          tell({ id, sessionId, result })
          onDone()
        },
        reject: ({ code, reason }) => tell({ id, sessionId, error: { code, message: reason } }),
      })
    },
    end() {
      unwatch()
      connection.root.tell('Target.detachFromTarget', { sessionId: own })
    },
  }
}
