import { identifyAnalyticsUser, setAnalyticsWorkspace } from '../analytics'
import { errorStatus } from '../api/errors'
import { atomRegistry } from '../atom-registry'
import { authApi } from '../endpoints/account'
import { socketStatus } from '../realtime/realtime-socket'
import { fetchUserWithCompany, loadAccountSessions, loadOnboardingStatus } from './account-loading'
import { accountKey, authState, SIGNED_OUT } from './auth-state'
import { sessionKey } from './connected-workspaces'
import { claimFormerKeys } from './former-keys'
import { removeKnownAccount } from './known-accounts'
import { getUser } from './oidc'
import {
  type AccountSession,
  getCustomAuth,
  getCustomAuthSessions,
  removeCustomAuthSessionKeepActive,
} from './sessions'
import type { SignInResult } from './sign-in'
import { beginAccount, watchEntry } from './switching'

const PATIENCE = 8000

/** Stops waiting after a while; the work itself goes on. */
function withTimeout<Value>(work: Promise<Value>, milliseconds: number, label: string): Promise<Value> {
  let timer: ReturnType<typeof setTimeout>
  const patience = new Promise<never>((_, reject) => {
    const error = new Error(`${label} timed out after ${milliseconds}ms`)
    timer = setTimeout(() => reject(error), milliseconds)
  })
  return Promise.race([work, patience]).finally(() => clearTimeout(timer))
}

/** Brings back who was signed in when the page was last open, and nobody else in their place. */
export async function restoreAccount(): Promise<void> {
  const session = getCustomAuth()
  claimFormerKeys()
  const isShown = watchEntry()
  try {
    if (!session) void loadAccountSessions()
    await (session ? restoreSession(session) : restoreOidcUser())
  } catch (error) {
    console.error('Failed to load user:', error)
    authState.setState({ user: null })
  } finally {
    // The user may have gone on to another account meanwhile, which still loads.
    if (isShown()) authState.setState({ isLoading: false })
  }
}

async function restoreSession({ sessionId, token }: AccountSession): Promise<void> {
  authState.setState({ hasStoredSession: true, user: null, activeAccountSessionId: sessionId })
  const load = Promise.all([loadOnboardingStatus(token), fetchUserWithCompany()])
  try {
    await withTimeout(load, PATIENCE, 'Auth bootstrap')
  } catch (error) {
    console.error('[Auth] Bootstrap failed (API unreachable or stale session):', error)
    if (errorStatus(error) === 401) {
      removeKnownAccount(sessionId)
      removeCustomAuthSessionKeepActive(sessionId)
      authState.setState(SIGNED_OUT)
    }
    void loadAccountSessions()
  }
}

/** After an absence: loads what could not be loaded before. What else is wrong arrives as an auth event. */
export async function recheckAccount(): Promise<void> {
  const { isLoading, hasStoredSession, user, dbUser, onboardingStatus, accountSessions } =
    authState.getState()
  if (isLoading || !(hasStoredSession || user)) return
  try {
    await (dbUser ? authApi.getCurrentUser() : fetchUserWithCompany())
    if (!onboardingStatus) await loadOnboardingStatus()
    const isIncomplete = accountSessions.some(({ createdAt, needsReauth }) => !createdAt && !needsReauth)
    if (isIncomplete) await loadAccountSessions()
  } catch {
    // The next absence gives another chance.
  }
}

/**
 * Sees to a page that nobody returns to: the service may have been away while it opened. And the socket and the local
 * agent need a valid token but can't renew one, while a hidden page sends nothing else. A socket never learns that the
 * service refuses its token: it only stays unconnected.
 */
export async function keepAccountReady(): Promise<void> {
  const session = getCustomAuthSessions().find(({ sessionId }) => sessionId === accountKey())
  const { dbUser, onboardingStatus } = authState.getState()
  const isReady = dbUser && onboardingStatus && atomRegistry.get(socketStatus).connected
  if (session && (!isReady || session.expiresAt * 1000 <= Date.now())) await recheckAccount()
}

async function restoreOidcUser(): Promise<void> {
  const user = await withTimeout(getUser(), PATIENCE, 'OIDC session load').catch((error: unknown) => {
    console.error('[Auth] OIDC session load failed:', error)
    return null
  })
  authState.setState({ user })
  if (!user || user.expired) return
  const load = Promise.all([loadOnboardingStatus(user.id_token ?? user.access_token), fetchUserWithCompany()])
  await withTimeout(load, PATIENCE, 'OIDC profile bootstrap').catch((error: unknown) =>
    console.error('[Auth] OIDC profile bootstrap failed:', error),
  )
}

/** Shows the account that a sign-in has just stored. */
export async function completeSignIn({
  user,
  onboarding_status: onboardingStatus,
}: SignInResult): Promise<void> {
  const isShown = beginAccount(sessionKey())
  authState.setState({ onboardingStatus: onboardingStatus ?? null })
  if (user) {
    authState.setState({ dbUser: user })
    identifyAnalyticsUser(user.zitadel_user_id, user)
    setAnalyticsWorkspace(user.company_id)
  }
  try {
    await Promise.all([fetchUserWithCompany('fresh-signin'), onboardingStatus ?? loadOnboardingStatus()])
  } finally {
    if (isShown()) authState.setState({ isLoading: false, isSwitchingWorkspace: false })
  }
}
