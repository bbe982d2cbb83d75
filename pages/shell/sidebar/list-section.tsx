import { type ReactNode, useState } from 'react'
import { LoadedList, type LoadedListProps } from '@/ui/loaded-list'
import { MovingRows } from '@/ui/moving-rows'
import { RowList } from '@/ui/row-list'
import { ShowMoreToggle } from '@/ui/sidebar-list'
import { useSteadyPlaces } from '@/ui/steady-area'
import { useUnreadAmong } from '@/workspace/lists/unread'
import { SidebarSection, type SidebarSectionProps } from './sidebar-section'

const PREVIEW_COUNT = 5

interface SectionSwitches {
  open: boolean
  /** Else the first items show and, of the others, what is open or unread. */
  showAll: boolean
}

interface ListSectionProps<Item>
  extends Pick<SidebarSectionProps, 'title' | 'action'>, Pick<LoadedListProps, 'query' | 'name' | 'empty'> {
  /** As `useState` answers them; the section's own unless given. */
  switches?: readonly [SectionSwitches, (switches: SectionSwitches) => void]
  items: readonly Item[]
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
  switches,
  items,
  query,
  name,
  empty,
  activeId,
  lead,
  children,
}: ListSectionProps<Item>) {
  const ownSwitches = useState<SectionSwitches>({ open: true, showAll: false })
  const [{ open, showAll }, setSwitches] = switches ?? ownSwitches
  const unreadIds = useUnreadAmong(items.map(({ id }) => id))
  const hasMore = useSteadyPlaces(items.length > PREVIEW_COUNT)
  const isShown = ({ id }: Item, index: number) =>
    showAll || index < PREVIEW_COUNT || id === activeId || unreadIds.has(id)

  return (
    <SidebarSection
      title={title}
      action={action}
      open={open}
      onToggle={() => setSwitches({ open: !open, showAll })}
      isLoading={query.status === 'pending'}
      showsAll={showAll}
    >
      {lead}
      <LoadedList inline query={query} name={name} items={items} empty={empty}>
        <RowList aria-label={`All ${name}`} className="flex flex-col gap-px">
          <MovingRows items={items.filter(isShown)}>{children}</MovingRows>
          {hasMore && (
            <ShowMoreToggle
              expanded={showAll}
              onToggle={() => setSwitches({ open, showAll: !showAll })}
              className="gap-4 pl-4"
            />
          )}
        </RowList>
      </LoadedList>
    </SidebarSection>
  )
}
