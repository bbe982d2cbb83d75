/** Keeps the application current. */
import type { AppUpdaterState } from './bridge'
import type { Host } from './host'

export interface AppUpdater {
  getState(): AppUpdaterState
}

/**
 * A page that asks gets null, which the bridge's types allow for the state, and the two actions
 * resolve without a value.
 */
export function registerUpdaterIpc({ bridge }: Host): void {
  bridge.trustedHandle('updater.getState', () => null)
  bridge.trustedHandle('updater.check', () => null)
  bridge.trustedHandle('updater.install', () => {})
  bridge.trustedHandle('updater.openDownload', () => {})
}

export function setupAppUpdater(_host: Host): void {}
