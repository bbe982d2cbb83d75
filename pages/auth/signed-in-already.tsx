import { Navigate, useSearchParams } from 'react-router'
import { useAuth } from '@/core/accounts/auth-provider'
import { ROUTES } from '@/core/paths'
import { inviteDestination, safeNextPath } from './sign-in-links'
import { SigningInPage } from './signing-in-status'

/** Takes the place of a way in for whoever is in. */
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
