/** Decide whether a page may show, must wait, or gives way to another path. Redirects leave no history entry. */
import { type ReactNode, useDeferredValue, useEffect, useMemo, useState } from 'react'
import { Navigate, useLocation, useSearchParams } from 'react-router'
import { ServiceAwaited } from '@/auth/service-awaited'
import { loginUrlWithNext } from '@/auth/sign-in-links'
import type { WantedPage } from '@/auth/wanted-page'
import { useAuth } from '@/core/accounts/auth-provider'
import { endedAccount } from '@/core/accounts/auth-state'
import { getActiveCustomAuthSessionId } from '@/core/accounts/sessions'
import { decideAppGate } from '@/core/app-gate'
import { readOnboardingResume } from '@/core/onboarding-resume'
import { ROUTES } from '@/core/paths'
import { FullWindow, RouteLoadingFallback, SigningInMarkerClearer } from './route-loading'

const Waiting = () => (
  <FullWindow>
    <RouteLoadingFallback />
  </FullWindow>
)

function SignInFirst() {
  const { pathname, search } = useLocation()
  // Waits a moment: a sign-out opens the sign-in page itself, without this page as the one to come back to.
  const isLeftHere = useDeferredValue(true, false)
  return isLeftHere && <Navigate replace to={loginUrlWithNext(pathname + search, endedAccount())} />
}

/** Whoever opens a call's page is in the call at once. So nobody comes back to it when its window has lost its account. */
function CallEnded() {
  useEffect(() => window.close(), [])
  return <Navigate replace to={loginUrlWithNext(ROUTES.DASHBOARD, endedAccount())} />
}

/** What shows in place of a page as long as it isn't known who is signed in. */
function useMissingAccount(): ReactNode {
  const { isLoading, isAuthenticated, isAwaitingAccount } = useAuth()
  const isCall = useLocation().pathname.startsWith('/jam/')
  if (isLoading) return <Waiting />
  if (isAwaitingAccount) return <ServiceAwaited />
  if (isAuthenticated) return null
  return isCall && getActiveCustomAuthSessionId() ? <CallEnded /> : <SignInFirst />
}

const SignedIn = ({ children }: { children: ReactNode }) => (
  <>
    <SigningInMarkerClearer />
    {children}
  </>
)

export const RequireAuth = ({ children }: { children: ReactNode }) =>
  useMissingAccount() ?? <SignedIn>{children}</SignedIn>

/** Opens the page in the workspace that the `company` parameter names, when the account belongs to it. */
export function CompanyParamSwitch({ children }: { children: ReactNode }) {
  const { workspaces, activeWorkspaceId, isSwitchingWorkspace, switchWorkspace } = useAuth()
  const wanted = useSearchParams()[0].get('company')
  const membership = workspaces.find((one) => one.company_id === wanted && !one.deactivated)
  const mustSwitch = Boolean(wanted && membership && activeWorkspaceId !== wanted)

  useEffect(() => {
    if (mustSwitch && wanted && !isSwitchingWorkspace) switchWorkspace(wanted)
  }, [mustSwitch, wanted, isSwitchingWorkspace, switchWorkspace])

  return mustSwitch || isSwitchingWorkspace ? <Waiting /> : children
}

/** Each change of its state would lead there once more, also while the page is on its way. */
function FirstTo({ path }: { path: string }) {
  const { pathname, search } = useLocation()
  const [state] = useState<WantedPage>({ wanted: pathname + search })
  return <Navigate replace to={path} state={state} />
}

/** Lets a signed-in user into the workspace, or to the page that comes first. */
export function RequireAppAccess({ children }: { children: ReactNode }) {
  const { isSuperAdmin, onboardingStatus, dbUser, workspaces, activeWorkspaceId } = useAuth()
  const missingAccount = useMissingAccount()
  const userId = dbUser?.id
  const workspaceCount = workspaces.length
  const onboardingCompleted = onboardingStatus?.onboarding_completed ?? false
  const isOrgCreator = onboardingStatus?.is_org_creator ?? false

  // The resume record is read only when one of these facts changes: a page that writes it must not be moved on.
  const decision = useMemo(() => {
    const resume = readOnboardingResume(userId)
    return decideAppGate({
      isSuperAdmin,
      onboardingCompleted,
      isOrgCreator,
      workspaceCount,
      hasActiveWorkspace: Boolean(activeWorkspaceId),
      activeWorkspaceId,
      resumePath: resume?.path ?? null,
      resumeCompanyId: resume?.companyId ?? null,
    })
  }, [isSuperAdmin, onboardingCompleted, isOrgCreator, workspaceCount, activeWorkspaceId, userId])

  if (missingAccount) return missingAccount
  if (!isSuperAdmin && !onboardingStatus) return <ServiceAwaited />
  return decision.kind === 'redirect' ? <FirstTo path={decision.to} /> : <SignedIn>{children}</SignedIn>
}
