/** The browser of one storage partition: a process and a data folder of its own, started when a page needs it. */
import { mkdirSync } from 'node:fs'
import { rm } from 'node:fs/promises'
import { setTimeout as wait } from 'node:timers/promises'

import type { Protocol } from 'devtools-protocol/types/protocol'

import { Emitter } from '../../emitter'
import type { DownloadItem, Partition } from '../../guests'
import { type BrowserProcess, startBrowser } from '../browser-process'
import { type Attachment, attachToPages, type Session } from '../connection'
import { GuestDownload } from './guest-download'
import type { ChromiumWindow } from '../window'
import type { ChromiumGuestPage } from './guest-page'
import { GuestPermissions } from './guest-permissions'
import { GUEST_PREFERENCES } from './guest-requests'
import { prepareProfile } from '../profile'

/**
 * The engine writes its data down before it goes, unless it takes longer than this. The application, which would leave
 * a frozen one behind, waits a little longer.
 */
const END_LIMIT_MS = 4_000

/** A page that has asked for nothing until then has nothing to load. */
const BLANK_AFTER_MS = 2_000

export interface GuestBrowserContext {
  executable: string
  /** The data folder is the partition's own. */
  switches: (profile: string) => string[]
  profile: string
  downloads: string
  /** A page has opened a window: it is told which page, and what the new one is. */
  onOpened(opener: ChromiumGuestPage, attachment: Attachment): void
}

interface Running extends BrowserProcess {
  /** Pages that wait for whoever asked for them. */
  arrived: Map<string, Session>
}

