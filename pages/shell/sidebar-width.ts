/** How wide the sidebar is and whether it is collapsed: remembered, dragged, and moved by keys. */
import { readStored, writeStored } from '@/core/page-storage'
import { createAtomStore } from '@/core/stores/atom-store'
import {
  clampSidebarWidth,
  isSidebarCollapseWidth,
  RESIZE_KEY_STEP,
  SIDEBAR_COLLAPSED_KEY,
  SIDEBAR_COLLAPSED_WIDTH,
  SIDEBAR_DEFAULT_WIDTH,
  SIDEBAR_MAX_WIDTH,
  SIDEBAR_MIN_WIDTH,
  SIDEBAR_WIDTH_KEY,
} from '@/workspace/layout-constants'

interface SidebarState {
  /** The width that it has when it is expanded; during a drag the width at the pointer. */
  width: number
  isCollapsed: boolean
  isResizing: boolean
}

export const readSidebar = (): SidebarState => ({
  width: clampSidebarWidth(Number(readStored('localStorage', SIDEBAR_WIDTH_KEY)) || SIDEBAR_DEFAULT_WIDTH),
  isCollapsed: readStored('localStorage', SIDEBAR_COLLAPSED_KEY) === 'true',
  isResizing: false,
})

export const useSidebarStore = createAtomStore(readSidebar)

/** Whether it is collapsed or, while it is dragged, would be. */
export const useIsSidebarCollapsed = (): boolean =>
  useSidebarStore(({ width, isCollapsed, isResizing }) =>
    isResizing ? isSidebarCollapseWidth(width) : isCollapsed,
  )

export function collapseSidebar(isCollapsed: boolean): void {
  useSidebarStore.setState({ isCollapsed })
  writeStored('localStorage', SIDEBAR_COLLAPSED_KEY, String(isCollapsed))
}

export const toggleSidebar = (): void => collapseSidebar(!useSidebarStore.getState().isCollapsed)

function keepWidth(wanted: number): void {
  const width = clampSidebarWidth(wanted)
  useSidebarStore.setState({ width })
  writeStored('localStorage', SIDEBAR_WIDTH_KEY, String(width))
}

/** The width to come back to when a drag collapses the sidebar. */
let widthBeforeDrag = SIDEBAR_DEFAULT_WIDTH

/** For `usePanelResize`. A collapsed sidebar grows out of nothing. */
export const sidebarDrag = {
  direction: 1,
  min: SIDEBAR_COLLAPSED_WIDTH,
  max: SIDEBAR_MAX_WIDTH,
  getWidth: () => {
    const { width, isCollapsed } = useSidebarStore.getState()
    return isCollapsed ? SIDEBAR_COLLAPSED_WIDTH : width
  },
  setWidth: (width: number) => useSidebarStore.setState({ width }),
  onResizeStart: () => {
    widthBeforeDrag = useSidebarStore.getState().width
    useSidebarStore.setState({ width: sidebarDrag.getWidth(), isResizing: true })
  },
  onResizeEnd: (width: number) => {
    const isCollapsed = isSidebarCollapseWidth(width)
    useSidebarStore.setState({ isResizing: false })
    keepWidth(isCollapsed ? widthBeforeDrag : width)
    collapseSidebar(isCollapsed)
  },
} as const

const wantedWidths = ({ width, isCollapsed }: SidebarState): Readonly<Record<string, number>> => ({
  ...(isCollapsed
    ? { ArrowRight: width }
    : { ArrowLeft: width - RESIZE_KEY_STEP, ArrowRight: width + RESIZE_KEY_STEP }),
  Home: SIDEBAR_MIN_WIDTH,
  End: SIDEBAR_MAX_WIDTH,
})

/** Answers whether the key means anything to the sidebar's edge. */
export function resizeSidebarByKey(key: string): boolean {
  const wanted = wantedWidths(useSidebarStore.getState())[key]
  if (key === 'Enter' || key === ' ') toggleSidebar()
  else if (wanted === undefined) return false
  else if (wanted < SIDEBAR_MIN_WIDTH) collapseSidebar(true)
  else {
    keepWidth(wanted)
    collapseSidebar(false)
  }
  return true
}
