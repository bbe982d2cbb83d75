/** Edges that turn at right angles, with round corners: apart to the branches of a step, and together behind them. */
import { EDGE_RADIUS, EDGE_STEM, type LayoutDirection } from './canvas-sizes'

export interface Point {
  x: number
  y: number
}

interface EdgePath {
  /** SVG path data. */
  path: string
  /** Where the edge's label and buttons stand. */
  label: Point
}

const distance = (a: Point, b: Point): number => Math.hypot(b.x - a.x, b.y - a.y)
const isSamePlace = (a: Point, b: Point): boolean => Math.abs(a.x - b.x) < 0.5 && Math.abs(a.y - b.y) < 0.5

/** `length` pixels from one point on the way to another. */
function onTheWay(from: Point, to: Point, length: number): Point {
  const whole = distance(from, to)
  return { x: from.x + ((to.x - from.x) * length) / whole, y: from.y + ((to.y - from.y) * length) / whole }
}

const at = ({ x, y }: Point): string => `${x},${y}`

function corner(from: Point, bend: Point, to: Point): string {
  const [before, after] = [distance(from, bend), distance(bend, to)]
  const radius = Math.min(EDGE_RADIUS, before / 2, after / 2)
  const isStraight = Math.abs(distance(from, to) - before - after) < 0.01
  if (isStraight || radius < 1) return `L ${at(bend)}`
  return `L ${at(onTheWay(bend, from, radius))} Q ${at(bend)} ${at(onTheWay(bend, to, radius))}`
}

/** From the first point to the last, around those between them. */
function roundedPath(points: readonly Point[]): string {
  const way = points.filter((point, place) => place === 0 || !isSamePlace(point, points[place - 1]!))
  const bends = way.slice(1, -1).map((bend, place) => corner(way[place]!, bend, way[place + 2]!))
  return [`M ${at(way[0]!)}`, ...bends, `L ${at(points.at(-1)!)}`].join(' ')
}

/** Turns a point of one direction into one of the other, and back. */
const turned = (point: Point, direction: LayoutDirection): Point =>
  direction === 'LR' ? point : { x: point.y, y: point.x }

interface Way {
  /** Between the two ends. */
  bends: Point[]
  label: Point
}

/** `plan` draws an edge of a flow that runs across. */
function edgePath(
  source: Point,
  target: Point,
  direction: LayoutDirection,
  plan: (from: Point, to: Point) => Way,
): EdgePath {
  const [from, to] = [turned(source, direction), turned(target, direction)]
  const { bends, label } = plan(from, to)
  return {
    path: roundedPath([from, ...bends, to].map((point) => turned(point, direction))),
    label: turned(label, direction),
  }
}

const SHORTEST_LABEL_WAY = 20
const LABEL_SHARE = 0.35

/** Near the beginning of a straight way. */
const labelBetween = (start: number, end: number): number =>
  start + Math.max(SHORTEST_LABEL_WAY, LABEL_SHARE * (end - start))

/** Leaves the step straight, goes to the height of the branch, and on to its first step. */
export const fanPath = (source: Point, target: Point, direction: LayoutDirection): EdgePath =>
  edgePath(source, target, direction, (from, to) => {
    const x = from.x + EDGE_STEM
    return {
      bends: [from, to].map(({ y }) => ({ x, y })),
      label: { x: labelBetween(x, to.x), y: to.y },
    }
  })

/** Stays at its own height until all come together. */
export const joinPath = (source: Point, target: Point, direction: LayoutDirection): EdgePath =>
  edgePath(source, target, direction, (from, to) => {
    const x = to.x - EDGE_STEM
    return { bends: [from, to].map(({ y }) => ({ x, y })), label: { x: (from.x + x) / 2, y: from.y } }
  })

/** The way of a branch without steps: past those of the other branches, at its own height. */
export const lanePath = (source: Point, target: Point, lane: number, direction: LayoutDirection): EdgePath =>
  edgePath(source, target, direction, (from, to) => {
    const [out, back] = [from.x + EDGE_STEM, to.x - EDGE_STEM]
    return {
      bends: [
        { x: out, y: from.y },
        { x: out, y: lane },
        { x: back, y: lane },
        { x: back, y: to.y },
      ],
      label: { x: labelBetween(out, back), y: lane },
    }
  })
