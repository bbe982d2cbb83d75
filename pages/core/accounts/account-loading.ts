/** What the backend tells about the signed-in accounts, brought into the page's state. */
import { abortError, Forbidden, isAbortError, isNotProvisionedError } from '../api/errors'
import { authApi, authApiForToken, type OnboardingStatus } from '../endpoints/account'
import { isRecord } from '../json-record'
import {
  loadAccountProfile,
  type ProfileAnswers,
  readProfile,
  reauthView,
  storedView,
} from './account-profile'
import { accountKey, authState, getPageAccessToken } from './auth-state'
import {
  connectWorkspaceId,
  pickActiveWorkspace,
  readActiveWorkspaceId,
  reconcileConnectedWorkspaces,
  usableWorkspaceIds,
  writeActiveWorkspaceId,
  writeConnectedWorkspaceIds,
} from './connected-workspaces'
import { knownAccountsNeedingReauth } from './known-accounts'
import { getCustomAuthSessions } from './sessions'

type LoadMode = 'fresh-signin' | 'bootstrap'

let latestListing = 0

/**
 * Rebuilds the account list: at once with what is stored, then with the accounts' profiles. Those of the active account
 * may have been read already. Of several runs at the same time only the last one counts.
 */
export async function loadAccountSessions(answers?: ProfileAnswers): Promise<void> {
  const listing = ++latestListing
  const account = accountKey()
  const sessions = getCustomAuthSessions()
  const ids = sessions.map(({ sessionId }) => sessionId)
  const signedOut = sessions.length > 0 ? knownAccountsNeedingReauth(ids).map(reauthView) : []
  const { accountSessions } = authState.getState()
  const shown = sessions.map((session) => {
    const view = accountSessions.find(({ sessionId }) => sessionId === session.sessionId)
    return view && !view.needsReauth ? view : storedView(session)
  })
  authState.setState({ accountSessions: [...shown, ...signedOut] })
  const views = await Promise.all(
    sessions.map((session, place) =>
      loadAccountProfile(session, shown[place]!, session.sessionId === account ? answers : undefined),
    ),
  )
  if (listing === latestListing) authState.setState({ accountSessions: [...views, ...signedOut] })
}

/** Only an account that the backend does not know rejects; any other failure leaves the status unknown. */
export async function loadOnboardingStatus(token?: string): Promise<OnboardingStatus | null> {
  const account = accountKey()
  let status: OnboardingStatus | null = null
  try {
    status = await (token ? authApiForToken.getOnboardingStatus(token) : authApi.getOnboardingStatus())
    if (!isRecord(status)) throw new TypeError('The onboarding status is no record.')
  } catch (error) {
    if (isAbortError(error)) return authState.getState().onboardingStatus
    if (isNotProvisionedError(error)) throw error
    console.error('Failed to fetch onboarding status:', error)
    status = null
  }
  if (account === accountKey()) authState.setState({ onboardingStatus: status })
  return status
}

let reads = 0
let newest: { read: number; answers: ProfileAnswers } | undefined

/** An answer that comes after that to a later question is older than what is known. */
async function loadUserAndMemberships(): Promise<ProfileAnswers> {
  const read = ++reads
  const answers = await readUserAndMemberships()
  if (!newest || read > newest.read) newest = { read, answers }
  return newest.answers
}

async function readUserAndMemberships(): Promise<ProfileAnswers> {
  try {
    return await Promise.all([authApi.getCurrentUser(), authApi.getUserOrgs()])
  } catch (error) {
    if (!(error instanceof Forbidden && error.companyId)) throw error
  }
  // The account has lost the workspace that it showed last. Asked without it, the service tells what is left.
  const account = accountKey()
  const answers = await getPageAccessToken().then(readProfile)
  if (account !== accountKey()) throw abortError()
  return answers
}

/**
 * Loads the active account's user and workspaces, and tells whether the service has answered. Rejects like
 * `loadOnboardingStatus`, and after a fresh sign-in with any failure: nobody is signed in without an account.
 */
export async function fetchUserWithCompany(mode: LoadMode = 'bootstrap'): Promise<boolean> {
  let answers: ProfileAnswers | undefined
  try {
    answers = await loadUserAndMemberships()
    showAccount(answers, mode)
  } catch (error) {
    if (isAbortError(error)) {
      console.log('[Auth] fetchUserWithCompany aborted due to workspace switch')
      return false
    }
    if (isNotProvisionedError(error)) throw error
    console.error('Failed to fetch user company:', error)
    // After a sign-in nothing counts yet. Later the service is away, not the account: what was loaded stays.
    if (mode === 'fresh-signin' || !authState.getState().dbUser) {
      authState.setState({
        dbUser: null,
        workspaces: [],
        connectedWorkspaceIds: [],
        activeWorkspaceId: null,
      })
    }
    if (mode === 'fresh-signin') {
      void loadAccountSessions()
      throw error
    }
  }
  // The list may wait for other accounts; this one is ready.
  void loadAccountSessions(answers)
  return answers !== undefined
}

/** Reloads the active account, and enters the preferred workspace if the account may. */
export async function refreshWorkspaces(preferredWorkspaceId?: string): Promise<void> {
  try {
    const answers = await loadUserAndMemberships()
    showAccount(answers, 'bootstrap', preferredWorkspaceId ?? authState.getState().activeWorkspaceId)
    await loadAccountSessions(answers)
  } catch (error) {
    if (!isAbortError(error)) console.error('Failed to refresh workspaces:', error)
  }
}

function showAccount(
  [{ user, company }, workspaces]: ProfileAnswers,
  mode: LoadMode,
  preferredId: string | null = null,
): void {
  const account = accountKey()
  const usable = usableWorkspaceIds(workspaces)
  let connected: readonly string[] = reconcileConnectedWorkspaces(account, usable, mode)
  if (preferredId && usable.includes(preferredId)) {
    connected = connectWorkspaceId(connected, preferredId)
    writeConnectedWorkspaceIds(account, connected)
  }
  const activeWorkspaceId = pickActiveWorkspace(
    connected,
    // What is stored may be the choice of another window.
    preferredId ?? authState.getState().activeWorkspaceId ?? readActiveWorkspaceId(account) ?? company?.id,
  )
  writeActiveWorkspaceId(activeWorkspaceId, account)
  authState.setState(({ accountSessions }) => ({
    dbUser: user,
    workspaces,
    activeWorkspaceId,
    connectedWorkspaceIds: connected,
    accountSessions: accountSessions.map((view) =>
      view.sessionId === account ? { ...view, workspaces, connectedWorkspaceIds: connected } : view,
    ),
  }))
}
