/*
 * Shows whoever has started a call the people who ask to join, and sends the decision on each. The
 * list is a cached query that is read anew on a timer and whenever the socket announces a request
 * for this call. A decision goes to the server first; only when that succeeds does the row leave
 * the cached list, without waiting for another read.
 */
import { Check, UserRoundPlus, X } from 'lucide-react'
import { useEffect, useState } from 'react'
import { useWorkspaceQuery } from '@/core/data/workspace-query'
import { type JamJoinRequest, jamsApi } from '@/core/endpoints/jams'
import { removeEntry } from '@/core/query/list-changes'
import { outdate, readAnew } from '@/core/query/other-windows'
import { queryClient } from '@/core/query/query-cache'
import { queryKeys } from '@/core/query/query-keys'
import { useWebSocket } from '@/core/realtime/web-socket-provider'
import { UserAvatar } from '@/ui/avatar'
import { Button } from '@/ui/button'
import { UnreadCount } from '@/ui/badge'
import { Popover } from '@/ui/popover'
import { skipSecondPress } from '@/ui/second-press'

/**
 * Half a minute between looks, so a request whose socket event was missed still turns up.
 */
const LOOK_MS = 30_000

/** Who waits at the door of a call. */
function useJoinRequests(jamId: string) {
  const {
    data: requests,
    companyId,
    queryKey,
  } = useWorkspaceQuery({
    queryKey: (companyId) => queryKeys.jams.requests(companyId, jamId),
    queryFn: () => jamsApi.listJoinRequests(jamId),
    staleTime: 0,
    refetchInterval: LOOK_MS,
  })
  const { subscribeUserEvents } = useWebSocket()
  // Subscribes anew when the company or the call changes, as the handler closes over both; the
  // returned function ends the old subscription.
  useEffect(
    () =>
      subscribeUserEvents((_text, frame) => {
        // The channel carries other events of the user and requests for other calls, so both the
        // type and the call must match.
        if (frame.type === 'jam_join_request' && frame.jam_id === jamId)
          void readAnew(queryKeys.jams.requests(companyId, jamId))
      }),
    [subscribeUserEvents, companyId, jamId],
  )
  // Removes the entry at once, so the row goes without a round trip, and then outdates the query.
  // A read that began before the decision may still answer with this guest, and that answer must
  // not put them back.
  const forget = (id: string) => {
    queryClient.patch(queryKey, removeEntry(id))
    void outdate(queryKey)
  }
  return { requests: requests ?? [], forget }
}

/** Lets whoever has started the call decide who comes in. */
export function JamJoinRequestQueue({ jamId }: { jamId: string }) {
  const { requests, forget } = useJoinRequests(jamId)
  // With nobody waiting the button goes too, and so does an open popover once its last request has
  // been decided.
  if (requests.length === 0) return null
  return (
    <Popover
      label="Waiting to join"
      align="end"
      className="w-88 p-0"
      trigger={
        <Button size="md" variant="soft" icon={<UserRoundPlus />}>
          <span className="max-sm:sr-only">Waiting</span>
          <UnreadCount count={requests.length} />
        </Button>
      }
    >
      <h2 className="flex items-center gap-2 border-b px-4 py-2.5 font-semibold">
        Waiting to join
        <span className="font-normal text-muted-foreground">{requests.length}</span>
      </h2>
      <ul onClickCapture={skipSecondPress} className="max-h-96 overflow-y-auto p-2">
        {requests.map((request) => (
          <Request key={request.id} jamId={jamId} request={request} onDecided={() => forget(request.id)} />
        ))}
      </ul>
    </Popover>
  )
}

interface RequestProps {
  jamId: string
  request: JamJoinRequest
  /**
   * Called only after the server has taken the decision, never after a failure.
   */
  onDecided: () => void
}

function Request({ jamId, request, onDecided }: RequestProps) {
  const { id, display_name, guest_name, guest_email, profile_image_url } = request
  // Remembers which decision is under way. While accepting, Accept shows as busy and Reject is
  // disabled; while rejecting, both are disabled.
  const [deciding, setDeciding] = useState<'accept' | 'reject'>()
  // Uses `||` so that a blank name counts as none: a display name of two spaces trims to nothing
  // and gives way to the guest name, and then to "Someone".
  const name = display_name?.trim() || guest_name?.trim() || 'Someone'
  const decide = async (admit: boolean) => {
    setDeciding(admit ? 'accept' : 'reject')
    // Who couldn't be told stays in the list, to be decided on again.
    await jamsApi.decideJoinRequest(jamId, id, admit).then(onDecided, () => {})
    // Reached after a failure as well, since the rejection is handled above; this is what makes
    // the buttons of a remaining row usable again.
    setDeciding(undefined)
  }
  return (
    <li className="flex flex-wrap items-center justify-end gap-2.5 rounded-lg p-2">
      <UserAvatar label={name} userId={id} imageKey={profile_image_url} />
      <div className="min-w-0 flex-[1_0_75%] wrap-anywhere">
        <p className="font-medium">{name}</p>
        <p className="text-xs text-muted-foreground">{guest_email || 'Asking to join'}</p>
      </div>
      <Button
        size="sm"
        variant="primary"
        icon={<Check />}
        busy={deciding === 'accept'}
        disabled={deciding === 'reject'}
        onClick={() => void decide(true)}
      >
        Accept
      </Button>
      <Button size="sm" icon={<X />} disabled={deciding !== undefined} onClick={() => void decide(false)}>
        Reject
      </Button>
    </li>
  )
}
