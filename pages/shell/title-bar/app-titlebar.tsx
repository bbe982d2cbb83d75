import { ArrowLeft, ArrowRight, PanelLeft, Search } from 'lucide-react'
import { type ReactNode, useLayoutEffect } from 'react'
import { useLocation } from 'react-router'
import {
  isDesktopApp,
  isMacDesktopApp,
  titleBarOverlayInset,
  usesTitleBarOverlay,
} from '@/core/desktop/bridge'
import { useTitlebarStore } from '@/core/desktop/title-bar-overlay'
import { ROUTES } from '@/core/paths'
import { useUnreadCount } from '@/notifications/inbox'
import { cn } from '@/ui/cn'
import { IconButton } from '@/ui/icon-button'
import { headerTitleClass } from '@/ui/text-styles'
import { SEARCH_SHORTCUT_LABEL, SIDEBAR_TOGGLE_SHORTCUT_LABEL } from '@/workspace/layout-constants'
import { PANEL_WIDTH_TRANSITION_CLASS } from '@/workspace/layout-slots'
import { useLayoutStore } from '@/workspace/layout-store'
import { useIsSlimWindow } from '../narrow-window'
import type { NavigationHistory } from '../navigation-history'
import { useOrgName } from '../org-name'
import { toggleSidebar, useIsSidebarCollapsed, useSidebarStore } from '../sidebar-width'
import { NotificationBell } from './notification-bell'
import { RecentPagesMenu } from './recent-pages-menu'
import { UpdateAvailablePill } from './update-available-pill'

interface AppTitlebarProps {
  pageLabel: string
  hasSidebar: boolean
  navigation: NavigationHistory
  areListsLoaded: boolean
  onOpenSearch: () => void
}

/** In the desktop application the bar moves the window, except where there is something to press. */
export const dragRegionClass =
  '[-webkit-app-region:drag] [&_:is(a,button,input,[tabindex])]:[-webkit-app-region:no-drag]'

/** The strip across the top of the shell: its own buttons, then what the page and the panel below put there. */
export function AppTitlebar({
  pageLabel,
  hasSidebar,
  navigation,
  areListsLoaded,
  onOpenSearch,
}: AppTitlebarProps) {
  const { pathname } = useLocation()
  const searchLabel = `Search ${useOrgName()}`
  const { canGoBack, canGoForward, goBack, goForward } = navigation
  const setAppTitlebarMounted = useTitlebarStore((state) => state.setAppTitlebarMounted)
  useLayoutEffect(() => {
    setAppTitlebarMounted(true)
    return () => setAppTitlebarMounted(false)
  }, [setAppTitlebarMounted])
  return (
    // As high in every spacing: the system's own buttons stand in it.
    <header className={cn('relative z-1300 flex h-[44px] shrink-0', isDesktopApp() && dragRegionClass)}>
      <LeadCluster hasSidebar={hasSidebar}>
        {hasSidebar && <SidebarToggle />}
        <IconButton label="Back" disabled={!canGoBack} onClick={goBack}>
          <ArrowLeft />
        </IconButton>
        <IconButton label="Forward" disabled={!canGoForward} onClick={goForward}>
          <ArrowRight />
        </IconButton>
        <RecentPagesMenu pageLabel={pageLabel} areListsLoaded={areListsLoaded} />
        <div className="ml-auto flex items-center gap-1">
          {isDesktopApp() && <UpdateAvailablePill />}
          {!hasSidebar && (
            <IconButton
              label={searchLabel}
              tooltip={`${searchLabel} (${SEARCH_SHORTCUT_LABEL})`}
              onClick={onOpenSearch}
            >
              <Search />
            </IconButton>
          )}
          <NotificationBell
            active={pathname.startsWith(ROUTES.NOTIFICATIONS)}
            hasUnread={useUnreadCount() > 0}
          />
        </div>
      </LeadCluster>
      <PageSlot label={pathname === ROUTES.DASHBOARD ? '' : pageLabel} />
      <PanelSlot />
    </header>
  )
}

function SidebarToggle() {
  const isCollapsed = useIsSidebarCollapsed()
  const label = isCollapsed ? 'Expand sidebar' : 'Collapse sidebar'
  return (
    <IconButton
      label={label}
      tooltip={`${label} (${SIDEBAR_TOGGLE_SHORTCUT_LABEL})`}
      pressed={!isCollapsed}
      onClick={toggleSidebar}
      className="aria-pressed:bg-transparent"
    >
      <PanelLeft />
    </IconButton>
  )
}

/** Ends where the sidebar below it does. Dragging that redraws none of the buttons. */
function LeadCluster({ hasSidebar, children }: { hasSidebar: boolean; children: ReactNode }) {
  const leadWidth = useLayoutStore((state) => state.leadWidth)
  const { isResizing, isCollapsed } = useSidebarStore()
  const isSlim = useIsSlimWindow()
  return (
    <div
      style={{ minWidth: (hasSidebar && leadWidth) || undefined }}
      className={cn(
        'flex shrink-0 items-center gap-1 pr-2.25',
        isMacDesktopApp() ? 'pl-[5.375rem]' : 'pl-5',
        // One that is collapsed or lies over the page has no edge for the line to go on from.
        hasSidebar && !isSlim && (isResizing || !isCollapsed) && 'border-r',
        !isResizing && 'duration-180 ease-panel motion-safe:transition-[min-width]',
      )}
    >
      {children}
    </div>
  )
}

/** Shows the page's name until the page puts something of its own there. */
function PageSlot({ label }: { label: string }) {
  const setPageHost = useLayoutStore((state) => state.setPageHost)
  const hasPanel = useLayoutStore((state) => Boolean(state.panelWidth))
  return (
    <div
      style={{ paddingRight: usesTitleBarOverlay() && !hasPanel ? titleBarOverlayInset : undefined }}
      // However narrow the window, the button that closes the panel stays beside it.
      className="flex min-w-15 flex-1"
    >
      <div
        ref={setPageHost}
        // What has no room is cut off at the next button, whose focus ring stays whole.
        className="peer mx-3 flex min-w-0 flex-1 items-center gap-2 overflow-x-clip px-1 empty:hidden"
      />
      <span className={cn('hidden self-center truncate px-4 peer-empty:block', headerTitleClass)}>
        {label}
      </span>
    </div>
  )
}

/** As wide as the panel below it. */
function PanelSlot() {
  const panelWidth = useLayoutStore((state) => state.panelWidth)
  const panelEased = useLayoutStore((state) => state.panelEased)
  const setPanelHost = useLayoutStore((state) => state.setPanelHost)
  return (
    <div
      ref={setPanelHost}
      hidden={panelWidth === null}
      style={{
        width: panelWidth ?? undefined,
        paddingRight: usesTitleBarOverlay() && panelWidth ? titleBarOverlayInset : undefined,
      }}
      className={cn(
        'flex min-w-0 items-center overflow-clip',
        Boolean(panelWidth) && 'border-l',
        panelEased && PANEL_WIDTH_TRANSITION_CLASS,
      )}
    />
  )
}
