/*
 * Draws the handle on the sidebar's edge and leads both ways of moving it to the sidebar's store:
 * the pointer through `sidebarDrag`, keys through `resizeSidebarByKey`.
 */
import { PanelResizeRail } from '@/ui/panel-resize-rail'
import { usePanelResize } from '@/ui/use-panel-resize'
import { SIDEBAR_MAX_WIDTH } from '@/workspace/layout-constants'
import { useLayoutStore } from '@/workspace/layout-store'
import { useIsSlimWindow } from './narrow-window'
import { resizeSidebarByKey, sidebarDrag, useSidebarStore } from './sidebar-width'

/** The sidebar's edge, where the page begins there. */
export function SidebarResizeRail() {
  const leadWidth = useLayoutStore((state) => state.leadWidth)
  const { width, isCollapsed, isResizing } = useSidebarStore()
  const isSlim = useIsSlimWindow()
  const startDrag = usePanelResize(sidebarDrag)
  // Stands after the hooks, since React needs them called in the same order on every render.
  if (leadWidth === null || isSlim) return null
  // A collapsed sidebar counts as 0 wide, except during a drag, when the stored width is the one
  // at the pointer.
  return (
    <PanelResizeRail
      side="left"
      name="sidebar"
      offset={leadWidth}
      width={isCollapsed && !isResizing ? 0 : width}
      max={SIDEBAR_MAX_WIDTH}
      isResizing={isResizing}
      onPointerDown={startDrag}
      onKeyDown={(event) => {
        // A key that means nothing here, such as Tab, keeps its default and still moves the focus
        // on.
        if (resizeSidebarByKey(event.key)) event.preventDefault()
      }}
    />
  )
}
