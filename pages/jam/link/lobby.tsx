/** What members and guests see alike while they ask to be let into a call. */
import { DisconnectReason } from 'livekit-client'
import { DoorOpen, PhoneOff } from 'lucide-react'
import type { ReactNode } from 'react'
import { errorStatus } from '@/core/api/errors'
import { Spinner } from '@/ui/spinner'
import { JamPageShell } from '../jam-page-shell'

export type JoinStep =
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
export const stepAfter = (status: unknown): JoinStep =>
  status === 'admitted' ? 'joining' : status === 'denied' ? 'denied' : 'waiting'

/** A request that is gone, as with a link that was withdrawn, is never decided. Any other failure passes. */
export const stepAfterFailure = (failure: unknown): JoinStep =>
  [404, 410].includes(errorStatus(failure) ?? 0) ? 'error' : 'waiting'

/** Where somebody stands whom the media room has let go. What the user does here comes before it. */
export const stepAfterDisconnect =
  (reason: DisconnectReason | undefined) =>
  (step: JoinStep): JoinStep => {
    if (step !== 'joined') return step
    if (reason === DisconnectReason.DUPLICATE_IDENTITY) return 'left'
    const isOver = reason === DisconnectReason.ROOM_DELETED || reason === DisconnectReason.ROOM_CLOSED
    return isOver ? 'ended' : 'error'
  }

export const JamEnded = () => (
  <JamPageShell
    tone="neutral"
    icon={<PhoneOff />}
    title="Jam ended"
    description="This jam has already ended."
  />
)

interface InLobbyProps {
  title: string
  description: string
  aside: ReactNode
}

export const InLobby = (texts: InLobbyProps) => (
  <JamPageShell {...texts} tone="waiting" icon={<DoorOpen />} eyebrow="In the lobby">
    <output className="flex items-center justify-center gap-2 text-muted-foreground">
      <Spinner />
      Your request has been sent
    </output>
  </JamPageShell>
)
