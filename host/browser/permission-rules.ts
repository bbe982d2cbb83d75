/** What sites may use: the rules, the question to the user, and the system's own consent. */
import type { BrowserPermissionDecision, BrowserPermissionKey } from '../bridge'
import { parseUrl } from '../renderer-protocol'
import type { DesktopWindow, MediaKind, SystemServices } from '../runtime/runtime'
import { defaultPermissions } from './types'

/** What copy buttons do: always granted. */
export const CLIPBOARD_WRITE = 'clipboard-sanitized-write'

/** What the user decides of what a site asks for, in the words of the runtime. None for what is always refused. */
export function mapBrowserPermission(permission: string): BrowserPermissionKey | null {
  const key = permission === 'mediaKeySystem' ? 'media' : permission
  return Object.hasOwn(defaultPermissions(), key) ? (key as BrowserPermissionKey) : null
}

/** Granted without a question where the decision is to ask: the user sees at once what happens. */
export const autoAllowOnAsk = (key: BrowserPermissionKey): boolean =>
  key === 'fullscreen' || key === 'pointerLock'

export function permissionCheckAllows(
  decision: BrowserPermissionDecision | undefined,
  key: BrowserPermissionKey,
): boolean {
  if (!decision || decision === 'deny') return false
  // A page that may ask for a camera gets to the question only when the check says yes.
  return decision === 'allow' || key === 'media' || autoAllowOnAsk(key)
}

export function mediaKindsFromDetails(mediaTypes: string[] = []): MediaKind[] {
  const kinds: MediaKind[] = []
  if (mediaTypes.includes('video')) kinds.push('camera')
  if (mediaTypes.includes('audio')) kinds.push('microphone')
  return kinds.length > 0 ? kinds : ['camera', 'microphone']
}

const formatMediaAccessLabel = (kinds: MediaKind[]): string =>
  kinds.length === 1 ? String(kinds[0]) : 'camera and microphone'

const originHostFromSecurityOrigin = (securityOrigin?: string): string =>
  securityOrigin ? parseUrl(securityOrigin)?.host || securityOrigin : 'this site'

export function buildMediaPromptCopy(
  securityOrigin?: string,
  mediaTypes?: string[],
): { title: string; message: string } {
  const label = formatMediaAccessLabel(mediaKindsFromDetails(mediaTypes))
  const host = originHostFromSecurityOrigin(securityOrigin)
  return {
    title: `Allow ${label}?`,
    message: `${host} wants to use your ${label}. You can change the default under Site permissions for this browser profile.`,
  }
}

/** Only "Allow" is a yes, and only for this one request. */
export async function promptMediaAccess(
  system: SystemServices,
  options: { parent: DesktopWindow | null; securityOrigin: string; mediaTypes: string[] },
): Promise<boolean> {
  const { title, message } = buildMediaPromptCopy(options.securityOrigin, options.mediaTypes)
  const { response } = await system.showMessageBox(
    {
      type: 'question',
      title,
      message: title,
      detail: message,
      buttons: ['Allow', 'Deny'],
      defaultId: 0,
      cancelId: 1,
      noLink: true,
    },
    options.parent ?? undefined,
  )
  return response === 0
}

/** macOS asks for the application as a whole, once, and remembers the answer. */
export async function ensureOsMediaAccess(
  { platform, system }: { platform: string; system: SystemServices },
  kinds: MediaKind[],
): Promise<boolean> {
  if (platform !== 'darwin') return true
  for (const kind of kinds) {
    const status = system.getMediaAccessStatus(kind)
    if (status === 'granted') continue
    if (status === 'denied' || status === 'restricted') return false
    if (!(await system.askForMediaAccess(kind))) return false
  }
  return true
}
