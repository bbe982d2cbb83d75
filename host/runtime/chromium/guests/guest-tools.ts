/**
 * The engine's developer tools for a guest page. It would open them where nobody sees them, so they are the page of
 * a window, and speak with the page that they look into through a server on this machine's own address. It answers
 * nobody without the secret in the tools' own address.
 */
import { randomUUID } from 'node:crypto'

import type { WebSocket } from 'ws'

import type { Attachment, Message } from '../connection'
import { serveSockets } from '../local-sockets'
import { relaySession } from '../relayed-session'

export async function serveGuestTools({ connection, target }: Attachment) {
  const { sessionId: own } = await connection.root.send('Target.attachToTarget', {
    targetId: target,
    flatten: true,
  })
  const path = `/${randomUUID()}`
  const { server, address } = await serveSockets(({ url }) => url === path)
  let tools: WebSocket | null = null
  /** What they are to show once they can. */
  let wanted: number | null = null
  let isReady = false
  const tell = (message: Message) => tools?.send(JSON.stringify(message))
  const relayed = relaySession(connection, own, tell)

  server.on('connection', (socket) => {
    tools = socket
    socket.on('error', () => {}) // it closes then
    socket.on('message', (data: Buffer) => {
      const message = JSON.parse(data.toString()) as Message
      relayed.receive(message, () => {
        if (message.method !== 'Overlay.enable' || message.sessionId) return
        isReady = true
        if (wanted !== null) reveal(wanted)
      })
    })
  })
  function reveal(backendNodeId: number) {
    wanted = backendNodeId
    if (isReady) tell({ method: 'Overlay.inspectNodeRequested', params: { backendNodeId } })
  }
  return {
    /** What the tools' page loads. */
    url: `devtools://devtools/bundled/devtools_app.html?ws=${address}${path}`,
    reveal,
    close() {
      relayed.end()
      tools?.terminate()
      server.close()
    },
  }
}
