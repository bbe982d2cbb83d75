/*
 * Draws the small marks of a conversation's row, giving each the same text as its label and its
 * title, since an icon alone says nothing.
 */
import type { ReactNode } from 'react'
import { UnreadCount } from '@/ui/badge'
import { DrawnImage } from '@/ui/drawn-image'

/** How much of a conversation is unread. Draws nothing for none. */
export function UnreadDot({ count }: { count: number }) {
  // A negative count draws nothing, too.
  if (count <= 0) return null
  return (
    <DrawnImage label={`${count} unread`} title={`${count} unread`} className="flex">
      <UnreadCount count={count} />
    </DrawnImage>
  )
}

export const Mark = ({ label, icon }: { label: string; icon: ReactNode }) => (
  <DrawnImage label={label} title={label} className="[&_.lucide]:size-3.5">
    {icon}
  </DrawnImage>
)
