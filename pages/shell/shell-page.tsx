import { memo, useContext, useDeferredValue, useEffect, useLayoutEffect } from 'react'
import {
  UNSAFE_LocationContext as LocationContext,
  NavigationType,
  useLocation,
  useNavigationType,
  useOutlet,
} from 'react-router'
import { useAuth } from '@/core/accounts/auth-provider'
import { onWorkspaceSwitch } from '@/core/accounts/switching'
import type { DashboardOutletContext } from '@/workspace/outlet-context'
import { PageMeta, withTitleSuffix } from '@/core/page-meta'
import { isFullHeightPagePath, ROUTES } from '@/core/paths'
import { addToDraft } from '@/core/stores/drafts'
import { keepAll, noteOpenPage, useAwaitedField } from '@/core/waiting-keys'
import { cn } from '@/ui/cn'
import { isMainSurfaceRoute } from '@/ui/page-layout'
import { Spinner } from '@/ui/spinner'
import { pageDraftKey } from '@/workspace/draft-key'
import { settingsPath } from '@/workspace/settings-sections'
import { useShell } from './actions/use-shell-actions'
import { PageBoundary } from './page-boundary'
import { isPageAtHand, NoteFetched } from './shown-path'
import { useIsSidebarCollapsed } from './sidebar-width'

interface ShellPageProps {
  label: string
}

/**
 * The page of the current path, made anew for each page. A page that is still being fetched doesn't take the place of
 * the one before, which meanwhile keeps its location too, and takes nothing any more. From one conversation to the next
 * it is a single step.
 */
const RoutedPage = memo(function RoutedPage({ label }: ShellPageProps) {
  const here = useContext(LocationContext)
  const { pathname } = here.location
  const outlet = useOutlet(useShell() satisfies DashboardOutletContext)
  const isFetching = useDeferredValue(here) !== here
  const latest = (
    <LocationContext value={here}>
      <div
        key={pageKey(pathname)}
        className={cn(
          'flex min-h-0 flex-1 flex-col',
          isFullHeightPagePath(pathname) ? 'overflow-clip' : 'overflow-y-auto',
          surfaceClass(pathname),
        )}
      >
        <PageMeta title={withTitleSuffix(label)} />
        {outlet}
        <NoteFetched path={pathname} />
      </div>
    </LocationContext>
  )
  const fetched = useDeferredValue(latest)
  const page = isPageAtHand(pathname) ? latest : fetched
  const isLeft = isFetching && page !== latest
  useAwaitedField(isLeft)
  return (
    <>
      {isLeft && (
        <Spinner
          label="Loading"
          className="absolute top-4 right-4 z-1 animate-[spin_1s_linear_infinite,veil-in_100ms_300ms_both]"
        />
      )}
      <div inert={isLeft} className="contents">
        {page}
      </div>
    </>
  )
})

const keepForPage = (text: string, path: string) => addToDraft(pageDraftKey(path), text)

/** What is written on the way to a page, and finds no field there, is kept with its conversation. */
function useKeptKeys(path: string): void {
  // Whoever loses a page is led home: what they wrote there isn't for an agent.
  const isLedTo = useNavigationType() === NavigationType.Replace && path !== ROUTES.DASHBOARD
  // Before a field of the page takes the focus.
  useLayoutEffect(() => noteOpenPage(path, keepForPage, isLedTo), [path, isLedTo])
  useEffect(() => onWorkspaceSwitch(keepAll), [])
}

/** The sections of the settings are one page: what was typed in one is still there after a look at another. */
const pageKey = (path: string): string => (path.startsWith(settingsPath('')) ? ROUTES.SETTINGS : path)

const surfaceClass = (path: string): string =>
  isMainSurfaceRoute(path) ? 'bg-surface-main' : 'bg-background'

/** The page area. Nothing of a page stays when its workspace is left. */
export function ShellPage(props: ShellPageProps) {
  const { activeWorkspaceId } = useAuth()
  const { pathname } = useLocation()
  useKeptKeys(pathname)
  return (
    <main
      data-sidebar-collapsed={useIsSidebarCollapsed()}
      className={cn('relative flex min-w-0 flex-1 flex-col outline-none', surfaceClass(pathname))}
    >
      <PageBoundary hasField>
        <RoutedPage key={activeWorkspaceId} {...props} />
      </PageBoundary>
    </main>
  )
}
