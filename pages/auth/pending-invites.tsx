/*
 * Lists the invitations that await an account and lets the person accept one. A click on a row's
 * button reaches join, which calls the server first and then the shared hook that refreshes the
 * workspaces and opens the dashboard. The id of the workspace being joined lives in PendingInvites
 * and goes down to the rows, where it marks its own row as busy and blocks the others.
 */
import { Users } from 'lucide-react'
import { useState } from 'react'
import { useNavigate } from 'react-router'
import { useAuth } from '@/core/accounts/auth-provider'
import { orgsApi, type OrgCheckResult } from '@/core/endpoints/organisation'
import { ROUTES } from '@/core/paths'
import { Button } from '@/ui/button'
import { tellFailure } from '@/ui/tell-failure'
import { FramedRow } from './framed-row'

export type Invite = OrgCheckResult['invites'][number]

/** Enters a workspace that the account has just joined. */
export function useEnterJoined() {
  const { refreshWorkspaces } = useAuth()
  const navigate = useNavigate()
  return async (companyId: string) => {
    // Awaited before the navigation, so the dashboard opens only once the refresh has settled. If
    // it rejects, nobody is moved and the caller gets the error.
    await refreshWorkspaces(companyId)
    await navigate(ROUTES.DASHBOARD, { replace: true })
  }
}

export function PendingInvites({ invites, hasCaption }: { invites: readonly Invite[]; hasCaption: boolean }) {
  const enterJoined = useEnterJoined()
  const [joiningId, setJoiningId] = useState<string | null>(null)

  const join = async ({ invite_id, company }: Invite) => {
    setJoiningId(company.id)
    try {
      await orgsApi.joinOrg(company.id, invite_id)
      await enterJoined(company.id)
    } catch (error) {
      console.error('Failed to join org:', error)
      tellFailure(`Couldn't join ${company.name}`, error)
      // Only a failure frees the rows again. After a success they stay blocked until the page is
      // left.
      setJoiningId(null)
    }
  }

  return (
    <section className="flex flex-col gap-2" aria-label="Pending invitations">
      {hasCaption && <p className="text-sm text-muted-foreground">Pending invitations</p>}
      <InviteRows invites={invites} joiningId={joiningId} onJoin={(invite) => void join(invite)} />
    </section>
  )
}

interface InviteRowsProps {
  invites: readonly Invite[]
  /** The workspace that is being joined. */
  joiningId: string | null
  onJoin: (invite: Invite) => void
}

export const InviteRows = ({ invites, joiningId, onJoin }: InviteRowsProps) =>
  invites.map((invite) => {
    const { invite_id, company } = invite
    // Compared by workspace and not by invitation, as the state holds the company's id.
    const isJoining = joiningId === company.id
    return (
      <FramedRow
        key={invite_id}
        icon={<Users />}
        title={company.name}
        hint="You were invited"
        action={
          <Button
            variant="primary"
            busy={isJoining}
            disabled={joiningId !== null && !isJoining}
            onClick={() => onJoin(invite)}
          >
            {isJoining ? 'Joining...' : 'Join'}
          </Button>
        }
      />
    )
  })
