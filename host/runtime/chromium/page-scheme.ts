/*
 * Answers the browser's requests for the application's own schemes with what the host's handlers
 * return. An intercepted address is turned into its public form, its scheme picks the handler, and
 * the response is cut to the requested range and encoded for the protocol. `fetchFile` gives
 * handlers a file as such a response.
 */
import { open } from 'node:fs/promises'
import { extname } from 'node:path'
import { Readable } from 'node:stream'

import type { Protocol } from 'devtools-protocol/types/protocol'

import type { PageScheme } from '../runtime'
import type { Addresses } from './addresses'
import { readRange } from './ranges'

type SchemeHandler = (request: Request) => Promise<Response>
type Answer = Omit<Protocol.Fetch.FulfillRequestRequest, 'requestId'>

export class ChromiumScheme implements PageScheme {
  readonly #handlers = new Map<string, SchemeHandler>()

  constructor(private readonly addresses: Addresses) {}

  registerPrivileged(scheme: string): void {
    this.addresses.schemes.add(scheme)
  }

  handle(scheme: string, handler: SchemeHandler): void {
    // A second handler for the same scheme replaces the first.
    this.#handlers.set(scheme, handler)
  }

  /** What the first answer needs and Node loads only then. */
  async prepare(): Promise<void> {
    await Promise.all([import('mime-types'), new Response('').text()])
  }

  async fetchFile(path: string): Promise<Response> {
    const { default: mime } = await import('mime-types')
    const file = await open(path)
    const stats = await file.stat()
    if (!stats.isFile()) {
      // The handle is open by now and no stream will close it, so it is closed before the error is
      // thrown.
      await file.close()
      throw new Error(`${path} is not a file`)
    }
    const headers = {
      'Content-Type': mime.contentType(extname(path)) || 'application/octet-stream',
      'Content-Length': String(stats.size),
    }
    return new Response(Readable.toWeb(file.createReadStream()) as ReadableStream, { headers })
  }

  /** None when the address isn't one of the application's own. */
  async answer({ url, method, headers }: Protocol.Network.Request): Promise<Answer | null> {
    const publicUrl = this.addresses.toPublic(url)
    const handler = this.#handlers.get(publicUrl.slice(0, publicUrl.indexOf(':')))
    if (!handler) return null
    const response = await handler(new Request(publicUrl, { method, headers }))
    // Header names may come in any case, so they are compared in lower case.
    const range = Object.entries(headers).find(([name]) => name.toLowerCase() === 'range')?.[1]
    const { status, body, headers: answered } = await readRange(response, range)
    // The protocol takes the body as base64 text, so the whole of it is in memory here, even for a
    // streamed file.
    return {
      responseCode: status,
      responseHeaders: [...answered].map(([name, value]) => ({ name, value })),
      body: body.toString('base64'),
    }
  }
}
