import { isDesktopApp } from '../desktop/bridge'

/** The page's present route. */
export const shownPath = (): string =>
  isDesktopApp() ? location.hash.slice(1) || '/' : location.pathname + location.search

/** The same without what is asked of the page. */
export const shownPage = (): string => shownPath().replace(/\?.*/, '')

/** Changes the page's route from outside the screens, in place of the present one. */
export function navigateTo(path: string): void {
  history.replaceState(null, '', isDesktopApp() ? `#${path}` : path)
  // The router listens for this event alone; changing the history does not raise it.
  dispatchEvent(new PopStateEvent('popstate'))
}
