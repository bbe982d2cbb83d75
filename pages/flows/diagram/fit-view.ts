/** What part of a flow the canvas shows. */
import {
  getNodesBounds,
  getViewportForBounds,
  type Node,
  Position,
  useReactFlow,
  useStore,
  useStoreApi,
  type Viewport,
} from '@xyflow/react'
import { useCallback, useLayoutEffect, useRef } from 'react'
import { useFlowBuilderStore } from '../builder/flow-store'
import { isBranchStubOf, type LayoutDirection } from './canvas-sizes'

const MARGIN = { top: 64, bottom: 64, left: 32, right: 32 }
const EASE_MS = 200
const SETTLE_MS = 50
/** Cards can be read. */
const READABLE_ZOOM = 0.5
/** What stands behind a last step, for adding another. */
const HANDLE_ROOM = 76

/** The whole flow where it can be read; else its beginning. `overlayInset` is covered at the left. Gives what it shows. */
export function useFitFlowView(overlayInset: number) {
  const store = useStoreApi()
  const { setViewport } = useReactFlow()
  return useCallback(
    (duration = EASE_MS, leastZoom = 0) => {
      const { nodes, width, height, minZoom } = store.getState()
      const visible = nodes.filter(({ hidden }) => !hidden)
      if (visible.length === 0) return undefined
      const { x, y, width: across, height: down } = getNodesBounds(visible)
      const runsAcross = visible[0]!.handles?.[0]?.position === Position.Left
      const bounds = {
        x,
        y,
        width: across + (runsAcross ? HANDLE_ROOM : 0),
        height: down + (runsAcross ? 0 : HANDLE_ROOM),
      }
      const padding = {
        top: `${MARGIN.top}px`,
        bottom: `${MARGIN.bottom}px`,
        left: `${MARGIN.left}px`,
        right: `${MARGIN.right}px`,
      } as const
      const view = getViewportForBounds(
        bounds,
        width - overlayInset,
        height,
        Math.max(minZoom, leastZoom),
        1,
        padding,
      )
      const start = visible.find(({ type }) => type === 'triggerNode') ?? visible[0]!
      const middle = (from: number, size: number | undefined, room: number) =>
        room / 2 - (from + (size ?? 0) / 2) * view.zoom
      const isCut = bounds.width * view.zoom > width - overlayInset - MARGIN.left - MARGIN.right
      const isCutBelow = bounds.height * view.zoom > height - MARGIN.top - MARGIN.bottom
      const shown = {
        zoom: view.zoom,
        x:
          overlayInset +
          (!isCut
            ? view.x
            : runsAcross
              ? MARGIN.left - start.position.x * view.zoom
              : middle(start.position.x, start.width, width - overlayInset)),
        y: !isCutBelow
          ? view.y
          : runsAcross
            ? middle(start.position.y, start.height, height)
            : MARGIN.top - start.position.y * view.zoom,
      }
      void setViewport(shown, { duration })
      return shown
    },
    [overlayInset, setViewport, store],
  )
}

const hasSize = ({ hidden, measured, width }: Node): boolean => Boolean(hidden || measured?.width || width)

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
  const isMeasured = useStore(({ nodes }) => nodes.length > 0 && nodes.every(hasSize))
  /** Empty until it is known. */
  const room = useStore(({ width, height }) => (width > 0 && height > 0 ? `${width} ${height}` : ''))
  useLayoutEffect(() => {
    if (!isMeasured || !room) return undefined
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
  }, [isMeasured, room, flowId, agentEdits, layoutDir, fit, getViewport])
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
        MARGIN.left + overlayInset,
        width - MARGIN.right,
      )
      const moveDown = shift(top * zoom + y, (down + room / 2) * zoom, MARGIN.top, height - MARGIN.bottom)
      if (moveAcross || moveDown)
        void setViewport({ x: x + moveAcross, y: y + moveDown, zoom }, { duration: EASE_MS })
    },
    [getViewport, overlayInset, setViewport, store],
  )
}
