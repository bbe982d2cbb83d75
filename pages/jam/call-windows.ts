/**
 * The windows that this page has opened for calls. The pop-up holds a call, the call window rings for one. Each
 * conversation has at most one of either for each account.
 */
import { accountKey } from '@/core/accounts/auth-state'
import { placeToHand } from '@/core/accounts/connected-workspaces'
import { desktopBridge, isDesktopApp } from '@/core/desktop/bridge'
import { ROUTES } from '@/core/paths'
import type { Jam } from '@/core/records'
import { Subscribable } from '@/core/stores/subscribable'

type Kind = Jam['anchor_type']
type JamWindowKey = `${Kind}:${string}:${string}`
type Windows = Map<JamWindowKey, Window>

const WATCH_MS = 1000
/** Somebody who doesn't answer may leave the ringing window open for ever. */
const LONGEST_RINGING_WATCH_MS = 10 * 60_000

const FEATURES =
  'popup=yes,width=960,height=720,resizable=yes,scrollbars=no,toolbar=no,menubar=no,location=no,status=no'

const popups: Windows = new Map()
const callWindows: Windows = new Map()

const watchers = new Subscribable()

/** Tells when a window opens or closes. */
export const watchCallWindows = watchers.subscribe

const keyOf = (kind: Kind, id: string): JamWindowKey => `${kind}:${id}:${accountKey()}`

const isOpen = (windows: Windows, kind: Kind, id: string): boolean =>
  windows.get(keyOf(kind, id))?.closed === false

const routeTo = (route: string, id: string): string => route.replace(/:\w+/, encodeURIComponent(id))

/** Focuses the window that is open; null when the browser refuses a new one. */
function open(windows: Windows, name: string, path: string, key: JamWindowKey): Window | null {
  const known = windows.get(key)
  if (known && !known.closed) {
    known.focus()
    return known
  }
  const url = isDesktopApp() ? `${location.origin}${location.pathname}#${path}` : location.origin + path
  const opened = window.open(url, name + key, FEATURES)
  if (opened) {
    windows.set(key, opened)
    forgetWhenClosed(windows, key, opened)
  }
  watchers.tell()
  return opened
}

/** A browser tells nobody when a window is closed, and keeps its whole page in memory for those who still hold it. */
function forgetWhenClosed(windows: Windows, key: JamWindowKey, opened: Window): void {
  const end = windows === callWindows ? Date.now() + LONGEST_RINGING_WATCH_MS : Infinity
  const watch = setInterval(() => {
    const isHeld = windows.get(key) === opened
    if (isHeld && opened.closed) {
      windows.delete(key)
      watchers.tell()
    }
    if (!isHeld || opened.closed || Date.now() > end) clearInterval(watch)
  }, WATCH_MS)
}

// The window that holds a call

export const jamPopupRoute = (kind: Kind, id: string): string =>
  routeTo(kind === 'dm' ? ROUTES.DM_JAM : ROUTES.TOPIC_JAM, id)

/** The pop-up's page as a link of this window: the desktop's pages have their paths behind the "#". */
export const jamPopupHref = (kind: Kind, id: string): string =>
  (isDesktopApp() ? '#' : '') + jamPopupRoute(kind, id)

export const isJamPopupOpen = (kind: Kind, id: string): boolean => isOpen(popups, kind, id)

export const openJamPopup = (kind: Kind, id: string): Window | null =>
  open(popups, 'orvel-jam-', jamPopupRoute(kind, id), keyOf(kind, id))

export function closeJamPopup(kind: Kind, id: string): void {
  if (isJamPopupOpen(kind, id)) popups.get(keyOf(kind, id))?.close()
  popups.delete(keyOf(kind, id))
  watchers.tell()
}

/** To be called by the pop-up itself. */
export const registerJamPopupWindow = (kind: Kind, id: string): void =>
  void popups.set(keyOf(kind, id), window)

export function unregisterJamPopupWindow(kind: Kind, id: string): void {
  if (popups.get(keyOf(kind, id)) === window) popups.delete(keyOf(kind, id))
}

/** Brings the window of the call forward, whether it holds the call or rings for it. Answers whether there is one. */
export function focusJamWindow(kind: Kind, id: string): boolean {
  const key = keyOf(kind, id)
  if (!isJamPopupOpen(kind, id)) popups.delete(key)
  const popup = popups.get(key)
  const callWindow = isJamCallWindowOpen(kind, id) ? callWindows.get(key) : undefined
  // The desktop's host shows its own window when it is asked to open it again.
  if (!popup && callWindow === window) void desktopBridge()?.openJamCallWindow?.(kind, id, placeToHand())
  else (popup ?? callWindow)?.focus()
  return Boolean(popup ?? callWindow)
}

// The window that rings

export const isJamCallWindowOpen = (kind: Kind, id: string): boolean => isOpen(callWindows, kind, id)

/** Whichever account it rang for. */
export function forgetJamCallWindow(kind: Kind, id: string): void {
  for (const key of callWindows.keys()) if (key.startsWith(`${kind}:${id}:`)) callWindows.delete(key)
}

/** Rings. The desktop's host shows the window, and tells when it is closed. */
export function openJamCall(kind: Kind, id: string): Window | null {
  const key = keyOf(kind, id)
  const isRinging = isJamCallWindowOpen(kind, id)
  const openWindow = desktopBridge()?.openJamCallWindow
  if (openWindow && !isRinging) {
    void openWindow(kind, id, placeToHand())
    callWindows.set(key, window)
    return window
  }
  const path = routeTo(kind === 'dm' ? ROUTES.DM_JAM_CALL : ROUTES.TOPIC_JAM_CALL, id)
  return open(callWindows, 'orvel-jam-call-', path, key)
}

const NEW_CALL_MS = 30_000
const rung = new Set<string>()

/** A call rings once in a page, and only while it is new. */
export function shouldRingIncomingJam(jamId: string, startedAt: string, now = Date.now()): boolean {
  const age = now - Date.parse(startedAt)
  if (rung.has(jamId) || !(age <= NEW_CALL_MS)) return false
  rung.add(jamId)
  return true
}
