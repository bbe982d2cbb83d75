/** Notifications of the operating system, which the page shows itself or has the desktop host show. */
import { useEffect } from 'react'
import { desktopBridge, isMacDesktopApp } from '@/core/desktop/bridge'
import { readStored, writeStored } from '@/core/page-storage'
import { useLatest } from '@/core/use-latest'
import type { NativeNotificationContent } from './notification-texts'

const ENABLED_KEY = 'orvel.desktopNotificationsEnabled'
const LAST_KEY = 'orvel.notificationPermissionLast'
const ASKED_KEY = 'orvel.notificationPermissionAsked'

export type Permission = NotificationPermission | 'unsupported'

const currentPermission = (): Permission =>
  'Notification' in globalThis ? Notification.permission : 'unsupported'

/** Of this device. On until somebody turns it off. */
export const isDesktopNotificationsEnabled = (): boolean => readStored('localStorage', ENABLED_KEY) !== '0'

export const setDesktopNotificationsPref = (isOn: boolean): void =>
  writeStored('localStorage', ENABLED_KEY, isOn ? '1' : '0')

function remember(permission: Permission): Permission {
  if (permission !== 'unsupported') writeStored('localStorage', LAST_KEY, permission)
  return permission
}

/** Whoever has taken back their decision in the browser's or the system's settings may be asked once more. */
export function syncNotificationPermission(): Permission {
  const permission = currentPermission()
  const last = readStored('localStorage', LAST_KEY)
  if (permission === 'default' && (last === 'granted' || last === 'denied'))
    writeStored('localStorage', ASKED_KEY, null)
  return remember(permission)
}

export async function requestNotificationPermission(): Promise<Permission> {
  const permission = syncNotificationPermission()
  if (permission === 'unsupported') return permission
  writeStored('localStorage', ASKED_KEY, '1')
  if (permission !== 'default') return permission
  try {
    return remember(await Notification.requestPermission())
  } catch (error) {
    console.warn('[native-notification] the permission could not be asked for', error)
    return remember(currentPermission())
  }
}

export async function askNotificationPermissionIfDefault(): Promise<Permission> {
  const permission = syncNotificationPermission()
  return permission === 'default' ? requestNotificationPermission() : permission
}

interface NativeNotificationDisplay {
  title: string
  subtitle?: string
  body: string
}

/** Only macOS has a line of its own for what stands between title and text. */
function nativeNotificationDisplay(content: Partial<NativeNotificationContent>): NativeNotificationDisplay {
  const [workspace, thread, summary] = [content.workspaceName, content.threadTitle, content.summaryLine].map(
    (text) => text?.trim() ?? '',
  ) as [string, string, string]
  if (!workspace) return { title: thread || summary || 'Notification', body: summary }
  if (isMacDesktopApp()) return { title: workspace, ...(thread && { subtitle: thread }), body: summary }
  return { title: workspace, body: [thread, summary].filter(Boolean).join('\n') }
}

/** Of several tabs that show one with the same `tag`, the browser keeps the last one's. */
export function showNativeNotification(
  content: NativeNotificationContent,
  onClick?: () => void,
  tag?: string,
): void {
  if (!isDesktopNotificationsEnabled()) return
  const display = nativeNotificationDisplay(content)
  const permission = currentPermission()
  const showByHost = desktopBridge()?.showNotification
  if (permission === 'granted') {
    console.info('[native-notification] showing web notification:', display.title)
    try {
      const shown = new Notification(display.title, { body: display.body, silent: false, tag })
      if (onClick)
        shown.addEventListener('click', () => {
          window.focus()
          onClick()
          shown.close()
        })
    } catch (error) {
      console.error('[native-notification] the browser showed no notification', error)
    }
  } else if (showByHost) {
    console.info('[native-notification] asking the desktop app to show:', display.title)
    showByHost(display).catch((error: unknown) =>
      console.error('[native-notification] the desktop app showed no notification', error),
    )
  } else if (permission === 'unsupported') {
    console.warn('[native-notification] Web Notification API unavailable')
  } else {
    console.warn(
      '[native-notification] skipped — permission is',
      permission,
      '(enable in Settings → Notifications)',
    )
  }
}

/** Of notifications that the desktop host has shown: with the id of one that it raised by itself. */
export function useNotificationClick(onClick: (notificationId?: string) => void): void {
  const latest = useLatest(onClick)
  useEffect(() => desktopBridge()?.onNotificationClick?.((id) => latest()(id || undefined)), [latest])
}

export const isPageVisible = (): boolean => !('document' in globalThis) || !document.hidden
