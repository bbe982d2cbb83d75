import { useCallback, useEffect, useRef, useState } from 'react'
import { readStored, writeStored } from '@/core/page-storage'
import { PanelResizeRail } from '@/ui/panel-resize-rail'
import { useStoredWidth } from '@/workspace/use-stored-width'
import { useFlowBuilderStore } from '../builder/flow-store'
import { FlowAiBuilderPanel } from '../ai-builder/flow-ai-builder-panel'

const OPEN_KEY = 'flow-builder-ai-panel-open'
const MIN_WIDTH = 280
const MAX_WIDTH = 560
/** Between the panel and the edges of the canvas. */
const GAP = 12
/** With less beside it, the panel lies over the canvas, and only once somebody has asked for it. */
const LEAST_CANVAS_WIDTH = 340

/** Whoever has closed it writes in no other field of the page unasked. */
export const isAiPanelClosed = (): boolean => readStored('localStorage', OPEN_KEY) === '0'

const isUnbuilt = (): boolean => useFlowBuilderStore.getState().graph.nodes.length <= 1

/** The panel over the left side of the canvas: where it is, and how much of the canvas it leaves. */
export function useAiPanel() {
  // Whoever has never opened or closed it sees it beside a flow that is yet to be built; a built one has the room.
  const [isOpen, setOpen] = useState(
    () => (readStored('localStorage', OPEN_KEY) ?? (isUnbuilt() ? '1' : '0')) === '1',
  )
  // It stays when it is closed: the agent goes on, and its lock with it.
  const [wasOpened, setWasOpened] = useState(isOpen)
  const [mayCover, setMayCover] = useState(false)
  const [timesCalled, setTimesCalled] = useState(0)
  const resize = useStoredWidth({
    storageKey: 'flow-builder-ai-panel-width',
    min: MIN_WIDTH,
    max: MAX_WIDTH,
    usual: 320,
    edge: 'right',
  })
  const [roomWidth, setRoomWidth] = useState(Infinity)
  const roomRef = useCallback((room: HTMLElement | null) => {
    if (!room) return undefined
    const measure = () => setRoomWidth(room.clientWidth)
    measure()
    const observer = new ResizeObserver(measure)
    observer.observe(room)
    return () => observer.disconnect()
  }, [])
  const covered = resize.width + 2 * GAP
  const hasRoom = roomWidth - covered >= LEAST_CANVAS_WIDTH
  const isShown = isOpen && (hasRoom || mayCover)
  const change = (next: boolean) => {
    setOpen(next)
    setMayCover(next && !hasRoom)
    if (next) {
      setWasOpened(true)
      setTimesCalled((times) => times + 1)
    }
    writeStored('localStorage', OPEN_KEY, next ? '1' : '0')
  }
  return {
    isOpen: isShown,
    wasOpened,
    /** How often the user has opened it. */
    timesCalled,
    resize,
    /** For the element that holds the canvas and the panel. */
    roomRef,
    inset: isShown && hasRoom ? covered : 0,
    toggle: () => change(!isShown),
    close: () => change(false),
  }
}

interface AiPanelPlaceProps {
  flowId: string
  panel: ReturnType<typeof useAiPanel>
}

export function AiPanelPlace({ flowId, panel }: AiPanelPlaceProps) {
  const { isOpen, wasOpened, timesCalled, resize, close } = panel
  const place = useRef<HTMLDivElement>(null)
  // Whoever calls for it writes in it. At the first time its field is still to come, and takes the focus by itself.
  useEffect(() => {
    if (timesCalled > 0) place.current?.querySelector<HTMLElement>('[role=textbox]')?.focus()
  }, [timesCalled])
  if (!wasOpened) return null
  return (
    <div
      ref={place}
      hidden={!isOpen}
      style={{ width: resize.width, inset: `${GAP}px auto ${GAP}px ${GAP}px` }}
      className="absolute z-10 max-w-[calc(100%-1.5rem)]"
    >
      <FlowAiBuilderPanel flowId={flowId} isCalled={timesCalled > 0} onClose={close} />
      <PanelResizeRail {...resize} side="right" name="AI panel" title="Drag to resize AI panel" />
    </div>
  )
}
