/**
 * The host's servers for local agents: JSON-RPC on this machine's own address. They answer nobody without their token,
 * and tell the other programs of this user where they are as long as they listen.
 */
import { mkdirSync, rmSync } from 'node:fs'
import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http'
import { join } from 'node:path'

import { messageOf } from './failure'
import { hasLoopbackToken, newLoopbackToken } from './loopback-auth'
import { writePrivateFile } from './private-file'

const PORTS_TO_TRY = 20
const LARGEST_BODY = 8 * 1024 * 1024

export interface LoopbackInfo {
  url: string
  token: string
  port: number
}

interface RpcRequest {
  id?: unknown
  method?: unknown
  params?: unknown
}

export type RpcOutcome =
  | { result: unknown }
  | { error: { code: number; message: string; data?: { code: string } } }

interface ServerIdentity {
  /** By which its token may come, beside the usual one. */
  tokenHeader: string
  /** The file that tells where it is, and what stands there beside the address. */
  stateFile: string
  about: object
  /** What the log says when the file can't be written. */
  notWritten: string
  homePath: string
}

export abstract class LoopbackServer {
  readonly #token = newLoopbackToken()
  /** The tokens of those who are told apart, by their names. */
  protected readonly ownTokens = new Map<string, string>()
  #server: Server | null = null
  #info: LoopbackInfo | null = null
  #starting: Promise<LoopbackInfo> | null = null
  isStopped = false

  constructor(private readonly identity: ServerIdentity) {}

  /** What it says of itself to whoever asks. */
  protected abstract health(isAuthorized: boolean): object | Promise<object>

  /**
   * None for a notification that gets no answer. The signal tells that the caller has gone. Only who has a token of
   * their own has a name.
   */
  protected abstract answer(
    method: string,
    params: unknown,
    signal: AbortSignal,
    caller?: string,
  ): Promise<RpcOutcome | null>

  getInfo(): LoopbackInfo | null {
    return this.#info
  }

  /** Takes the first free port from the given one on. Whoever asks meanwhile, or later, gets the same answer. */
  start(firstPort: number): Promise<LoopbackInfo> {
    this.#starting ??= this.#bind(firstPort).catch((error) => {
      this.#starting = null
      throw error
    })
    return this.#starting
  }

  async #bind(firstPort: number): Promise<LoopbackInfo> {
    const { server, port } = await listen(firstPort, (...exchange) => this.handle(...exchange))
    if (this.isStopped) {
      server.close()
      throw new Error('The server was closed while it started')
    }
    this.#server = server
    this.#info = { url: `http://127.0.0.1:${port}/mcp`, token: this.#token, port }
    this.#writeStateFile(this.#info)
    return this.#info
  }

  /** For good. Requests that are open run to their end. */
  stop(): void {
    this.isStopped = true
    this.#server?.close()
    this.#info = null
    try {
      rmSync(this.#statePath, { force: true })
    } catch {
      // The next run writes it anew.
    }
  }

  get #statePath(): string {
    return join(this.identity.homePath, '.orvel', this.identity.stateFile)
  }

  #writeStateFile(info: LoopbackInfo): void {
    const { about, notWritten, homePath } = this.identity
    const state = { ...info, ...about, pid: process.pid, updatedAt: Date.now() }
    try {
      mkdirSync(join(homePath, '.orvel'), { recursive: true, mode: 0o700 })
      writePrivateFile(this.#statePath, JSON.stringify(state, null, 2))
    } catch (error) {
      console.warn(notWritten, error)
    }
  }

  protected async handle(request: IncomingMessage, response: ServerResponse): Promise<void> {
    // Without its query, exactly as the client wrote it.
    const path = request.url?.split('?')[0] || '/'
    const isAuthorized = this.#callerOf(request) !== null
    if (path === '/health') sendJson(response, 200, await this.health(isAuthorized))
    else if (path !== '/mcp' && path !== '/') sendJson(response, 404, { error: 'not found' })
    else if (!isAuthorized) sendJson(response, 401, { error: 'unauthorized' })
    else await this.handleAuthorized(request, response)
  }

  /** None without a token that holds. */
  #callerOf(request: IncomingMessage): { name?: string } | null {
    const has = (token: string) => hasLoopbackToken(request, token, this.identity.tokenHeader)
    for (const [name, token] of this.ownTokens) if (has(token)) return { name }
    return has(this.#token) ? {} : null
  }

  protected async handleAuthorized(request: IncomingMessage, response: ServerResponse): Promise<void> {
    if (request.method !== 'POST') {
      sendJson(response, 405, { error: 'method not allowed' })
      return
    }
    const hasGone = new AbortController()
    response.once('close', () => hasGone.abort())
    const body = await readBody(request).catch(() => null)
    if (body === null) {
      sendJson(response, 400, { error: 'bad body' })
      return
    }
    let message: RpcRequest | null
    try {
      message = JSON.parse(body)
    } catch {
      sendJson(response, 400, { jsonrpc: '2.0', id: null, error: { code: -32700, message: 'Parse error' } })
      return
    }
    const { id = null, method, params } = message ?? {}
    const caller = this.#callerOf(request)
    // Its token has ended while it still wrote.
    if (!caller) {
      sendJson(response, 401, { error: 'unauthorized' })
      return
    }
    const outcome = await this.answer(
      typeof method === 'string' ? method : '',
      params,
      hasGone.signal,
      caller.name,
    ).catch((error) => ({ error: { code: -32000, message: messageOf(error) } }))
    if (outcome) sendJson(response, 200, { jsonrpc: '2.0', id, ...outcome })
    else response.writeHead(204).end()
  }
}

/** Fails with the reason of the last port. */
async function listen(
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

/** A client that sends more than any call has is cut off. */
async function readBody(request: IncomingMessage): Promise<string> {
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
