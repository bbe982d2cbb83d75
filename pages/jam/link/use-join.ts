/** How somebody is let into a call: they ask, wait for the host's answer, and join. */
import { DisconnectReason } from 'livekit-client'
import { useEffect, useState } from 'react'
import { errorStatus } from '@/core/api/errors'
import { useAsyncInterval } from '@/core/clock'
import type { JamJoinSession } from '@/core/endpoints/jams'
import { useLatest } from '@/core/use-latest'
import { usePreviewDevices } from './device-preview'

type JoinStep =
  | 'asking'
  | 'requesting'
  | 'waiting'
  | 'joining'
  | 'joined'
  | 'left'
  | 'ended'
  | 'denied'
  | 'error'

/** What the answer to a request means for the one who waits. Whatever isn't decided yet is still pending. */
const stepAfter = (status: unknown): JoinStep =>
  status === 'admitted' ? 'joining' : status === 'denied' ? 'denied' : 'waiting'

/** A request that is gone, as with a link that was withdrawn, is never decided. Any other failure passes. */
const stepAfterFailure = (failure: unknown): JoinStep =>
  [404, 410].includes(errorStatus(failure) ?? 0) ? 'error' : 'waiting'

/** Where somebody stands whom the media room has let go. What the user does here comes before it. */
const stepAfterDisconnect =
  (reason: DisconnectReason | undefined) =>
  (step: JoinStep): JoinStep => {
    if (step !== 'joined') return step
    if (reason === DisconnectReason.DUPLICATE_IDENTITY) return 'left'
    const isOver = reason === DisconnectReason.ROOM_DELETED || reason === DisconnectReason.ROOM_CLOSED
    return isOver ? 'ended' : 'error'
  }

interface Way {
  ask: () => Promise<{ requestId: string; status: unknown }>
  /** Looks for the host's answer, at each interval. */
  look: (requestId: string) => Promise<{ status?: unknown }>
  interval: number
  join: (requestId: string) => Promise<JamJoinSession>
}

export function useJoin({ ask, look, interval, join }: Way) {
  const [step, setStep] = useState<JoinStep>('asking')
  const [requestId, setRequestId] = useState('')
  const [session, setSession] = useState<JamJoinSession | null>(null)
  const preview = usePreviewDevices()
  const { onDevices: showDevices } = preview

  /** The answer may come on two ways; the first one counts. */
  const follow = (next: JoinStep) => setStep((step) => (step === 'waiting' ? next : step))
  const isWaiting = step === 'waiting' && requestId !== ''
  useAsyncInterval(
    async () => follow(await look(requestId).then(({ status }) => stepAfter(status), stepAfterFailure)),
    interval,
    { enabled: isWaiting },
  )

  const isJoining = step === 'joining'
  const latestJoin = useLatest(join)
  useEffect(() => {
    if (!isJoining) return undefined
    let isCurrent = true
    latestJoin()(requestId).then(
      (session) => {
        if (!isCurrent) return
        setSession(session)
        setStep('joined')
        // Whoever comes out of the call again isn't filmed before they want to be.
        showDevices({ camera: false, microphone: false })
      },
      () => isCurrent && setStep('error'),
    )
    return () => {
      isCurrent = false
    }
  }, [isJoining, requestId, latestJoin, showDevices])

  return {
    step,
    session,
    preview,
    /** The request whose answer is awaited. */
    waitsFor: isWaiting ? requestId : null,
    ask: async () => {
      setStep('requesting')
      try {
        const { requestId, status } = await ask()
        setRequestId(requestId)
        setStep(status === 'admitted' ? 'joining' : 'waiting')
      } catch {
        setStep('error')
      }
    },
    hearStatus: (status: unknown) => follow(stepAfter(status)),
    startAnew: () => setStep('asking'),
    leave: () => {
      setSession(null)
      setStep('left')
    },
    onDisconnected: (reason: DisconnectReason | undefined) => setStep(stepAfterDisconnect(reason)),
  }
}
