import type { ReactNode } from 'react'
import { cn } from '@/ui/cn'

interface MessageHoverToolbarProps {
  /** A menu of it is open. */
  pinnedOpen?: boolean
  className?: string
  children: ReactNode
}

/** Floats over the corner of a message row, which has to be a `group/message`. */
export const MessageHoverToolbar = ({
  pinnedOpen = false,
  className,
  children,
}: MessageHoverToolbarProps) => (
  <div
    className={cn(
      'absolute -top-3.5 right-3 z-1 flex items-center gap-0.5 rounded-lg border border-border bg-surface-raised p-0.5 shadow-raised',
      !pinnedOpen &&
        'pointer-events-none opacity-0 group-focus-within/message:pointer-events-auto group-focus-within/message:opacity-100 group-hover/message:pointer-events-auto group-hover/message:opacity-100',
      className,
    )}
  >
    {children}
  </div>
)

export const ToolbarDivider = () => <span aria-hidden className="mx-0.5 h-4 w-px bg-border" />
