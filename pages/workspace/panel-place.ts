import { useLayoutStore } from './layout-store'
import { useWindowWidth } from './use-stored-width'

/** A page that is left with less can't be used. */
const LEAST_PAGE_WIDTH = 280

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
