/** The application's own pages: their address, the files behind it, and how windows load them. */
import { isAbsolute, join, relative, resolve } from 'node:path'

import type { Host } from './host'
import { loggedSite } from './main-log'
import type { DesktopRuntime, DesktopWindow, Page } from './runtime/runtime'
import { SEALED_FRAME_HEADERS, SEALED_FRAME_PATH } from './sealed-frame'

export const RENDERER_SCHEME = 'orvel'
const RENDERER_HOST = 'localhost'
export const DEV_SERVER = 'http://localhost:3001'

/** None for text that is not a URL. */
export const parseUrl = (text: string): URL | null => (URL.canParse(text) ? new URL(text) : null)

const withRoute = (pageUrl: string, route?: string) =>
  route ? `${pageUrl}#${route.replace(/^#/, '').replace(/^(?!\/)/, '/')}` : pageUrl

export const rendererPageUrl = (route?: string): string =>
  withRoute(`${RENDERER_SCHEME}://${RENDERER_HOST}/index.html`, route)

export const devRendererUrl = (route?: string): string => withRoute(DEV_SERVER, route)

/** Whether the URL is one of the application's own pages. The development server counts when allowed. */
export function isRendererUrl(url: string, allowDev: boolean): boolean {
  const parsed = parseUrl(url)
  if (!parsed) return false
  if (parsed.protocol === `${RENDERER_SCHEME}:`) return parsed.host === RENDERER_HOST
  return allowDev && parsed.origin === DEV_SERVER
}

/** The file that a request of the pages names; none when it would leave the pages' folder. */
export function resolveRendererFile(distRoot: string, requestUrl: string): string | null {
  const url = parseUrl(requestUrl)
  if (url?.protocol !== `${RENDERER_SCHEME}:`) return null
  const path = decoded(url.pathname || '/')
  if (path === null || path.includes('\0')) return null
  const wanted = (path === '/' ? '/index.html' : path).replaceAll('\\', '/').replace(/^\/+/, '')
  const root = resolve(distRoot)
  const file = resolve(root, wanted)
  const inside = relative(root, file)
  return inside === '' || inside.startsWith('..') || isAbsolute(inside) ? null : file
}

function decoded(path: string): string | null {
  try {
    return decodeURIComponent(path)
  } catch {
    return null // a malformed escape names no file
  }
}

export function registerRendererProtocol({ scheme, facts }: DesktopRuntime): void {
  const distRoot = join(facts.appRoot, 'dist')
  const sealedFrame = join(distRoot, SEALED_FRAME_PATH)
  const notFound = () => new Response('Not found', { status: 404, headers: { 'Content-Type': 'text/plain' } })

  scheme.handle(RENDERER_SCHEME, async (request) => {
    const file = resolveRendererFile(distRoot, request.url)
    if (!file) return notFound()
    try {
      const response = await scheme.fetchFile(file)
      return file === sealedFrame ? withHeaders(response, SEALED_FRAME_HEADERS) : response
    } catch (error) {
      console.error('[renderer] protocol fetch failed', file, error)
      return notFound()
    }
  })
}

const withHeaders = ({ body, status, headers }: Response, more: Record<string, string>) =>
  new Response(body, { status, headers: { ...Object.fromEntries(headers), ...more } })

export function loadRenderer({ isDev }: Pick<Host, 'isDev'>, window: DesktopWindow, route?: string): void {
  window.page.loadURL(isDev ? devRendererUrl(route) : rendererPageUrl(route)).catch(() => {
    // The load log of the page tells it with more detail.
  })
}

export function attachRendererLoadLogging(page: Page): void {
  page.on('did-fail-load', ({ code, description, url, isMainFrame }) =>
    console.error(
      `[renderer] did-fail-load code=${code} main=${isMainFrame} url=${loggedSite(url)} ${description}`,
    ),
  )
  page.on('did-finish-load', () =>
    console.log(`[renderer] did-finish-load ${page.getURL().replace(/\?.*/, '?…')}`),
  )
}

/** Addresses that failed are told with what was asked for, a searched word for one. */
const withoutQueries = (text: string): string =>
  // From its question mark backwards: frames of strangers print here too, and may print a thousand half addresses.
  text.replace(/\?(?<=https?:\/\/[^\s?'"]+\?)[^\s'")]+/g, '?…')

/** Copies the page's warnings and errors to the host's log. */
export function attachRendererConsole(page: Page): void {
  const tags = { warning: 'WARN', error: 'ERROR', info: null, debug: null }
  page.on('console-message', ({ level, message, source, line }) => {
    if (tags[level])
      console.log(`[renderer ${tags[level]}] ${withoutQueries(message)} (${withoutQueries(source)}:${line})`)
  })
}
