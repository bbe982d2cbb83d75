/** What the system would show of the application. What clicks do stays behind when it is sent. */
import type { NotificationCentre } from './notification'
import type { DesktopSystem } from './system'
import type { Windows } from './windows'

export interface Desktop {
  system: DesktopSystem
  windows: Windows
  notifications: NotificationCentre
}

/**
 * Derived from what the function returns, so a field added there belongs to the type at once.
 */
export type DesktopState = ReturnType<typeof readDesktopState>

/**
 * Reads the state at the moment of the call. The lists of windows and notifications are built
 * anew, but menu, tray.menu and openedUrls are handed on as the system holds them, so a caller
 * should not change them.
 */
export function readDesktopState({ system, windows, notifications }: Desktop) {
  const { badge, openedUrls, menu, tray } = system
  return {
    windows: windows.all().map((window) => ({
      id: window.id,
      url: window.page.getURL(),
      hasCrashed: window.page.hasCrashed,
      isVisible: window.isVisible(),
      isFocused: windows.focused === window,
    })),
    menu,
    tray: tray && { toolTip: tray.toolTip, menu: tray.menu },
    notifications: notifications.shown.map(({ options: { title, subtitle, body }, isOpen }) => ({
      title,
      subtitle,
      body,
      isOpen,
    })),
    badge,
    openedUrls,
  }
}
