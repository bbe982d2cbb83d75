import { Outlet, useLocation } from 'react-router'
import type { DashboardOutletContext } from '@/core/data/outlet-context'
import { isFullHeightPagePath } from '@/core/paths'
import { cn } from '@/ui/cn'
import { isMainSurfaceRoute } from '@/ui/page-layout'
import { useOutletLists } from './lists/use-shell-lists'
import { PageBoundary } from './page-boundary'
import { useIsSidebarCollapsed } from './sidebar-width'

type ShellOperations = Omit<DashboardOutletContext, keyof ReturnType<typeof useOutletLists>>

/** Hands the page the lists of the workspace, which change with every event, apart from the rest of the shell. */
function RoutedPage({ operations }: { operations: ShellOperations }) {
  const { pathname } = useLocation()
  const lists = useOutletLists()
  return <Outlet key={pathname} context={{ ...lists, ...operations } satisfies DashboardOutletContext} />
}

/** The page area. */
export function ShellPage({ operations }: { operations: ShellOperations }) {
  const { pathname } = useLocation()
  return (
    <main
      data-sidebar-collapsed={useIsSidebarCollapsed()}
      className={cn(
        'flex min-w-0 flex-1 flex-col',
        isFullHeightPagePath(pathname) ? 'overflow-clip' : 'overflow-y-auto',
        isMainSurfaceRoute(pathname) && 'bg-surface-main',
      )}
    >
      <PageBoundary>
        <RoutedPage operations={operations} />
      </PageBoundary>
    </main>
  )
}
