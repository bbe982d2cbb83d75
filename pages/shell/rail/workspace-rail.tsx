/*
 * Draws the rail and switches it between one and two columns by the heights it measures.
 * useMeasuredLayout hands out refs for the rail, the workspace list and the account links, passes
 * their heights to railLayout, and keeps the answer as state. WorkspaceRail turns that state into
 * the grid, the width and the number of section links to show, and writes the width to the layout
 * store as well. AccountLinks stands apart from the measuring and reads the account, the path and
 * the connection itself.
 */
import { Settings } from 'lucide-react'
import { useLayoutEffect, useRef, useState } from 'react'
import { Link, useLocation } from 'react-router'
import { useAuth } from '@/core/accounts/auth-provider'
import { userKeyOf } from '@/core/accounts/user-key'
import { isDesktopApp } from '@/core/desktop/bridge'
import { ROUTES } from '@/core/paths'
import { presenceStore, useHasNetwork } from '@/core/realtime/presence'
import { useWebSocket } from '@/core/realtime/web-socket-provider'
import { UserAvatar } from '@/ui/avatar'
import { cn } from '@/ui/cn'
import { useLayoutStore } from '@/workspace/layout-store'
import { dragRegionClass } from '../title-bar/app-titlebar'
import { useHomePath } from './home-path'
import { COLUMN_WIDTH, railLayout, TWO_COLUMNS_WIDTH } from './rail-layout'
import { RailNavigation, WORKSPACE_NAV_SECTION } from './rail-navigation'
import { RailLink, RailTooltip } from './rail-tile'
import { WorkspaceList } from './workspace-list'

const ACCOUNT_PATH = `${ROUTES.SETTINGS}/account`

/** The left edge of the window: the workspaces, the sections of the open one, and the user. */
export function WorkspaceRail() {
  const { rail, workspaces, bottom, hasTwoColumns, shownCount } = useMeasuredLayout()
  const scroller = useRef<HTMLDivElement>(null)
  const homePath = useHomePath()

  const width = hasTwoColumns ? TWO_COLUMNS_WIDTH : COLUMN_WIDTH
  const setRailWidth = useLayoutStore((state) => state.setRailWidth)
  // Runs before the browser paints, so the store learns the width in the same frame in which the
  // rail takes it.
  useLayoutEffect(() => setRailWidth(width), [setRailWidth, width])

  return (
    <div
      ref={rail}
      style={{ width }}
      className={cn(
        'grid shrink-0',
        hasTwoColumns ? 'grid-cols-[72px_56px] grid-rows-[minmax(0,1fr)_auto]' : 'grid-rows-[auto_1fr_auto]',
      )}
    >
      <div
        ref={scroller}
        className={cn(
          'scroll-py-2 overflow-y-auto [scrollbar-width:none]',
          isDesktopApp() && dragRegionClass,
        )}
      >
        <nav ref={workspaces} aria-label="Workspaces" className="flex flex-col items-center gap-2 py-1.5">
          <WorkspaceList homePath={homePath} scroller={scroller} />
        </nav>
      </div>
      <nav
        aria-label="Workspace"
        className={cn(
          'flex flex-col items-center gap-[8px]',
          hasTwoColumns
            ? 'col-start-2 row-span-2 row-start-1 py-[6px]'
            : 'before:my-[6px] before:h-px before:w-8 before:bg-border-strong',
        )}
      >
        <RailNavigation homePath={homePath} shownCount={shownCount} isNarrow={hasTwoColumns} />
      </nav>
      <nav ref={bottom} aria-label="Account" className="flex flex-col items-center gap-2 pt-2 pb-3">
        <AccountLinks />
      </nav>
    </div>
  )
}

/** Measures the elements that get the returned refs, and decides from their heights about the columns. */
function useMeasuredLayout() {
  const rail = useRef<HTMLDivElement>(null)
  const workspaces = useRef<HTMLElement>(null)
  const bottom = useRef<HTMLElement>(null)
  const itemCount = WORKSPACE_NAV_SECTION.length
  // The first render assumes one column with every section link. The layout effect corrects this
  // before anything is painted.
  const [hasTwoColumns, setTwoColumns] = useState(false)
  const [shownCount, setShownCount] = useState(itemCount)

  // React has filled the refs by the time a layout effect runs, and WorkspaceRail renders the
  // three elements unconditionally, so the non-null assertions below hold. Rendering one of them
  // conditionally would break them.
  useLayoutEffect(() => {
    const measure = () => {
      // The workspaces ref sits on the nav inside the scroller, so its height is that of the whole
      // list, even of the part that is scrolled out of sight.
      const measures = {
        height: rail.current!.offsetHeight,
        workspaces: workspaces.current!.offsetHeight,
        bottom: bottom.current!.offsetHeight,
      }
      const layout = railLayout(measures, itemCount)
      // React skips the render when both values stay the same, so a measurement that changes
      // nothing ends here.
      setTwoColumns(layout.hasTwoColumns)
      setShownCount(layout.shownCount)
    }
    measure()
    // Catches later changes, such as a resized window or a workspace that is added to the list.
    const observer = new ResizeObserver(measure)
    for (const part of [rail, workspaces, bottom]) observer.observe(part.current!)
    return () => observer.disconnect()
  }, [itemCount])
  return { rail, workspaces, bottom, hasTwoColumns, shownCount }
}

function AccountLinks() {
  // Compares the beginning of the path, so the pages below the settings mark the link too.
  const isSettings = useLocation().pathname.startsWith(ROUTES.SETTINGS)
  const { dbUser, user } = useAuth()
  const { name, preferred_username } = user?.profile ?? {}
  // Uses || so that an empty name is passed over like a missing one: a stored name of '' with the
  // profile name 'Ada' gives 'Ada'.
  const userName = dbUser?.name || name || preferred_username || 'User'
  const userKey = userKeyOf(dbUser)
  const isPresent = presenceStore(({ onlineUserIds }) => userKey !== null && onlineUserIds.has(userKey))
  const { isConnected } = useWebSocket()
  // All three must hold, so a presence list left from before a lost connection doesn't show the
  // user as online. The hook comes first because behind && it could be skipped in some renders.
  const isOnline = useHasNetwork() && isConnected && isPresent
  return (
    <>
      <RailLink
        to={ACCOUNT_PATH}
        label="Settings"
        icon={<Settings className="size-[18px]" />}
        isActive={isSettings}
      />
      <RailTooltip label={userName}>
        <Link to={ACCOUNT_PATH} aria-label="Open account settings" className="flex rounded-full">
          <UserAvatar
            label={userName}
            userId={userKey}
            imageKey={dbUser?.profile_image_url}
            online={isOnline}
          />
        </Link>
      </RailTooltip>
    </>
  )
}
