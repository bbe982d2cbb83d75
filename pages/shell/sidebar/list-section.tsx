import type { ReactNode } from 'react'
import type { QueryResult } from '@/core/query/use-cached-query'
import { Button } from '@/ui/button'
import { MovingRows } from '@/ui/moving-rows'
import { RowList } from '@/ui/row-list'
import { ShowMoreToggle, SidebarNote } from '@/ui/sidebar-list'
import { useUnreadAmong } from '@/workspace/lists/unread'
import { SidebarSection, type SidebarSectionProps } from './sidebar-section'

const PREVIEW_COUNT = 5

export interface SectionSwitches {
  open: boolean
  /** Else the first items show and, of the others, what is open or unread. */
  showAll: boolean
}

export const SWITCHES_AT_FIRST: SectionSwitches = { open: true, showAll: false }

interface ListSectionProps<Item> extends Pick<SidebarSectionProps, 'title' | 'action'> {
  /** As `useState` answers them. */
  switches: readonly [SectionSwitches, (switches: SectionSwitches) => void]
  items: readonly Item[]
  /** The read that gives the items. */
  query: Pick<QueryResult<unknown>, 'isError' | 'isFetching' | 'isPending' | 'refetch'>
  /** What the items are: "channels". */
  name: string
  /** Said when there are none: "No channels yet". */
  none: string | null
  /** Of the item that is open. */
  activeId: string | null
  /** Stands above the items. */
  lead?: ReactNode
  children: (item: Item) => ReactNode
}

/** A section of the sidebar that lists what the workspace has of one kind. */
export function ListSection<Item extends { id: string }>({
  title,
  action,
  switches: [{ open, showAll }, setSwitches],
  items,
  query,
  name,
  none,
  activeId,
  lead,
  children,
}: ListSectionProps<Item>) {
  const setShowAll = (showAll: boolean) => setSwitches({ open, showAll })
  const { isPending, isError, isFetching, refetch } = query
  const unreadIds = useUnreadAmong(items.map(({ id }) => id))
  const isShown = ({ id }: Item, index: number) =>
    showAll || index < PREVIEW_COUNT || id === activeId || unreadIds.has(id)

  const rows = () => {
    if (items.length > 0)
      return (
        <RowList aria-label={`All ${name}`} className="flex flex-col gap-px">
          <MovingRows items={items.filter(isShown)}>{children}</MovingRows>
          {items.length > PREVIEW_COUNT && (
            <ShowMoreToggle expanded={showAll} onToggle={() => setShowAll(!showAll)} className="gap-4 pl-4" />
          )}
        </RowList>
      )
    if (isError && !isFetching) return <FailedRead name={name} onRetry={() => void refetch()} />
    const note = isPending || isError ? `Loading ${name}…` : none
    return note && <SidebarNote>{note}</SidebarNote>
  }
  return (
    <SidebarSection
      title={title}
      action={action}
      open={open}
      onToggle={() => setSwitches({ open: !open, showAll })}
      isLoading={isPending}
      showsAll={showAll}
    >
      {lead}
      {rows()}
    </SidebarSection>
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
