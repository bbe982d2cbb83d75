/** What the host's servers for local agents share. They listen on this machine's own address alone. */
import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http'

const PORTS_TO_TRY = 20
const LARGEST_BODY = 8 * 1024 * 1024

/** Takes the first free port from the given one on. Fails with the reason of the last one. */
export async function listenOnLoopback(
  firstPort: number,
  answer: (request: IncomingMessage, response: ServerResponse) => Promise<void>,
): Promise<{ server: Server; port: number }> {
  let failure: unknown
  for (let port = firstPort; port < firstPort + PORTS_TO_TRY; port++) {
    const server = createServer((request, response) => {
      answer(request, response).catch((error) => {
        console.error('[loopback] a request failed', error)
        response.destroy()
      })
    })
    // A connection that is closed here for its silence may take an agent's next call with it.
    server.keepAliveTimeout = 0
    try {
      await new Promise<void>((resolve, reject) => {
        server.once('error', reject)
        server.listen(port, '127.0.0.1', resolve)
      })
      server.on('error', () => {}) // it goes on listening
      return { server, port }
    } catch (error) {
      failure = error
    }
  }
  throw failure
}

export const mcpUrl = (port: number): string => `http://127.0.0.1:${port}/mcp`

/** The path without its query, exactly as the client wrote it. */
export const pathOf = ({ url }: IncomingMessage): string => url?.split('?')[0] || '/'

/** A client that sends more than any call has is cut off. */
export async function readBody(request: IncomingMessage): Promise<string> {
  const chunks: Buffer[] = []
  let size = 0
  for await (const chunk of request as AsyncIterable<Buffer>) {
    size += chunk.length
    if (size > LARGEST_BODY) {
      request.destroy()
      throw new Error('request body too large')
    }
    chunks.push(chunk)
  }
  return Buffer.concat(chunks).toString('utf8')
}

/** Writes nothing to a client that has gone. */
export function sendJson(response: ServerResponse, status: number, body: object): void {
  if (response.writableEnded || response.destroyed) return
  const text = JSON.stringify(body)
  response
    .writeHead(status, { 'Content-Type': 'application/json', 'Content-Length': Buffer.byteLength(text) })
    .end(text)
}
