/** The user's own Chrome behind the bridge's `chromeNative` family. */
import type { Host } from '../host'
import { isValidExtensionId, readStoredExtensionId, writeStoredExtensionId } from './extension-ids'
import { installChromeNativeHost, readChromeNativeStatus } from './install'
import { ensureChromeRunning } from './launch'
import { keepPresence } from './presence'

/**
 * Puts four request handlers on the bridge and then starts the presence file. Registering again is
 * harmless for the timer, since `keepPresence` clears the old one first.
 */
export function registerChromeNativeIpc(host: Host): void {
  const { bridge, runtime } = host
  // What a page sends may be of any type. Anything but a string counts as not given, so `install`
  // falls back to the stored id and `ensureChrome` starts Chrome without an address.
  const text = (value: unknown) => (typeof value === 'string' ? value : undefined)

  bridge.trustedHandle('chromeNative.install', (_, id) => installChromeNativeHost(host, text(id)))
  bridge.trustedHandle('chromeNative.status', () => ({
    status: readChromeNativeStatus(runtime.facts),
    extensionId: readStoredExtensionId(runtime.facts),
  }))
  bridge.trustedHandle('chromeNative.setExtensionId', (_, id) => {
    // `writeStoredExtensionId` throws on an invalid id, so the check comes first and the page gets
    // an answer instead of an exception.
    if (typeof id !== 'string' || !isValidExtensionId(id))
      return { ok: false, error: 'valid extensionId required' }
    writeStoredExtensionId(runtime.facts, id)
    return { ok: true }
  })
  bridge.trustedHandle('chromeNative.ensureChrome', (_, url) => ensureChromeRunning(host, text(url)))
  // The first write happens at once and creates the `.orvel` folder, which storing an id needs but
  // does not create.
  keepPresence(host)
}

/**
 * Stops the timer only: the presence file stays, with the time of its last write.
 */
export function disposeChromeNativeIpc(host: Host): void {
  clearInterval(host.presenceTimer)
}
