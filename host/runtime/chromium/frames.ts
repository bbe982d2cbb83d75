/** The frames of one page and the script contexts in them, so that each message is known by its sender. */
import type { Protocol } from 'devtools-protocol/types/protocol'

import type { Addresses } from './addresses'
import type { Session } from './connection'
import type { Frame } from '../runtime'
import type { ToPage } from './page-end'
import { createWire } from './wire'

const { encode } = createWire()

export class PageFrame implements Frame {
  url = ''
  /** The frame's main script context, while it has one. */
  context: string | null = null
  readonly #expected = new Map<string, ((...values: unknown[]) => void)[]>()

  constructor(
    private readonly session: Session,
    /** The global under which the page's end of the wire listens. */
    private readonly key: string,
  ) {}

  /** Lost when the frame shows no page that listens, like any push to a page that still loads. */
  tell(message: ToPage, context = this.context): void {
    if (!context) return
    // The engine reads a long script several times as fast as a long argument.
    const expression = `globalThis[${JSON.stringify(this.key)}]?.(${JSON.stringify(encode(message))})`
    this.session.tell('Runtime.evaluate', { expression, uniqueContextId: context })
  }

  send(name: string, ...values: unknown[]): void {
    this.tell(['push', name, values])
  }

  once(name: string, listener: (...values: unknown[]) => void): void {
    this.#expected.set(name, [...(this.#expected.get(name) ?? []), listener])
  }

  /** Hands a notice of this frame to those who wait for it. */
  hear(name: string, args: unknown[]): void {
    const expected = this.#expected.get(name)
    this.#expected.delete(name)
    for (const listener of expected ?? []) listener(...args)
  }
}

export class FrameTree {
  readonly #frames = new Map<string, PageFrame>()
  readonly #contexts = new Map<number, { frame: PageFrame; uniqueId: string }>()

  constructor(
    private readonly session: Session,
    private readonly key: string,
    addresses: Addresses,
    /** Called when a frame shows another document. */
    onNavigated: (frame: Protocol.Page.Frame) => void,
  ) {
    session.on('Page.frameNavigated', ({ frame }) => {
      this.frame(frame.id).url = addresses.toPublic(frame.url + (frame.urlFragment ?? ''))
      onNavigated(frame)
    })
    session.on('Page.navigatedWithinDocument', ({ frameId, url }) => {
      this.frame(frameId).url = addresses.toPublic(url)
    })
    session.on('Page.frameDetached', ({ frameId, reason }) => {
      if (reason === 'remove') this.#frames.delete(frameId)
    })
    session.on('Runtime.executionContextCreated', ({ context }) => {
      const { frameId, isDefault } = context.auxData ?? {}
      if (!isDefault) return
      const frame = this.frame(frameId)
      frame.context = context.uniqueId
      this.#contexts.set(context.id, { frame, uniqueId: context.uniqueId })
    })
    session.on('Runtime.executionContextDestroyed', ({ executionContextId }) => {
      this.#forget(executionContextId)
    })
    session.on('Runtime.executionContextsCleared', () => {
      for (const id of this.#contexts.keys()) this.#forget(id)
    })
  }

  frame(id: string): PageFrame {
    const frame = this.#frames.get(id) ?? new PageFrame(this.session, this.key)
    this.#frames.set(id, frame)
    return frame
  }

  /** None when the frame has shown another document since. */
  frameOfContext(id: number): PageFrame | null {
    return this.#contexts.get(id)?.frame ?? null
  }

  #forget(id: number) {
    const known = this.#contexts.get(id)
    this.#contexts.delete(id)
    if (known && known.frame.context === known.uniqueId) known.frame.context = null
  }
}