export class GuestBrowser
  extends Emitter<{ 'will-download': (item: DownloadItem) => void }>
  implements Partition
{
  readonly permissions = new GuestPermissions()
  readonly pages = new Set<ChromiumGuestPage>()
  readonly #windows = new Set<ChromiumWindow>()
  #areWindowsShown = true
  readonly #downloads = new Map<string, GuestDownload>()
  /** How many pages the host waits for. */
  #awaited = 0
  #running: Promise<Running> | null = null

  constructor(private readonly context: GuestBrowserContext) {
    super()
  }

  setPermissionRequestHandler(handler: GuestPermissions['onRequest']): void {
    this.permissions.onRequest = handler
  }

  setPermissionCheckHandler(handler: GuestPermissions['onCheck']): void {
    this.permissions.onCheck = handler
  }

  async open(url: string): Promise<Attachment> {
    const running = await this.#start()
    const { connection, arrived } = running
    const size = { width: 1280, height: 800 }
    this.#awaited++
    try {
      const { targetId: target } = await connection.root.send('Target.createTarget', {
        url,
        // A tab behind another one would stand still.
        newWindow: true,
        ...size,
      })
      const session = arrived.get(target)
      arrived.delete(target)
      if (!session) throw new Error('The browser opened no page.')
      return { connection, session, target }
    } finally {
      this.#awaited--
      this.#refuseStrays(running)
    }
  }

  addWindow(window: ChromiumWindow): void {
    this.#windows.add(window)
    window.on('closed', () => this.#windows.delete(window))
    if (!this.#areWindowsShown) window.hide()
  }

  showWindows(areShown: boolean): void {
    this.#areWindowsShown = areShown
    for (const window of this.#windows) {
      if (areShown) window.showInactive()
      else window.hide()
    }
  }

  /** A browser that runs knows more than any command would have it forget. */
  async clearStorageData(): Promise<void> {
    for (const window of this.#windows) window.destroy()
    const running = await this.#running?.catch(() => null)
    running?.kill('SIGKILL')
    await running?.ended
    // What it had started may still write for a moment.
    await rm(this.context.profile, { recursive: true, force: true, maxRetries: 10 })
  }

  /** In order, so that fresh cookies are kept. */
  async end(): Promise<void> {
    const running = await this.#running?.catch(() => null)
    if (!running) return
    running.connection.root.tell('Browser.close')
    await Promise.race([running.ended, wait(END_LIMIT_MS, null, { ref: false })])
    running.kill('SIGKILL')
  }

  #start(): Promise<Running> {
    this.#running ??= this.#launch().catch((error) => {
      this.#running = null
      throw error
    })
    return this.#running
  }

  async #launch(): Promise<Running> {
    const { executable, switches, profile, downloads } = this.context
    prepareProfile(profile, GUEST_PREFERENCES)
    try {
      mkdirSync(downloads, { recursive: true })
    } catch (error) {
      // It may lead to a disk that is away. Sites open all the same.
      console.warn(`[chromium] nothing can be saved in ${downloads}: ${(error as Error).message}`)
    }
    const running = {
      ...startBrowser(executable, switches(profile)),
      arrived: new Map<string, Session>(),
    }
    void running.ended.then((reason) => this.#ended(reason))
    const { connection } = running
    const { root } = connection
    this.permissions.connect(root)

    root.on('Target.attachedToTarget', ({ sessionId, targetInfo, waitingForDebugger }) => {
      // Otherwise it is one more session of a page that is known.
      if (waitingForDebugger) this.#attached(running, connection.session(sessionId), targetInfo)
    })
    root.on('Target.targetDestroyed', ({ targetId }) => this.#pageOf(targetId)?.destroyed())
    root.on('Target.targetCrashed', ({ targetId, status, errorCode }) =>
      this.#pageOf(targetId)?.crashed(status, errorCode),
    )
    root.on('Browser.downloadWillBegin', (begun) => {
      const download = new GuestDownload(begun, downloads, root)
      this.#downloads.set(begun.guid, download)
      this.emit('will-download', download)
    })
    root.on('Browser.downloadProgress', (progress) => {
      this.#downloads.get(progress.guid)?.progressed(progress)
      if (progress.state !== 'inProgress') this.#downloads.delete(progress.guid)
    })
    await Promise.all([
      attachToPages(root),
      root.send('Browser.setDownloadBehavior', {
        behavior: 'allowAndName',
        downloadPath: downloads,
        eventsEnabled: true,
      }),
    ])
    return running
  }

  #attached(running: Running, session: Session, { targetId, openerId }: Protocol.Target.TargetInfo) {
    const opener = openerId && this.#pageOf(openerId)
    if (opener) {
      this.context.onOpened(opener, { connection: running.connection, session, target: targetId })
      return
    }
    running.arrived.set(targetId, session)
    this.#refuseStrays(running)
  }

  /** Pages of the engine's own making, which nobody would ever see or close. */
  #refuseStrays({ connection, arrived }: Running) {
    if (this.#awaited > 0) return
    for (const [target, session] of arrived) refusePage({ connection, session, target })
    arrived.clear()
  }

  #pageOf(target: string): ChromiumGuestPage | undefined {
    return [...this.pages].find((page) => page.target === target)
  }

  #ended(reason: string) {
    this.#running = null
    for (const download of this.#downloads.values()) download.broken()
    this.#downloads.clear()
    for (const page of this.pages) page.crashed(reason, -1, true)
  }
}

/**
 * Its opener waits until it runs. It must ask no site for anything: an address may only work once. What is held back
 * would go on its way as the page closes, so it fails before.
 */
export function refusePage({ connection, session, target }: Attachment): void {
  const close = () => connection.root.tell('Target.closeTarget', { targetId: target })
  const isBlank = setTimeout(close, BLANK_AFTER_MS).unref()
  session.on('Fetch.requestPaused', ({ requestId }) => {
    clearTimeout(isBlank)
    session.send('Fetch.failRequest', { requestId, errorReason: 'Aborted' }).then(close, close)
  })
  session.tell('Fetch.enable', { patterns: [{ urlPattern: '*' }] })
  session.tell('Runtime.runIfWaitingForDebugger')
}
