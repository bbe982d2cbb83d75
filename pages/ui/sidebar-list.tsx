/** What stands between and below the rows of a sidebar's lists. */
import { ChevronDown } from 'lucide-react'
import type { ReactNode } from 'react'
import type { QueryResult } from '@/core/query/use-cached-query'
import { Button } from './button'
import { cn } from './cn'
import { rowMark, useRowButton } from './row-list'

interface ShowMoreToggleProps {
  expanded: boolean
  onToggle: () => void
  className?: string
}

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

export const SidebarDivider = () => <div aria-hidden className="my-2 h-px shrink-0 bg-border" />

export function SidebarNote({ className, children }: { className?: string; children: ReactNode }) {
  return <p className={cn('px-2 py-1 text-sm text-faint-foreground', className)}>{children}</p>
}

export interface NothingListedProps {
  /** What the list would hold: "channels". */
  name: string
  /** Said when there are none: "No channels yet". */
  none: string | null
  /** The read that gives the list. */
  query: Pick<QueryResult<unknown>, 'isError' | 'isFetching' | 'isPending' | 'refetch'>
  className?: string
}

/** In the place of a list that shows nothing: it is on its way, couldn't be read, or there is nothing. */
export function NothingListed({ name, none, query, className }: NothingListedProps) {
  const { isPending, isError, isFetching, refetch } = query
  if (isError && !isFetching)
    return (
      <div role="alert" className="flex items-center justify-between gap-2 pr-1">
        <SidebarNote className={className}>Couldn't load {name}</SidebarNote>
        <Button variant="ghost" size="sm" onClick={() => void refetch()}>
          Try again
        </Button>
      </div>
    )
  const note = isPending || isError ? `Loading ${name}…` : none
  return note && <SidebarNote className={className}>{note}</SidebarNote>
}
