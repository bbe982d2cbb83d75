/** Links to the sign-in page, and the check of the path that it returns to. */
import { ROUTES } from '@/core/paths'

const OWN_ORIGIN = 'https://pages.invalid'

/**
 * The path, when it is safe to open after a sign-in: a page of this application that is no way in or out. The
 * value comes from a link that anyone may have sent, and a URL parser drops tabs and line breaks, so the last
 * word has the parser itself.
 */
export const safeNextPath = (path: string | null | undefined): string | null => {
  if (!path?.startsWith('/') || /^\/[/\\]/.test(path)) return null
  if (path === ROUTES.LOGIN || path.startsWith(`${ROUTES.LOGIN}?`) || path.startsWith(ROUTES.LOGOUT))
    return null
  return URL.canParse(path, OWN_ORIGIN) && new URL(path, OWN_ORIGIN).origin === OWN_ORIGIN ? path : null
}

/** The sign-in page, coming back to the path afterwards. */
export const loginUrlWithNext = (path: string): string => {
  const next = safeNextPath(path)
  return next && next !== ROUTES.DASHBOARD ? `${ROUTES.LOGIN}?next=${encodeURIComponent(next)}` : ROUTES.LOGIN
}
