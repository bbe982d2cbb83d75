/** How the updater's state follows from what happens, and what the menus say about it. */
import type { AppUpdaterState } from '../bridge'

/**
 * The names are those of the update client's events, which the updater passes on one to one.
 */
export type UpdaterEvent =
  | { type: 'checking-for-update' | 'update-not-available' }
  | { type: 'update-available' | 'update-downloaded'; version: string }
  | { type: 'download-progress'; percent: number }
  | { type: 'error'; message: string }

/**
 * Answers the same object when the event changes nothing. A downloaded update is never lost to a later check
 * or to a failure.
 */
export function reduceUpdaterEvent(
  state: AppUpdaterState,
  event: UpdaterEvent,
  now: number,
): AppUpdaterState {
  // States are built from these fields instead of copied, so a percentage or message from an
  // earlier state doesn't linger.
  const { status, currentVersion, lastCheckedAt } = state
  switch (event.type) {
    case 'checking-for-update':
      // A check during a download must not hide its progress or the finished update.
      if (status === 'ready' || status === 'downloading') return state
      return { status: 'checking', currentVersion, lastCheckedAt }
    case 'update-available':
      return {
        status: 'downloading',
        currentVersion,
        version: event.version,
        percent: 0,
        lastCheckedAt: now,
      }
    case 'download-progress': {
      // Whole numbers from 0 to 100, so 41.6 becomes 42 and 150 becomes 100. Rounding also lets
      // small steps within one percent pass as no change.
      const percent = Math.min(100, Math.max(0, Math.round(event.percent)))
      // Late progress must not pull a finished or failed download back to "downloading".
      return status !== 'downloading' || percent === state.percent ? state : { ...state, percent }
    }
    case 'update-downloaded':
      return {
        status: 'ready',
        currentVersion,
        version: event.version,
        lastCheckedAt: lastCheckedAt ?? now,
      }
    case 'update-not-available':
      if (status === 'ready') return state
      return { status: 'not-available', currentVersion, lastCheckedAt: now }
    // Only "error" is left here. A failure after the download doesn't take the ready update away.
    default:
      if (status === 'ready') return state
      return { status: 'error', currentVersion, message: event.message, lastCheckedAt: now }
  }
}

interface UpdateMenuItem {
  label: string
  enabled: boolean
  /**
   * What a click should do. The items that can't be clicked have "none".
   */
  action: 'check' | 'install' | 'download' | 'none'
}

export function describeUpdateMenuItem(state: AppUpdaterState | null): UpdateMenuItem {
  switch (state?.status) {
    case 'checking':
      return { label: 'Checking for Updates…', enabled: false, action: 'none' }
    case 'downloading':
      return { label: `Downloading Update (${state.percent ?? 0}%)…`, enabled: false, action: 'none' }
    case 'ready':
      return { label: `Restart to Update (v${state.version})`, enabled: true, action: 'install' }
    case 'manual':
      return { label: `Download Orvel v${state.version}…`, enabled: true, action: 'download' }
    case 'unsupported':
      return { label: 'Check for Updates…', enabled: false, action: 'none' }
    // Covers null as well as "idle", "not-available" and "error": in all of them the user may
    // check, or check again.
    default:
      return { label: 'Check for Updates…', enabled: true, action: 'check' }
  }
}
