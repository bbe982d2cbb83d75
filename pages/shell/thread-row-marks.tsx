import { BellOff, Pencil, Pin } from 'lucide-react'
import type { ReactNode } from 'react'
import { UnreadCount } from '@/ui/badge'
import { DrawnImage } from '@/ui/drawn-image'

/** How much of a conversation is unread. Draws nothing for none. */
export function UnreadDot({ count }: { count: number }) {
  if (count <= 0) return null
  return (
    <DrawnImage label={`${count} unread`} title={`${count} unread`} className="flex">
      <UnreadCount count={count} />
    </DrawnImage>
  )
}

function Mark({ label, children }: { label: string; children: ReactNode }) {
  return (
    <DrawnImage label={label} title={label} className="[&_.lucide]:size-3.5">
      {children}
    </DrawnImage>
  )
}

export const DraftMark = () => (
  <Mark label="Unsent draft">
    <Pencil />
  </Mark>
)

export const PinnedMark = () => (
  <Mark label="Pinned">
    <Pin className="fill-current" />
  </Mark>
)

export const MutedMark = () => (
  <Mark label="Notifications off">
    <BellOff />
  </Mark>
)
