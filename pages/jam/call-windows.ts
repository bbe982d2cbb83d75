/**
 * The windows that this page has opened for calls. The pop-up holds a call, the call window rings for one. Each
 * conversation has at most one of either.
 */
import { desktopBridge, isDesktopApp } from '@/core/desktop/bridge'
import { ROUTES } from '@/core/paths'
import type { Jam } from '@/core/records'

type Kind = Jam['anchor_type']
type Windows = Map<string, Window>

const FEATURES =
  'popup=yes,width=960,height=720,resizable=yes,scrollbars=no,toolbar=no,menubar=no,location=no,status=no'

const popups: Windows = new Map()
const callWindows: Windows = new Map()

const keyOf = (kind: Kind, id: string): string => `${kind}:${id}`

const isOpen = (windows: Windows, kind: Kind, id: string): boolean =>
  windows.get(keyOf(kind, id))?.closed === false

export const isJamPopupOpen = (kind: Kind, id: string): boolean => isOpen(popups, kind, id)
export const isJamCallWindowOpen = (kind: Kind, id: string): boolean => isOpen(callWindows, kind, id)

/** Focuses the window that is open; none when the browser refuses a new one. */
function open(windows: Windows, name: string, route: string, kind: Kind, id: string): Window | null {
  const key = keyOf(kind, id)
  const known = windows.get(key)
  if (known && !known.closed) {
    known.focus()
    return known
  }
  const path = route.replace(/:\w+/, encodeURIComponent(id))
  const url = isDesktopApp() ? `${location.origin}${location.pathname}#${path}` : location.origin + path
  const opened = window.open(url, name + key, FEATURES)
  if (opened) windows.set(key, opened)
  return opened
}

export const openJamPopup = (kind: Kind, id: string): Window | null =>
  open(popups, 'orvel-jam-', kind === 'dm' ? ROUTES.DM_JAM : ROUTES.TOPIC_JAM, kind, id)

/** Brings the window of the call forward, whether it holds the call or rings for it. Answers whether there is one. */
export function focusJamWindow(kind: Kind, id: string): boolean {
  const key = keyOf(kind, id)
  if (!isJamPopupOpen(kind, id)) popups.delete(key)
  const popup = popups.get(key)
  const callWindow = isJamCallWindowOpen(kind, id) ? callWindows.get(key) : undefined
  // The desktop's host shows its own window when it is asked to open it again.
  if (!popup && callWindow === window) void desktopBridge()?.openJamCallWindow?.(kind, id)
  else (popup ?? callWindow)?.focus()
  return Boolean(popup ?? callWindow)
}

/** Rings. The desktop's host shows the window, and tells when it is closed. */
export function openJamCall(kind: Kind, id: string): Window | null {
  const openWindow = desktopBridge()?.openJamCallWindow
  if (!openWindow || isJamCallWindowOpen(kind, id))
    return open(
      callWindows,
      'orvel-jam-call-',
      kind === 'dm' ? ROUTES.DM_JAM_CALL : ROUTES.TOPIC_JAM_CALL,
      kind,
      id,
    )
  void openWindow(kind, id)
  callWindows.set(keyOf(kind, id), window)
  return window
}

export const forgetJamCallWindow = (kind: Kind, id: string): void => void callWindows.delete(keyOf(kind, id))

const RINGING_MS = 30_000
const rung = new Set<string>()

/** A call rings once in a page, and only while it is new. */
export function shouldRingIncomingJam(jamId: string, startedAt: string, now = Date.now()): boolean {
  const age = now - Date.parse(startedAt)
  if (rung.has(jamId) || !(age <= RINGING_MS)) return false
  rung.add(jamId)
  return true
}
