/** Windows that show the application's pages stay on them; links leave for the system browser. */
import { jamPopupWindowOptions, type WindowHost } from './app-windows'
import type { Host } from '../host'
import { loggedSite } from '../main-log'
import { attachRendererLoadLogging, isRendererUrl, parseUrl } from '../renderer-protocol'
import type { CreatedPage, DesktopRuntime, Page, Preventable } from '../runtime/runtime'

const isAllowedExternalUrl = (url: string): boolean =>
  ['http:', 'https:'].includes(parseUrl(url)?.protocol ?? '')

/** Opens an HTTP or HTTPS address in the user's own browser and ignores any other. */
export function openExternalIfAllowed({ system }: DesktopRuntime, url: string): void {
  if (!isAllowedExternalUrl(url)) return
  system
    .openExternal(url)
    .catch((error) => console.warn('[nav] no browser opened', loggedSite(url), (error as Error).message))
}

export function guardRendererNavigation(host: Host, page: CreatedPage): void {
  const keepsPage = (event: Preventable, url: string) => {
    if (!isRendererUrl(page.getURL(), host.isDev) || isRendererUrl(url, host.isDev)) return false
    event.preventDefault()
    console.warn(`[nav] blocked renderer navigation to ${loggedSite(url)}`)
    return true
  }
  page.on('will-navigate', (event, url) => {
    if (keepsPage(event, url)) openExternalIfAllowed(host.runtime, url)
  })
  page.on('will-redirect', keepsPage)
}

/** A call's own page, and that of a link to one. */
const JAM_POPUP_PATH = /^\/(jam\/(topics|dms)\/[^/]+(\/call)?|j\/[^/]+)\/?$/

export function isJamPopupUrl(url: string, openerUrl: string): boolean {
  const target = parseUrl(url)
  const opener = parseUrl(openerUrl)
  // Compared by hand: the origin of a URL with a scheme of its own reads "null".
  if (!target || target.protocol !== opener?.protocol || target.host !== opener.host) return false
  return JAM_POPUP_PATH.test(target.hash.slice(1)) || JAM_POPUP_PATH.test(target.pathname)
}

/** Only a call may open as a window of the application, and the same rule holds in that window. */
export function attachWindowOpenHandler(host: WindowHost, page: Page): void {
  page.setWindowOpenHandler((url) => {
    if (isJamPopupUrl(url, page.getURL())) return { action: 'allow', options: jamPopupWindowOptions(host) }
    openExternalIfAllowed(host.runtime, url)
    return { action: 'deny' }
  })
  page.on('did-create-window', (child) => {
    child.on('ready-to-show', () => child.show())
    attachWindowOpenHandler(host, child.page)
    attachRendererLoadLogging(child.page)
  })
}
