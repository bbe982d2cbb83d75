import { Hash } from 'lucide-react'
import { cn } from '@/ui/cn'

/** The sign of a channel. It fills the box that `className` gives it. */
export function ChannelHashIcon({ unread = false, className }: { unread?: boolean; className?: string }) {
  return (
    <span aria-hidden className={cn('relative inline-flex size-4 shrink-0', className)}>
      <Hash className="size-full" />
      {unread && (
        <span className="absolute -top-0.5 -right-0.5 size-2 rounded-full bg-primary ring-2 ring-background" />
      )}
    </span>
  )
}
