/*
 * Lets a user enter an existing workspace, by invitation or because their email domain matches, or
 * choose to create a new one. Invitations take precedence: the domain match is offered only if
 * there are none. Both ways run through `join`, which locks the buttons, joins, switches to the
 * workspace and opens the dashboard. The parent supplies what is on offer and decides what
 * creating means.
 */
import { Building2 } from 'lucide-react'
import { useState } from 'react'
import { useNavigate } from 'react-router'
import { useAuth } from '@/core/accounts/auth-provider'
import { orgsApi, type OrgCheckResult } from '@/core/endpoints/organisation'
import { clearOnboardingResume } from '@/core/onboarding-resume'
import { ROUTES } from '@/core/paths'
import { Button } from '@/ui/button'
import { FormError, OrDivider } from '../auth-layout'
import { FramedRow } from '../framed-row'
import { InviteRows } from '../pending-invites'
import { OnboardingLayout } from './onboarding-layout'

interface JoinTeamProps {
  /** They stand alone: whoever is invited needs no other way in. */
  invites: OrgCheckResult['invites']
  /** The workspace of the address's domain. */
  match: OrgCheckResult['company']
  /**
   * Affects only the subtitle, and only when there are no invitations.
   */
  isAdding: boolean
  onCreate: () => void
}

export function JoinTeam({ invites, match, isAdding, onCreate }: JoinTeamProps) {
  const { dbUser, refreshWorkspaces } = useAuth()
  const navigate = useNavigate()
  // Holds the workspace's id rather than a flag, so the invitation rows can tell which of them is
  // being joined. Anything but null also disables creating a workspace.
  const [joiningId, setJoiningId] = useState<string | null>(null)
  const [hasFailed, setFailed] = useState(false)

  // The domain match passes no `inviteId`; an invitation passes both ids.
  const join = async (companyId: string, inviteId?: string) => {
    setJoiningId(companyId)
    setFailed(false)
    try {
      await orgsApi.joinOrg(companyId, inviteId)
      // Must follow the join, because the workspace is not among the user's own before that.
      await refreshWorkspaces(companyId)
      // Done only after joining and refreshing have worked. After a failure the resume point still
      // leads back to onboarding.
      clearOnboardingResume(dbUser?.id)
      await navigate(ROUTES.DASHBOARD, { replace: true })
    } catch (error) {
      console.error('Failed to join org:', error)
      setFailed(true)
      // Unlocks the buttons for another try. On success the id stays set, so nothing can be
      // pressed while the dashboard opens.
      setJoiningId(null)
    }
  }

  return (
    <OnboardingLayout
      currentStep="org"
      title="Join your team"
      subtitle={invites.length > 0 ? invitedText(invites.length) : matchText(isAdding)}
    >
      <InviteRows
        invites={invites}
        joiningId={joiningId}
        onJoin={({ company, invite_id }) => void join(company.id, invite_id)}
      />
      {invites.length === 0 && match && (
        <>
          <FramedRow icon={<Building2 />} title={match.name} hint="Matches your email domain" />
          <Button variant="primary" size="lg" busy={joiningId !== null} onClick={() => void join(match.id)}>
            <span className="truncate">{joiningId ? 'Joining...' : `Join ${match.name}`}</span>
          </Button>
        </>
      )}
      <FormError>{hasFailed && 'Failed to join organization'}</FormError>
      <OrDivider />
      <Button size="lg" disabled={joiningId !== null} onClick={onCreate}>
        Create a new workspace
      </Button>
    </OnboardingLayout>
  )
}

/**
 * Called only when there is at least one invitation, so 0 needs no wording. A count of 3 gives
 * "You have 3 pending invitations."
 */
const invitedText = (count: number): string =>
  count === 1
    ? "You've been invited to join a workspace"
    : `You have ${count} pending invitations. Accept one to continue.`

const matchText = (isAdding: boolean): string =>
  isAdding
    ? 'Sign in to another workspace for this account'
    : 'We found a workspace matching your email domain'
