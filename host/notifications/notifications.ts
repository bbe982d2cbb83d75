/** Notifications of the operating system that the pages ask for. */
import type { Host } from '../host'
import { getAppIcon } from '../windows/app-windows'
import { notify } from './notify'

export function registerNotifications({ runtime, bridge, mainWindow }: Host): void {
  bridge.trustedHandle('ensureNotificationPermission', () => {
    const supported = runtime.system.notificationsSupported()
    console.log(`[notification] ensure-permission supported=${supported}`)
    return { supported }
  })

  bridge.trustedHandle('showNotification', (_, { title, subtitle, body }) => {
    try {
      // notify answers null where the system has no notifications, which leads to the warning
      // below. An exception is logged and goes no further, so the page's call doesn't fail.
      const shown = notify(runtime, { title, subtitle, body, icon: getAppIcon(runtime) }, () => {
        // The window is shown first and looked up only then, at the time of the click: the one
        // that was current when the notification appeared may be gone.
        mainWindow.showMainWindow()
        bridge.push(mainWindow.current(), 'onNotificationClick')
      })
      if (shown) console.log(`[notification] shown: ${title}`)
      else console.warn('[notification] the system does not support notifications')
    } catch (error) {
      console.error('[notification] not shown:', error)
    }
  })
}

/** A click on a notification of the background inbox. */
export function openInboxNotification({ bridge, mainWindow }: Host, notificationId: string): void {
  // Looked up before anything is shown, because it decides the way: an open page gets the id as an
  // event, otherwise the route carries it into the window.
  const window = mainWindow.current()
  if (window) {
    mainWindow.showMainWindow()
    bridge.push(window, 'onNotificationClick', notificationId)
  } else {
    mainWindow.navigateMainWindow(notificationId ? `/notifications/${notificationId}` : '/notifications')
  }
}
