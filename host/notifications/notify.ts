import type { NotificationRequest } from '../bridge'
import type { DesktopRuntime, NativeImage, Notification } from '../runtime/runtime'

/** Until they close: a notification that nothing holds loses its click. */
const activeNotifications = new Set<Notification>()

/** Shows a notification of the operating system; answers none where it has no such thing. */
export function notify(
  runtime: DesktopRuntime,
  { icon, ...texts }: NotificationRequest & { icon: NativeImage },
  onClick: () => void,
): Notification | null {
  if (!runtime.system.notificationsSupported()) return null
  const notification = runtime.createNotification({ ...texts, ...(!icon.isEmpty() && { icon }) })
  activeNotifications.add(notification)
  notification.on('close', () => activeNotifications.delete(notification))
  notification.on('click', onClick)
  notification.on('failed', (error) => console.warn('[notification] failed:', error))
  notification.show()
  return notification
}
