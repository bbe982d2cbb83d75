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
import { useLatest } from '@/core/use-latest'
import { useFlowBuilderStore } from '../builder/flow-store'
import { isBranchStubOf, type LayoutDirection } from './canvas-sizes'

/** At each side. */
export const MARGIN = { x: 32, y: 64 }
/** Between a card that has come into view and what covers the rest. */
const EDGE = 16
export const EASE_MS = 200
const SETTLE_MS = 50
/** Cards can be read with ease. */
const READABLE_ZOOM = 0.9
/** They still can, which is worth it for seeing all of them. */
const LEAST_ZOOM = 0.8
/** What stands behind a last step, for adding another. */
const HANDLE_ROOM = 76

/** How much of the canvas panels lie over. */
export interface Covered {
  left: number
  right: number
}

/** The whole flow where it can be read; else its beginning. Gives what it shows. */
export function useFitFlowView({ left: coveredLeft, right }: Covered) {
  const store = useStoreApi()
  const { setViewport } = useReactFlow()
  // What comes and goes with a chosen step moves nothing by itself.
  const getCoveredRight = useLatest(right)
  return useCallback(
    (duration = EASE_MS, leastZoom = 0) => {
      const { nodes, width, height, minZoom } = store.getState()
      const start = nodes.find(({ type }) => type === 'triggerNode') ?? nodes[0]
      if (!start) return undefined
      const runsAcross = start.handles?.[0]?.position === Position.Left
      const bounds = getNodesBounds(nodes)
      const across = bounds.width + (runsAcross ? HANDLE_ROOM : 0)
      const down = bounds.height + (runsAcross ? 0 : HANDLE_ROOM)
      const room = width - coveredLeft - getCoveredRight()
      const viewAt = (least: number, most: number) =>
        getViewportForBounds({ ...bounds, width: across, height: down }, room, height, least, most, {
          x: `${MARGIN.x}px`,
          y: `${MARGIN.y}px`,
        })
      const whole = viewAt(minZoom, 1)
      const { x, y, zoom } = whole.zoom < leastZoom ? viewAt(READABLE_ZOOM, READABLE_ZOOM) : whole
      const left = start.position.x * zoom
      const top = start.position.y * zoom
      const beginning = runsAcross
        ? { x: MARGIN.x - left, y: height / 2 - top - ((start.height ?? 0) * zoom) / 2 }
        : { x: room / 2 - left - ((start.width ?? 0) * zoom) / 2, y: MARGIN.y - top }
      const shown = {
        zoom,
        x: coveredLeft + (across * zoom > room - 2 * MARGIN.x ? beginning.x : x),
        y: down * zoom > height - 2 * MARGIN.y ? beginning.y : y,
      }
      void setViewport(shown, { duration })
      return shown
    },
    [coveredLeft, getCoveredRight, setViewport, store],
  )
}

/** What the canvas shows of itself. As long as it does, nobody has moved it. */
export class OwnView {
  private view: Viewport | undefined
  private arrival = 0

  take(view: Viewport | undefined, duration: number): void {
    this.view = view
    this.arrival = performance.now() + duration
  }

  /** Where the canvas will be in a moment, if it is on its way. */
  ahead(now: Viewport): Viewport {
    return this.view && performance.now() < this.arrival ? this.view : now
  }

  /** Also before there is any. */
  isShown(now: Viewport): boolean {
    const { view } = this
    const { x, y, zoom } = this.ahead(now)
    return !view || (Math.abs(view.x - x) + Math.abs(view.y - y) < 1 && Math.abs(view.zoom - zoom) < 0.001)
  }
}

/** Whoever goes from card to card must not lose sight of theirs. */
const isKeyboardOnStep = (): boolean => document.querySelector('[data-step]:focus-visible') !== null

interface FitViewOnLayoutChangeProps {
  layoutDir: LayoutDirection
  covered: Covered
  ownView: OwnView
}

/**
 * Shows the flow anew when it begins to run another way or an agent has changed it, and as long as nobody has moved it,
 * when its room changes. Beside the panel at the right, and behind the steps that are offered, it stays where it is, and
 * comes back when those close.
 */
export function FitViewOnLayoutChange({ layoutDir, covered, ownView }: FitViewOnLayoutChangeProps) {
  const fit = useFitFlowView(covered)
  const { getViewport } = useReactFlow()
  const flowId = useFlowBuilderStore((state) => state.flowId)
  const agentEdits = useFlowBuilderStore((state) => state.past.length)
  // Whoever looks at a step, or for one to add, goes on where they are.
  const isAtWork = useFlowBuilderStore((state) => state.picker !== null) || covered.right > 0
  const fitted = useRef<{
    flowId: string | null
    agentEdits: number
    direction: LayoutDirection
    room: string
  }>(undefined)
  /** Empty until it is known, and there is something to show. */
  const room = useStore(({ nodes, width, height }) =>
    nodes.length > 0 && width > 0 && height > 0 ? `${width} ${height}` : '',
  )
  useLayoutEffect(() => {
    if (!room) return undefined
    const last = fitted.current?.flowId === flowId ? fitted.current : undefined
    const isTurned = last?.direction !== layoutDir || last.agentEdits !== agentEdits
    const isInUse = isAtWork || isKeyboardOnStep() || !ownView.isShown(getViewport())
    if (!isTurned && isInUse) return undefined
    const show = (duration: number) => {
      fitted.current = { flowId, agentEdits, direction: layoutDir, room }
      ownView.take(fit(duration, LEAST_ZOOM), duration)
    }
    if (!fitted.current) show(0)
    // The canvas has the cards of another flow or layout a little later.
    const timer = setTimeout(() => show(last?.room === room ? EASE_MS : 0), SETTLE_MS)
    return () => clearTimeout(timer)
  }, [room, flowId, agentEdits, layoutDir, isAtWork, fit, getViewport, ownView])
  return null
}

/**
 * Moves the canvas as little as it takes to have a card in view; not at all where it is. `withNext`: so that one can go
 * on behind it, and on its empty branches.
 */
export function useRevealNode({ left: coveredLeft, right: coveredRight }: Covered, ownView: OwnView) {
  const store = useStoreApi()
  const { getViewport, setViewport } = useReactFlow()
  return useCallback(
    (id: string, withNext = false) => {
      const { nodeLookup, width, height } = store.getState()
      if (!nodeLookup.has(id)) return
      const now = getViewport()
      const { x, y, zoom } = ownView.ahead(now)
      const ids = [id, ...(withNext ? [...nodeLookup.keys()].filter((one) => isBranchStubOf(id, one)) : [])]
      const { x: left, y: top, width: across, height: down } = getNodesBounds(ids, { nodeLookup })
      const shift = (start: number, size: number, from: number, to: number) =>
        Math.max(from - start, 0) || Math.min(to - (start + size), 0)
      const room = withNext ? 96 : 0
      const moveAcross = shift(
        left * zoom + x,
        (across + room) * zoom,
        coveredLeft + EDGE,
        width - coveredRight - EDGE,
      )
      const moveDown = shift(top * zoom + y, (down + room / 2) * zoom, MARGIN.y, height - EDGE)
      if (!moveAcross && !moveDown) return
      const view = { x: x + moveAcross, y: y + moveDown, zoom }
      if (ownView.isShown(now)) ownView.take(view, EASE_MS)
      void setViewport(view, { duration: EASE_MS })
    },
    [getViewport, coveredLeft, coveredRight, ownView, setViewport, store],
  )
}
