/** Keeps the application current: where updates come from, and who hears of them. */
import { installAppMenu } from '../menus/app-menu'
import { createAppUpdater } from './app-updater'
import { getAppIcon, isOnScreen } from '../windows/app-windows'
import type { AppUpdaterState } from '../bridge'
import type { Host } from '../host'
import { notify } from '../notifications/notify'
import type { ReleaseManifest } from './release-manifest'
import type { DesktopRuntime } from '../runtime/runtime'
import { DEFAULT_UPDATE_FEED_URL } from '../settings'
import { installUpdateNow, openUpdateDownload } from './update-actions'

export function registerUpdaterIpc(host: Host): void {
  const { bridge } = host
  bridge.trustedHandle('updater.getState', () => host.appUpdater?.getState() ?? null)
  bridge.trustedHandle('updater.check', () => host.appUpdater?.check() ?? null)
  bridge.trustedHandle('updater.install', () => installUpdateNow(host))
  bridge.trustedHandle('updater.openDownload', () => openUpdateDownload(host))
}

export function setupAppUpdater(host: Host): void {
  const { runtime, env } = host
  const { isPackaged, version, platform, arch } = runtime.facts
  const feedUrl = isPackaged || env.ORVEL_UPDATER_DEV === '1' ? updateFeedUrl(env) : ''
  const updater = supportsInPlaceUpdate(host) ? runtime.autoUpdater : null
  const appUpdater = createAppUpdater({
    currentVersion: version,
    feedUrl,
    updater,
    fetchManifest: updater ? null : () => fetchManifest(runtime, feedUrl),
    platform,
    arch,
    onState: createStateHandler(host),
  })
  host.appUpdater = appUpdater
  host.trayController?.setUpdateState(appUpdater.getState())
  appUpdater.start()
  runtime.app.on('browser-window-focus', () => appUpdater.onFocus())
}

/** An empty variable turns updates off. */
const updateFeedUrl = ({ ORVEL_UPDATE_FEED_URL }: Host['env']): string =>
  (ORVEL_UPDATE_FEED_URL ?? DEFAULT_UPDATE_FEED_URL).trim().replace(/\/+$/, '')

/** On Linux only an AppImage is the application's own to replace; a package belongs to the system. */
function supportsInPlaceUpdate({ runtime, env }: Host): boolean {
  const { isPackaged, platform } = runtime.facts
  return isPackaged && (platform !== 'linux' || Boolean(env.APPIMAGE))
}

async function fetchManifest({ system }: DesktopRuntime, feedUrl: string): Promise<ReleaseManifest> {
  const response = await system.fetch(feedUrl.replace(/\/latest$/, '/latest.json'))
  if (!response.ok) throw new Error(`latest.json: HTTP ${response.status}`)
  return response.json()
}

/** Every state reaches the pages; the menus are built anew only when they would say something else. */
function createStateHandler(host: Host): (state: AppUpdaterState) => void {
  const notifyUpdateReady = createReadyNotice(host)
  let lastUpdateMenuKey = ''

  return function handleUpdateState(state) {
    const { status, version = '', percent = 0 } = state
    host.bridge.push(host.mainWindow.current(), 'updater.onState', state)
    const key = `${status}:${version}:${Math.floor(percent / 10)}`
    if (key !== lastUpdateMenuKey) {
      lastUpdateMenuKey = key
      host.trayController?.setUpdateState(state)
      installAppMenu(host)
    }
    if (status === 'ready' && version) notifyUpdateReady(version)
  }
}

/** Tells of each version once, and only a user who has no window on screen that tells it. */
function createReadyNotice(host: Host): (version: string) => void {
  const { runtime, mainWindow } = host
  const notifiedUpdateVersions = new Set<string>()

  return (version) => {
    if (notifiedUpdateVersions.has(version)) return
    notifiedUpdateVersions.add(version)
    if (isOnScreen(mainWindow.current())) return
    const notice = { title: `Orvel ${version} is ready`, body: 'Click to restart and update.' }
    notify(runtime, { ...notice, icon: getAppIcon(runtime) }, () => void installUpdateNow(host))
  }
}
