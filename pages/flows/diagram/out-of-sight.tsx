import { type ReactFlowState, useReactFlow, useStore, useStoreApi } from '@xyflow/react'
import { ArrowDown, ArrowLeft, ArrowRight, ArrowUp } from 'lucide-react'
import { countText } from '@/core/count-text'
import { Button } from '@/ui/button'
import { isBranchStub, isJoinEnd } from './canvas-sizes'
import { type Covered, EASE_MS, MARGIN } from './fit-view'

const SIDES = [
  { axis: 'x', isAhead: true, icon: <ArrowRight /> },
  { axis: 'y', isAhead: true, icon: <ArrowDown /> },
  { axis: 'x', isAhead: false, icon: <ArrowLeft /> },
  { axis: 'y', isAhead: false, icon: <ArrowUp /> },
] as const
type Axis = (typeof SIDES)[number]['axis']

/** From where to where, in pixels of the canvas. */
type Span = readonly [start: number, end: number]

/** What can be seen of the canvas, and where its steps lie. */
function lookAt({ nodes, width, height, transform: [x, y, zoom] }: ReactFlowState, covered: Covered) {
  const span = (start: number, size = 0): Span => [start, start + size * zoom]
  const room: Record<Axis, Span> = { x: [covered.left, width - covered.right], y: [0, height] }
  const steps = nodes
    .filter(({ id }) => !isBranchStub(id) && !isJoinEnd(id))
    .map(({ position, width, height }): Record<Axis, Span> => ({
      x: span(position.x * zoom + x, width),
      y: span(position.y * zoom + y, height),
    }))
  return { room, steps }
}

/** Those of which less than a half can be seen there. */
function beyond(state: ReactFlowState, covered: Covered, { axis, isAhead }: (typeof SIDES)[number]): Span[] {
  const { room, steps } = lookAt(state, covered)
  const [from, to] = room[axis]
  return steps
    .map((step) => step[axis])
    .filter(([start, end]) => (isAhead ? (start + end) / 2 > to : (start + end) / 2 < from))
}

/** The way to the steps that lie beyond an edge: says how many, and brings as many into view as there is room for. */
export function OutOfSight({ covered }: { covered: Covered }) {
  const store = useStoreApi()
  const { getViewport, setViewport } = useReactFlow()
  const counts = useStore((state) => SIDES.map((side) => beyond(state, covered, side).length).join())
    .split(',')
    .map(Number)
  const most = Math.max(...counts)
  if (most === 0) return null
  const side = SIDES[counts.indexOf(most)]!
  const go = () => {
    const state = store.getState()
    const { axis, isAhead } = side
    const hidden = beyond(state, covered, side)
    const [from, to] = lookAt(state, covered).room[axis]
    const first = Math.min(...hidden.map(([start]) => start))
    const last = Math.max(...hidden.map(([, end]) => end))
    // No further than to the end of the flow.
    const move = isAhead
      ? Math.max(from + MARGIN.x - first, to - MARGIN.x - last)
      : Math.min(to - MARGIN.x - last, from + MARGIN.x - first)
    const view = getViewport()
    void setViewport({ ...view, [axis]: view[axis] + move }, { duration: EASE_MS })
  }
  return (
    <Button size="sm" onClick={go} className="mx-3 bg-surface-raised shadow-raised">
      {countText(most, 'more step')}
      {side.icon}
    </Button>
  )
}
