import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'

import type { Host } from '../host'

const PRESENCE_INTERVAL_MS = 30_000

/** Tells the native host, and so the extension, that the application runs: the file is never older than its rhythm. */
export function writeDesktopChromePresence(
  { runtime }: Pick<Host, 'runtime'>,
  fields: { extensionIds?: string[] } = {},
): void {
  const folder = join(runtime.facts.homePath, '.orvel')
  const presence = { app: 'orvel-desktop', updatedAt: Date.now(), pid: process.pid, ...fields }
  mkdirSync(folder, { recursive: true })
  writeFileSync(join(folder, 'desktop-chrome.json'), `${JSON.stringify(presence, null, 2)}\n`)
}

export function keepPresence(host: Host): void {
  const write = () => {
    try {
      writeDesktopChromePresence(host)
    } catch (error) {
      console.warn(`[chrome-native] presence file not written: ${(error as Error).message}`)
    }
  }
  clearInterval(host.presenceTimer)
  write()
  host.presenceTimer = setInterval(write, PRESENCE_INTERVAL_MS)
}
