import { Effect, Stream } from 'effect'
import { createContext, type ReactNode, useEffect, useMemo, useRef } from 'react'
import { identifyAnalyticsUser, setAnalyticsWorkspace } from '../analytics'
import { AuthEvents } from '../api/auth-events'
import { useInterval } from '../clock'
import { useProvided } from '../provided'
import { onOutdatedElsewhere, readAnew } from '../query/other-windows'
import { queryCache, queryClient } from '../query/query-cache'
import { type QueryKey, stableKeyText } from '../query/query-engine'
import { queryKeys } from '../query/query-keys'
import type { CurrentUser, OrgMembership } from '../records'
import { useScopedEffect } from '../scoped-effect'
import { setUserTimeZoneResolver } from '../time-zone'
import { fetchUserWithCompany, loadOnboardingStatus, refreshWorkspaces } from './account-loading'
import { accountKey, activeMembership, authState, SIGNED_OUT } from './auth-state'
import { getWorkspaceOrder, noteLatestPlace, setWorkspaceOrder } from './connected-workspaces'
import { login, register, userManager } from './oidc'
import {
  getCustomAuthSessions,
  namedFirst,
  onSessionsStoredElsewhere,
  reorderCustomAuthSessions,
} from './sessions'
import {
  completeSignupWithCredentials,
  initiateSignupWithCredentials,
  resendSignupOTP,
  signInWithCredentials,
  type SignInResult,
  verifySignupWithOTP,
} from './sign-in'
import {
  disconnectWorkspace,
  followStoredAccounts,
  handleAuthEvent,
  logout,
  signOutSession,
} from './sign-out'
import { completeSignIn, keepAccountReady, recheckAccount, restoreAccount } from './start-up'
import { onWorkspaceSwitch, setConnectedWorkspaces, switchAccountSession, switchWorkspace } from './switching'

async function signIn(email: string, password: string): Promise<SignInResult> {
  const result = await signInWithCredentials(email, password)
  await completeSignIn(result)
  return result
}

async function completeSignup(
  ...details: Parameters<typeof completeSignupWithCredentials>
): Promise<SignInResult> {
  const result = await completeSignupWithCredentials(...details)
  await completeSignIn(result)
  return result
}

function reorderAccountSessions(sessionIds: readonly string[]): void {
  reorderCustomAuthSessions(sessionIds)
  authState.setState(({ accountSessions }) => ({ accountSessions: namedFirst(accountSessions, sessionIds) }))
}

/** Puts the given workspaces first in the sidebar. */
function reorderWorkspaces(workspaceIds: readonly string[]): void {
  const workspaceOrder = [...new Set([...workspaceIds, ...getWorkspaceOrder(accountKey())])]
  setWorkspaceOrder(accountKey(), workspaceOrder)
  authState.setState({ workspaceOrder })
}

/** The same functions for the page's whole life, so screens may depend on them. */
const operations = {
  onWorkspaceSwitch,
  login,
  register,
  signIn,
  /** For a sign-in that a screen completed itself: by passkey, hand-over or identity provider. */
  completeMfaSignIn: completeSignIn,
  initiateSignup: initiateSignupWithCredentials,
  verifySignup: verifySignupWithOTP,
  resendSignupOtp: resendSignupOTP,
  completeSignup,
  switchAccountSession,
  reorderAccountSessions,
  reorderWorkspaces,
  switchWorkspace,
  setConnectedWorkspaces,
  disconnectWorkspace,
  refreshWorkspaces,
  refreshOnboardingStatus: () => loadOnboardingStatus(),
  refreshUserData: () => fetchUserWithCompany(),
  logout,
  signOutSession,
}

/** The user with its role in the active workspace, in place of the one that it signed in with. */
const asMember = (user: CurrentUser | null, membership: OrgMembership | null): CurrentUser | null =>
  user && membership ? { ...user, company_id: membership.company_id, role: membership.role } : user

