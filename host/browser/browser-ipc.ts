/** The in-app browser behind the bridge's `browser` family. This version has none, and says so. */
import type { BrowserMcpInfo, BrowserPermissionDecisions, OperationResult, RequestName } from '../bridge'
import type { Host } from '../host'

export interface BrowserManager {
  /** Detaches every browser view from the main window that was destroyed. */
  onMainWindowGone(): void
}

const unavailable: OperationResult<never> = {
  success: false,
  error: 'The in-app browser is not available in this version.',
}

const noAgentHost: OperationResult<never> = { success: false, error: 'Browser agent host not running' }

const noPermission: BrowserPermissionDecisions = {
  media: 'deny',
  notifications: 'deny',
  geolocation: 'deny',
  midiSysex: 'deny',
  pointerLock: 'deny',
  fullscreen: 'deny',
  openExternal: 'deny',
}

const acting = [
  'browser.ensureDefaultProfile',
  'browser.openProfile',
  'browser.closeProfile',
  'browser.createTab',
  'browser.closeTab',
  'browser.activateTab',
  'browser.navigate',
  'browser.goBack',
  'browser.goForward',
  'browser.reload',
  'browser.setViewportBounds',
  'browser.hideViewport',
  'browser.showViewport',
  'browser.captureViewportFreeze',
  'browser.setOverlaySuppressed',
  'browser.findInPage',
  'browser.stopFindInPage',
  'browser.setZoom',
  'browser.adjustZoom',
  'browser.openDevTools',
  'browser.addBookmark',
  'browser.removeBookmark',
  'browser.setPermission',
  'browser.cancelDownload',
  'browser.showDownloadInFolder',
  'browser.openDownload',
  'browser.clearCompletedDownloads',
  'browser.openTabInWindow',
  'browser.openExternalUrl',
  'browser.openUrlInProfile',
  'browser.setNewTabTheme',
] as const satisfies RequestName[]

export function registerBrowserIpc({ bridge }: Host): void {
  for (const name of acting) bridge.trustedHandle(name, () => unavailable)
  bridge.trustedHandle('browser.listProfiles', () => [])
  bridge.trustedHandle('browser.listTabs', () => [])
  bridge.trustedHandle('browser.listBookmarks', () => [])
  bridge.trustedHandle('browser.listDownloads', () => [])
  bridge.trustedHandle('browser.getPermissions', () => noPermission)
  bridge.trustedHandle('browser.popupMenu', () => ({ action: null }))
  bridge.trustedHandle('browser.getMcpInfo', getBrowserMcpInfo)
  bridge.trustedHandle('browser.setAgentContext', () => noAgentHost)
}

export function disposeBrowserIpc(): void {}

export const getBrowserManager = (): BrowserManager | null => null

/** Where agents reach the browser tools; none while their server does not listen. */
export const getBrowserMcpInfo = (): BrowserMcpInfo | null => null
