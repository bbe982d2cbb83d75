import { Ban, DoorOpen, TriangleAlert } from 'lucide-react'
import { type ReactNode, useEffect, useLayoutEffect, useState } from 'react'
import { useAsyncInterval } from '@/core/clock'
import { type JamJoinSession, jamsApi } from '@/core/endpoints/jams'
import { useWebSocket } from '@/core/realtime/web-socket-provider'
import { Button } from '@/ui/button'
import { JamPageShell } from '../jam-page-shell'
import { JamRoom } from '../room/jam-room'
import { JamDevicePreview } from './device-preview'
import { InLobby, JamEnded, type JoinStep, stepAfter, stepAfterDisconnect, stepAfterFailure } from './lobby'

const LOOK_MS = 15_000

interface JamMemberJoinProps {
  jamId: string
  title?: string
}

/** For somebody of the workspace who has no part in the conversation of the call. */
export function JamMemberJoin({ jamId, title = 'Ask to join' }: JamMemberJoinProps) {
  const [step, setStep] = useState<JoinStep>('asking')
  const [requestId, setRequestId] = useState('')
  const [session, setSession] = useState<JamJoinSession | null>(null)
  const isWaiting = step === 'waiting' && requestId !== ''

  const ask = async () => {
    setStep('requesting')
    try {
      const { id, status } = await jamsApi.requestJoin(jamId)
      setRequestId(id)
      setStep(status === 'admitted' ? 'joining' : 'waiting')
    } catch {
      setStep('error')
    }
  }

  const { subscribeUserEvents } = useWebSocket()
  // Listens from the moment on in which it shows that it waits.
  useLayoutEffect(() => {
    if (!isWaiting) return undefined
    return subscribeUserEvents((_text, frame) => {
      if (frame.type === 'jam_join_request' && frame.request_id === requestId)
        setStep(stepAfter(frame.status))
    })
  }, [isWaiting, requestId, subscribeUserEvents])
  useAsyncInterval(
    async () => {
      const next = await jamsApi
        .getJoinRequest(jamId, requestId)
        .then(({ status }) => stepAfter(status), stepAfterFailure)
      // The other way may have told it meanwhile.
      setStep((step) => (step === 'waiting' ? next : step))
    },
    LOOK_MS,
    { enabled: isWaiting },
  )

  const isJoining = step === 'joining'
  useEffect(() => {
    if (!isJoining) return undefined
    let isCurrent = true
    jamsApi.join(jamId).then(
      (session) => {
        if (!isCurrent) return
        setSession(session)
        setStep('joined')
      },
      () => isCurrent && setStep('error'),
    )
    return () => {
      isCurrent = false
    }
  }, [isJoining, jamId])

  const leave = () => {
    // The media room misses the user by itself.
    jamsApi.leave(jamId).catch(() => {})
    setSession(null)
    setStep('left')
  }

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
              topicTitle={title}
              onLeave={leave}
              onDisconnected={(reason) => setStep(stepAfterDisconnect(reason))}
            />
          </div>
        )
      )
    case 'waiting':
    case 'joining':
      return (
        <InLobby
          title={title}
          description="Waiting for the host to let you in…"
          aside={<JamDevicePreview />}
        />
      )
    case 'ended':
      return <JamEnded />
    case 'denied':
      return (
        <JamPageShell
          tone="danger"
          icon={<Ban />}
          title="Request declined"
          description="The host didn't admit you to this jam."
        >
          <Button variant="ghost" className="text-primary" onClick={() => void ask()}>
            Request again
          </Button>
        </JamPageShell>
      )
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
          title={title}
          description={
            step === 'left'
              ? 'You left the jam. You can ask to join again.'
              : "You're not a member of this conversation. Ask the host to admit you."
          }
          aside={<JamDevicePreview />}
        >
          {askButton(step === 'left' ? 'Ask again' : 'Request to join')}
        </JamPageShell>
      )
  }
}
