import { type KeyboardEvent, useState } from 'react'
import { readStored, writeStored } from '@/core/page-storage'
import { usePanelResize } from '@/ui/use-panel-resize'
import { RESIZE_KEY_STEP } from '@/workspace/layout-constants'
import { usePanelPlace } from '@/workspace/panel-place'

const STORAGE_KEY = 'orvel:discussion-panel-width'
const DISCUSSION_PANEL_DEFAULT_WIDTH = 420
const DISCUSSION_PANEL_MIN_WIDTH = 320
export const DISCUSSION_PANEL_MAX_WIDTH = 960
/** How far below its least width it can be dragged: there it closes. */
const DISCUSSION_PANEL_CLOSE_OVERSHOOT = 80

const clamp = (width: number): number =>
  Math.min(DISCUSSION_PANEL_MAX_WIDTH, Math.max(DISCUSSION_PANEL_MIN_WIDTH, width))

function readWidth(): number {
  const stored = Number.parseInt(readStored('localStorage', STORAGE_KEY) ?? '', 10)
  return clamp(stored) === stored ? stored : DISCUSSION_PANEL_DEFAULT_WIDTH
}

/** The panel's width, and the handlers of its edge. */
export function useDiscussionPanelWidth(close: () => void) {
  const [wantedWidth, setWidth] = useState(readWidth)
  const place = usePanelPlace(wantedWidth, DISCUSSION_PANEL_MIN_WIDTH)
  const [isResizing, setIsResizing] = useState(false)
  const keepWidth = (width: number) => {
    setWidth(clamp(width))
    writeStored('localStorage', STORAGE_KEY, String(clamp(width)))
  }
  const startDrag = usePanelResize({
    direction: -1,
    min: DISCUSSION_PANEL_MIN_WIDTH - DISCUSSION_PANEL_CLOSE_OVERSHOOT,
    max: DISCUSSION_PANEL_MAX_WIDTH,
    getWidth: () => place.width,
    setWidth,
    onResizeStart: () => setIsResizing(true),
    onResizeEnd: (width) => {
      setIsResizing(false)
      keepWidth(width)
      if (width < DISCUSSION_PANEL_MIN_WIDTH) close()
    },
  })
  const resizeByKey = (event: KeyboardEvent) => {
    const act = {
      Enter: close,
      ' ': close,
      ArrowLeft: () => keepWidth(place.width + RESIZE_KEY_STEP),
      ArrowRight: () => keepWidth(place.width - RESIZE_KEY_STEP),
    }[event.key]
    if (!act) return
    event.preventDefault()
    act()
  }
  return { ...place, isResizing, startDrag, resizeByKey }
}
