import type { ReactNode } from 'react'
import type { QueryResult } from '@/core/query/use-cached-query'
import { Button } from '@/ui/button'
import { ShowMoreToggle, SidebarNote } from '@/ui/sidebar-list'
import { useUnreadCount } from '../lists/unread'

const PREVIEW_COUNT = 5

interface SectionRowsProps<Item> {
  items: readonly Item[]
  /** The read that gives the items. */
  query: Pick<QueryResult<unknown>, 'isError' | 'isPending' | 'refetch'>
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
  if (items.length === 0) {
    if (query.isError) return <FailedRead name={name} onRetry={() => void query.refetch()} />
    return <SidebarNote>{query.isPending ? `Loading ${name}…` : none}</SidebarNote>
  }
  return (
    <>
      {items.map((item, index) => (
        <RowPlace
          key={item.id}
          threadKey={item.id}
          isKept={showAll || index < PREVIEW_COUNT || item.id === activeId}
        >
          {children(item)}
        </RowPlace>
      ))}
      {items.length > PREVIEW_COUNT && <ShowMoreToggle expanded={showAll} onToggle={onToggleAll} />}
    </>
  )
}

/** Each place looks after itself, so that a message redraws one of them and not the section. */
function RowPlace({
  threadKey,
  isKept,
  children,
}: {
  threadKey: string
  isKept: boolean
  children: ReactNode
}) {
  const isUnread = useUnreadCount(threadKey) > 0
  return (isKept || isUnread) && children
}

const FailedRead = ({ name, onRetry }: { name: string; onRetry: () => void }) => (
  <div role="alert" className="flex items-center justify-between gap-2 pr-1">
    <SidebarNote>Couldn’t load {name}</SidebarNote>
    <Button variant="ghost" size="sm" onClick={onRetry}>
      Try again
    </Button>
  </div>
)
