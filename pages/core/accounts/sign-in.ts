import type { OnboardingStatus } from '../endpoints/account'
import type { CurrentUser, OrgMembership } from '../records'

/** The backend's answer to a finished sign-in. */
export interface SignInResult {
  token: string
  refresh_token: string
  user?: CurrentUser
  onboarding_status?: OnboardingStatus
  workspaces?: OrgMembership[]
  pending_invites?: unknown[]
}
