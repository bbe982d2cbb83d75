import { Navigate, useSearchParams } from 'react-router'
import { useAuth } from '@/core/accounts/auth-provider'
import { ROUTES } from '@/core/paths'
import { inviteDestination, safeNextPath } from './sign-in-links'
import { SigningInPage } from './signing-in-status'

/** Shown in place of a sign-in or sign-up form to someone who is signed in. */
export function SignedInAlready() {
  const { activeWorkspaceId } = useAuth()
  const [query] = useSearchParams()
  const invite = query.get('invite')
  const home = activeWorkspaceId ? ROUTES.DASHBOARD : ROUTES.SELECT_WORKSPACE
  return (
    <>
      <SigningInPage />
      <Navigate replace to={invite ? inviteDestination(invite) : (safeNextPath(query.get('next')) ?? home)} />
    </>
  )
}
