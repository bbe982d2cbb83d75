/** Where a guest page stands, and whether it is on its way: what the engine tells of it, in the words of the host. */
import { setTimeout as wait } from 'node:timers/promises'

import type { Protocol } from 'devtools-protocol/types/protocol'

import type { Emitter } from '../../emitter'
import type { Attachment, Session } from '../connection'
import { readFailure, unknownFailure } from '../load-failure'
import type { GuestEvents } from './guest-events'
import { isExternal } from './guest-requests'

/** A page that is busy, or asks something, may not answer at all. */
const PAGE_PATIENCE_MS = 300

export class GuestLoad {
  url = ''
  title = ''
  /** The host has asked for a load that the engine has not begun yet. */
  #isAsked = false
  /** Loads that wait for the engine, be it because the page before is still to come. */
  #queued = 0
  readonly #frames = new Set<string>()
  #topFrame = ''
  #history: Protocol.Page.GetNavigationHistoryResponse = { currentIndex: 0, entries: [] }
  #reading: Promise<void> = Promise.resolve()
  #nextReading: Promise<void> | null = null

  constructor(
    private readonly page: Emitter<GuestEvents>,
    /** Told when the page has another document. */
    private readonly onArrival: () => void,
  ) {}

  isUnderway = (): boolean => this.#isAsked || this.#queued > 0 || this.#frames.size > 0

  hasEntry(steps: number): boolean {
    return this.#history.entries[this.#history.currentIndex + steps] !== undefined
  }

  ask(isAsked = true): void {
    this.#isAsked = isAsked
  }

  queue(load: Promise<unknown>): void {
    this.#queued++
    const answered = () => {
      this.#queued--
      this.answered()
    }
    void load.then(answered, answered)
  }

  /** Not every address begins a load: it may name a place in the same document. */
  answered(): void {
    if (!this.#isAsked) return
    this.#isAsked = false
    if (this.#frames.size === 0) this.page.emit('did-stop-loading')
  }

  /** With the page itself, before anybody could hear of the load. */
  begun(frameId: string): void {
    this.#isAsked = false
    if (this.url !== 'about:blank') this.#frames.add(frameId)
  }

  stopped(frameId: string): void {
    // The first load has begun before anybody could hear of it.
    const isFirst = frameId === this.#topFrame && this.#isAsked
    if (!this.#frames.delete(frameId) && !isFirst) return
    if (isFirst) this.#isAsked = false
    if (this.#frames.size === 0) this.page.emit('did-stop-loading')
  }

  broken(): void {
    this.#isAsked = false
    this.#frames.clear()
  }

  listen({ session, target }: Attachment): void {
    this.#topFrame = target
    session.on('Page.frameStartedLoading', ({ frameId }) => {
      const wasLoading = this.#frames.size > 0
      this.#isAsked = false
      this.#frames.add(frameId)
      if (!wasLoading) this.page.emit('did-start-loading')
    })
    session.on('Page.frameStoppedLoading', ({ frameId }) => this.stopped(frameId))
    session.on('Page.frameDetached', ({ frameId }) => this.stopped(frameId))
    session.on('Page.frameNavigated', ({ frame }) => {
      if (frame.id === target) this.#navigated(session, frame)
      else this.frameNavigated(frame)
    })
    session.on('Page.navigatedWithinDocument', ({ frameId, url }) => {
      if (frameId !== target) return
      this.url = url
      void this.#readHistory(session).then(() => {
        this.page.emit('did-navigate-in-page', url)
        this.answered()
      })
    })
  }

  #navigated(session: Session, frame: Protocol.Page.Frame) {
    this.url = frame.unreachableUrl ?? frame.url + (frame.urlFragment ?? '')
    this.title = ''
    // The frames of the document before have gone with it, and the engine may not say so.
    for (const id of this.#frames) if (id !== frame.id) this.stopped(id)
    this.onArrival()
    void this.#readHistory(session).then(async () => {
      this.page.emit('did-navigate', this.url)
      if (!frame.unreachableUrl) return
      const reason = await readFailure(session)
      this.page.emit('did-fail-load', { ...reason, url: frame.unreachableUrl, isMainFrame: true })
    })
  }

  /** A frame within the page. */
  frameNavigated({ unreachableUrl: url }: Protocol.Page.Frame): void {
    if (!url) return
    if (isExternal(url)) this.page.emit('external-link', url)
    else this.page.emit('did-fail-load', { ...unknownFailure, url, isMainFrame: false })
  }

  /**
   * One after the other, and once for all that wait: where a page has many long addresses, each answer may be a
   * hundred megabytes.
   */
  #readHistory(session: Session): Promise<void> {
    this.#nextReading ??= this.#reading.then(() => {
      this.#nextReading = null
      return this.#askForHistory(session)
    })
    return (this.#reading = this.#nextReading)
  }

  async #askForHistory(session: Session) {
    // The engine tells of a new document before the history holds it; what the page answers comes after both.
    const answered = session.send('Page.getLayoutMetrics').catch(() => {}) // it has moved on already
    await Promise.race([answered, wait(PAGE_PATIENCE_MS, null, { ref: false })])
    const history = await session.send('Page.getNavigationHistory').catch(() => null)
    if (history) this.#history = history
  }
}
