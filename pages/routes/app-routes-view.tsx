import { Suspense, useContext, useDeferredValue, useEffect, useState } from 'react'
import { UNSAFE_LocationContext as LocationContext, useLocation, useRoutes } from 'react-router'
import { PasskeyOfferCard } from '@/auth/passkey-offer-card'
import { useAuth } from '@/core/accounts/auth-provider'
import { useProjects } from '@/core/data/shared-lists'
import { isDesktopApp } from '@/core/desktop/bridge'
import { DeepLinkListener } from '@/core/desktop/deep-links'
import { TitlebarOverlaySync } from '@/core/desktop/title-bar-overlay'
import { isCallPath, isInRouteGroup, isStandaloneSectionPath } from '@/core/paths'
import { FullWindow, RouteLoadingFallback } from './route-loading'
import { fetchShell, routeTable, SelectWorkspacePage } from './route-table'

/**
 * A page that is still being fetched doesn't take the place of the one before, which meanwhile keeps its location
 * too. The shell sees to its own pages.
 */
export function useShownLocation() {
  const latest = useContext(LocationContext)
  const isFetched = useDeferredValue(latest) === latest
  const isShell = isInRouteGroup(latest.location.pathname, 'DASHBOARD')
  const [shown, setShown] = useState(latest)
  const next = isFetched || isShell ? latest : shown
  if (next !== shown) setShown(next)
  return next
}

function CurrentPage() {
  return (
    <LocationContext value={useShownLocation()}>
      <PageOfLocation />
    </LocationContext>
  )
}

function PageOfLocation() {
  const [routes] = useState(() => routeTable(isDesktopApp()))
  return useRoutes(routes)
}

/** Fetches the shell while its account loads, not after that, and the list that its other lists wait for. */
function EarlyShell({ path }: { path: string }) {
  useProjects()
  useEffect(() => {
    fetchShell(path).catch(() => {
      // Its route asks once more, and says what is wrong.
    })
  }, [path])
  return null
}

/** The same for what comes first where no workspace is open yet, as after a sign-in. */
function EarlyChoice() {
  useEffect(() => {
    SelectWorkspacePage.fetch().catch(() => {
      // Its route asks once more, and says what is wrong.
    })
  }, [])
  return null
}

/** The page of the current path. Every path waits for the account to load, the public ones too. */
export function AppRoutesView() {
  const { pathname } = useLocation()
  const { isLoading, isAuthenticated, activeWorkspaceId } = useAuth()
  const isInShell = isInRouteGroup(pathname, 'DASHBOARD')
  // The code that signed the account in navigates as soon as the account has loaded. Waiting one frame keeps the
  // sign-in page from being mounted once more before that.
  const wasLoading = useDeferredValue(isLoading)
  return (
    <div className="flex min-h-dvh flex-col">
      <TitlebarOverlaySync />
      <div className="flex flex-1 flex-col">
        {/* Around both, so that a page whose code comes after the account shows at once. In a boundary of its own it would
            wait behind a second spinner, and for a third of a second. */}
        <Suspense
          fallback={
            <div className="m-auto">
              <RouteLoadingFallback size="size-6" />
            </div>
          }
        >
          {isLoading || wasLoading ? (
            <FullWindow>
              {isAuthenticated && isInShell && <EarlyShell path={pathname} />}
              {isAuthenticated && !(isInShell && activeWorkspaceId) && <EarlyChoice />}
              <RouteLoadingFallback />
            </FullWindow>
          ) : (
            <>
              {!isCallPath(pathname) && (
                <PasskeyOfferCard isInShell={isInShell} hasLists={!isStandaloneSectionPath(pathname)} />
              )}
              {isDesktopApp() && <DeepLinkListener />}
              <CurrentPage />
            </>
          )}
        </Suspense>
      </div>
    </div>
  )
}
