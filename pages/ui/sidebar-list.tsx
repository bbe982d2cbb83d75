/** What stands between and below the rows of a sidebar's lists. */
import { ChevronDown } from 'lucide-react'
import type { ReactNode } from 'react'
import { cn } from './cn'
import { rowMark, useRowButton } from './row-list'

interface ShowMoreToggleProps {
  expanded: boolean
  onToggle: () => void
  className?: string
}

/**
 * The row keeps no state: the caller flips `expanded` in `onToggle`, and the chevron, the wording
 * and `aria-expanded` all follow from that prop. What `useRowButton` returns is spread first, so
 * `aria-expanded`, `onClick` and `className` here win over props of the same name.
 */
export function ShowMoreToggle({ expanded, onToggle, className }: ShowMoreToggleProps) {
  return (
    <div {...rowMark} className="flex">
      <button
        type="button"
        {...useRowButton()}
        aria-expanded={expanded}
        onClick={onToggle}
        className={cn(
          'flex min-h-7 flex-1 items-center gap-2 rounded-md px-2 text-left text-sm text-faint-foreground select-none',
          'hover:bg-foreground/5 hover:text-foreground focus-visible:-outline-offset-2',
          className,
        )}
      >
        <ChevronDown className={cn('transition-transform', expanded && 'rotate-180')} />
        {expanded ? 'Show less' : 'Show more'}
      </button>
    </div>
  )
}

/**
 * `shrink-0` keeps the line at its one pixel where a flex column runs short of height.
 */
export const SidebarDivider = () => <div aria-hidden className="my-2 h-px shrink-0 bg-border" />

export function SidebarNote({ className, children }: { className?: string; children: ReactNode }) {
  return <p className={cn('px-2 py-1 text-sm text-faint-foreground', className)}>{children}</p>
}
