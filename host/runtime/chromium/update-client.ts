/**
 * Replaces the AppImage that runs by its next release. It reads the same feed as the client behind Electron,
 * and installs nothing whose size and digest differ from what the feed says.
 */
import { createHash } from 'node:crypto'
import { renameSync } from 'node:fs'
import { chmod, open, rm } from 'node:fs/promises'

import { Emitter } from '../emitter'
import type { Application, AutoUpdateClient, UpdateEvents, UpdateSettings } from '../runtime'
import { requireSecureSource } from '../update-source'
import { compareVersions } from '../versions'

interface UpdateClientContext {
  app: Pick<Application, 'on' | 'quit' | 'relaunch'>
  /** The file that runs. */
  appImage: string
  version: string
  arch: string
}

interface Release {
  version: string
  url: URL
  size: number
  sha512: string
}

export class UpdateClient extends Emitter<UpdateEvents> implements AutoUpdateClient {
  #settings!: UpdateSettings
  #download: 'none' | 'running' | 'complete' = 'none'
  #isInstallAsked = false
  /** Beside the application, so that one step puts it in its place. */
  readonly #file: string

  constructor(private readonly context: UpdateClientContext) {
    super()
    this.#file = `${context.appImage}.update`
    context.app.on('will-quit', () => this.#install())
  }

  configure(settings: UpdateSettings): void {
    this.#settings = settings
  }

  async checkForUpdates(): Promise<void> {
    if (this.#download !== 'none') return
    this.emit('checking-for-update')
    const release = await this.#readFeed()
    const isWanted = this.#settings.allowPrerelease || !release.version.includes('-')
    if (!isWanted || compareVersions(release.version, this.context.version) <= 0) {
      this.emit('update-not-available')
      return
    }
    this.emit('update-available', release)
    if (this.#settings.autoDownload) void this.#take(release)
  }

  quitAndInstall(_silent: boolean, startAgain: boolean): void {
    this.#isInstallAsked = true
    if (startAgain) this.context.app.relaunch()
    this.context.app.quit()
  }

  async #readFeed(): Promise<Release> {
    const { arch } = this.context
    const feedFile = arch === 'x64' ? 'latest-linux.yml' : `latest-linux-${arch}.yml`
    const address = new URL(`${this.#settings.feedUrl}/${feedFile}`)
    const response = await get(address)
    const { load } = await import('js-yaml')
    const feed = load(await response.text()) as {
      version?: string
      files?: { url: string; size?: number; sha512?: string }[]
    } | null
    const file = feed?.files?.find(({ url }) => url.endsWith('.AppImage'))
    if (!feed?.version || !file?.size || !file.sha512)
      throw new Error(`${feedFile} names no AppImage with its size and digest.`)
    const { size, sha512 } = file
    return { version: feed.version, url: new URL(file.url, address), size, sha512 }
  }

  async #take(release: Release) {
    this.#download = 'running'
    try {
      await this.#fetchFile(release)
      this.#download = 'complete'
      this.emit('update-downloaded', release)
    } catch (error) {
      this.#download = 'none'
      await rm(this.#file, { force: true }).catch((reason) => this.#settings.logger.warn('[updater]', reason))
      this.emit('error', error as Error)
    }
  }

  async #fetchFile({ url, size, sha512 }: Release) {
    const { body } = await get(url)
    const hash = createHash('sha512')
    let received = 0
    const file = await open(this.#file, 'w')
    try {
      for await (const chunk of body ?? []) {
        received += chunk.length
        if (received > size) break
        hash.update(chunk)
        await file.appendFile(chunk)
        this.emit('download-progress', { percent: (received / size) * 100 })
      }
    } finally {
      await file.close()
    }
    if (received !== size || hash.digest('base64') !== sha512)
      throw new Error('The downloaded update is not the file that was released, so it was deleted.')
    await chmod(this.#file, 0o755)
  }

  #install() {
    if (this.#download !== 'complete' || !(this.#settings.autoInstallOnAppQuit || this.#isInstallAsked))
      return
    try {
      renameSync(this.#file, this.context.appImage)
    } catch (error) {
      this.#settings.logger.error('[updater] the update could not be installed:', error)
    }
  }
}

/** Follows redirects itself, for each of them must be secure. */
async function get(url: URL, redirects = 5): Promise<Response> {
  requireSecureSource(url)
  const response = await fetch(url, { redirect: 'manual' })
  const location = response.headers.get('location')
  if (location && redirects > 0) return get(new URL(location, url), redirects - 1)
  if (!response.ok) throw new Error(`${url.pathname.replace(/.*\//, '')}: HTTP ${response.status}`)
  return response
}
