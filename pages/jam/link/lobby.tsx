/** What members and guests see alike while they ask to be let into a call. */
import { DoorOpen } from 'lucide-react'
import type { ReactNode } from 'react'
import { Spinner } from '@/ui/spinner'
import { JamPageShell } from '../jam-page-shell'

export type JoinStep =
  | 'asking'
  | 'requesting'
  | 'waiting'
  | 'joining'
  | 'joined'
  | 'left'
  | 'denied'
  | 'error'

/** What the answer to a request means for the one who waits. Whatever isn't decided yet is still pending. */
export const stepAfter = (status: unknown): JoinStep =>
  status === 'admitted' ? 'joining' : status === 'denied' ? 'denied' : 'waiting'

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
