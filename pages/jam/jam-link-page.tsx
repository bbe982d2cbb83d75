/** Where the link of a call leads: into the call, or to its door. */
import { Link2Off, TriangleAlert } from 'lucide-react'
import { Navigate, useParams } from 'react-router'
import { useAuth } from '@/core/accounts/auth-provider'
import { mayPass } from '@/core/api/errors'
import { jamsApi } from '@/core/endpoints/jams'
import { PageMeta, withTitleSuffix } from '@/core/page-meta'
import { queryKeys } from '@/core/query/query-keys'
import { useCachedQuery } from '@/core/query/use-cached-query'
import { Button } from '@/ui/button'
import { Spinner } from '@/ui/spinner'
import { jamPopupRoute } from './call-windows'
import { JamPageShell } from './jam-page-shell'
import { JamGuestJoin } from './link/jam-guest-join'
import { JamMemberJoin } from './link/jam-member-join'
import { JamEnded, UNREACHABLE } from './link/join-call'

/** `isGuest`: they are signed in, but not to the workspace of the call. */
export function JamLinkPage({ isGuest = false }) {
  // While the sign-in is still being checked nothing is decided, or a member would briefly see the
  // guest's form. After that, `isGuest` outweighs being signed in, because such an account can't
  // resolve the link as a member.
  const { token = '' } = useParams()
  const { isAuthenticated, isLoading } = useAuth()
  return (
    <>
      <PageMeta title={withTitleSuffix('Join a jam')} noindex />
      {isLoading ? (
        <OpeningJam />
      ) : isAuthenticated && !isGuest ? (
        <MemberLink token={token} />
      ) : (
        <JamGuestJoin token={token} />
      )}
    </>
  )
}

const OpeningJam = () => (
  <JamPageShell
    tone="waiting"
    icon={<Spinner className="size-7" />}
    title="Opening jam…"
    description="Checking this invite link."
  />
)

/**
 * The order of the returns matters, as each one relies on what those before it have ruled out. An
 * error is shown as unreachable just when there is no link from earlier and it may pass; with a
 * link at hand, a failed refresh changes nothing.
 */
function MemberLink({ token }: { token: string }) {
  const {
    data: link,
    isLoading,
    isFetching,
    error,
    refetch,
  } = useCachedQuery({
    queryKey: queryKeys.jams.link(token),
    queryFn: () => jamsApi.resolveLink(token),
    enabled: token !== '',
  })
  if (isLoading) return <OpeningJam />
  // Only an answer can tell that a link leads nowhere.
  if (error && !link && mayPass(error))
    return (
      <JamPageShell tone="danger" icon={<TriangleAlert />} {...UNREACHABLE}>
        <Button
          variant="primary"
          size="lg"
          className="w-full"
          busy={isFetching}
          onClick={() => void refetch()}
        >
          Try again
        </Button>
      </JamPageShell>
    )
  // Reached when the service has refused for good, as with a 404, or has no link to give.
  if (!link)
    return (
      <JamPageShell
        tone="danger"
        icon={<Link2Off />}
        title="Link not found"
        description="This jam link is invalid or is not available in your workspace."
      />
    )
  // Asked before the membership: a member with the link of an ended call is told so and not sent
  // on to its window.
  if (link.status !== 'active') return <JamEnded />
  if (!link.is_member) return <JamMemberJoin jamId={link.jam_id} />
  // Replaces the entry in the history, since going back to the link would lead straight here
  // again. An anchor that isn't 'dm' is treated as a topic.
  return <Navigate replace to={jamPopupRoute(link.anchor_type === 'dm' ? 'dm' : 'topic', link.anchor_id)} />
}
