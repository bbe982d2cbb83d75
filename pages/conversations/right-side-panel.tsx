import { type KeyboardEvent, type ReactNode, useEffect, useState } from 'react'
import { createPortal } from 'react-dom'
import {
  clampRightPanelWidth,
  isRightPanelCollapseWidth,
  RESIZE_KEY_STEP,
  RIGHT_PANEL_MIN_WIDTH,
  rightPanelMaxWidth,
} from '@/workspace/layout-constants'
import { PANEL_WIDTH_TRANSITION_CLASS, SidePanelPortal } from '@/workspace/layout-slots'
import { useLayoutStore, useRightPanelStore } from '@/workspace/layout-store'
import { usePanelPlace } from '@/workspace/panel-place'
import { useWindowWidth } from '@/ui/use-window-width'
import { cn } from '@/ui/cn'
import { PanelResizeRail } from '@/ui/panel-resize-rail'
import { usePanelResize } from '@/ui/use-panel-resize'

interface RightSidePanelProps {
  /** Its name for screen readers. */
  label: string
  /** Stands above the panel, in the title bar. */
  header: ReactNode
  children: ReactNode
}

/** Pages open and close their panel as they come and go: whoever arrives finds the page at rest. */
function useHasBeenSeen(): boolean {
  const [hasBeenSeen, setHasBeenSeen] = useState(false)
  useEffect(() => {
    const frame = requestAnimationFrame(() => setHasBeenSeen(true))
    return () => cancelAnimationFrame(frame)
  }, [])
  return hasBeenSeen
}

/** The panel at the right of a page. All pages that have one share its width, and whether it is open. */
export function RightSidePanel({ label, header, children }: RightSidePanelProps) {
  const { open, width: wantedWidth, setOpen, setWidth } = useRightPanelStore()
  const leadWidth = useLayoutStore((layout) => layout.leadWidth) ?? 0
  const maxWidth = rightPanelMaxWidth(useWindowWidth(), leadWidth)
  // There may have been more room when it was widened.
  const width = Math.min(wantedWidth, maxWidth)
  const { coversPage } = usePanelPlace(width)
  const [dragWidth, setDragWidth] = useState<number | null>(null)
  const isResizing = dragWidth !== null
  const isEased = useHasBeenSeen() && !isResizing
  const isClosed = !open && !isResizing
  const shownWidth = dragWidth ?? (open ? width : 0)
  // Less the border. The content doesn't move while the panel opens and closes.
  const contentStyle = { width: Math.max(dragWidth ?? width, RIGHT_PANEL_MIN_WIDTH) - 1 }

  const startDrag = usePanelResize({
    direction: -1,
    min: 0,
    max: maxWidth,
    getWidth: () => width,
    setWidth: setDragWidth,
    onResizeStart: () => setDragWidth(width),
    onResizeEnd: (last) => {
      setDragWidth(null)
      if (isRightPanelCollapseWidth(last)) setOpen(false)
      else setWidth(clampRightPanelWidth(last))
    },
  })

  const resizeByKey = (event: KeyboardEvent) => {
    const wanted = {
      Enter: 0,
      ' ': 0,
      ArrowLeft: width + RESIZE_KEY_STEP,
      ArrowRight: width - RESIZE_KEY_STEP,
      Home: RIGHT_PANEL_MIN_WIDTH,
      End: maxWidth,
    }[event.key]
    if (wanted === undefined) return
    event.preventDefault()
    if (wanted < RIGHT_PANEL_MIN_WIDTH) setOpen(false)
    else setWidth(Math.min(wanted, maxWidth))
  }

  return (
    <aside
      aria-label={label}
      inert={isClosed}
      style={{ width: shownWidth }}
      className={cn(
        'shrink-0 overflow-clip bg-background',
        coversPage && 'absolute inset-y-0 right-0 z-30 shadow-overlay',
        shownWidth > 0 && 'border-l',
        isEased && PANEL_WIDTH_TRANSITION_CLASS,
      )}
    >
      <SidePanelPortal width={shownWidth} eased={isEased}>
        <div inert={isClosed} style={contentStyle} className="flex shrink-0 items-center px-3">
          {header}
        </div>
      </SidePanelPortal>
      <div style={contentStyle} className="flex h-full flex-col overflow-y-auto">
        {children}
      </div>
      {/* It would lie over the button that closes the panel. */}
      {!isClosed &&
        !coversPage &&
        createPortal(
          <PanelResizeRail
            side="right"
            name="side panel"
            offset={shownWidth}
            width={shownWidth}
            max={maxWidth}
            isResizing={isResizing}
            onPointerDown={startDrag}
            onKeyDown={resizeByKey}
          />,
          document.body,
        )}
    </aside>
  )
}
