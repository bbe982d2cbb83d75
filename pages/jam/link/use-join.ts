/** How somebody is let into a call: they ask, wait for the host's answer, and join. */
import { DisconnectReason } from 'livekit-client'
import { useLayoutEffect, useState } from 'react'
import { errorStatus } from '@/core/api/errors'
import { useAsyncInterval } from '@/core/clock'
import type { JamJoinSession } from '@/core/endpoints/jams'
import { useAsyncValue } from '@/core/use-async-value'
import { useLatest } from '@/core/use-latest'

type JoinStep = 'asking' | 'requesting' | 'waiting' | 'admitted' | 'left' | 'ended' | 'denied' | 'error'

/** What the answer to a request means for the one who waits. Whatever isn't decided yet is still pending. */
const stepAfter = (status: unknown): JoinStep =>
  status === 'admitted' || status === 'denied' ? status : 'waiting'

/** A request that is gone, as with a link that was withdrawn, is never decided. Any other failure passes. */
const stepAfterFailure = (failure: unknown): JoinStep =>
  [404, 410].includes(errorStatus(failure) ?? 0) ? 'error' : 'waiting'

/** The answer may come on two ways; the first one counts. */
const answered =
  (next: JoinStep) =>
  (step: JoinStep): JoinStep =>
    step === 'waiting' ? next : step

/** Where somebody stands whom the media room has let go. What the user does here comes before it. */
const stepAfterDisconnect =
  (reason: DisconnectReason | undefined) =>
  (step: JoinStep): JoinStep => {
    if (step !== 'admitted') return step
    if (reason === DisconnectReason.DUPLICATE_IDENTITY) return 'left'
    const isOver = reason === DisconnectReason.ROOM_DELETED || reason === DisconnectReason.ROOM_CLOSED
    return isOver ? 'ended' : 'error'
  }

/** What members and guests do apart. */
export interface Way {
  ask: () => Promise<{ requestId: string; status: unknown }>
  /** Looks for the host's answer, at each interval. */
  look: (requestId: string) => Promise<{ status?: unknown }>
  interval: number
  /** Hears of the host's answer at once. Answers how to stop. */
  listen?: (requestId: string, hear: (status: unknown) => void) => () => void
  join: (requestId: string) => Promise<JamJoinSession>
  leave?: () => void
}

export function useJoin(way: Way) {
  const latest = useLatest(way)
  const [step, setStep] = useState<JoinStep>('asking')
  const [requestId, setRequestId] = useState('')
  const [devices, onDevices] = useState({ camera: true, microphone: true })

  const isWaiting = step === 'waiting' && requestId !== ''
  useAsyncInterval(
    async () => {
      const look = way.look(requestId)
      setStep(answered(await look.then(({ status }) => stepAfter(status), stepAfterFailure)))
    },
    way.interval,
    { enabled: isWaiting },
  )
  // From the moment on in which it shows that the user waits.
  useLayoutEffect(() => {
    if (!isWaiting) return undefined
    return latest().listen?.(requestId, (status) => setStep(answered(stepAfter(status))))
  }, [isWaiting, requestId, latest])

  const [join] = useState(() => async (admitted: string | undefined) => {
    if (admitted === undefined) return undefined
    const session = await latest().join(admitted)
    // Whoever comes out of the call again isn't filmed before they want to be.
    onDevices({ camera: false, microphone: false })
    return session
  })
  const { value: session, error } = useAsyncValue(step === 'admitted' ? requestId : undefined, join)

  return {
    step: error === undefined ? step : 'error',
    /** The call, for as long as the user is in it. */
    session,
    preview: { devices, onDevices },
    ask: async () => {
      setStep('requesting')
      try {
        const { requestId, status } = await way.ask()
        setRequestId(requestId)
        setStep(status === 'admitted' ? 'admitted' : 'waiting')
      } catch {
        setStep('error')
      }
    },
    startAnew: () => setStep('asking'),
    leave: () => {
      way.leave?.()
      setStep('left')
    },
    onDisconnected: (reason: DisconnectReason | undefined) => setStep(stepAfterDisconnect(reason)),
  }
}
