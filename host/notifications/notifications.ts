/** Notifications of the operating system that the pages ask for. */
import { getAppIcon } from '../windows/app-windows'
import type { NotificationRequest } from '../bridge'
import type { Host } from '../host'
import type { Notification } from '../runtime/runtime'

export function registerNotifications(host: Host): void {
  const { runtime, bridge, mainWindow } = host
  /** Held until they close: a notification that nothing holds loses its click handler. */
  const activeNotifications = new Set<Notification>()

  bridge.trustedHandle('ensureNotificationPermission', () => {
    const supported = runtime.system.notificationsSupported()
    console.log(`[notification] ensure-permission supported=${supported}`)
    return { supported }
  })

  bridge.trustedHandle('showNotification', (_, request) => {
    try {
      show(request)
    } catch (error) {
      console.error('[notification] not shown:', error)
    }
  })

  function show({ title, subtitle, body }: NotificationRequest) {
    if (!runtime.system.notificationsSupported()) {
      console.warn('[notification] the system does not support notifications')
      return
    }
    const icon = getAppIcon(runtime)
    const notification = runtime.createNotification({
      title,
      subtitle,
      body,
      silent: false,
      ...(!icon.isEmpty() && { icon }),
    })
    activeNotifications.add(notification)
    notification.on('close', () => activeNotifications.delete(notification))
    notification.on('click', () => {
      mainWindow.showMainWindow()
      bridge.push(mainWindow.current(), 'onNotificationClick')
    })
    notification.on('failed', (error) => console.warn('[notification] failed:', error))
    notification.show()
    console.log(`[notification] shown: ${title}`)
  }
}

/** A click on a notification of the background inbox. */
export function openInboxNotification({ bridge, mainWindow }: Host, notificationId: string): void {
  const window = mainWindow.current()
  if (window) {
    mainWindow.showMainWindow()
    bridge.push(window, 'onNotificationClick', notificationId)
  } else {
    mainWindow.navigateMainWindow(notificationId ? `/notifications/${notificationId}` : '/notifications')
  }
}
