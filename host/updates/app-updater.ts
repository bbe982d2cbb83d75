/**
 * Looks for newer releases, on a schedule and on demand. It knows of the application only what it is given:
 * an update client that replaces the application in place, or else a manifest that names installers.
 */
import type { AppUpdaterState } from '../bridge'
import { messageOf } from '../failure'
import { pickManifestAsset, type ReleaseManifest } from './release-manifest'
import type { AutoUpdateClient, Platform } from '../runtime/runtime'
import { compareVersions } from '../runtime/versions'
import { reduceUpdaterEvent, type UpdaterEvent } from './update-state'

/**
 * Ten seconds, one hour and fifteen minutes. The last one holds back checks on focus, not the
 * scheduled ones or those asked for.
 */
const INITIAL_CHECK_DELAY_MS = 10_000
const CHECK_INTERVAL_MS = 3_600_000
const FOCUS_CHECK_THROTTLE_MS = 900_000

export type AppUpdater = ReturnType<typeof createAppUpdater>

export interface AppUpdaterOptions {
  currentVersion: string
  /** Empty turns updates off. */
  feedUrl: string
  /**
   * With a client the manifest is not read, even if both are given.
   */
  updater: AutoUpdateClient | null
  fetchManifest: (() => Promise<ReleaseManifest>) | null
  platform: Platform
  arch: string
  onState: (state: AppUpdaterState) => void
  /**
   * The clock for the times of checks and for the throttle on focus.
   */
  now?: () => number
  log?: Pick<Console, 'info' | 'warn' | 'error'>
}

export function createAppUpdater({
  currentVersion,
  feedUrl,
  updater,
  fetchManifest,
  platform,
  arch,
  onState,
  now = Date.now,
  log = console,
}: AppUpdaterOptions) {
  // Updates need a feed and at least one way to use it. When this is false the state stays
  // "unsupported", and check, onFocus and start do nothing.
  const isEnabled = feedUrl !== '' && (updater !== null || fetchManifest !== null)
  let state: AppUpdaterState = { status: isEnabled ? 'idle' : 'unsupported', currentVersion }
  // Set when a check begins, whatever its outcome, so a failed check also holds back those on
  // focus. Zero lets the first focus through.
  let lastCheckAt = 0
  let pendingCheck: Promise<AppUpdaterState> | null = null
  let timers: NodeJS.Timeout[] = []

  // Compares by identity: the reducer hands back the same object when an event changes nothing,
  // and then nobody is told. A new object with equal content is reported.
  function setState(next: AppUpdaterState) {
    if (next === state) return
    state = next
    onState(state)
  }
  const handle = (event: UpdaterEvent) => setState(reduceUpdaterEvent(state, event, now()))

  // The client is configured and listened to before any check can start, so no event of a check is
  // missed.
  if (isEnabled && updater) {
    updater.configure({
      feedUrl,
      autoDownload: true,
      autoInstallOnAppQuit: true,
      allowPrerelease: false,
      logger: log,
    })
    updater.on('checking-for-update', () => handle({ type: 'checking-for-update' }))
    updater.on('update-available', ({ version }) => handle({ type: 'update-available', version }))
    updater.on('update-not-available', () => handle({ type: 'update-not-available' }))
    updater.on('download-progress', ({ percent }) => handle({ type: 'download-progress', percent }))
    updater.on('update-downloaded', ({ version }) => handle({ type: 'update-downloaded', version }))
    updater.on('error', ({ message }) => handle({ type: 'error', message }))
  }

  // Doesn't reject when a check fails: the failure becomes an "error" state, so callers of check
  // read the outcome from the state, and timers may drop the promise.
  async function runCheck() {
    try {
      if (updater) await updater.checkForUpdates()
      else await checkManifest()
    } catch (error) {
      const message = messageOf(error)
      log.warn('[updater] check failed:', message)
      handle({ type: 'error', message })
    }
  }

  // The way without a client. It sets the states itself, since "manual" has no event in the
  // reducer.
  async function checkManifest() {
    // Built anew rather than copied, so the version and download address of an earlier result are
    // gone while the check runs.
    setState({ status: 'checking', currentVersion, lastCheckedAt: state.lastCheckedAt })
    const manifest = await fetchManifest?.()
    if (!manifest?.version) throw new Error('Release manifest unavailable')
    // Some releases are called by the name of their tag.
    const version = manifest.version.trim().replace(/^v/i, '')
    // Both are needed for an offer: an installer for this machine and a higher version. With 0.2.0
    // running, "v0.3.0" is offered, while "0.2.0" or a release without an installer gives
    // "not-available".
    const asset = pickManifestAsset(manifest, platform, arch)
    setState(
      asset && compareVersions(version, currentVersion) > 0
        ? { status: 'manual', currentVersion, version, downloadUrl: asset.url, lastCheckedAt: now() }
        : { status: 'not-available', currentVersion, lastCheckedAt: now() },
    )
  }

  /** Answers the state after the check. Checks never overlap: whoever asks during one shares it. */
  function check(): Promise<AppUpdaterState> {
    // A ready update ends all further checks, as it only waits to be installed.
    if (!isEnabled || state.status === 'ready') return Promise.resolve(state)
    if (pendingCheck) return pendingCheck
    lastCheckAt = now()
    // The pending promise is cleared before the state is read, so whoever awaited this check can
    // start a new one right away.
    pendingCheck = runCheck()
      .finally(() => (pendingCheck = null))
      .then(() => state)
    return pendingCheck
  }

  return {
    getState: (): AppUpdaterState => state,
    check,
    /** The user comes back to the application. */
    onFocus(): void {
      if (isEnabled && now() - lastCheckAt >= FOCUS_CHECK_THROTTLE_MS) void check()
    },
    /** Restarts into the downloaded update. False when there is none. */
    install(): boolean {
      // A "manual" state doesn't count, since there the user runs the installer.
      if (state.status !== 'ready' || !updater) return false
      // Installs silently and starts the application again afterwards.
      updater.quitAndInstall(true, true)
      return true
    },
    start(): void {
      // A second start while timers run would double the schedule.
      if (!isEnabled || timers.length > 0) return
      timers = [
        setTimeout(() => void check(), INITIAL_CHECK_DELAY_MS),
        setInterval(() => void check(), CHECK_INTERVAL_MS),
      ]
    },
    stop(): void {
      // In Node clearTimeout ends intervals too, so one loop serves both kinds. Emptying the list
      // lets start work again.
      for (const timer of timers) clearTimeout(timer)
      timers = []
    },
  }
}
