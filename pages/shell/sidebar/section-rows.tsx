import { type ReactNode } from 'react'
import type { QueryResult } from '@/core/query/use-cached-query'
import { Button } from '@/ui/button'
import { MovingRows } from '@/ui/moving-rows'
import { RowList } from '@/ui/row-list'
import { ShowMoreToggle, SidebarNote } from '@/ui/sidebar-list'
import { useUnreadAmong } from '@/workspace/lists/unread'

const PREVIEW_COUNT = 5

interface SectionRowsProps<Item> {
  items: readonly Item[]
  /** The read that gives the items. */
  query: Pick<QueryResult<unknown>, 'isError' | 'isFetching' | 'isPending' | 'refetch'>
  /** What the items are: "channels". */
  name: string
  /** Said when there are none: "No channels yet". */
  none: string | null
  /** Of the item that is open. */
  activeId: string | null
  showAll: boolean
  onToggleAll: () => void
  children: (item: Item) => ReactNode
}

/** The first rows of a section and, of the others, what is open or unread; all of them when the user asks. */
export function SectionRows<Item extends { id: string }>({
  items,
  query,
  name,
  none,
  activeId,
  showAll,
  onToggleAll,
  children,
}: SectionRowsProps<Item>) {
  const unreadIds = useUnreadAmong(items.map(({ id }) => id))
  if (items.length === 0) {
    const { isPending, isError, isFetching, refetch } = query
    if (isError && !isFetching) return <FailedRead name={name} onRetry={() => void refetch()} />
    const note = isPending || isError ? `Loading ${name}…` : none
    return note && <SidebarNote>{note}</SidebarNote>
  }
  const isShown = ({ id }: Item, index: number) =>
    showAll || index < PREVIEW_COUNT || id === activeId || unreadIds.has(id)
  return (
    <RowList aria-label={`All ${name}`} className="flex flex-col gap-px">
      <MovingRows items={items.filter(isShown)}>{children}</MovingRows>
      {items.length > PREVIEW_COUNT && (
        <ShowMoreToggle expanded={showAll} onToggle={onToggleAll} className="gap-4 pl-4" />
      )}
    </RowList>
  )
}

const FailedRead = ({ name, onRetry }: { name: string; onRetry: () => void }) => (
  <div role="alert" className="flex items-center justify-between gap-2 pr-1">
    <SidebarNote>Couldn't load {name}</SidebarNote>
    <Button variant="ghost" size="sm" onClick={onRetry}>
      Try again
    </Button>
  </div>
)
