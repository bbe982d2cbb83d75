/**
 * The Chrome native host behind the bridge's `chromeNative` family. This version installs none and says so;
 * the presence file already tells the browser's side that the desktop application runs.
 */
import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'

import type { OperationResult } from '../bridge'
import type { Host } from '../host'

const PRESENCE_INTERVAL_MS = 30_000

let presenceTimer: NodeJS.Timeout | undefined

export function registerChromeNativeIpc(host: Host): void {
  const { bridge } = host
  bridge.trustedHandle('chromeNative.install', (_, extensionId) => installChromeNativeHost(extensionId))
  bridge.trustedHandle('chromeNative.status', () => ({ status: null, extensionId: null }))
  bridge.trustedHandle('chromeNative.setExtensionId', (_, extensionId) => ({
    ok: false,
    error: isValidExtensionId(extensionId) ? UNAVAILABLE : 'valid extensionId required',
  }))
  bridge.trustedHandle('chromeNative.ensureChrome', () => ({ ok: false, error: UNAVAILABLE }))

  writeDesktopChromePresence(host)
  disposeChromeNativeIpc()
  presenceTimer = setInterval(() => writeDesktopChromePresence(host), PRESENCE_INTERVAL_MS)
}

export function disposeChromeNativeIpc(): void {
  clearInterval(presenceTimer)
}

export function writeDesktopChromePresence({ runtime }: Host, fields: Record<string, unknown> = {}): void {
  const folder = join(runtime.facts.homePath, '.orvel')
  const presence = { app: 'orvel-desktop', updatedAt: Date.now(), pid: process.pid, ...fields }
  try {
    mkdirSync(folder, { recursive: true })
    writeFileSync(join(folder, 'desktop-chrome.json'), `${JSON.stringify(presence, null, 2)}\n`)
  } catch (error) {
    console.warn(`[chrome-native] presence file not written: ${(error as Error).message}`)
  }
}

const UNAVAILABLE = 'The Chrome connection is not available in this version.'

export async function installChromeNativeHost(
  extensionId?: string,
): Promise<OperationResult<{ extensionId: string; extensionIds: string[]; statusPath: string }>> {
  if (extensionId && !isValidExtensionId(extensionId)) {
    return { success: false, error: `Invalid Chrome extension id: ${extensionId}` }
  }
  return { success: false, error: UNAVAILABLE }
}

export const isValidExtensionId = (text: unknown): boolean =>
  typeof text === 'string' && /^[a-p]{32}$/.test(text.trim())
