import { Check, UserRoundPlus, X } from 'lucide-react'
import { useCallback, useEffect, useRef, useState } from 'react'
import { useInterval } from '@/core/clock'
import { type JamJoinRequest, jamsApi } from '@/core/endpoints/jams'
import { useWebSocket } from '@/core/realtime/web-socket-provider'
import { UserAvatar } from '@/ui/avatar'
import { Button } from '@/ui/button'
import { UnreadCount } from '@/ui/badge'
import { Popover } from '@/ui/popover'
import { skipSecondPress } from '@/ui/second-press'

const LOOK_MS = 30_000

/** Who waits at the door of a call. */
function useJoinRequests(jamId: string) {
  const [requests, setRequests] = useState<readonly JamJoinRequest[]>([])
  /** The answer to an earlier look comes too late to be shown. */
  const looks = useRef(0)
  const load = useCallback(() => {
    const look = ++looks.current
    return jamsApi.listJoinRequests(jamId).then(
      (found) => {
        if (look === looks.current) setRequests(found ?? [])
      },
      () => {}, // The next look makes up for it.
    )
  }, [jamId])
  useEffect(() => void load(), [load])
  useInterval(() => void load(), LOOK_MS)
  const { subscribeUserEvents } = useWebSocket()
  useEffect(
    () =>
      subscribeUserEvents((_text, frame) => {
        if (frame.type === 'jam_join_request' && frame.jam_id === jamId) void load()
      }),
    [subscribeUserEvents, jamId, load],
  )
  const forget = (id: string) => {
    setRequests((all) => all.filter((one) => one.id !== id))
    void load()
  }
  return { requests, forget }
}

/** Lets whoever has started the call decide who comes in. */
export function JamJoinRequestQueue({ jamId }: { jamId: string }) {
  const { requests, forget } = useJoinRequests(jamId)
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
  onDecided: () => void
}

function Request({ jamId, request, onDecided }: RequestProps) {
  const { id, display_name, guest_name, guest_email, profile_image_url } = request
  const [deciding, setDeciding] = useState<'accept' | 'reject'>()
  const name = display_name?.trim() || guest_name?.trim() || 'Someone'
  const decide = async (admit: boolean) => {
    setDeciding(admit ? 'accept' : 'reject')
    // Who couldn't be told stays in the list, to be decided on again.
    await jamsApi.decideJoinRequest(jamId, id, admit).then(onDecided, () => {})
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
