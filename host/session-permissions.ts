/** What the application's own pages may use without being asked. Every other page gets nothing. */
import type { Host } from './host'
import { isRendererUrl } from './renderer-protocol'

const ALLOWED = new Set([
  'notifications',
  'media',
  'display-capture',
  'fullscreen',
  'pointerLock',
  'clipboard-read',
  'clipboard-sanitized-write',
])

const allowSessionPermission = (kind: string, url: string, allowDev: boolean): boolean =>
  ALLOWED.has(kind) && isRendererUrl(url, allowDev)

export function installSessionPermissions({ runtime, isDev }: Host): void {
  runtime.session.setPermissionHandler((kind, url) => allowSessionPermission(kind, url, isDev))
}
