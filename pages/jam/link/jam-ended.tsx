import { PhoneOff } from 'lucide-react'
import { JamPageShell } from '../jam-page-shell'

/** For members and guests who came by a link. */
export const JamEnded = () => (
  <JamPageShell
    tone="neutral"
    icon={<PhoneOff />}
    title="Jam ended"
    description="This jam has already ended."
  />
)
