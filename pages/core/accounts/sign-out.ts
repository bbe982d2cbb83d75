import { resetAnalyticsIdentity } from '../analytics'
import type { AuthEvent } from '../api/auth-events'
import { interruptInFlightRequests } from '../api/workspace'
import { forgetSitesOf } from '../desktop/account-sites'
import { stopLocalAgents } from '../desktop/stop-local-agents'
import { authApiForToken } from '../endpoints/account'
import { orgsApi } from '../endpoints/organisation'
import { writeStored } from '../page-storage'
import { ROUTES } from '../paths'
import { queryClient } from '../query/query-cache'
import { flushEdits } from '../saved-edit'
import { wait } from '../wait'
import { loadAccountSessions } from './account-loading'
import { accountKey, authState, endedAccount, getPageAccessToken, SIGNED_OUT } from './auth-state'
import { writeActiveWorkspaceId } from './connected-workspaces'
import { forgetUser, namesOf } from './forget-user'
import { removeKnownAccount, removeKnownWorkspace } from './known-accounts'
import { navigateTo } from './navigate-to'
import { forgetUser as forgetOidcUser } from './oidc'
import {
  clearCustomAuth,
  getCustomAuth,
  getCustomAuthSessions,
  removeCustomAuthSession,
  removeCustomAuthSessionKeepActive,
} from './sessions'
import { clearSigningInMarker } from './signing-in-marker'
import { connectedOf, enterAccount, setConnected, switchWorkspace, watchEntry } from './switching'

const FAREWELL_PATIENCE = 2000

let signingOut: Promise<boolean> | undefined

/**
 * Signs the active account out, once for all who ask at the same time. Resolves true when no account remains,
 * false as soon as another one takes its place, which then still has to load.
 */
export function logout(): Promise<boolean> {
  return leaveOnce(signOutActiveAccount)
}

function leaveOnce(leave: () => Promise<boolean>): Promise<boolean> {
  signingOut ??= leave().finally(() => {
    signingOut = undefined
  })
  return signingOut
}

/** The workspaces in which the account may have agents at work here. */
function workspacesOf(sessionId: string): string[] {
  const { accountSessions, workspaces } = authState.getState()
  const view = accountSessions.find((account) => account.sessionId === sessionId)
  const memberships = sessionId === accountKey() ? workspaces : (view?.workspaces ?? [])
  return [...connectedOf(sessionId), ...memberships.map(({ company_id }) => company_id)]
}

const withPatience = (farewell: Promise<unknown>): Promise<unknown> =>
  Promise.race([farewell, wait(FAREWELL_PATIENCE)])

/** The window in which somebody signs out goes on to the next account; all others of the account ask for a sign-in. */
async function signOutActiveAccount(): Promise<boolean> {
  const account = await forgetActiveAccount()
  const next = account && removeCustomAuthSession(account)
  if (next) {
    // An account that the backend does not know any more ends with its own auth event.
    enterAccount(next).catch(() => {})
    return false
  }
  clearCustomAuth()
  showNobody(null)
  forgetOidcUser().catch(() => {}) // The identity provider's user is gone from the page in any case.
  navigateTo(ROUTES.LOGIN)
  return true
}

/** Nothing of it stays here but its session. */
async function forgetActiveAccount(): Promise<string | null> {
  clearSigningInMarker()
  const edits = flushEdits()
  interruptInFlightRequests()
  const { activeAccountSessionId } = authState.getState()
  stopLocalAgents(workspacesOf(accountKey()))
  forgetSitesOf(accountKey())
  const names = namesOf(accountKey())
  void forgetUser(names)

  // An account whose refresh was refused is stored no more. No other account's token may stand in for it.
  const session = getCustomAuthSessions().find(({ sessionId }) => sessionId === activeAccountSessionId)
  if (session) {
    // Nothing can be saved with a token that has ended.
    await withPatience(edits)
    await withPatience(orgsApi.logout(session.token))
    // The page has stayed as it was, and kept what was typed and what has come.
    void forgetUser(names)
  }
  resetAnalyticsIdentity()
  writeStored('sessionStorage', 'onboarding_role', null)
  if (activeAccountSessionId) removeKnownAccount(activeAccountSessionId)
  return activeAccountSessionId
}

/** The window stays the account's, and goes on once that is signed in again, unless the user chooses another one. */
function showNobody(activeAccountSessionId: string | null): void {
  queryClient.removeQueries()
  authState.setState({ ...SIGNED_OUT, activeAccountSessionId, isLoading: false, isSwitchingWorkspace: false })
  void loadAccountSessions()
}

/** Somebody has signed the account out elsewhere, or the service has for good. */
const leaveForgottenAccount =
  (reason = '') =>
  async () => {
    if (!authState.getState().hasStoredSession) return true
    const account = await forgetActiveAccount()
    if (account) removeCustomAuthSessionKeepActive(account)
    showNobody(account)
    navigateTo(ROUTES.LOGIN + reason)
    return true
  }

/**
 * The service has ended the active account's session, which nobody asked for. What the person has begun stays, and
 * the page on show asks them to sign in again.
 */
