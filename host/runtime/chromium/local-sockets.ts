import { once } from 'node:events'
import type { IncomingMessage } from 'node:http'
import type { AddressInfo } from 'node:net'

import type { WebSocketServer } from 'ws'

/** Web sockets on this machine's own address, for nobody but whom `isKnown` knows by a secret. */
export async function serveSockets(
  isKnown: (request: IncomingMessage) => boolean,
): Promise<{ server: WebSocketServer; address: string }> {
  const { WebSocketServer } = await import('ws')
  const server = new WebSocketServer({
    host: '127.0.0.1',
    port: 0,
    verifyClient: ({ req }: { req: IncomingMessage }) => isKnown(req),
  })
  await once(server, 'listening')
  return { server, address: `127.0.0.1:${(server.address() as AddressInfo).port}` }
}
