import { existsSync, renameSync } from 'node:fs'
import { basename, extname, join } from 'node:path'

import type { Protocol } from 'devtools-protocol/types/protocol'

import { Emitter } from '../../emitter'
import type { DownloadEvents, DownloadItem } from '../../guests'
import type { Session } from '../connection'

export class GuestDownload extends Emitter<DownloadEvents> implements DownloadItem {
  #path = ''
  #total = 0
  #received = 0
  #isCancelled = false

  constructor(
    private readonly begun: Protocol.Browser.DownloadWillBeginEvent,
    private readonly folder: string,
    private readonly browser: Session,
  ) {
    super()
  }

  getFilename = (): string => this.begun.suggestedFilename
  getURL = (): string => this.begun.url
  getSavePath = (): string => this.#path
  getTotalBytes = (): number => this.#total
  getReceivedBytes = (): number => this.#received

  cancel(): void {
    this.#isCancelled = true
    this.browser.tell('Browser.cancelDownload', { guid: this.begun.guid })
  }

  progressed({ state, totalBytes, receivedBytes }: Protocol.Browser.DownloadProgressEvent): void {
    this.#total = Math.max(0, totalBytes)
    this.#received = receivedBytes
    if (state === 'inProgress') {
      this.emit('updated', 'progressing')
      return
    }
    if (state === 'completed' && this.#keep()) this.emit('done', 'completed')
    // The engine calls a broken transfer cancelled too.
    else this.emit('done', this.#isCancelled ? 'cancelled' : 'interrupted')
  }

  /** The engine would overwrite a file of the same name, so it saves under a name of its own first. */
  #keep(): boolean {
    const path = freePath(this.folder, basename(this.getFilename()) || 'download')
    try {
      renameSync(join(this.folder, this.begun.guid), path)
      this.#path = path
    } catch (error) {
      console.error('[chromium] a download could not be kept', error)
    }
    return this.#path !== ''
  }

  /** The browser ended under it. */
  broken(): void {
    this.emit('done', this.#isCancelled ? 'cancelled' : 'interrupted')
  }
}

/** File systems take no longer name. */
const MOST_BYTES = 255

/** At most so many bytes of the text. The decoder waits for the rest of a letter that is cut. */
const shortened = (text: string, bytes: number): string =>
  new TextDecoder().decode(Buffer.from(text).subarray(0, bytes), { stream: true })

/** "report.pdf", or "report (1).pdf" where that one stands already. */
function freePath(folder: string, name: string): string {
  const end = shortened(extname(name), MOST_BYTES / 2)
  const stem = name.slice(0, name.length - extname(name).length)
  for (let count = 0; ; count++) {
    const mark = count === 0 ? end : ` (${count})${end}`
    const path = join(folder, shortened(stem, MOST_BYTES - Buffer.byteLength(mark)) + mark)
    if (!existsSync(path)) return path
  }
}
