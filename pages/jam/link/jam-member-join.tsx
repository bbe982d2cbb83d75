import { DoorOpen, TriangleAlert } from 'lucide-react'
import { type ReactNode, useLayoutEffect } from 'react'
import { jamsApi } from '@/core/endpoints/jams'
import { useWebSocket } from '@/core/realtime/web-socket-provider'
import { useLatest } from '@/core/use-latest'
import { Button } from '@/ui/button'
import { JamPageShell } from '../jam-page-shell'
import { JamRoom } from '../room/jam-room'
import { JamDevicePreview } from './device-preview'
import { JamEnded } from './jam-ended'
import { InLobby, RequestDeclined } from './lobby'
import { useJoin } from './use-join'

const LOOK_MS = 15_000

const TITLE = 'Ask to join'

/** For somebody of the workspace who has no part in the conversation of the call. */
export function JamMemberJoin({ jamId }: { jamId: string }) {
  const { step, session, preview, waitsFor, ask, hearStatus, leave, onDisconnected } = useJoin({
    ask: async () => {
      const { id, status } = await jamsApi.requestJoin(jamId)
      return { requestId: id, status }
    },
    look: (requestId) => jamsApi.getJoinRequest(jamId, requestId),
    interval: LOOK_MS,
    join: () => jamsApi.join(jamId),
  })

  const { subscribeUserEvents } = useWebSocket()
  const latestHearStatus = useLatest(hearStatus)
  // Listens from the moment on in which it shows that it waits.
  useLayoutEffect(() => {
    if (waitsFor === null) return undefined
    return subscribeUserEvents((_text, frame) => {
      if (frame.type === 'jam_join_request' && frame.request_id === waitsFor) latestHearStatus()(frame.status)
    })
  }, [waitsFor, subscribeUserEvents, latestHearStatus])

  const askButton = (label: string): ReactNode => (
    <Button
      variant="primary"
      size="lg"
      className="w-full"
      busy={step === 'requesting'}
      onClick={() => void ask()}
    >
      {label}
    </Button>
  )
  switch (step) {
    case 'joined':
      return (
        session && (
          <div className="flex h-dvh">
            <JamRoom
              variant="popup"
              join={session}
              participants={session.jam.participants}
              onLeave={() => {
                // The media room misses the user by itself.
                jamsApi.leave(jamId).catch(() => {})
                leave()
              }}
              onDisconnected={onDisconnected}
            />
          </div>
        )
      )
    case 'waiting':
    case 'joining':
      return (
        <InLobby
          title={TITLE}
          description="Waiting for the host to let you in…"
          aside={<JamDevicePreview {...preview} />}
        />
      )
    case 'ended':
      return <JamEnded />
    case 'denied':
      return <RequestDeclined onAskAgain={() => void ask()} />
    case 'error':
      return (
        <JamPageShell
          tone="danger"
          icon={<TriangleAlert />}
          title="Something went wrong"
          description="Couldn't reach the jam. Please try again."
        >
          {askButton('Ask again')}
        </JamPageShell>
      )
    default:
      return (
        <JamPageShell
          icon={<DoorOpen />}
          title={TITLE}
          description={
            step === 'left'
              ? 'You left the jam. You can ask to join again.'
              : "You're not a member of this conversation. Ask the host to admit you."
          }
          aside={<JamDevicePreview {...preview} />}
        >
          {askButton(step === 'left' ? 'Ask again' : 'Request to join')}
        </JamPageShell>
      )
  }
}
