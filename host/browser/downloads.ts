/** What guest pages download. The list lives only as long as the host runs. */
import { randomUUID } from 'node:crypto'

import type { BrowserDownloadState, OperationResult } from '../bridge'
import type { DownloadItem } from '../runtime/guests'
import type { BrowserManager } from './browser-manager'

/**
 * The state is the plain record that pages get copies of; the item is the running download, which
 * supplies the figures and can be cancelled.
 */
interface BrowserTrackedDownload {
  state: BrowserDownloadState
  item: DownloadItem
}

const notFound = { success: false, error: 'Download not found' } as const

export class Downloads {
  /** In the order in which they started. */
  readonly #byId = new Map<string, BrowserTrackedDownload>()

  constructor(private readonly browser: BrowserManager) {}

  /**
   * To be called once for a partition, which the manager's wireSession sees to: a second listener
   * would list each download twice.
   */
  wireDownloads(profileId: string, partition: string): void {
    this.browser.host.runtime.guests
      .partition(partition)
      .on('will-download', (item) => this.#begin(item, profileId))
  }

  #begin(item: DownloadItem, profileId: string) {
    const url = item.getURL()
    const state: BrowserDownloadState = {
      id: randomUUID(),
      profileId,
      fileName: item.getFilename() || url.split('/').findLast(Boolean) || 'download',
      url,
      savePath: item.getSavePath(),
      receivedBytes: 0,
      totalBytes: item.getTotalBytes(),
      state: 'progressing',
      startedAt: Date.now(),
    }
    // Stored before the push, so that a page can use the id as soon as it hears of it.
    this.#byId.set(state.id, { state, item })
    this.#push(state)
    const refresh = (told: BrowserDownloadState['state']) => {
      // An item goes on sending events after forget or clearCompletedDownloads has dropped its
      // entry. They end here, or pages would hear again of a download that is no longer listed.
      if (!this.#byId.has(state.id)) return
      state.receivedBytes = item.getReceivedBytes()
      state.totalBytes = item.getTotalBytes()
      // An empty answer from the item doesn't wipe out a path or name that is already known.
      state.savePath = item.getSavePath() || state.savePath
      state.fileName = item.getFilename() || state.fileName
      state.state = told
      this.#push(state)
    }
    // An interruption isn't final here: the next update without one sets the state back to
    // 'progressing'.
    item.on('updated', (told) => refresh(told === 'interrupted' ? told : 'progressing'))
    // An end other than 'completed' or 'cancelled' counts as interrupted, so nothing stays
    // 'progressing' after it is done.
    item.on('done', (told) => refresh(told === 'completed' || told === 'cancelled' ? told : 'interrupted'))
  }

  #push(state: BrowserDownloadState) {
    // A copy, because refresh keeps changing the same state object.
    this.browser.push('browser.onDownloadUpdated', { download: { ...state } })
  }

  /** The newest first; those of all profiles without an id. */
  listDownloads(profileId?: string): BrowserDownloadState[] {
    // The map yields the oldest first. The sort is stable, so downloads that began in the same
    // millisecond stay in that order among themselves.
    return [...this.#byId.values()]
      .map(({ state }) => ({ ...state }))
      .filter((state) => !profileId || state.profileId === profileId)
      .toSorted((a, b) => b.startedAt - a.startedAt)
  }

  cancelDownload(downloadId: string): OperationResult {
    const download = this.#byId.get(downloadId)
    if (!download) return notFound
    try {
      download.item.cancel()
    } catch {
      // It has ended already.
    }
    download.state.state = 'cancelled'
    this.#push(download.state)
    return { success: true }
  }

  showDownloadInFolder(downloadId: string): OperationResult {
    const download = this.#byId.get(downloadId)
    if (!download) return notFound
    if (!download.state.savePath) return { success: false, error: 'File not available yet' }
    this.browser.host.runtime.system.showItemInFolder(download.state.savePath)
    return { success: true }
  }

  openDownload(downloadId: string): OperationResult {
    const path = this.#byId.get(downloadId)?.state.savePath
    // An unknown id and a download without a path yet get the same answer here, whereas
    // showDownloadInFolder tells them apart.
    if (!path) return { success: false, error: 'File not available' }
    this.browser.host.runtime.system.openPath(path)
    return { success: true }
  }

  /** Those under way end. What has been saved is the user's. */
  forget(profileId: string): void {
    for (const [id, { state }] of this.#byId) {
      if (state.profileId !== profileId) continue
      // Must come before the delete: cancelDownload finds the item by its id, and without the
      // entry the download would run on. A Map allows entries to be deleted while it is being
      // walked.
      if (state.state === 'progressing') this.cancelDownload(id)
      this.#byId.delete(id)
    }
  }

  /** All but those under way. */
  clearCompletedDownloads(profileId?: string): { success: true } {
    // Interrupted downloads go too, along with the completed and cancelled ones.
    for (const [id, { state }] of this.#byId)
      if (state.state !== 'progressing' && (!profileId || state.profileId === profileId))
        this.#byId.delete(id)
    return { success: true }
  }
}
