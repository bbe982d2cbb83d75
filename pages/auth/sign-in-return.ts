/** How a sign-in ends that left the page: through an identity provider, or from the desktop through the browser. */
import { getConnectedWorkspaceIds } from '@/core/accounts/connected-workspaces'
import { completeDesktopSignIn, pendingDesktopSignIn } from '@/core/accounts/desktop-sign-in'
import { forgetUser, handleCallback } from '@/core/accounts/oidc'
import { getCustomAuth } from '@/core/accounts/sessions'
import {
  AuthRequestError,
  exchangeOIDCToken,
  SIGNUP_NOT_ELIGIBLE,
  type SignInResult,
} from '@/core/accounts/sign-in'
import { clearSigningInMarker, setSigningInMarker } from '@/core/accounts/signing-in-marker'
import { messageOf } from '@/core/message-of'
import { isRecord } from '@/core/json-record'
import { ROUTES } from '@/core/paths'
import { postSignInDestination } from './sign-in-links'

export type ReturnOutcome = { destination: string } | { failure: string; isInviteOnly: boolean }
type Enter = (result: SignInResult) => Promise<void>

let latest: { query: string; outcome: Promise<ReturnOutcome> } | undefined

/**
 * Completes the sign-in that the query brings, once: the route table takes the page away while the account loads and
 * may bring it back, and a link may be opened twice, but what the query carries works a single time.
 */
export function completeReturn(query: string, enter: Enter): Promise<ReturnOutcome> {
  if (latest?.query !== query) latest = { query, outcome: run(new URLSearchParams(query), enter) }
  return latest.outcome
}

async function run(query: URLSearchParams, enter: Enter): Promise<ReturnOutcome> {
  setSigningInMarker()
  try {
    return { destination: await signIn(query, enter) }
  } catch (error) {
    console.error('Auth callback error:', error)
    clearSigningInMarker()
    // The provider's user would count as signed in with the next start, without an account. What fails here
    // changes nothing for this page.
    await forgetUser().catch(() => {})
    return {
      failure: messageOf(error, 'Authentication failed'),
      isInviteOnly: error instanceof AuthRequestError && error.code === SIGNUP_NOT_ELIGIBLE,
    }
  }
}

/** Resolves with the page that comes next. */
async function signIn(query: URLSearchParams, enter: Enter): Promise<string> {
  const refusal = query.get('error')
  if (refusal) throw new Error(query.get('error_description') || refusal)

  let result: SignInResult
  let carried: { invite?: string; next?: string } = {}
  const desktopCode = query.get('desktop_code')
  if (desktopCode) {
    const state = query.get('state') ?? ''
    const { next } = pendingDesktopSignIn(state) ?? {}
    if (next) carried = { next }
    result = await completeDesktopSignIn(desktopCode, state)
  } else {
    const user = await handleCallback().catch((error: unknown) => {
      if (getCustomAuth()) return null
      throw error
    })
    // The page was loaded again after it had done its work.
    if (!user) return ROUTES.DASHBOARD
    const token = user.id_token || user.access_token
    if (!token) throw new Error('No authentication token received')
    result = await exchangeOIDCToken(token)
    if (isRecord(user.state)) carried = user.state
  }
  await enter(result)

  const isSuperAdmin = result.onboarding_status?.is_super_admin === true
  return postSignInDestination({
    next: carried.next ?? null,
    // They belong to no workspace, and choose none.
    ...(isSuperAdmin
      ? { workspaceCount: 1 }
      : {
          inviteToken: carried.invite || query.get('invite'),
          workspaceCount: result.workspaces?.length ?? 0,
          connectedWorkspaceCount: getConnectedWorkspaceIds().length,
        }),
  })
}
