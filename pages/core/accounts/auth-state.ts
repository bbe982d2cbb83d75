import type { User } from 'oidc-client-ts'
import { NoAuthToken } from '../api/errors'
import type { RequestPlace } from '../api/request-place'
import type { OnboardingStatus } from '../endpoints/account'
import type { CurrentUser, OrgMembership } from '../records'
import { createAtomStore } from '../stores/atom-store'
import type { AccountSessionView } from './account-profile'
import {
  getWorkspaceOrder,
  readActiveWorkspaceId,
  readConnectedWorkspaceIds,
  sessionKey,
} from './connected-workspaces'
import { type KnownAccount, readKnownAccounts } from './known-accounts'
import { hasStoredUser } from './oidc'
import {
  getAccessToken,
  getActiveCustomAuthSessionId,
  getCustomAuth,
  getCustomAuthSessions,
} from './sessions'

/** Who is signed in to this page, and where. */
interface AuthState {
  /** Whether the signed-in account is a stored one rather than the identity provider's user. */
  readonly hasStoredSession: boolean
  /** The identity provider's user, only while no stored account has taken over. */
  readonly user: User | null
  readonly dbUser: CurrentUser | null
  readonly accountSessions: readonly AccountSessionView[]
  /** The window's account. It stays when its session has ended. */
  readonly activeAccountSessionId: string | null
  /** Every membership of the active account, deactivated ones included. */
  readonly workspaces: readonly OrgMembership[]
  readonly connectedWorkspaceIds: readonly string[]
  readonly activeWorkspaceId: string | null
  readonly workspaceOrder: readonly string[]
  readonly onboardingStatus: OnboardingStatus | null
  readonly isLoading: boolean
  readonly isSwitchingWorkspace: boolean
  /** Rises with each change of account or workspace that made the page forget its server data. */
  readonly dataEpoch: number
}

/** Nobody is signed in, as far as the page knows. */
export const SIGNED_OUT = {
  hasStoredSession: false,
  user: null,
  dbUser: null,
  accountSessions: [],
  activeAccountSessionId: null,
  workspaces: [],
  connectedWorkspaceIds: [],
  activeWorkspaceId: null,
  onboardingStatus: null,
} satisfies Partial<AuthState>

/** What the storage tells before anything is loaded. */
export function initialAuthState(): AuthState {
  const account = sessionKey()
  return {
    ...SIGNED_OUT,
    activeAccountSessionId: getActiveCustomAuthSessionId(),
    connectedWorkspaceIds: readConnectedWorkspaceIds(account) ?? [],
    activeWorkspaceId: readActiveWorkspaceId(account),
    workspaceOrder: getWorkspaceOrder(account),
    // With nobody to bring back, the first thing to show is the page itself.
    isLoading: getCustomAuth() !== null || hasStoredUser(),
    isSwitchingWorkspace: false,
    dataEpoch: 0,
  }
}

export const authState = createAtomStore<AuthState>(initialAuthState)

/** The account's membership in the workspace that the page shows. */
export const activeMembership = (state = authState.getState()): OrgMembership | null =>
  state.workspaces.find(({ company_id }) => company_id === state.activeWorkspaceId) ?? null

/** The account that this window shows, or showed until its session ended. */
export const accountKey = (): string => authState.getState().activeAccountSessionId ?? sessionKey()

/** The window's account, when its session has ended though nobody signed it out. */
export const endedAccount = (): KnownAccount | undefined =>
  getCustomAuth() ? undefined : readKnownAccounts().find(({ sessionId }) => sessionId === accountKey())

/** That account's token. Nothing may go out from here in another account's name. */
export async function getPageAccessToken(): Promise<string> {
  return authState.getState().hasStoredSession ? tokenOfAccount(accountKey()) : getAccessToken()
}

function tokenOfAccount(account: string): string {
  const session = getCustomAuthSessions().find(({ sessionId }) => sessionId === account)
  if (!session) throw new NoAuthToken()
  return session.token
}

/** For requests that go out in that account's name, whichever the page shows by then. */
export const placeOf = (account: string, companyId: string | null): RequestPlace => ({
  companyId,
  getToken: async () => (account === accountKey() ? getPageAccessToken() : tokenOfAccount(account)),
})

/** Where the user is now, for requests that go out later. */
export const pagePlace = (): RequestPlace => placeOf(accountKey(), authState.getState().activeWorkspaceId)
