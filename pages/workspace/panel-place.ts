import { BROWSER_PANEL_MIN_WIDTH, useBrowserPanelStore } from '@/core/browser-panel'
import { isDesktopApp } from '@/core/desktop/bridge'
import { editorInUse, isPanelInUse } from '@/core/writing-place'
import { useWindowWidth } from '@/ui/use-window-width'
import { useLayoutStore } from './layout-store'

/** A page that is left with less can't be used. */
const LEAST_PAGE_WIDTH = 280

const hasWords = (editor: Element): boolean =>
  Boolean(
    editor instanceof HTMLInputElement || editor instanceof HTMLTextAreaElement
      ? editor.value
      : editor.textContent,
  )

/**
 * Whether a panel that nobody has asked for would take somebody's editor away: the one in the panel before it, or the
 * page's own with what is written in it, where there is no room for both.
 */
export function isPanelPlaceInUse(leastWidth: number): boolean {
  if (isPanelInUse()) return true
  const { leadWidth, railWidth } = useLayoutStore.getState()
  const hasRoom = window.innerWidth - (leadWidth ?? railWidth) - LEAST_PAGE_WIDTH >= leastWidth
  const editor = editorInUse()
  return !hasRoom && editor !== null && hasWords(editor)
}

/** Where a panel with a width of its own stands: beside the page, and where there is no room for both, over it. */
export function usePanelPlace(wantedWidth: number, leastWidth = wantedWidth) {
  const { leadWidth, railWidth } = useLayoutStore()
  const room = useWindowWidth() - (leadWidth ?? railWidth)
  const widthBeside = Math.min(wantedWidth, room - LEAST_PAGE_WIDTH)
  const coversPage = widthBeside < leastWidth
  return {
    coversPage,
    width: coversPage ? room : widthBeside,
    className: coversPage ? 'absolute inset-y-0 right-0 z-30' : 'relative shrink-0',
  }
}

/** How much the browser takes of the window at its right side. A site would cover what the pages draw there. */
export function useBrowserWidth(): number {
  const { open, width } = useBrowserPanelStore()
  const place = usePanelPlace(width, BROWSER_PANEL_MIN_WIDTH)
  return open && isDesktopApp() ? place.width : 0
}

/** The distance from the right edge at which a notice of 22rem stands beside something, where there is room. */
export const besideAtRight = (width: number): string => `clamp(1rem, ${width}px + 1rem, 100vw - 23rem)`