function useAuthState() {
  const state = authState()
  const { dbUser, user, isLoading } = state
  const activeWorkspace = activeMembership(state)
  const member = useMemo(() => asMember(dbUser, activeWorkspace), [dbUser, activeWorkspace])
  return useMemo(() => {
    const { hasStoredSession, dataEpoch: _, ...shown } = state
    const isStored = hasStoredSession && getCustomAuthSessions().length > 0
    return {
      ...operations,
      ...shown,
      dbUser: member,
      activeWorkspace,
      company: activeWorkspace?.company ?? null,
      isAuthenticated: isStored ? isLoading || member !== null : user !== null && !user.expired,
      /** Someone is signed in, but the service, which may be away for a while, has not told who. */
      isAwaitingAccount: isStored && !isLoading && member === null,
      isSuperAdmin: member?.is_super_admin ?? false,
    }
  }, [state, member, activeWorkspace, isLoading, user])
}

export type AuthContextValue = ReturnType<typeof useAuthState>

export const AuthContext = createContext<AuthContextValue | null>(null)

/** Who is signed in, and all that changes it. */
export const useAuth = (): AuthContextValue =>
  useProvided(AuthContext, 'useAuth must be used within an AuthProvider')

const followAuthEvents = AuthEvents.use(({ stream }) =>
  Stream.runForEach(stream, (event) =>
    Effect.sync(() => {
      void handleAuthEvent(event)
    }),
  ),
)

/** Screens that changed their query with the workspace have begun to fetch it already. */
const isIdle = ({ queryKey }: { queryKey: QueryKey }) => !queryCache.getState(queryKey).isFetching

setUserTimeZoneResolver(() => authState.getState().dbUser?.timezone)

/** Keeps the signed-in state of the page; one for its whole life. */
export function AuthProvider({ children }: { children?: ReactNode }) {
  const value = useAuthState()
  useScopedEffect(followAuthEvents, [])
  const isRestoring = useRef(false)
  useEffect(() => {
    if (isRestoring.current) return
    isRestoring.current = true
    void restoreAccount()
  }, [])
  useEffect(recheckOnReturn, [])
  useEffect(followUser, [])
  useInterval(() => void keepAccountReady(), 60_000, { runInBackground: true })
  useEffect(() => onSessionsStoredElsewhere(() => void followStoredAccounts()), [])
  useEffect(() => onOutdatedElsewhere(followChange), [])
  const isOidcUser = value.user !== null
  useEffect(() => (isOidcUser ? followOidcUser() : undefined), [isOidcUser])

  const dataEpoch = authState((state) => state.dataEpoch)
  useEffect(() => {
    if (dataEpoch > 0) void queryClient.invalidateQueries({ predicate: isIdle })
  }, [dataEpoch])

  const { dbUser, company } = value
  const { zitadel_user_id: userId, email = '', name = '' } = dbUser ?? {}
  useEffect(() => {
    if (userId) identifyAnalyticsUser(userId, { email, name })
  }, [userId, email, name])
  useEffect(() => setAnalyticsWorkspace(company?.id, company ?? {}), [company])

  return <AuthContext value={value}>{children}</AuthContext>
}

function followChange(queryKey: QueryKey): void {
  if (stableKeyText(queryKey) === stableKeyText(queryKeys.account.user())) void refreshWorkspaces()
  else void readAnew(queryKey)
}

/** The user may have been away for days, or the network for a moment. */
function recheckOnReturn() {
  const listening = new AbortController()
  const check = () => {
    if (document.visibilityState === 'visible') void recheckAccount()
  }
  document.addEventListener('visibilitychange', check, listening)
  window.addEventListener('online', check, listening)
  return () => listening.abort()
}

/** The next window may open with a press, in front or behind. */
function followUser() {
  const listening = new AbortController()
  const { signal } = listening
  // The window's own: pages also move the focus within them, wherever the user is.
  window.addEventListener('focus', noteLatestPlace, { signal })
  window.addEventListener('pointerdown', noteLatestPlace, { capture: true, signal })
  return () => listening.abort()
}

/** Its client renews the identity provider's user by itself, or loses it. */
function followOidcUser() {
  const listening = userManager().then(({ events }) => [
    events.addUserUnloaded(() => authState.setState(SIGNED_OUT)),
    events.addSilentRenewError((error) => {
      console.error('Silent renew error', error)
      if (getCustomAuthSessions().length === 0) authState.setState({ user: null, onboardingStatus: null })
    }),
  ])
  return () => void listening.then((removals) => removals.forEach((remove) => remove()))
}
