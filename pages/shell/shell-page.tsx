import { useContext, useDeferredValue } from 'react'
import { UNSAFE_LocationContext as LocationContext, useLocation, useOutlet } from 'react-router'
import { useAuth } from '@/core/accounts/auth-provider'
import type { DashboardOutletContext } from '@/core/data/outlet-context'
import { PageMeta, withTitleSuffix } from '@/core/page-meta'
import { isFullHeightPagePath } from '@/core/paths'
import { cn } from '@/ui/cn'
import { isMainSurfaceRoute } from '@/ui/page-layout'
import { Spinner } from '@/ui/spinner'
import { useOutletLists } from './lists/use-shell-lists'
import { PageBoundary } from './page-boundary'
import { useIsSidebarCollapsed } from './sidebar-width'

interface ShellPageProps {
  label: string
  /** All that the page gets of the shell, except for the lists. */
  shell: Omit<DashboardOutletContext, keyof ReturnType<typeof useOutletLists>>
}

/**
 * The page of the current path, made anew for each path. It gets the lists of the workspace here, as they change with
 * every event. A page that is still being fetched doesn't take the place of the one before, which meanwhile keeps its
 * location too.
 */
function RoutedPage({ label, shell }: ShellPageProps) {
  const here = useContext(LocationContext)
  const { pathname } = here.location
  const outlet = useOutlet({ ...useOutletLists(), ...shell } satisfies DashboardOutletContext)
  const isFetching = useDeferredValue(here) !== here
  const page = useDeferredValue(
    <LocationContext value={here}>
      <div
        key={pathname}
        className={cn(
          'flex min-h-0 flex-1 flex-col',
          isFullHeightPagePath(pathname) ? 'overflow-clip' : 'overflow-y-auto',
          surfaceClass(pathname),
        )}
      >
        <PageMeta title={withTitleSuffix(label)} />
        {outlet}
      </div>
    </LocationContext>,
  )
  return (
    <>
      {isFetching && (
        <Spinner
          label="Loading"
          className="absolute top-4 right-4 z-1 animate-[spin_1s_linear_infinite,veil-in_100ms_300ms_both]"
        />
      )}
      {page}
    </>
  )
}

const surfaceClass = (path: string): string =>
  isMainSurfaceRoute(path) ? 'bg-surface-main' : 'bg-background'

/** The page area. Nothing of a page stays when its workspace is left. */
export function ShellPage(props: ShellPageProps) {
  const { activeWorkspaceId } = useAuth()
  const { pathname } = useLocation()
  return (
    <main
      data-sidebar-collapsed={useIsSidebarCollapsed()}
      className={cn('relative flex min-w-0 flex-1 flex-col', surfaceClass(pathname))}
    >
      <PageBoundary>
        <RoutedPage key={activeWorkspaceId} {...props} />
      </PageBoundary>
    </main>
  )
}
