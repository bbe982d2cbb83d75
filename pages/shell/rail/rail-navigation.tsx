/*
 * Draws the rail's links to the fixed sections of a workspace and marks the one the current path
 * belongs to. A single table holds the sections in order, with a path test for each; the first
 * `shownCount` become tiles and the others go into a popover, so a section stands in one of the
 * two places. Both places compare with the router's pathname and share one function for the link
 * target, because Home leads to a path that the caller gives.
 */
import {
  Blocks,
  CalendarDays,
  Ellipsis,
  House,
  LayoutGrid,
  type LucideIcon,
  Sparkles,
  Workflow,
} from 'lucide-react'
import { useState } from 'react'
import { Link, useLocation } from 'react-router'
import { isHomeSectionPath, ROUTES } from '@/core/paths'
import { useVoiceHighlight } from '@/core/voice-highlight'
import { cn } from '@/ui/cn'
import { Popover } from '@/ui/popover'
import { navItemActiveClass, navItemIdleClass } from '@/ui/text-styles'
import { useIsAnythingUnread } from '@/workspace/lists/unread'
import { RailButton, RailLink, UnreadMark } from './rail-tile'

interface NavigationItem {
  /** Also what a voice answer calls it when it points at it. */
  id: string
  label: string
  path: string
  Icon: LucideIcon
  /**
   * Gets the pathname now open, which need not equal `path`: a page below a section can mark it
   * too.
   */
  isActive: (path: string) => boolean
}

/**
 * The default test takes the path itself or anything below it; the added slash keeps '/flowsheet'
 * from marking '/flows'. The id is the lowercased label, so a new label for Home would also break
 * the comparisons with 'home' below.
 */
const section = (
  label: string,
  path: string,
  Icon: LucideIcon,
  isActive = (open: string) => open === path || open.startsWith(`${path}/`),
): NavigationItem => ({ id: label.toLowerCase(), label, path, Icon, isActive })

/**
 * The order counts, since the sections that find no room are cut from the end. Skills matches its
 * own path alone, so '/skills/custom/product-texts' marks nothing.
 */
export const WORKSPACE_NAV_SECTION: readonly NavigationItem[] = [
  section('Home', ROUTES.DASHBOARD, House, isHomeSectionPath),
  section('Integrations', ROUTES.INTEGRATIONS, Blocks),
  section('Skills', ROUTES.SKILLS, Sparkles, (open) => open === ROUTES.SKILLS),
  section('Flows', ROUTES.FLOWS, Workflow),
  section('Schedules', ROUTES.SCHEDULES, CalendarDays),
  section('Canvas', ROUTES.CANVASES, LayoutGrid),
]

/** Redrawn with every message of the workspace, so it is a component of its own. */
const HomeMark = ({ className }: { className?: string }) =>
  useIsAnythingUnread() && <UnreadMark className={className} />

interface RailNavigationProps {
  homePath: string
  /** How many of the sections have room; the rest is under "More". */
  shownCount: number
  isNarrow: boolean
}

export function RailNavigation({ homePath, shownCount, isNarrow }: RailNavigationProps) {
  const { pathname } = useLocation()
  const { highlightTarget } = useVoiceHighlight()
  const pathOf = ({ id, path }: NavigationItem) => (id === 'home' ? homePath : path)
  return (
    <>
      {WORKSPACE_NAV_SECTION.slice(0, shownCount).map((item) => (
        <RailLink
          key={item.id}
          to={pathOf(item)}
          label={item.label}
          icon={<item.Icon className="size-[18px]" />}
          mark={item.id === 'home' && <HomeMark className="absolute -top-0.5 -right-1" />}
          isActive={item.isActive(pathname)}
          isNarrow={isNarrow}
          // Above the veil that dims everything else.
          className={
            item.id === highlightTarget
              ? 'relative z-1303 bg-surface-raised text-foreground shadow-raised outline-2 outline-ring'
              : ''
          }
        />
      ))}
      <MoreSections items={WORKSPACE_NAV_SECTION.slice(shownCount)} pathOf={pathOf} />
    </>
  )
}

function MoreSections({
  items,
  pathOf,
}: {
  items: readonly NavigationItem[]
  pathOf: (item: NavigationItem) => string
}) {
  const [isOpen, setOpen] = useState(false)
  const { pathname } = useLocation()
  // Stays below the hooks, whose order must not change when the number of items drops to zero.
  // With room for every section there is no "More" tile.
  if (items.length === 0) return null
  // The trigger is also marked when the current section is among the hidden ones, so the rail
  // still shows where the user is. The open state is held here, so a click on a link closes the
  // popover itself.
  return (
    <Popover
      open={isOpen}
      onOpenChange={setOpen}
      label="More navigation options"
      side="right"
      className="w-48 p-1"
      trigger={
        <RailButton
          label="More"
          aria-label="More navigation options"
          icon={<Ellipsis className="size-[18px]" />}
          isActive={isOpen || items.some(({ isActive }) => isActive(pathname))}
        />
      }
    >
      {items.map((item) => {
        const isActive = item.isActive(pathname)
        return (
          <Link
            key={item.id}
            to={pathOf(item)}
            onClick={() => setOpen(false)}
            aria-current={isActive ? 'page' : undefined}
            className={cn(
              'flex min-h-8 items-center gap-2 rounded-md px-2 focus-visible:-outline-offset-2',
              isActive ? navItemActiveClass : navItemIdleClass,
            )}
          >
            <item.Icon className="text-muted-foreground" />
            <span className="flex-1">{item.label}</span>
            {item.id === 'home' && <HomeMark />}
          </Link>
        )
      })}
    </Popover>
  )
}
