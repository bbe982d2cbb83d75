/**
 * The way of pictures from guest pages to the windows that show them. As text through the debugging pipe a single one
 * takes longer than a frame may last, so they go as bytes through a server on this machine's own address. It answers
 * nobody without the secret of a view, which only the window that shows it is told.
 */
import { randomUUID } from 'node:crypto'

import type { WebSocket, WebSocketServer } from 'ws'

import { serveSockets } from './local-sockets'

/** Where a window finds the pictures of a view. */
export interface PictureSource {
  url: string
  secret: string
}

/** A window gets the next picture while it still draws the last one. */
const MOST_UNDERWAY = 2

export class PictureServer {
  readonly #feeds = new Map<string, PictureFeed>()
  #server: WebSocketServer | null = null
  #url = ''

  async start(): Promise<void> {
    const { server, address } = await serveSockets(({ headers }) =>
      this.#feeds.has(String(headers['sec-websocket-protocol'])),
    )
    server.on('connection', (window) => this.#feeds.get(window.protocol)?.connect(window))
    this.#server = server
    this.#url = `ws://${address}`
  }

  close(): void {
    for (const window of this.#server?.clients ?? []) window.terminate()
    this.#server?.close()
  }

  createFeed(): PictureFeed {
    const source = { url: this.#url, secret: randomUUID() }
    const feed = new PictureFeed(source, () => this.#feeds.delete(source.secret))
    this.#feeds.set(source.secret, feed)
    return feed
  }
}

/** The pictures of one view. A window that can't keep up misses some of them, but never the newest. */
export class PictureFeed {
  #newest: Buffer | null = null
  #isNew = false
  #window: WebSocket | null = null
  #underway = 0

  constructor(
    readonly source: PictureSource,
    readonly end: () => void,
  ) {}

  show(jpeg: string): void {
    this.#newest = Buffer.from(jpeg, 'base64')
    this.#isNew = true
    this.#pass()
  }

  connect(window: WebSocket): void {
    this.#window = window
    this.#underway = 0
    this.#isNew = true
    window.on('error', () => {}) // It closes then, and the window comes again.
    window.on('message', () => {
      if (this.#window !== window) return
      this.#underway--
      this.#pass()
    })
    this.#pass()
  }

  #pass() {
    if (!this.#window || !this.#newest || !this.#isNew || this.#underway === MOST_UNDERWAY) return
    this.#underway++
    this.#isNew = false
    this.#window.send(this.#newest)
  }
}
