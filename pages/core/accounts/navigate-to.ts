import { isDesktopApp } from '../desktop/bridge'

/** The page's present route. */
export const shownPath = (): string =>
  isDesktopApp() ? location.hash.slice(1) || '/' : location.pathname + location.search

/** Changes the page's route from outside the screens, in place of the present one. */
export function navigateTo(path: string): void {
  history.replaceState(null, '', isDesktopApp() ? `#${path}` : path)
  // The router listens for this event alone; changing the history does not raise it.
  dispatchEvent(new PopStateEvent('popstate'))
}
