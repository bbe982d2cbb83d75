/** Moving the page to another account or workspace. Nothing that was loaded for the one before may remain. */
import { trackEvent } from '../analytics'
import { isAbortError } from '../api/errors'
import { interruptInFlightRequests } from '../api/workspace'
import { authApi } from '../endpoints/account'
import { queryClient } from '../query/query-cache'
import { flushEdits } from '../saved-edit'
import { fetchUserWithCompany, loadOnboardingStatus } from './account-loading'
import { accountKey, authState } from './auth-state'
import {
  connectWorkspaceId,
  getWorkspaceOrder,
  pickActiveWorkspace,
  readConnectedWorkspaceIds,
  usableWorkspaceIds,
  writeActiveWorkspaceId,
  writeConnectedWorkspaceIds,
} from './connected-workspaces'
import { type AccountSession, getCustomAuthSessions, setActiveCustomAuthSession } from './sessions'

const switchListeners = new Set<() => void>()

/** The listener runs before the page leaves its account or workspace. Returns the removal. */
export function onWorkspaceSwitch(listener: () => void): () => void {
  switchListeners.add(listener)
  return () => switchListeners.delete(listener)
}

function announceSwitch(): void {
  void flushEdits()
  interruptInFlightRequests()
  for (const listener of switchListeners) {
    try {
      listener()
    } catch (error) {
      console.error('[Auth] A workspace-switch listener failed:', error)
    }
  }
}

/**
 * Drops what was read from the backend. The screens ask anew once they show the new workspace (see
 * `dataEpoch` in the provider): asked now, they would ask for the old workspace's things in the new one.
 */
function forgetServerData(): void {
  queryClient.removeQueries()
  authState.setState(({ dataEpoch }) => ({ dataEpoch: dataEpoch + 1 }))
}

// Accounts

export async function switchAccountSession(sessionId: string, companyId?: string): Promise<void> {
  const session = getCustomAuthSessions().find((stored) => stored.sessionId === sessionId)
  if (!session) {
    console.warn('[Auth] Attempted to switch to unavailable account session:', sessionId)
  } else if (authState.getState().isSwitchingWorkspace) {
    console.warn('[Auth] Already switching workspace, ignoring redundant call')
  } else {
    await enterAccount(session, companyId)
  }
}

let latestEntry = 0

/** The answer tells whether the page has entered no other account since. */
export function watchEntry(): () => boolean {
  const entry = latestEntry
  return () => entry === latestEntry
}

/** Shows the account, with nothing loaded yet. The answer is that of `watchEntry`. */
export function beginAccount(sessionId: string): () => boolean {
  latestEntry += 1
  announceSwitch()
  authState.setState({
    hasStoredSession: true,
    user: null,
    // Signing out removes this user's drafts: they must not be those of the account before.
    dbUser: null,
    activeAccountSessionId: sessionId,
    workspaceOrder: getWorkspaceOrder(sessionId),
    workspaces: [],
    connectedWorkspaceIds: [],
    activeWorkspaceId: null,
    isLoading: true,
  })
  forgetServerData()
  return watchEntry()
}

/** Shows a stored account in place of the present one, even while that one is still being entered. */
export async function enterAccount(session: AccountSession, companyId?: string): Promise<void> {
  const { sessionId, token } = session
  setActiveCustomAuthSession(sessionId)
  if (companyId) writeActiveWorkspaceId(companyId, sessionId)
  authState.setState({ isSwitchingWorkspace: true })
  const isShown = beginAccount(sessionId)
  try {
    await loadOnboardingStatus(token)
    if (isShown()) await fetchUserWithCompany()
  } finally {
    if (isShown()) authState.setState({ isLoading: false, isSwitchingWorkspace: false })
  }
}

// Workspaces

export function switchWorkspace(
  companyId: string,
  { connect = 'append' }: { connect?: 'append' | 'replace' } = {},
): void {
  const { workspaces, isSwitchingWorkspace } = authState.getState()
  const membership = workspaces.find(({ company_id }) => company_id === companyId)
  if (!membership) {
    console.warn('[Auth] Attempted to switch to unavailable workspace:', companyId)
  } else if (membership.deactivated) {
    console.warn('[Auth] Refusing to switch to a restricted workspace:', companyId)
  } else if (isSwitchingWorkspace) {
    console.warn('[Auth] Already switching workspace, ignoring redundant call')
  } else {
    const account = accountKey()
    setConnected(account, connectWorkspaceId(connectedOf(account), companyId, connect))
    enterWorkspace(companyId)
  }
}

function enterWorkspace(activeWorkspaceId: string): void {
  authState.setState({ isSwitchingWorkspace: true })
  trackEvent('workspace_switched')
  announceSwitch()
  writeActiveWorkspaceId(activeWorkspaceId, accountKey())
  authState.setState({ activeWorkspaceId })
  void reloadUser()
  forgetServerData()
  queueMicrotask(() => authState.setState({ isSwitchingWorkspace: false }))
}

async function reloadUser(): Promise<void> {
  try {
    const { user } = await authApi.getCurrentUser()
    authState.setState({ dbUser: user })
  } catch (error) {
    if (!isAbortError(error)) console.error('[Auth] Failed to refetch profile after workspace switch:', error)
  }
}

/** Decides which workspaces an account keeps open; for the active account, also which one is shown. */
export function setConnectedWorkspaces(
  workspaceIds: readonly string[],
  options: { sessionId?: string | undefined; activate?: string | undefined } = {},
): void {
  const { workspaces, accountSessions, activeWorkspaceId } = authState.getState()
  const account = options.sessionId ?? accountKey()
  const isCurrent = account === accountKey()
  const memberships = isCurrent
    ? workspaces
    : (accountSessions.find(({ sessionId }) => sessionId === account)?.workspaces ?? [])
  const usable = usableWorkspaceIds(memberships)
  const connected = [...new Set(workspaceIds)].filter((id) => usable.includes(id))
  if (isCurrent && connected.length === 0) return

  const before = connectedOf(account)
  setConnected(account, connected)
  if (!isCurrent) return
  const target =
    connected.find((id) => id === options.activate) ??
    connected.findLast((id) => !before.includes(id)) ??
    pickActiveWorkspace(connected, activeWorkspaceId)
  if (target && target !== activeWorkspaceId) switchWorkspace(target)
}

/** What is stored for the account, else what the page shows of it. */
export function connectedOf(account: string): readonly string[] {
  const { accountSessions, connectedWorkspaceIds } = authState.getState()
  const shown =
    account === accountKey()
      ? connectedWorkspaceIds
      : accountSessions.find(({ sessionId }) => sessionId === account)?.connectedWorkspaceIds
  return readConnectedWorkspaceIds(account) ?? shown ?? []
}

export function setConnected(account: string, connected: readonly string[]): void {
  writeConnectedWorkspaceIds(account, connected)
  authState.setState(({ accountSessions, connectedWorkspaceIds }) => ({
    connectedWorkspaceIds: account === accountKey() ? connected : connectedWorkspaceIds,
    accountSessions: accountSessions.map((view) =>
      view.sessionId === account ? { ...view, connectedWorkspaceIds: connected } : view,
    ),
  }))
}
