/**
 * Only the host's own process reaches its browser. It passes debugging messages on to whoever started it, and
 * here they become the WebSocket that Playwright wants: on loopback, at an address that nobody can guess.
 */
import type { ChildProcess } from 'node:child_process'
import { randomUUID } from 'node:crypto'
import { once } from 'node:events'
import type { AddressInfo } from 'node:net'

import type { FromHost, ToHost } from '@host/runtime/chromium/remote-user'
import { WebSocketServer } from 'ws'

export async function serveDebugging(host: ChildProcess) {
  const path = `/${randomUUID()}`
  const server = new WebSocketServer({ host: '127.0.0.1', port: 0, path })
  await once(server, 'listening')

  server.on('connection', (socket) => {
    const client = randomUUID()
    const tell = (message: ToHost) => {
      if (host.connected) host.send(message)
    }
    const pass = (message: FromHost) => {
      if (message.kind === 'debug' && message.client === client) socket.send(JSON.stringify(message.message))
    }
    host.on('message', pass)
    socket.on('message', (data: Buffer) =>
      tell({ kind: 'debug', client, message: JSON.parse(data.toString()) }),
    )
    socket.on('close', () => {
      host.off('message', pass)
      tell({ kind: 'end debugging', client })
    })
  })

  return {
    url: `ws://127.0.0.1:${(server.address() as AddressInfo).port}${path}`,
    async close() {
      for (const client of server.clients) client.terminate()
      await new Promise((resolve) => server.close(resolve))
    },
  }
}
