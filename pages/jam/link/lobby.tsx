/** What members and guests see alike while they ask to be let into a call. */
import { Ban, DoorOpen } from 'lucide-react'
import type { ReactNode } from 'react'
import { Button } from '@/ui/button'
import { Spinner } from '@/ui/spinner'
import { JamPageShell } from '../jam-page-shell'

interface InLobbyProps {
  title: string
  description: string
  aside: ReactNode
}

/**
 * The fixed props follow the spread, so tone, icon and eyebrow can't be replaced by what is passed
 * in.
 */
export const InLobby = (texts: InLobbyProps) => (
  <JamPageShell {...texts} tone="waiting" icon={<DoorOpen />} eyebrow="In the lobby">
    <output className="flex items-center justify-center gap-2 text-muted-foreground">
      <Spinner />
      Your request has been sent
    </output>
  </JamPageShell>
)

/**
 * Keeps no state of the request. Whether a click asks at once or first leads back to a form is up
 * to onAskAgain.
 */
export const RequestDeclined = ({ onAskAgain }: { onAskAgain: () => void }) => (
  <JamPageShell
    tone="danger"
    icon={<Ban />}
    title="Request declined"
    description="The host didn't admit you to this jam."
  >
    <Button variant="ghost" className="text-primary" onClick={onAskAgain}>
      Request again
    </Button>
  </JamPageShell>
)
