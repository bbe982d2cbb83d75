/** Decide whether a page may show, must wait, or gives way to another path. Redirects leave no history entry. */
import { type ReactNode, useContext, useDeferredValue, useEffect, useMemo, useState } from 'react'
import {
  type Location,
  Navigate,
  parsePath,
  UNSAFE_LocationContext as LocationContext,
  UNSAFE_NavigationContext as NavigationContext,
  useLocation,
} from 'react-router'
import { ForeignWorkspace } from '@/auth/foreign-workspace'
import { ServiceAwaited } from '@/auth/service-awaited'
import { loginUrlWithNext } from '@/auth/sign-in-links'
import type { WantedPage } from '@/auth/wanted-page'
import { useAuth } from '@/core/accounts/auth-provider'
import { endedAccount } from '@/core/accounts/auth-state'
import { getActiveCustomAuthSessionId } from '@/core/accounts/sessions'
import { decideAppGate } from '@/core/app-gate'
import { isDesktopApp } from '@/core/desktop/bridge'
import { readOnboardingResume } from '@/core/onboarding-resume'
import { isCallPath, parseCompany, pathInCompany, ROUTES } from '@/core/paths'
import { FullWindow, RouteLoadingFallback, SigningInMarkerClearer } from './route-loading'

const Waiting = () => (
  <FullWindow>
    <RouteLoadingFallback />
  </FullWindow>
)

/** The sign-in, with the page to come back to. */
function signInFor({ pathname, search }: Pick<Location, 'pathname' | 'search'>): string {
  // Whoever goes on here may be in another workspace, where nobody knows the page. Home is in each of them.
  const isNamed = pathname === ROUTES.DASHBOARD || parseCompany(search).companyId !== null
  const companyId = isNamed ? null : parseCompany(window.location.search).companyId
  return loginUrlWithNext(pathname + pathInCompany(search, companyId), endedAccount())
}

function SignInFirst() {
  const location = useLocation()
  // The address is that of the sign-in as soon as this leads there.
  const [path] = useState(() => signInFor(location))
  // Waits a moment: a sign-out opens the sign-in page itself, without this page as the one to come back to.
  const isLeftHere = useDeferredValue(true, false)
  return isLeftHere && <Navigate replace to={path} />
}

/** Whoever opens a call's page is in the call at once. So nobody comes back to it when its window has lost its account. */
function CallEnded() {
  useEffect(() => window.close(), [])
  return <Navigate replace to={loginUrlWithNext(ROUTES.DASHBOARD, endedAccount())} />
}

/** What shows in place of a page as long as it isn't known who is signed in. */
function useMissingAccount(): ReactNode {
  const { isLoading, isAuthenticated, isAwaitingAccount } = useAuth()
  const isCall = isCallPath(useLocation().pathname)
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

/** Has links name the workspace, for whoever copies them or opens them in a new tab. A press goes by the path alone. */
function useNamingLinks(companyId: string | null) {
  const navigation = useContext(NavigationContext)
  return useMemo(() => {
    const { createHref } = navigation.navigator
    const navigator: typeof navigation.navigator = Object.create(navigation.navigator)
    navigator.createHref = (to) => {
      const { search = '', ...path } = typeof to === 'string' ? parsePath(to) : to
      const isNamed = parseCompany(search).companyId !== null
      return createHref({ ...path, search: isNamed ? search : pathInCompany(search, companyId) })
    }
    return { ...navigation, navigator }
  }, [navigation, companyId])
}

/** Whoever copies the address hands on where it leads, also to people who are in another workspace. */
function nameInAddress({ key }: Location, companyId: string): void {
  const { pathname, search, hash } = window.location
  const stored: { key?: string } | null = history.state
  // The user is on the way to another page.
  if ((stored?.key ?? 'default') !== key) return
  const named = pathInCompany(pathname + parseCompany(search).search, companyId)
  // The router needn't know: it finds the parameter when somebody comes back.
  if (named !== pathname + search) history.replaceState(history.state, '', named + hash)
}

interface CompanyParamSwitchProps {
  /** What those see who don't belong to the workspace. */
  outside?: ReactNode
  children: ReactNode
}

/**
 * Opens the page in the workspace that the address names by its `company` parameter. The page itself doesn't see the
 * parameter, and the addresses of a browser always have it.
 */
export function CompanyParamSwitch({ outside = <ForeignWorkspace />, children }: CompanyParamSwitchProps) {
  const {
    isAuthenticated,
    isSuperAdmin,
    workspaces,
    activeWorkspaceId,
    isSwitchingWorkspace,
    switchWorkspace,
  } = useAuth()
  const navigation = useNamingLinks(isDesktopApp() ? null : activeWorkspaceId)
  const given = useContext(LocationContext)
  const { location } = given
  const { key } = location
  const { companyId: wanted, search } = parseCompany(location.search)
  const isThere = !wanted || wanted === activeWorkspaceId
  // Whoever has arrived may go on to another workspace, while the address still names the one that they leave.
  const [arrival, setArrival] = useState<string>()
  if (isThere && arrival !== key) setArrival(key)
  const mustSwitch = isAuthenticated && !isThere && arrival !== key
  const isMember = workspaces.some(({ company_id, deactivated }) => company_id === wanted && !deactivated)

  useEffect(() => {
    if (mustSwitch && isMember && !isSwitchingWorkspace) switchWorkspace(wanted)
  }, [mustSwitch, isMember, wanted, isSwitchingWorkspace, switchWorkspace])
  useEffect(() => {
    if (isAuthenticated && isThere && activeWorkspaceId && !isDesktopApp())
      nameInAddress(location, activeWorkspaceId)
  }, [location, isAuthenticated, isThere, activeWorkspaceId])

  const shown = useMemo(() => ({ ...given, location: { ...given.location, search } }), [given, search])
  if (mustSwitch && !isSuperAdmin) return isMember ? <Waiting /> : outside
  return (
    <NavigationContext value={navigation}>
      <LocationContext value={isAuthenticated ? shown : given}>{children}</LocationContext>
    </NavigationContext>
  )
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
