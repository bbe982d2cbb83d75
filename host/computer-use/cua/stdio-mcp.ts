/** JSON-RPC with a tool server that runs as a child process: one message a line on its standard streams. */
import type { ChildProcess } from 'node:child_process'

import { createLineReader } from '../../line-reader'

/** The request has no answer and never will. Whether the server acted on it cannot be told. */
export class McpTransportError extends Error {
  override readonly name = 'McpTransportError'
}

/** The server received the request and answered it with an error. */
export class McpRpcError extends Error {
  override readonly name = 'McpRpcError'

  constructor(
    message: string,
    readonly code?: number,
  ) {
    super(message)
  }
}

export interface RequestOptions {
  timeoutMs?: number
  signal?: AbortSignal
}

interface PendingRequest {
  resolve(result: unknown): void
  reject(error: Error): void
  /** Ends the timer and the wait for an abort. */
  release(): void
}

interface Answer {
  id?: unknown
  result?: unknown
  error?: { message?: string; code?: number }
}

const DEFAULT_TIMEOUT_MS = 30_000
/** In which a server that was told to end does so. */
const END_PATIENCE_MS = 1_000

export class StdioMcpClient {
  #nextId = 1
  #closed = false
  readonly #pending = new Map<number, PendingRequest>()
  readonly #ended: Promise<unknown>

  constructor(
    private readonly proc: ChildProcess,
    private readonly label = 'cua-mcp',
  ) {
    if (!proc.stdin || !proc.stdout) throw new Error(`${label} requires piped stdio`)
    this.#ended = new Promise((resolve) => proc.once('exit', resolve).once('error', resolve))
    const output = createLineReader((line) => this.#receive(line))
    proc.stdout.setEncoding('utf8').on('data', (chunk: string) => output.read(chunk))
    proc.stderr?.setEncoding('utf8').on('data', (chunk: string) => {
      if (chunk.trim()) console.warn(`[${label}:stderr]`, chunk.trim())
    })
    proc.stdin.on('error', () => {}) // a broken pipe shows as the exit of the process
    proc.once('exit', (code, signal) => this.#failAll(`${label} exited (code ${code}, signal ${signal})`))
    proc.on('error', ({ message }) => this.#failAll(`${label} failed: ${message}`))
  }

  request(
    method: string,
    params: object = {},
    { timeoutMs = DEFAULT_TIMEOUT_MS, signal }: RequestOptions = {},
  ): Promise<unknown> {
    if (signal?.aborted) return Promise.reject(new McpTransportError(`${method} aborted`))
    const id = this.#nextId++
    return new Promise((resolve, reject) => {
      const giveUp = (reason: string) => this.#take(id)?.reject(new McpTransportError(reason))
      const timer = setTimeout(giveUp, timeoutMs, `${this.label} timeout on ${method}`)
      const onAbort = () => giveUp(`${method} aborted`)
      signal?.addEventListener('abort', onAbort, { once: true })
      const release = () => {
        clearTimeout(timer)
        signal?.removeEventListener('abort', onAbort)
      }
      this.#pending.set(id, { resolve, reject, release })
      try {
        this.#write({ jsonrpc: '2.0', id, method, params })
      } catch (error) {
        this.#take(id)?.reject(error instanceof Error ? error : new McpTransportError(String(error)))
      }
    })
  }

  notify(method: string, params: object = {}): void {
    if (!this.isClosed()) this.#write({ jsonrpc: '2.0', method, params })
  }

  isClosed(): boolean {
    return this.#closed || this.proc.exitCode !== null || this.proc.killed
  }

  kill(): void {
    this.#failAll(`${this.label} stopped`)
    try {
      this.proc.kill()
    } catch {
      // It is gone already.
    }
  }

  /** Once it has answered, the server has gone: by force where it does not listen. */
  async end(): Promise<void> {
    this.kill()
    const force = setTimeout(() => this.proc.kill('SIGKILL'), END_PATIENCE_MS)
    await this.#ended
    clearTimeout(force)
  }

  #write(message: object): void {
    if (this.isClosed() || !this.proc.stdin) throw new McpTransportError(`${this.label} is not running`)
    this.proc.stdin.write(`${JSON.stringify(message)}\n`)
  }

  #receive(line: string): void {
    let answer: Answer | null
    try {
      answer = JSON.parse(line)
    } catch {
      console.warn(`[${this.label}] unparseable line`, line.slice(0, 120))
      return
    }
    const id = answer?.id
    if (!answer || id === undefined || id === null) return
    const request = this.#take(typeof id === 'string' ? Number(id) : id)
    const { error, result } = answer
    if (error) request?.reject(new McpRpcError(error.message || 'MCP error', error.code))
    else request?.resolve(result)
  }

  /** The request, if it still waits: whoever takes it settles it. */
  #take(id: unknown): PendingRequest | undefined {
    const request = this.#pending.get(id as number)
    this.#pending.delete(id as number)
    request?.release()
    return request
  }

  #failAll(reason: string): void {
    this.#closed = true
    for (const id of this.#pending.keys()) this.#take(id)?.reject(new McpTransportError(reason))
  }
}
