import type { ReactNode } from 'react'
import { messageOf } from '@/core/message-of'
import type { ReadState } from '@/core/query/read-state'
import { Button } from './button'
import { cn } from './cn'
import { keepEnter } from './keep-enter'
import { SidebarNote } from './sidebar-list'
import { TableSkeleton } from './skeleton'
import { FailureState } from './states'

export interface LoadedListProps {
  /** The read that gives the items. */
  query: ReadState
  /** What the list holds: "flows". */
  name: string
  items: readonly unknown[]
  /** In place of "Couldn't load flows". */
  failure?: string
  /** Says that there are none: "No flows yet". */
  empty?: ReactNode
  /** Holds the place until the first answer, as large as what will stand there. */
  loading?: ReactNode
  /** Tells each state in a line, for a sidebar, a menu or a form. */
  inline?: boolean
  /** Of what stands in place of the items. */
  className?: string
  /** Show the items. */
  children?: ReactNode
}

/** A list in its four states: on its way, failed, empty and there. What was read stays, whatever becomes of the next read. */
export function LoadedList({
  query: { status, error, isFetching, refetch },
  name,
  items,
  failure = `Couldn't load ${name}`,
  empty,
  loading,
  inline = false,
  className,
  children,
}: LoadedListProps) {
  if (items.length > 0) return children
  const note = (text: string) => <SidebarNote className={className}>{text}</SidebarNote>
  if (status === 'success') return typeof empty === 'string' ? note(empty) : empty
  if (status === 'pending') {
    if (loading !== undefined) return loading
    return inline ? note(`Loading ${name}…`) : <TableSkeleton label={`Loading ${name}`} />
  }

  const reason = messageOf(error, '')
  const retry = () => void refetch()
  if (inline)
    return (
      <div role="alert" title={reason} className="flex items-center justify-between gap-2 pr-1">
        {note(failure)}
        <Button variant="ghost" size="sm" busy={isFetching} onClick={retry} onKeyDown={keepEnter}>
          Try again
        </Button>
      </div>
    )
  return (
    <div className={cn('flex rounded-lg border border-dashed', className)}>
      <FailureState title={failure} description={reason} isRetrying={isFetching} onRetry={retry} />
    </div>
  )
}