async function leaveEndedAccount(): Promise<boolean> {
  // Each request that was under way tells it.
  if (!authState.getState().hasStoredSession) return true
  clearSigningInMarker()
  interruptInFlightRequests()
  const account = accountKey()
  stopLocalAgents(workspacesOf(account))
  resetAnalyticsIdentity()
  removeCustomAuthSessionKeepActive(account)
  showNobody(account)
  return true
}

/** Signs one account out; another one than the active leaves without a word to the backend. */
export async function signOutSession(sessionId: string): Promise<void> {
  const { activeAccountSessionId } = authState.getState()
  if (!activeAccountSessionId || sessionId === activeAccountSessionId) {
    await logout()
    return
  }
  stopAgentsElsewhere(sessionId)
  forgetSitesOf(sessionId)
  void forgetUser(namesOf(sessionId))
  // Other windows hear of one after the other, and take a known account without a session for one that has ended.
  removeKnownAccount(sessionId)
  removeCustomAuthSessionKeepActive(sessionId)
  await loadAccountSessions()
}

/** The workspace on show may be the other account's as well. */
function stopAgentsElsewhere(sessionId: string): void {
  const { activeWorkspaceId } = authState.getState()
  stopLocalAgents(workspacesOf(sessionId).filter((id) => id !== activeWorkspaceId))
}

/** Accounts are signed in and out for all windows at once, and each window keeps its own. */
export async function followStoredAccounts(): Promise<void> {
  const { hasStoredSession, accountSessions, activeAccountSessionId } = authState.getState()
  const stored = getCustomAuthSessions()
  const own = stored.find(({ sessionId }) => sessionId === activeAccountSessionId)
  const ids = stored.map(({ sessionId }) => sessionId)
  const listed = accountSessions.filter(({ needsReauth }) => !needsReauth).map(({ sessionId }) => sessionId)
  if (own && !hasStoredSession) await enterAccount(own)
  // Only a sign-out that was asked for forgets the account altogether.
  else if (!own && hasStoredSession)
    await leaveOnce(endedAccount() ? leaveEndedAccount : leaveForgottenAccount())
  else if (String(ids) !== String(listed)) await loadAccountSessions()
}

/** Closes a workspace here. An account leaves with its last one. */
export async function disconnectWorkspace(companyId: string, sessionId: string): Promise<void> {
  const { accountSessions, activeWorkspaceId } = authState.getState()
  const remaining = connectedOf(sessionId).filter((id) => id !== companyId)
  const last = remaining.at(-1)
  if (accountSessions.find((view) => view.sessionId === sessionId)?.needsReauth) {
    const known = removeKnownWorkspace(sessionId, companyId)
    if (!known.some((account) => account.sessionId === sessionId)) forgetSitesOf(sessionId)
    await loadAccountSessions()
  } else if (!last) {
    await signOutSession(sessionId)
  } else {
    setConnected(sessionId, remaining)
    if (sessionId === accountKey() && companyId === activeWorkspaceId) switchWorkspace(last)
  }
}

/** Acts on what a request found out about an account or a workspace. */
export async function handleAuthEvent(event: AuthEvent): Promise<void> {
  if (event._tag === 'WorkspaceRestricted') {
    await leaveRestrictedWorkspace(event.companyId)
    return
  }
  const { hasStoredSession } = authState.getState()
  if (hasStoredSession && (event.sessionId === accountKey() || !getCustomAuth())) {
    await leaveOnce(
      event._tag === 'SessionInvalid' ? leaveEndedAccount : leaveForgottenAccount('?ended=deactivated'),
    )
    return
  }
  // Another account is lost, this one is well. The other can only be offered for a new sign-in.
  if (event.sessionId) {
    stopAgentsElsewhere(event.sessionId)
    removeCustomAuthSessionKeepActive(event.sessionId)
  }
  await loadAccountSessions()
}

let isLeaving = false

async function leaveRestrictedWorkspace(companyId: string | null): Promise<void> {
  const { activeWorkspaceId, connectedWorkspaceIds, workspaces: known, isLoading } = authState.getState()
  // An account that is still loading leaves by itself.
  if (!companyId || companyId !== activeWorkspaceId || isLoading || isLeaving) return
  isLeaving = true
  const isShown = watchEntry()
  // The service refuses what names the workspace, so this question names none.
  const workspaces = await getPageAccessToken()
    .then(authApiForToken.getUserOrgs)
    .catch(() => known)
  isLeaving = false
  // The user may have gone elsewhere meanwhile, even to another account.
  if (!isShown() || authState.getState().activeWorkspaceId !== companyId) return
  authState.setState({ workspaces })
  const open = workspaces.filter(({ company_id, deactivated }) => !deactivated && company_id !== companyId)
  const next = open.find(({ company_id }) => connectedWorkspaceIds.includes(company_id)) ?? open[0]
  if (next) {
    switchWorkspace(next.company_id)
    return
  }
  writeActiveWorkspaceId(null, accountKey())
  authState.setState({ activeWorkspaceId: null })
  navigateTo(ROUTES.SELECT_WORKSPACE)
}
