/** What part of a flow the canvas shows. */
import {
  getNodesBounds,
  getViewportForBounds,
  Position,
  useReactFlow,
  useStore,
  useStoreApi,
  type Viewport,
} from '@xyflow/react'
import { useCallback, useLayoutEffect, useRef } from 'react'
import { useFlowBuilderStore } from '../builder/flow-store'
import { isBranchStubOf, type LayoutDirection } from './canvas-sizes'

/** At each side. */
const MARGIN = { x: 32, y: 64 }
const EASE_MS = 200
const SETTLE_MS = 50
/** Cards can be read with ease. */
const READABLE_ZOOM = 0.9
/** What stands behind a last step, for adding another. */
const HANDLE_ROOM = 76

/** The whole flow where it can be read; else its beginning. `overlayInset` is covered at the left. Gives what it shows. */
export function useFitFlowView(overlayInset: number) {
  const store = useStoreApi()
  const { setViewport } = useReactFlow()
  return useCallback(
    (duration = EASE_MS, leastZoom = 0) => {
      const { nodes, width, height, minZoom } = store.getState()
      const start = nodes.find(({ type }) => type === 'triggerNode') ?? nodes[0]
      if (!start) return undefined
      const runsAcross = start.handles?.[0]?.position === Position.Left
      const bounds = getNodesBounds(nodes)
      const across = bounds.width + (runsAcross ? HANDLE_ROOM : 0)
      const down = bounds.height + (runsAcross ? 0 : HANDLE_ROOM)
      const room = width - overlayInset
      const { x, y, zoom } = getViewportForBounds(
        { ...bounds, width: across, height: down },
        room,
        height,
        Math.max(minZoom, leastZoom),
        1,
        { x: `${MARGIN.x}px`, y: `${MARGIN.y}px` },
      )
      const left = start.position.x * zoom
      const top = start.position.y * zoom
      const beginning = runsAcross
        ? { x: MARGIN.x - left, y: height / 2 - top - ((start.height ?? 0) * zoom) / 2 }
        : { x: room / 2 - left - ((start.width ?? 0) * zoom) / 2, y: MARGIN.y - top }
      const shown = {
        zoom,
        x: overlayInset + (across * zoom > room - 2 * MARGIN.x ? beginning.x : x),
        y: down * zoom > height - 2 * MARGIN.y ? beginning.y : y,
      }
      void setViewport(shown, { duration })
      return shown
    },
    [overlayInset, setViewport, store],
  )
}

interface FitViewOnLayoutChangeProps {
  layoutDir: LayoutDirection
  overlayInset: number
}

const isSameView = (one: Viewport, other: Viewport): boolean =>
  Math.abs(one.x - other.x) + Math.abs(one.y - other.y) < 1 && Math.abs(one.zoom - other.zoom) < 0.001

/** Shows the flow anew when it begins to run another way or an agent has changed it, and as long as nobody has moved it, when its room changes. */
export function FitViewOnLayoutChange({ layoutDir, overlayInset }: FitViewOnLayoutChangeProps) {
  const fit = useFitFlowView(overlayInset)
  const { getViewport } = useReactFlow()
  const flowId = useFlowBuilderStore((state) => state.flowId)
  const agentEdits = useFlowBuilderStore((state) => state.past.length)
  const fitted = useRef<{
    flowId: string | null
    agentEdits: number
    direction: LayoutDirection
    view: Viewport | undefined
  }>(undefined)
  /** Empty until it is known, and there is something to show. */
  const room = useStore(({ nodes, width, height }) =>
    nodes.length > 0 && width > 0 && height > 0 ? `${width} ${height}` : '',
  )
  useLayoutEffect(() => {
    if (!room) return undefined
    const last = fitted.current?.flowId === flowId ? fitted.current : undefined
    const isTurned = last?.direction !== layoutDir || last.agentEdits !== agentEdits
    if (!isTurned && last.view && !isSameView(last.view, getViewport())) return undefined
    const show = (duration: number) => {
      fitted.current = { flowId, agentEdits, direction: layoutDir, view: fit(duration, READABLE_ZOOM) }
    }
    if (!fitted.current) show(0)
    // The canvas has the cards of another flow or layout a little later.
    const timer = setTimeout(() => show(last && isTurned ? EASE_MS : 0), SETTLE_MS)
    return () => clearTimeout(timer)
  }, [room, flowId, agentEdits, layoutDir, fit, getViewport])
  return null
}

/** Moves the canvas as little as it takes to have a card in view, with the button behind it and its empty branches. */
export function useRevealNode(overlayInset: number) {
  const store = useStoreApi()
  const { getViewport, setViewport } = useReactFlow()
  return useCallback(
    (id: string) => {
      const { nodeLookup, width, height } = store.getState()
      if (!nodeLookup.has(id)) return
      const { x, y, zoom } = getViewport()
      const ids = [id, ...[...nodeLookup.keys()].filter((one) => isBranchStubOf(id, one))]
      const { x: left, y: top, width: across, height: down } = getNodesBounds(ids, { nodeLookup })
      const shift = (start: number, size: number, from: number, to: number) =>
        Math.max(from - start, 0) || Math.min(to - (start + size), 0)
      const room = 96
      const moveAcross = shift(
        left * zoom + x,
        (across + room) * zoom,
        MARGIN.x + overlayInset,
        width - MARGIN.x,
      )
      const moveDown = shift(top * zoom + y, (down + room / 2) * zoom, MARGIN.y, height - MARGIN.y)
      if (moveAcross || moveDown)
        void setViewport({ x: x + moveAcross, y: y + moveDown, zoom }, { duration: EASE_MS })
    },
    [getViewport, overlayInset, setViewport, store],
  )
}
