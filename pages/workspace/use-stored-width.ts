import { type KeyboardEvent, useState } from 'react'
import { readStored, writeStored } from '@/core/page-storage'
import { usePanelResize } from '@/ui/use-panel-resize'
import { useWindowWidth } from '@/ui/use-window-width'
import { MAIN_AREA_RESERVE, RESIZE_KEY_STEP } from './layout-constants'
import { useLayoutStore } from './layout-store'

interface StoredWidthOptions {
  storageKey: string
  min: number
  max: number
  /** The width of a panel that has never had another. */
  usual: number
  /** Whether a stored width that is out of bounds counts for nothing. If not, it stands for the nearest that isn't. */
  isStrict?: boolean
  /** The edge that is dragged. */
  edge?: 'left' | 'right'
  /** For a panel that closes when it is dragged below its least width, and by a press on its edge's keys. */
  closing?: { overshoot: number; close: () => void }
}

const readWidth = ({ storageKey, min, max, usual, isStrict }: StoredWidthOptions): number => {
  const stored = Number.parseInt(readStored('localStorage', storageKey) ?? '', 10)
  const width = Math.min(max, Math.max(min, stored))
  return Number.isNaN(stored) || (isStrict && width !== stored) ? usual : width
}

/**
 * The width of a panel, which outlasts a restart, and the handlers for the edge between it and the page. In a narrow window
 * the panel gives way to the page beside it, and takes its width back when there is room.
 */
export function useStoredWidth(options: StoredWidthOptions) {
  const { storageKey, min, max, edge, closing } = options
  const direction = edge === 'right' ? 1 : -1
  const [wanted, setWanted] = useState(() => readWidth(options))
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
  return { width, min, max: widest, isResizing: startWidth !== null, onPointerDown, onKeyDown }
}
