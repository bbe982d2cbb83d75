import { Hash } from 'lucide-react'
import { cn } from '@/ui/cn'

/** The sign of a channel. It fills the box that `className` gives it. */
export const ChannelHashIcon = ({ className }: { className?: string }) => (
  <span aria-hidden className={cn('inline-flex size-4 shrink-0', className)}>
    <Hash className="size-full" />
  </span>
)
