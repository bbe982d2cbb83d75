import { CloudOff } from 'lucide-react'
import { EmptyState } from '@/ui/states'

/** Nobody can tell what the inbox holds. */
export const InboxAway = () => (
  <EmptyState
    icon={<CloudOff />}
    title="Notifications can't be reached"
    description="They come back by themselves as soon as their service answers."
  />
)
