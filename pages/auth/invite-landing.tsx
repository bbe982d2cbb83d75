/*
 * Reads the token from an invitation's link and sends the visitor on. Signed-in users go through
 * `Joining`, which tries to use the invitation at once; others go through `Resolving`, which looks
 * it up and redirects to login or registration with token and email filled in. Redirects replace
 * the history entry, so Back doesn't run the link again. A missing token or failed lookup ends in
 * `InviteUnavailable`.
 */
import { Navigate, useNavigate, useSearchParams } from 'react-router'
import { useAuth } from '@/core/accounts/auth-provider'
import { useAsyncValue } from '@/core/use-async-value'
import { PageMeta, withTitleSuffix } from '@/core/page-meta'
import { ROUTES } from '@/core/paths'
import { queryClient } from '@/core/query/query-cache'
import { Button } from '@/ui/button'
import { AuthCard, AuthPage } from './auth-layout'
import { BusyNote } from './busy-note'
import { invitationQuery } from './invitation'
import { useInviteLink } from './select-workspace-page'
import { authPageUrl, inviteDestination } from './sign-in-links'

/** Where an invitation's link leads: into the workspace, or to the way in for whom it invites. */
export function InviteLanding() {
  // A token of blanks becomes empty and counts as missing.
  const token = useSearchParams()[0].get('invite')?.trim()
  const { isAuthenticated } = useAuth()
  if (!token) return <InviteUnavailable reason="This invite link is missing a token." />
  return isAuthenticated ? <Joining token={token} /> : <Resolving token={token} />
}

function Joining({ token }: { token: string }) {
  const isJoining = useInviteLink(token)
  // The selection shows what else the account may do with the invitation.
  return isJoining ? <OpeningInvite /> : <Navigate replace to={inviteDestination(token)} />
}

/**
 * Stands outside the component so that `useAsyncValue` gets the same function on each render.
 */
async function findWayIn(token: string): Promise<string> {
  // Overrides the query's endless `staleTime`, so that opening the link asks the backend even if
  // an answer is cached. The fresh answer is stored under the key that `InvitationNote` reads on
  // the next page.
  const { email, account_exists } = await queryClient.fetchQuery({ ...invitationQuery(token), staleTime: 0 })
  const page = account_exists ? ROUTES.LOGIN : ROUTES.REGISTER
  return authPageUrl(page, { invite: token, email: email?.trim() })
}

function Resolving({ token }: { token: string }) {
  const { value: wayIn, error } = useAsyncValue(token, findWayIn, 'Failed to open invite')
  if (wayIn) return <Navigate replace to={wayIn} />
  if (!error) return <OpeningInvite />
  // Judged by the wording of the message: "Invite not found" gives the fixed sentence, while the
  // fallback "Failed to open invite" is shown as it is. A change of that wording changes the
  // outcome here.
  const isGone = /not found|expired/i.test(error)
  return <InviteUnavailable reason={isGone ? 'This invite link is invalid or has expired.' : error} />
}

const OpeningInvite = () => (
  <>
    <PageMeta title={withTitleSuffix('Opening invite')} noindex />
    <BusyNote title="Opening invite…" />
  </>
)

function InviteUnavailable({ reason }: { reason: string }) {
  const navigate = useNavigate()
  return (
    <AuthPage title="Invite">
      <AuthCard heading="Invite unavailable" intro={<span role="alert">{reason}</span>}>
        <div className="grid grid-cols-2 gap-2">
          <Button variant="primary" size="lg" onClick={() => void navigate(ROUTES.LOGIN)}>
            Log in
          </Button>
          <Button size="lg" onClick={() => void navigate(ROUTES.REGISTER)}>
            Create account
          </Button>
        </div>
      </AuthCard>
    </AuthPage>
  )
}
