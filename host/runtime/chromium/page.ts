import { mkdtemp, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { basename, join } from 'node:path'

import type { Protocol } from 'devtools-protocol/types/protocol'

import { Emitter, PreventableEvent } from '../emitter'
import type { Page, PageEvents, WindowOptions } from '../runtime'
import type { Addresses } from './addresses'
import type { Session } from './connection'
import { onConsoleMessage } from './console-messages'
import { FrameTree, type PageFrame } from './frames'
import { readFailure, unknownFailure } from './load-failure'
import type { ToHost } from './page-end'
import type { PageIpc } from './page-ipc'
import { createWire } from './wire'

const { decode } = createWire()

/** What every page of the layer works with. */
export interface PageContext {
  readonly addresses: Addresses
  readonly ipc: PageIpc
  /** The global that joins the two ends of the wire. */
  readonly key: string
  /** Somebody sees the windows, and may move, minimise and close them. */
  readonly hasDisplay: boolean
}

interface EngineEvents {
  'first-paint': () => void
  /** The user closes the window; the page has been kept for now. */
  'close-asked': () => void
  'dev-tools-wanted': () => void
}

type WindowOpenHandler = Parameters<Page['setWindowOpenHandler']>[0]

export class ChromiumPage extends Emitter<PageEvents & EngineEvents> implements Page {
  /** The engine's name for the page and for its top frame. */
  target: string | null = null
  /** Resolves once a document may load: the bridge will stand before its first script. */
  prepared: Promise<unknown> = Promise.resolve()
  /** Its process has ended, and no document has been loaded since. */
  hasCrashed = false
  wantsDevTools = false
  #session: Session | null = null
  #top: PageFrame | null = null
  /** The document that the host itself asked for: it passes the navigation guard. */
  #asked: string | null = null
  #firstUrl = ''
  #unreachableUrl: string | null = null
  #load: { resolve: () => void; reject: (error: Error) => void } | null = null
  #isLeaving = false
  #openedUrls: string[] = []
  #isDestroyed = false
  #openHandler: WindowOpenHandler = () => ({ action: 'deny' })

  constructor(
    readonly id: number,
    private readonly context: PageContext,
    /** Asks the engine for a window that shows the address. */
    private readonly open: (url: string) => void,
  ) {
    super()
  }

  /** Takes over the page of a new window before it loads anything. */
  attach(session: Session, target: string, script: string): void {
    const { key, addresses, ipc, hasDisplay } = this.context
    this.#session = session
    this.target = target
    const frames = new FrameTree(session, key, addresses, (frame) => this.#navigated(frame))
    this.#top = frames.frame(target)

    session.on('Runtime.bindingCalled', ({ name, payload, executionContextId }) => {
      if (name === key)
        ipc.receive(this, frames.frameOfContext(executionContextId), decode(payload) as ToHost)
    })
    session.on('Page.loadEventFired', () => void this.#loaded())
    session.on('Page.lifecycleEvent', ({ name, frameId }) => {
      if (name === 'firstPaint' && frameId === target) this.emit('first-paint')
    })
    session.on('Inspector.targetCrashed', () => (this.hasCrashed = true))
    session.on('Page.windowOpen', ({ url }) => this.#openedUrls.push(url))
    onConsoleMessage(session, (message) =>
      this.emit('console-message', { ...message, source: addresses.toPublic(message.source) }),
    )
    if (hasDisplay) this.#askBeforeClosing(session, target)

    this.prepared = Promise.all([
      session.send('Page.enable'),
      session.send('Runtime.enable'),
      session.send('Log.enable'),
      session.send('Page.setLifecycleEventsEnabled', { enabled: true }),
      session.send('Runtime.addBinding', { name: key }),
      // A page that another one opens may stay in the empty document with which it began.
      session.send('Page.addScriptToEvaluateOnNewDocument', { source: script, runImmediately: true }),
    ]).catch((error) => {
      if (!this.#isDestroyed) console.error('[chromium] a page could not be prepared', error)
    })
  }

  getURL(): string {
    return this.#unreachableUrl ?? (this.#top?.url || this.#firstUrl)
  }

  isDestroyed(): boolean {
    return this.#isDestroyed
  }

  loadURL(url: string): Promise<void> {
    const address = this.context.addresses.toEngine(url)
    this.#load?.reject(new Error('ERR_ABORTED'))
    const loaded = new Promise<void>((resolve, reject) => (this.#load = { resolve, reject }))
    this.#asked = withoutFragment(address)
    if (this.#session) {
      this.#session.send('Page.navigate', { url: address }).then(
        ({ loaderId }) => loaderId ?? this.#load?.resolve(),
        (error) => this.#load?.reject(error),
      )
    } else {
      this.#firstUrl = url
      this.open(address)
    }
    return loaded
  }

  reload(): void {
    this.#asked = withoutFragment(this.context.addresses.toEngine(this.getURL()))
    this.#session?.tell('Page.reload')
  }

  openDevTools(): void {
    this.wantsDevTools = true
    this.emit('dev-tools-wanted')
  }

  send(name: string, ...values: unknown[]): void {
    this.#top?.send(name, ...values)
  }

  setWindowOpenHandler(handler: WindowOpenHandler): void {
    this.#openHandler = handler
  }

  /** Where the files lie that an expression of the page names. */
  async filePaths(list: string, count: number): Promise<string[]> {
    const session = this.#session
    if (!session) return []
    const expressions = Array.from({ length: count }, (_, index) => `${list}[${index}]`)
    return Promise.all(
      expressions.map(async (expression) => {
        const { result } = await session.send('Runtime.evaluate', { expression })
        const { path } = await session.send('DOM.getFileInfo', { objectId: result.objectId ?? '' })
        return path || copyFile(session, expression)
      }),
    )
  }

  /** What the host says to a window that the page wants to open. */
  answerWindowOpen(url: string): WindowOptions | null {
    const answer = this.#openHandler(this.context.addresses.toPublic(url))
    return answer.action === 'allow' ? answer.options : null
  }

  /** The address of the next window that the page has opened. */
  async takeOpenedUrl(): Promise<string> {
    // The page's own news arrive before its answer does.
    await this.#session?.send('Runtime.evaluate', { expression: '0' })
    return this.#openedUrls.shift() || 'about:blank'
  }

  /** Whether the top frame may go where a link, a script or a redirect leads it. */
  mayNavigate(address: string, isRedirect: boolean): boolean {
    const isAsked = withoutFragment(address) === this.#asked
    this.#asked = null
    if (isAsked && !isRedirect) return true
    const event = new PreventableEvent()
    this.emit(isRedirect ? 'will-redirect' : 'will-navigate', event, this.context.addresses.toPublic(address))
    return !event.prevented
  }

  crashed(reason: string, exitCode: number): void {
    this.#isLeaving = false
    this.#load?.reject(new Error('The page crashed.'))
    this.emit('render-process-gone', { reason, exitCode })
  }

  destroy(): void {
    if (this.#isDestroyed) return
    this.#isDestroyed = true
    this.#load?.reject(new Error('The page was closed.'))
    this.emit('destroyed')
  }

  #navigated({ id, url, unreachableUrl }: Protocol.Page.Frame) {
    if (id === this.target) {
      this.#unreachableUrl = unreachableUrl ? this.context.addresses.toPublic(unreachableUrl) : null
      this.#isLeaving = false
      this.hasCrashed = false
      this.emit('did-navigate')
      // The engine asks before it closes a page only if the user has touched it.
      if (this.context.hasDisplay)
        this.#session?.tell('Runtime.evaluate', { expression: '0', userGesture: true })
    } else if (unreachableUrl) {
      const failed = { url: this.context.addresses.toPublic(unreachableUrl || url), isMainFrame: false }
      this.emit('did-fail-load', { ...unknownFailure, ...failed })
    }
  }

  async #loaded() {
    const url = this.#unreachableUrl
    if (!url) {
      this.#load?.resolve()
      this.emit('did-finish-load')
      return
    }
    const reason = await readFailure(this.#session)
    this.#load?.reject(new Error(reason.description))
    this.emit('did-fail-load', { ...reason, url, isMainFrame: true })
  }

  /**
   * A click on the window's close button can only be refused from within the page, in the dialog with which
   * a page asks to be kept. The same dialog opens when the page merely goes elsewhere.
   */
  #askBeforeClosing(session: Session, target: string) {
    session.on('Page.frameRequestedNavigation', ({ frameId }) => {
      if (frameId === target) this.#isLeaving = true
    })
    session.on('Page.frameStartedNavigating', ({ frameId, navigationType }) => {
      if (frameId === target && !/sameDocument/i.test(navigationType)) this.#isLeaving = true
    })
    session.on('Page.frameStoppedLoading', ({ frameId }) => {
      if (frameId === target) this.#isLeaving = false
    })
    session.on('Page.javascriptDialogOpening', ({ type }) => {
      if (type !== 'beforeunload') return
      session.tell('Page.handleJavaScriptDialog', { accept: this.#isLeaving })
      if (!this.#isLeaving) this.emit('close-asked')
    })
  }
}

const withoutFragment = (url: string) => url.replace(/#.*/, '')

/** A file that a program made up has no place on the disk yet. */
async function copyFile(session: Session, file: string): Promise<string> {
  const { result } = await session.send('Runtime.evaluate', {
    expression: `new Promise((resolve) => {
      const reader = new FileReader()
      reader.onload = () => resolve([${file}.name, reader.result])
      reader.readAsDataURL(${file})
    })`,
    awaitPromise: true,
    returnByValue: true,
  })
  const [name, dataUrl] = result.value as [string, string]
  const path = join(await mkdtemp(join(tmpdir(), 'orvel-file-')), basename(name))
  await writeFile(path, dataUrl.slice(dataUrl.indexOf(',') + 1), 'base64')
  return path
}
