/** Links into the sign-in pages, and where a finished sign-in leads. */
import { ROUTES } from '@/core/paths'

const OWN_ORIGIN = 'https://pages.invalid'

/**
 * The path, when it is safe to open after a sign-in: a page of this application that is no way in or out. The
 * value comes from a link that anyone may have sent, and a URL parser drops tabs and line breaks, so the last
 * word has the parser itself.
 */
export const safeNextPath = (path: string | null | undefined): string | null => {
  if (!path?.startsWith('/') || /^\/[/\\]/.test(path) || !URL.canParse(path, OWN_ORIGIN)) return null
  const { origin, pathname } = new URL(path, OWN_ORIGIN)
  const isWayInOrOut = [ROUTES.LOGIN, ROUTES.LOGOUT].some((way) => way === routeOf(pathname))
  return origin === OWN_ORIGIN && !isWayInOrOut ? path : null
}

/** As the route table reads it: whatever is encoded or written twice. */
function routeOf(pathname: string): string {
  try {
    return decodeURIComponent(pathname)
      .replace(/\/+/g, '/')
      .replace(/(?<=.)\/$/, '')
  } catch {
    return pathname
  }
}

const withQuery = (path: string, query: Record<string, string | null | undefined>): string => {
  const given = Object.entries(query).filter((entry): entry is [string, string] => Boolean(entry[1]))
  return given.length > 0 ? `${path}?${new URLSearchParams(given)}` : path
}

/** The sign-in page, coming back to the path afterwards. It asks for the account whose session has ended, if one has. */
export const loginUrlWithNext = (path: string, ended?: { email: string }): string => {
  const next = safeNextPath(path)
  return withQuery(ROUTES.LOGIN, {
    ...(ended && { ended: '1', email: ended.email }),
    next: next === ROUTES.DASHBOARD ? null : next,
  })
}

/** For somebody who is signed in: lets them go on to the path as somebody else. */
export const anotherAccountUrl = (next: string, email?: string): string =>
  withQuery(ROUTES.LOGIN, { mode: 'add-account', email, next })

/** For somebody who is here without their doing: `ended` in the query of the sign-in page tells why. */
export const reasonToSignIn = (query: URLSearchParams): string | null => {
  if (!query.has('ended')) return null
  return query.get('ended') === 'deactivated'
    ? 'Your account has been deactivated. An admin of your workspace can tell you more.'
    : 'Your session has ended. Sign in again to go on.'
}

/** Signs an account in again, and opens that workspace of it. */
export const reauthLoginUrl = (email: string, companyId?: string): string =>
  withQuery(ROUTES.LOGIN, { mode: 'reauth', email, company: companyId })

/** The sign-in or the sign-up page, taking along what the other one knows. */
export const authPageUrl = (
  path: string,
  query: { mode?: 'add-account'; invite?: string | null; email?: string | null; next?: string } = {},
): string => withQuery(path, query)

/** Where an invitation is accepted. */
export const inviteDestination = (inviteToken: string): string =>
  `${ROUTES.SELECT_WORKSPACE}?invite=${encodeURIComponent(inviteToken)}`

interface FinishedSignIn {
  inviteToken?: string | null
  /** The page that asked for the sign-in. */
  next?: string | null
  isAddingAccount?: boolean
  isReauth?: boolean
  /** Workspaces that the account had open on this device before. */
  connectedWorkspaceCount?: number
  pendingInviteCount?: number
  workspaceCount: number
}

/** The first page after a sign-in. */
export function postSignInDestination({
  inviteToken,
  next,
  isAddingAccount = false,
  isReauth = false,
  connectedWorkspaceCount = 0,
  pendingInviteCount = 0,
  workspaceCount,
}: FinishedSignIn): string {
  if (inviteToken) return inviteDestination(inviteToken)
  const nextPath = safeNextPath(next)
  if (nextPath) return nextPath
  if (isAddingAccount && !isReauth) return `${ROUTES.SELECT_WORKSPACE}?from=add-account`
  const mustChoose = connectedWorkspaceCount === 0 && (workspaceCount > 1 || pendingInviteCount > 0)
  return mustChoose ? ROUTES.SELECT_WORKSPACE : ROUTES.DASHBOARD
}
