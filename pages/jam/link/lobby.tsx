/** What members and guests see alike while they ask to be let into a call. */
import { DoorOpen, PhoneOff } from 'lucide-react'
import type { ReactNode } from 'react'
import { Spinner } from '@/ui/spinner'
import { JamPageShell } from '../jam-page-shell'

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
