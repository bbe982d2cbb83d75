/** Decides whether a signed-in user may enter the workspace, or which page comes first. */
import { normalizeResumePath } from './onboarding-resume'
import { ROUTES } from './paths'

export interface AppGateInput {
  isSuperAdmin: boolean
  onboardingCompleted: boolean
  isOrgCreator: boolean
  /** Deactivated memberships count. */
  workspaceCount: number
  hasActiveWorkspace: boolean
  activeWorkspaceId: string | null
  resumePath: string | null
  resumeCompanyId: string | null
}

type AppGateDecision = { kind: 'app' } | { kind: 'redirect'; to: string }

const redirect = (to: string): AppGateDecision => ({ kind: 'redirect', to })

const isAddWorkspacePath = (path: string): boolean => path.includes('mode=add-workspace')

const isBareOnboardingPath = (path: string): boolean =>
  path.split('?')[0] === ROUTES.ONBOARDING && !isAddWorkspacePath(path)

const resumePathOf = ({ resumePath }: AppGateInput) => resumePath && normalizeResumePath(resumePath)

/** With several workspaces a resume record only counts for the one that it was written in. */
const resumeCompanyMatches = (input: AppGateInput): boolean =>
  input.workspaceCount <= 1 ||
  (Boolean(input.resumeCompanyId) && input.resumeCompanyId === input.activeWorkspaceId)

/** Whether the resume record has anything to say about the workspace that is about to open. */
const resumeApplies = (input: AppGateInput): boolean => {
  const path = resumePathOf(input)
  if (!path) return false
  if (isAddWorkspacePath(path) && !input.resumeCompanyId && input.hasActiveWorkspace) return false
  return resumeCompanyMatches(input)
}

/** The onboarding page to continue on; none for those who have nothing left to do there. */
const resumeRedirectTarget = (input: AppGateInput): string | null => {
  const path = resumePathOf(input)
  if (!path || input.isSuperAdmin) return null
  if (input.workspaceCount > 0 && (!input.isOrgCreator || isBareOnboardingPath(path))) return null
  return input.onboardingCompleted && !isAddWorkspacePath(path) ? null : path
}

/** The order of the tests is the rule: the first that holds decides. */
export const decideAppGate = (input: AppGateInput): AppGateDecision => {
  if (input.isSuperAdmin) return { kind: 'app' }
  if (input.workspaceCount > 1 && !input.hasActiveWorkspace) return redirect(ROUTES.SELECT_WORKSPACE)

  const resume = resumeApplies(input) && resumeRedirectTarget(input)
  if (resume) return redirect(resume)

  if (input.workspaceCount > 0 && !input.hasActiveWorkspace) return redirect(ROUTES.SELECT_WORKSPACE)
  if (!input.onboardingCompleted) {
    if (input.workspaceCount === 0) return redirect(ROUTES.ONBOARDING)
    if (input.isOrgCreator && resumeCompanyMatches(input)) return redirect(ROUTES.ONBOARDING_ROLE)
  }
  return { kind: 'app' }
}

/** Where the first onboarding step sends the user on; never back to itself. */
export const orgCheckDestination = (input: AppGateInput): string => {
  const decision = decideAppGate(input)
  if (decision.kind === 'redirect' && !isBareOnboardingPath(decision.to)) return decision.to
  if (input.isOrgCreator && !input.onboardingCompleted && resumeCompanyMatches(input)) {
    return ROUTES.ONBOARDING_ROLE
  }
  return ROUTES.DASHBOARD
}
