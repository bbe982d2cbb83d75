/*
 * Adapts the shared stored-width hook to the file viewer, giving it the viewer's limits and its
 * results viewer-specific names.
 */
import {
  clampFileViewerWidth,
  FILE_VIEWER_DEFAULT_WIDTH,
  FILE_VIEWER_MAX_WIDTH,
  FILE_VIEWER_MIN_WIDTH,
  FILE_VIEWER_WIDTH_KEY,
} from '@/workspace/layout-constants'
import { useStoredWidth } from '@/workspace/use-stored-width'

/**
 * Nothing stored gives 0 and unreadable text gives NaN; both are falsy, so the default is used
 * before clamping.
 */
const parse = (stored: string | null): number =>
  clampFileViewerWidth(Number(stored) || FILE_VIEWER_DEFAULT_WIDTH)

/** The width of the open file, and the handlers for dragging its left edge. */
export function useFileViewerWidth() {
  const { width, isResizing, onPointerDown, onKeyDown } = useStoredWidth({
    storageKey: FILE_VIEWER_WIDTH_KEY,
    min: FILE_VIEWER_MIN_WIDTH,
    max: FILE_VIEWER_MAX_WIDTH,
    parse,
  })
  return {
    viewerWidth: width,
    isResizingViewer: isResizing,
    onResizePointerDown: onPointerDown,
    onResizeKeyDown: onKeyDown,
  }
}
