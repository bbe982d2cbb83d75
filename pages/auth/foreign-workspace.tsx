import { useEffect } from 'react'
import { Link, useLocation } from 'react-router'
import { useAuth } from '@/core/accounts/auth-provider'
import { parseCompany, ROUTES } from '@/core/paths'
import { buttonClass } from '@/ui/button'
import { AnotherAccountLink } from './another-account-link'
import { AuthCard, AuthPage } from './auth-layout'
import { SignedInAccounts } from './signed-in-accounts'

/** For somebody whose link leads to a workspace to which their account doesn't belong, or who has left it since. */
export function ForeignWorkspace() {
  const { pathname, search } = useLocation()
  const { dbUser, refreshWorkspaces } = useAuth()
  // They may have been let in since the page was loaded.
  useEffect(() => void refreshWorkspaces(), [refreshWorkspaces])
  return (
    <AuthPage title="Another workspace">
      <AuthCard
        heading="This page is in another workspace"
        intro={`${dbUser?.email || 'Your account'} doesn't belong to it. Ask somebody there to invite you.`}
      >
        <Link to={ROUTES.DASHBOARD} replace className={buttonClass({ variant: 'primary', size: 'lg' })}>
          Back to your workspace
        </Link>
        <SignedInAccounts companyId={parseCompany(search).companyId} />
        <AnotherAccountLink next={pathname + search} />
      </AuthCard>
    </AuthPage>
  )
}
