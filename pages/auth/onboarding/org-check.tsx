/*
 * Decides what somebody sees between signing in and having a workspace. It looks up invites and a
 * matching company, and shows a waiting page until the result is there. Something to join comes
 * first, then a redirect for members who aren't adding a workspace, then an error page or the
 * invitation to create one. The redirect works out its destination from the account's state and a
 * stored point to resume from.
 */
import { useEffect } from 'react'
import { useNavigate, useSearchParams } from 'react-router'
import { useAuth } from '@/core/accounts/auth-provider'
import { useAsyncValue } from '@/core/use-async-value'
import { orgCheckDestination } from '@/core/app-gate'
import { orgsApi, type OrgCheckResult } from '@/core/endpoints/organisation'
import { clearOnboardingResume, readOnboardingResume } from '@/core/onboarding-resume'
import { ROUTES } from '@/core/paths'
import { Button } from '@/ui/button'
import { Spinner } from '@/ui/spinner'
import { FormError, Onward } from '../auth-layout'
import { SquareLogo } from '../logo'
import { JoinTeam } from './join-team'
import { OnboardingLayout } from './onboarding-layout'

/** Finds an account its first workspace, or a further one. Whoever needs none is sent on. */
export function OrgCheck() {
  const { workspaces, onboardingStatus } = useAuth()
  const navigate = useNavigate()
  const [query] = useSearchParams()
  // With this mode, existing members are not redirected away, and it is handed on to the join and
  // create pages.
  const isAdding = query.get('mode') === 'add-workspace'
  const { value: offers } = useAsyncValue(query.get('invite') ?? '', findOffers)
  const create = () => void navigate(ROUTES.ONBOARDING_CREATE_ORG + (isAdding ? '?mode=add-workspace' : ''))

  // Since findOffers turns errors into a value, a failed lookup also gets past this line instead
  // of leaving the spinner up.
  if (!offers) return <SettingUp />
  const { invites, match, hasFailed } = offers
  // Checked before the redirect, so somebody who already has a workspace still gets to see an open
  // invite.
  if (invites.length > 0 || match) {
    return <JoinTeam invites={invites} match={match} isAdding={isAdding} onCreate={create} />
  }
  // Comes before the look at `hasFailed`: a failed lookup doesn't hold up a member who needs
  // nothing from it. Without a loaded onboarding status there is nothing to base a destination on,
  // so the page stays.
  if (!isAdding && onboardingStatus && workspaces.length > 0) return <SentOn />
  return hasFailed ? <CheckFailed /> : <NothingToJoin isAdding={isAdding} onCreate={create} />
}

interface Offers {
  invites: OrgCheckResult['invites']
  match: OrgCheckResult['company']
  hasFailed?: boolean
}

/**
 * Doesn't reject: an error is logged and comes back as empty offers with `hasFailed` set, which
 * tells "nothing found" from "could not ask".
 */
async function findOffers(invite: string): Promise<Offers> {
  try {
    const { invites, type, company } = await orgsApi.checkOrgOptions(invite)
    // The company counts as a match only for the type 'domain'; with another type it is dropped
    // even if the answer contains one.
    return { invites, match: type === 'domain' ? company : null }
  } catch (error) {
    console.error('Failed to check org options:', error)
    return { invites: [], match: null, hasFailed: true }
  }
}

/** The onboarding pages lie outside `RequireAppAccess`, so this one redirects as that guard would. */
function SentOn() {
  const { workspaces, onboardingStatus, activeWorkspaceId, dbUser } = useAuth()
  const navigate = useNavigate()
  const userId = dbUser?.id
  // The effect depends on the number, so a new array of the same length doesn't make it navigate
  // again.
  const workspaceCount = workspaces.length
  useEffect(() => {
    // Read before the clearing below, because the stored path takes part in choosing the
    // destination.
    const resume = readOnboardingResume(userId)
    const destination = orgCheckDestination({
      isSuperAdmin: false,
      onboardingCompleted: onboardingStatus?.onboarding_completed ?? false,
      isOrgCreator: onboardingStatus?.is_org_creator ?? false,
      workspaceCount,
      hasActiveWorkspace: activeWorkspaceId !== null,
      activeWorkspaceId,
      resumePath: resume?.path ?? null,
      resumeCompanyId: resume?.companyId ?? null,
    })
    // Whoever gets to the dashboard has nothing left to resume; for other destinations the stored
    // point is kept.
    if (destination === ROUTES.DASHBOARD) clearOnboardingResume(userId)
    // Replaces the history entry, as going back would otherwise land here and redirect once more.
    void navigate(destination, { replace: true })
  }, [userId, workspaceCount, onboardingStatus, activeWorkspaceId, navigate])
  return <SettingUp />
}

const SettingUp = () => (
  <OnboardingLayout currentStep="org" title="Setting up...">
    <output className="flex flex-col items-center gap-3 py-8 text-muted-foreground">
      <Spinner className="size-6" />
      Checking your account...
    </output>
  </OnboardingLayout>
)

const CheckFailed = () => (
  <OnboardingLayout currentStep="org" title="Something went wrong">
    <FormError>Failed to check organization options</FormError>
    <Button size="lg" onClick={() => location.reload()}>
      Try Again
    </Button>
  </OnboardingLayout>
)

const NothingToJoin = ({ isAdding, onCreate }: { isAdding: boolean; onCreate: () => void }) => (
  <OnboardingLayout
    currentStep="org"
    title="Create your workspace"
    subtitle={
      isAdding
        ? 'Create or join another workspace, then switch between them from the sidebar'
        : 'Set up your workspace to get started with Orvel'
    }
  >
    <div className="flex items-center gap-4 rounded-xl border bg-surface-sunken p-5">
      <SquareLogo name="Orvel Logo" className="size-10" />
      <div>
        <h2 className="font-semibold">Welcome to Orvel</h2>
        <p className="text-muted-foreground">Create a workspace where your team and agents share context.</p>
      </div>
    </div>
    <Button variant="primary" size="lg" onClick={onCreate}>
      <Onward>Create Workspace</Onward>
    </Button>
  </OnboardingLayout>
)
