/** Calls have windows of their own, each with a small window that mirrors it while it is not focused. */
import type { Host } from './host'

export function registerCallWindows({ bridge }: Host): void {
  bridge.trustedHandle('openJamCallWindow', () => {})
  bridge.trustedHandle('closeJamCallWindow', () => {})
  bridge.trustedHandle('jamMiniRegister', () => {})
  bridge.trustedHandle('jamMiniUnregister', () => {})
  bridge.trustedHandle('jamMiniReady', () => null)
  bridge.trustedHandle('jamMiniRestore', () => {})
  bridge.trustedHandle('jamMiniDismiss', () => {})
  for (const notice of [
    'jamMiniPushState',
    'jamMiniPushBgImages',
    'jamMiniPushFrame',
    'jamMiniLeave',
    'jamMiniToggleMic',
    'jamMiniToggleCamera',
    'jamMiniToggleShare',
    'jamMiniToggleCaptions',
    'jamMiniSendReaction',
    'jamMiniSetBgSelection',
    'jamMiniUploadBgImage',
  ] as const) {
    bridge.trustedOn(notice, () => {})
  }
}
