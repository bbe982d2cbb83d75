/**
 * What a page in a window of a desktop application does, and a page in a browser's tab does not. The functions
 * run in the page, taken as text: each names nothing outside itself but its arguments and the page's globals.
 */
import type { PageTransport } from '../page-transport'
import { drawOverlays } from './drawn-overlays'
import type { PageSettings } from './page-end'
import type { Shortcut } from './shortcuts'
import { keepStorageTwice } from './storage-journal'
import { showGuestViews } from './view-layer'

export const windowBehaviours: ((page: PageTransport, settings: PageSettings) => void)[] = [
  keepStorageTwice,
  claimMenuShortcuts,
  tellWindowState,
  askBeforeClosing,
  askBeforeOpeningWindows,
  askBeforeLeaving,
  askBeforeSharingScreens,
  showNotifications,
  drawOverlays,
  showGuestViews,
]

function claimMenuShortcuts(page: PageTransport): void {
  let shortcuts: Shortcut[] = []
  page.on('window:shortcuts', (changed) => (shortcuts = changed as Shortcut[]))
  const claim = (event: KeyboardEvent) => {
    const claimed = shortcuts.find(
      ({ key, ctrl, alt, shift, meta }) =>
        key === event.key.toLowerCase() &&
        ctrl === event.ctrlKey &&
        alt === event.altKey &&
        shift === event.shiftKey &&
        meta === event.metaKey,
    )
    if (!claimed) return
    event.preventDefault()
    event.stopImmediatePropagation()
    if (!event.repeat) page.send('window:shortcut', [claimed.accelerator])
  }
  addEventListener('keydown', claim, true)
}

function tellWindowState(page: PageTransport): void {
  const { availWidth: width, availHeight: height } = screen
  const { availLeft: x = 0, availTop: y = 0 } = screen as { availLeft?: number; availTop?: number }
  page.send('window:opened', [{ x, y, width, height }])
  const dark = matchMedia('(prefers-color-scheme: dark)')
  const tellColors = () => page.send('window:colors', [dark.matches])
  dark.addEventListener('change', tellColors)
  tellColors()
  // The focus may only have moved into a frame of the page: once it has settled, the document knows.
  const tellFocus = () => setTimeout(() => page.send('window:focus', [document.hasFocus()]))
  addEventListener('focus', tellFocus)
  addEventListener('blur', tellFocus)
  addEventListener('visibilitychange', () => page.send('window:visibility', []))
}

function askBeforeClosing(page: PageTransport, { hasDisplay }: PageSettings): void {
  window.close = () => page.send('window:close', [])
  if (hasDisplay) addEventListener('beforeunload', (event) => event.preventDefault())
}

/** A window for a foreign page never opens here, so the host is asked without one appearing for a moment. */
function askBeforeOpeningWindows(page: PageTransport): void {
  const openWindow = window.open.bind(window)
  window.open = (url, target, features) => {
    const text = String(url ?? '')
    const address = URL.canParse(text, document.baseURI) ? new URL(text, document.baseURI) : null
    const staysHere = /^_(self|parent|top)$/.test(target ?? '')
    const isForeign = address && address.protocol !== 'about:' && address.origin !== location.origin
    if (staysHere || !isForeign) return openWindow(url, target, features || 'popup')
    page.send('window:open', [address.href])
    return null
  }
  const openLink = (event: MouseEvent) => {
    const link = event.composedPath().find((node) => node instanceof HTMLAnchorElement)
    if (!link?.href || link.download || event.defaultPrevented || event.button > 1) return
    const wantsWindow = event.button === 1 || event.ctrlKey || event.metaKey || event.shiftKey
    if (!wantsWindow && /^(_self|_parent|_top)?$/.test(link.target)) return
    event.preventDefault()
    window.open(link.href, '_blank', 'popup,noopener')
  }
  addEventListener('click', openLink)
  addEventListener('auxclick', openLink)
}

/** The host hears of each document that the engine fetches. Any other address leads out of the window. */
function askBeforeLeaving(page: PageTransport): void {
  navigation.addEventListener('navigate', (event) => {
    const { url } = event.destination
    if (/^https?:/.test(url) || event.downloadRequest !== null) return
    event.preventDefault()
    page.send('window:leave', [url])
  })
}

/** The host says whether, and a share never carries sound. */
function askBeforeSharingScreens(page: PageTransport): void {
  const media = globalThis.MediaDevices?.prototype
  // oxlint-disable-next-line typescript/unbound-method -- called on the object that it is asked of
  const capture = media?.getDisplayMedia
  if (!capture) return
  media.getDisplayMedia = async function getDisplayMedia(options) {
    if (!(await page.invoke('window:share-screen', [])))
      throw new DOMException('Permission denied', 'NotAllowedError')
    return capture.call(this, { ...options, audio: false })
  }
}

function showNotifications(page: PageTransport): void {
  const shown = new Map<unknown, Notification>()
  page.on('window:notify', (id, title, options) => {
    const notification = new Notification(String(title), options as NotificationOptions)
    shown.set(id, notification)
    for (const event of ['click', 'close', 'error'])
      notification.addEventListener(event, () => {
        if (event !== 'click') shown.delete(id)
        page.send('window:notification', [id, event])
      })
  })
  page.on('window:withdraw', (id) => shown.get(id)?.close())
}
