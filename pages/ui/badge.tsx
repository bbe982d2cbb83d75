/*
 * Small inline marks: a toned label with an optional icon, and a round count. The label cuts off
 * long text with an ellipsis, and the unread mark is the count with a word added for screen
 * readers.
 */
import type { ReactNode } from 'react'
import { cn } from './cn'

const tones = {
  neutral: 'bg-selected text-muted-foreground',
  primary: 'bg-primary-soft text-primary',
  success: 'bg-success/10 text-success',
  warning: 'bg-warning/10 text-warning',
  danger: 'bg-danger/10 text-danger',
  info: 'bg-info/10 text-info',
}

interface BadgeProps {
  tone?: keyof typeof tones
  icon?: ReactNode
  className?: string
  children: ReactNode
}

/** A word about the thing beside it. */
export function Badge({ tone = 'neutral', icon, className, children }: BadgeProps) {
  return (
    <span
      className={cn(
        'inline-flex h-5 max-w-full shrink-0 items-center gap-1 rounded-md px-1.5 text-xs font-medium whitespace-nowrap',
        '[&_.lucide]:size-3',
        tones[tone],
        className,
      )}
    >
      {icon}
      <span className="truncate">{children}</span>
    </span>
  )
}

/** How many there are of something. Draws nothing for none. */
export function CountMark({ count, children }: { count: number; children?: ReactNode }) {
  // Negative counts draw nothing either. Above that, 99 is written out and 100 becomes "99+",
  // which keeps the mark narrow.
  if (count <= 0) return null
  return (
    <span className="inline-grid h-[1.0625rem] min-w-[1.0625rem] shrink-0 place-items-center rounded-full bg-primary px-[0.3125rem] text-2xs font-semibold text-primary-foreground tabular-nums">
      {count > 99 ? '99+' : count}
      {children}
    </span>
  )
}

/**
 * The hidden word follows the number, so a count of 3 is read as "3 unread" while only the 3 is
 * seen.
 */
export const UnreadCount = ({ count }: { count: number }) => (
  <CountMark count={count}>
    <span className="sr-only"> unread</span>
  </CountMark>
)
