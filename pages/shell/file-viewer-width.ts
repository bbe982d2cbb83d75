import { type KeyboardEvent, useState } from 'react'
import { readStored, writeStored } from '@/core/page-storage'
import { usePanelResize } from '@/ui/use-panel-resize'
import {
  clampFileViewerWidth,
  FILE_VIEWER_DEFAULT_WIDTH,
  FILE_VIEWER_MAX_WIDTH,
  FILE_VIEWER_MIN_WIDTH,
  FILE_VIEWER_WIDTH_KEY,
  RESIZE_KEY_STEP,
} from '@/workspace/layout-constants'

const readWidth = (): number =>
  clampFileViewerWidth(Number(readStored('localStorage', FILE_VIEWER_WIDTH_KEY)) || FILE_VIEWER_DEFAULT_WIDTH)

const storeWidth = (width: number): void => writeStored('localStorage', FILE_VIEWER_WIDTH_KEY, String(width))

/** The width of the open file, and the handlers for dragging its left edge. */
export function useFileViewerWidth() {
  const [width, setWidth] = useState(readWidth)
  const [isResizing, setIsResizing] = useState(false)
  const onResizePointerDown = usePanelResize({
    direction: -1,
    min: FILE_VIEWER_MIN_WIDTH,
    max: FILE_VIEWER_MAX_WIDTH,
    getWidth: () => width,
    setWidth,
    onResizeStart: () => setIsResizing(true),
    onResizeEnd: (width) => {
      setIsResizing(false)
      storeWidth(width)
    },
  })
  const onResizeKeyDown = (event: KeyboardEvent) => {
    const wanted = {
      ArrowLeft: width + RESIZE_KEY_STEP,
      ArrowRight: width - RESIZE_KEY_STEP,
      Home: FILE_VIEWER_MIN_WIDTH,
      End: FILE_VIEWER_MAX_WIDTH,
    }[event.key]
    if (wanted === undefined) return
    event.preventDefault()
    setWidth(clampFileViewerWidth(wanted))
    storeWidth(clampFileViewerWidth(wanted))
  }
  return { viewerWidth: width, isResizingViewer: isResizing, onResizePointerDown, onResizeKeyDown }
}
