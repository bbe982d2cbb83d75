/** The background client of the notification inbox: it notifies while no page shows. */
import type { BackgroundInboxSession } from './bridge'
import type { NativeImage } from './runtime/runtime'

export interface NovuBackground {
  start(session: BackgroundInboxSession): void
  stop(): void
  clearAll(): void
  getUnreadCount(): number
}

export interface NovuBackgroundCallbacks {
  onUnreadCount(count: number): void
  onNotificationClick(notificationId: string): void
  getIcon(): NativeImage
  isWindowVisible(): boolean
  isDesktopEnabled(): boolean
}

/** Idle until it is given a session. */
export function createNovuBackground(callbacks: NovuBackgroundCallbacks): NovuBackground {
  // There is no connection to close, but the unread count shown elsewhere must fall back to 0.
  const stop = () => callbacks.onUnreadCount(0)
  return {
    // Resets the count first, also when the session turns out incomplete. A warning is all that
    // follows, whichever way the check goes, and of the callbacks only `onUnreadCount` is called.
    start(session) {
      stop()
      // An empty field counts as missing, just as an absent one does.
      const complete = session.applicationIdentifier && session.subscriberId && session.subscriberHash
      console.warn(
        complete
          ? '[novu-background] not available in this version; the pages alone notify'
          : '[novu-background] incomplete session; not starting',
      )
    },
    stop,
    clearAll() {},
    getUnreadCount: () => 0,
  }
}
