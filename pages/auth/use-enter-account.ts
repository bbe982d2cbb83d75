import { useNavigate, useSearchParams } from 'react-router'
import { useAuth } from '@/core/accounts/auth-provider'
import { getConnectedWorkspaceIds } from '@/core/accounts/connected-workspaces'
import type { SignInResult } from '@/core/accounts/sign-in'
import { clearSigningInMarker, setSigningInMarker } from '@/core/accounts/signing-in-marker'
import { messageOf } from '@/core/message-of'
import { ROUTES } from '@/core/paths'
import { useStillHere } from '@/core/use-still-here'
import { postSignInDestination } from './sign-in-links'

/** What the sign-in page shows of a sign-in whose account did not load. */
export interface Interruption {
  step: 'passkey' | 'password'
  email: string
  failure: string
}

/**
 * Ends a sign-in or a sign-up: loads the account and opens the page that the query asks for. The route table
 * takes the present page away meanwhile. So it is the sign-in page, opened anew, that tells of a failure, and it
 * goes on by itself once the account can be loaded.
 */
export function useEnterAccount() {
  const { completeMfaSignIn, refreshWorkspaces } = useAuth()
  const navigate = useNavigate()
  const [query] = useSearchParams()
  const stillHere = useStillHere()

  return async (result: SignInResult, step: Interruption['step'], email: string): Promise<void> => {
    // Whoever has gone on, to create an account, is signed in to no other one while they type.
    if (!stillHere()()) return
    setSigningInMarker()
    try {
      await completeMfaSignIn(result)
    } catch (error) {
      clearSigningInMarker()
      const state: Interruption = { step, email, failure: messageOf(error, 'Sign in failed') }
      void navigate({ pathname: ROUTES.LOGIN, search: query.toString() }, { replace: true, state })
      throw error
    }
    const isReauth = query.get('mode') === 'reauth'
    const company = query.get('company')
    if (isReauth && company) void refreshWorkspaces(company)
    const destination = postSignInDestination({
      inviteToken: query.get('invite'),
      next: query.get('next'),
      isAddingAccount: isReauth || query.get('mode') === 'add-account',
      isReauth,
      connectedWorkspaceCount: getConnectedWorkspaceIds().length,
      pendingInviteCount: result.pending_invites?.length ?? 0,
      workspaceCount: result.workspaces?.length ?? 0,
    })
    void navigate(destination, { replace: true })
  }
}
