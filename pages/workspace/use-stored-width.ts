import { type KeyboardEvent, useState, useSyncExternalStore } from 'react'
import { readStored, writeStored } from '@/core/page-storage'
import { usePanelResize } from '@/ui/use-panel-resize'
import { MAIN_AREA_RESERVE, RESIZE_KEY_STEP } from './layout-constants'
import { useLayoutStore } from './layout-store'

const onWindowResize = (changed: () => void) => {
  window.addEventListener('resize', changed)
  return () => window.removeEventListener('resize', changed)
}
const windowWidth = () => window.innerWidth

export const useWindowWidth = (): number => useSyncExternalStore(onWindowResize, windowWidth)

interface StoredWidthOptions {
  storageKey: string
  min: number
  max: number
  /** Makes a width of what is stored; null when nothing is. */
  parse: (stored: string | null) => number
  /** The edge that is dragged. */
  edge?: 'left' | 'right'
  /** For a panel that closes when it is dragged below its least width, and by a press on its edge's keys. */
  closing?: { overshoot: number; close: () => void }
}

/**
 * The width of a panel, which outlasts a restart, and the handlers for the edge between it and the page. In a narrow window
 * the panel gives way to the page beside it, and takes its width back when there is room.
 */
export function useStoredWidth({ storageKey, min, max, parse, edge = 'left', closing }: StoredWidthOptions) {
  const direction = edge === 'right' ? 1 : -1
  const [wanted, setWanted] = useState(() => parse(readStored('localStorage', storageKey)))
  /** While the edge is being dragged. */
  const [startWidth, setStartWidth] = useState<number | null>(null)
  const leadWidth = useLayoutStore((layout) => layout.leadWidth) ?? 0
  const room = useWindowWidth() - leadWidth - MAIN_AREA_RESERVE
  const widest = Math.min(max, Math.max(min, room))
  const width = Math.min(wanted, widest)

  const keep = (wanted: number) => {
    const next = Math.min(widest, Math.max(min, wanted))
    setWanted(next)
    writeStored('localStorage', storageKey, String(next))
  }
  const onPointerDown = usePanelResize({
    direction,
    min: min - (closing?.overshoot ?? 0),
    max: widest,
    getWidth: () => width,
    setWidth: setWanted,
    onResizeStart: () => setStartWidth(width),
    onResizeEnd: (next) => {
      setStartWidth(null)
      if (next !== startWidth) keep(next)
      if (next < min) closing?.close()
    },
  })
  const onKeyDown = (event: KeyboardEvent) => {
    const isPress = event.key === 'Enter' || event.key === ' '
    if (closing && isPress) {
      event.preventDefault()
      closing.close()
      return
    }
    const target = {
      ArrowLeft: width - direction * RESIZE_KEY_STEP,
      ArrowRight: width + direction * RESIZE_KEY_STEP,
      Home: min,
      End: widest,
    }[event.key]
    if (target === undefined) return
    event.preventDefault()
    keep(target)
  }
  return { width, max: widest, isResizing: startWidth !== null, onPointerDown, onKeyDown }
}
