/** The debugging protocol over two pipes: commands with their answers, and events by session. */
import type { Readable, Writable } from 'node:stream'

import type { ProtocolMapping } from 'devtools-protocol/types/protocol-mapping'

import type { Remove } from '../runtime'

export type Commands = ProtocolMapping.Commands
type Events = ProtocolMapping.Events

export class ProtocolError extends Error {
  constructor(
    method: string,
    readonly code: number,
    readonly reason: string,
  ) {
    super(`${method}: ${reason}`)
  }
}

/** The protocol's own code for a session that is no more. */
const browserGone = (method: string) => new ProtocolError(method, -32001, 'the browser is gone')

export interface Message {
  id?: number
  sessionId?: string
  method?: string
  params?: unknown
  result?: unknown
  error?: { code: number; message: string }
}

interface Waiting {
  method: string
  resolve: (result: unknown) => void
  reject: (error: ProtocolError) => void
}

export class Connection {
  /** The browser's own session. */
  readonly root = new Session(this)
  readonly #waiting = new Map<number, Waiting>()
  readonly #sessions = new Map<string | undefined, Session>([[undefined, this.root]])
  readonly #watchers = new Set<(message: Message) => void>()
  #lastId = 0
  #closed = false

  constructor(
    private readonly output: Writable,
    input: Readable,
  ) {
    let parts: Buffer[] = []
    input.on('data', (chunk: Buffer) => {
      let start = 0
      for (let end = chunk.indexOf(0); end >= 0; end = chunk.indexOf(0, start)) {
        const message = [...parts, chunk.subarray(start, end)]
        parts = []
        start = end + 1
        this.#read(message)
      }
      if (start < chunk.length) parts.push(chunk.subarray(start))
    })
    input.on('close', () => this.#close())
    // The browser is gone: the closing of its output tells it.
    for (const pipe of [input, output]) pipe.on('error', () => {})
  }

  session(id: string): Session {
    const session = this.#sessions.get(id) ?? new Session(this, id)
    this.#sessions.set(id, session)
    return session
  }

  request(method: string, params: unknown, sessionId?: string): Promise<unknown> {
    return new Promise((resolve, reject) => this.post({ method, params, sessionId }, { resolve, reject }))
  }

  /** Answers the moment that the answer arrives, in order with the events around it. */
  post({ method = '', params, sessionId }: Message, answer: Pick<Waiting, 'resolve' | 'reject'>): void {
    if (this.#closed) {
      answer.reject(browserGone(method))
      return
    }
    const id = ++this.#lastId
    this.#waiting.set(id, { method, ...answer })
    this.output.write(`${JSON.stringify({ id, method, params, sessionId })}\0`)
  }

  /** Hears every event of every session. */
  watch(watcher: (message: Message) => void): Remove {
    this.#watchers.add(watcher)
    return () => void this.#watchers.delete(watcher)
  }

  /** Ends the browser, which takes the end of its input as a request to quit. */
  end(): void {
    this.output.end()
  }

  /** Neither a listener that fails nor a message too long for any text costs what comes behind, or the application. */
  #read(parts: Buffer[]) {
    try {
      const text = Buffer.concat(parts).toString()
      this.#receive(JSON.parse(text), text.length)
    } catch (error) {
      console.error('[chromium] a message was lost', error)
    }
  }

  #receive(message: Message, length: number) {
    if (message.id === undefined) {
      for (const watcher of this.#watchers) watcher(message)
      this.#sessions.get(message.sessionId)?.receive(message, length)
      if (message.method === 'Target.detachedFromTarget')
        this.#sessions.delete((message.params as { sessionId: string }).sessionId)
      return
    }
    const waiting = this.#waiting.get(message.id)
    this.#waiting.delete(message.id)
    if (message.error)
      waiting?.reject(new ProtocolError(waiting.method, message.error.code, message.error.message))
    else waiting?.resolve(message.result)
  }

  #close() {
    this.#closed = true
    for (const { method, reject } of this.#waiting.values()) reject(browserGone(method))
    this.#waiting.clear()
  }
}

/** A command, and the promise of its answer. */
export type SendCommand = <Method extends keyof Commands>(
  method: Method,
  ...params: Commands[Method]['paramsType']
) => Promise<Commands[Method]['returnType']>

/** One debugging session: the browser's own, or that of one page. */
export class Session {
  readonly #listeners = new Map<string, (payload: never) => void>()
  /** Hears of each event how long it is. */
  onEvent?: (method: string | undefined, length: number) => void

  constructor(
    private readonly connection: Connection,
    readonly id?: string,
  ) {}

  send<Method extends keyof Commands>(
    method: Method,
    ...params: Commands[Method]['paramsType']
  ): Promise<Commands[Method]['returnType']> {
    return this.connection.request(method, params[0] ?? {}, this.id) as Promise<never>
  }

  /** For a command whose failure only says that its page has gone or moved on. */
  tell<Method extends keyof Commands>(method: Method, ...params: Commands[Method]['paramsType']): void {
    this.send(method, ...params).catch(() => {})
  }

  /** One listener an event. */
  on<Name extends keyof Events>(name: Name, listener: (payload: Events[Name][0]) => void): void {
    this.#listeners.set(name, listener)
  }

  receive({ method, params }: Message, length: number): void {
    this.onEvent?.(method, length)
    this.#listeners.get(method ?? '')?.(params as never)
  }
}

/** Has the session told of each new target of the type, which waits until it is let run. */
export const attachToNew = (session: Session, type: 'page' | 'iframe'): Promise<void> =>
  session.send('Target.setAutoAttach', {
    autoAttach: true,
    waitForDebuggerOnStart: true,
    flatten: true,
    filter: [{ type }],
  })

export const attachToPages = (root: Session): Promise<unknown> =>
  Promise.all([
    // Without it the engine keeps crashes to itself.
    root.send('Target.setDiscoverTargets', { discover: true, filter: [{ type: 'page' }] }),
    attachToNew(root, 'page'),
  ])

/** A page in the engine, attached to before its first document. */
export interface Attachment {
  connection: Connection
  session: Session
  target: string
}
