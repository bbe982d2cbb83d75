import type { User } from 'oidc-client-ts'
import { createContext, useContext } from 'react'
import type { OnboardingStatus } from '../endpoints/account'
import type { Company, CurrentUser, OrgMembership } from '../records'
import type { KnownWorkspace } from './known-accounts'
import type { SignInResult } from './sign-in'

/** One account of the account list. */
export interface AccountSessionView {
  readonly sessionId: string
  readonly email: string
  readonly name: string
  /** The account's active workspace. */
  readonly company: Company | null
  readonly workspaces: readonly OrgMembership[]
  readonly connectedWorkspaceIds: readonly string[]
  readonly createdAt?: number
  /** The account is signed in no more; `knownWorkspaces` are those that it had open here. */
  readonly needsReauth?: boolean
  readonly knownWorkspaces?: readonly KnownWorkspace[]
}

/** The signed-in state of the page. */
export interface AuthState {
  /** Only while signed in through the identity provider without a stored account. */
  readonly user: User | null
  readonly dbUser: CurrentUser | null
  readonly company: Company | null
  readonly accountSessions: readonly AccountSessionView[]
  readonly activeAccountSessionId: string | null
  /** Every membership of the active account, deactivated ones included. */
  readonly workspaces: readonly OrgMembership[]
  readonly connectedWorkspaceIds: readonly string[]
  readonly activeWorkspaceId: string | null
  readonly isLoading: boolean
  readonly isSwitchingWorkspace: boolean
  readonly onboardingStatus: OnboardingStatus | null
  readonly workspaceOrder: readonly string[]
}

export interface AuthContextValue extends AuthState {
  readonly activeWorkspace: OrgMembership | null
  readonly isAuthenticated: boolean
  readonly isSuperAdmin: boolean

  /** Calls the listener before the page's workspace changes; returns its removal. */
  onWorkspaceSwitch(listener: () => void): () => void

  login(): Promise<void>
  register(state?: unknown): Promise<void>
  signIn(email: string, password: string): Promise<SignInResult>
  completeMfaSignIn(result: SignInResult): Promise<void>
  initiateSignup(email: string): Promise<{ pending_id?: string; account_exists?: boolean }>
  verifySignup(pendingId: string, code: string): Promise<unknown>
  resendSignupOtp(pendingId: string): Promise<{ account_exists?: boolean }>
  completeSignup(
    pendingId: string,
    firstName: string,
    lastName: string,
    password: string,
    email: string,
  ): Promise<SignInResult>

  switchAccountSession(sessionId: string, workspaceId?: string): Promise<void>
  reorderAccountSessions(sessionIds: readonly string[]): void
  reorderWorkspaces(workspaceIds: readonly string[]): void
  switchWorkspace(workspaceId: string, options?: { connect?: 'append' | 'replace' }): void
  setConnectedWorkspaces(
    workspaceIds: readonly string[],
    options?: { sessionId?: string; activate?: string | undefined },
  ): void
  disconnectWorkspace(workspaceId: string, sessionId: string): Promise<void>
  refreshWorkspaces(preferredWorkspaceId?: string): Promise<void>
  refreshOnboardingStatus(): Promise<OnboardingStatus | null>
  refreshUserData(): Promise<void>
  /** Signs the active account out. True when no account remains, false when another one took its place. */
  logout(): Promise<boolean>
  signOutSession(sessionId: string): Promise<void>
}

export const AuthContext = createContext<AuthContextValue | null>(null)

export function useAuth(): AuthContextValue {
  const value = useContext(AuthContext)
  if (!value) throw new Error('useAuth must be used within an AuthProvider')
  return value
}
