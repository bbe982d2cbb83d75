/**
 * Where each step stands. A flow is read like a tree: what only one branch leads to keeps within the band of that
 * branch, and what several branches lead to stands behind them all, on the axis of the step where they parted. So no
 * two cards overlap, the first step never moves, and a new one only makes room for itself.
 *
 * Distances run along the flow ("ahead") and across it ("aside"), whatever the direction of the layout.
 */
import { BRANCH_DISTANCE, JOIN_DISTANCE } from './canvas-sizes'

export interface ItemToPlace {
  id: string
  /** Its size along the flow and across it. */
  ahead: number
  aside: number
  /** The step sends its ways apart, each to a band of its own. */
  isBranching?: boolean
  /** What shows where its branches meet, when they don't come together by themselves. */
  joinEnd?: { id: string; ahead: number }
}

interface WayToPlace {
  from: string
  to: string
  /** The flow doesn't go on where this way ends: it is gone again and again. */
  isRepeated?: boolean
}

export interface Spacing {
  /** From one step to the next. */
  between: number
  /** From the middle of one branch to that of its neighbour, at least. */
  branches: number
}

/** The middle of a card. */
export interface Place {
  ahead: number
  aside: number
}

interface Placement<Way> {
  places: Map<string, Place>
  /** How far aside a way passes the steps that it leaves out. */
  lanes: Map<Way, number>
  /** The other ways that lead to where several come together. */
  meeting: Set<Way>
  /** What the join end of a step ends, by the step: last steps, and the join ends of routers further in. */
  joins: Map<string, string[]>
}

const MARGIN = 40
/** Half of the room beside a way that leaves steps out. */
const LINE = { before: 18, after: 18 }

interface Step<Way> extends ItemToPlace {
  order: number
  next: Way[]
  /** How many ways lead here, without those that lead back. */
  incoming: number
  /** The last step that every way here comes by. */
  parent: Step<Way> | undefined
  /** From the middle of its parent. */
  offset: Place
  /** The steps that can only be reached by this one, and nothing nearer. */
  within: Step<Way>[]
  lanes: [Way, number][]
  /** What its join end ends, and how far ahead that stands. */
  joined?: { ends: string[]; ahead: number }
  /** How far all that is within it reaches, from its middle. */
  reach: { ahead: number; before: number; after: number }
  /** Where the flow could go on. */
  ends: string[]
}

/** Each step before those that follow it, as far as no way leads back. */
function inOrder<Way extends WayToPlace>(steps: Map<string, Step<Way>>, starts: Iterable<Step<Way>>) {
  const ordered: Step<Way>[] = []
  const seen = new Set<Step<Way>>()
  for (const start of starts) {
    if (seen.has(start)) continue
    seen.add(start)
    const left: Step<Way>[] = []
    const open = [{ step: start, ahead: [...start.next] }]
    while (open.length > 0) {
      const { step, ahead } = open.at(-1)!
      const way = ahead.pop()
      if (!way) {
        left.push(step)
        open.pop()
        continue
      }
      const next = steps.get(way.to)!
      if (!seen.has(next)) open.push({ step: next, ahead: [...next.next] })
      seen.add(next)
    }
    ordered.push(...left.toReversed())
  }
  for (const [order, step] of ordered.entries()) step.order = order
  return ordered
}

function commonParent<Way>(one: Step<Way> | undefined, other: Step<Way>): Step<Way> | undefined {
  let a = one
  let b: Step<Way> | undefined = other
  while (a && b && a !== b) {
    if (a.order > b.order) a = a.parent
    else b = b.parent
  }
  return a && b
}

/** Lays out what is within a step, when all of that is laid out in itself. */
function arrange<Way extends WayToPlace>(
  step: Step<Way>,
  steps: Map<string, Step<Way>>,
  { between, branches }: Spacing,
): void {
  const forward = step.next.filter(({ to }) => steps.get(to)!.order > step.order)
  const headOf = (way: Way) => {
    const next = steps.get(way.to)!
    return next.incoming === 1 ? next : undefined
  }
  const heads = forward.flatMap((way) => headOf(way) ?? [])
  const middle = step.ahead / 2 + (step.isBranching ? BRANCH_DISTANCE : between)
  const headAhead = middle + Math.max(0, ...heads.map(({ ahead }) => ahead)) / 2
  const least = step.isBranching ? Math.max(branches, ...heads.map(({ aside }) => aside + MARGIN)) : 0

  const asides: number[] = []
  let previous: Pick<Step<Way>['reach'], 'before' | 'after'> | undefined
  for (const way of forward) {
    const band = headOf(way)?.reach ?? LINE
    const from = asides.at(-1) ?? 0
    asides.push(previous ? from + Math.max(least, previous.after + band.before + MARGIN) : from)
    previous = band
  }
  const centre = (asides.at(-1) ?? 0) / 2

  const reach = {
    ahead: forward.length > 1 ? middle : step.ahead / 2,
    before: step.aside / 2,
    after: step.aside / 2,
  }
  const hold = (inner: Step<Way>, offset: Place) => {
    inner.offset = offset
    reach.ahead = Math.max(reach.ahead, offset.ahead + inner.reach.ahead)
    reach.before = Math.max(reach.before, inner.reach.before - offset.aside)
    reach.after = Math.max(reach.after, inner.reach.after + offset.aside)
  }
  const ends: string[][] = []
  for (const [place, way] of forward.entries()) {
    const head = headOf(way)
    const aside = asides[place]! - centre
    if (head) {
      hold(head, { ahead: headAhead, aside })
      if (!way.isRepeated) ends.push(head.ends)
    } else if (forward.length > 1) {
      step.lanes.push([way, aside])
      reach.before = Math.max(reach.before, LINE.before - aside)
      reach.after = Math.max(reach.after, LINE.after + aside)
    }
  }
  for (const inner of step.within) {
    if (inner.incoming === 1) continue
    hold(inner, { ahead: reach.ahead + between + inner.ahead / 2, aside: 0 })
    ends.push(inner.ends)
  }

  step.ends = step.next.length === 0 ? [step.id] : ends.length === 1 ? ends[0]! : ends.flat()
  if (step.joinEnd && step.ends.length > 1) {
    const { id, ahead } = step.joinEnd
    step.joined = { ends: step.ends, ahead: reach.ahead + JOIN_DISTANCE + ahead / 2 }
    step.ends = [id]
    reach.ahead = step.joined.ahead + ahead / 2
  }
  step.reach = reach
}

/** The ways lead between the given items, none of them to itself. */
export function placeSteps<Way extends WayToPlace>(
  items: readonly ItemToPlace[],
  ways: readonly Way[],
  spacing: Spacing,
): Placement<Way> {
  const steps = new Map(
    items.map((item): [string, Step<Way>] => [
      item.id,
      {
        ...item,
        order: 0,
        next: [],
        incoming: 0,
        parent: undefined,
        offset: { ahead: 0, aside: 0 },
        within: [],
        lanes: [],
        reach: { ahead: 0, before: 0, after: 0 },
        ends: [],
      },
    ]),
  )
  const reached = new Set(ways.map(({ to }) => to))
  for (const way of ways) steps.get(way.from)!.next.push(way)

  const all = [...steps.values()]
  const ordered = inOrder(steps, [...all.filter(({ id }) => !reached.has(id)), ...all])
  for (const step of ordered) {
    for (const { to } of step.next) {
      const next = steps.get(to)!
      if (next.order <= step.order) continue
      next.parent = next.incoming === 0 ? step : commonParent(next.parent, step)
      next.incoming += 1
    }
  }
  for (const step of ordered) step.parent?.within.push(step)
  for (const step of ordered.toReversed()) arrange(step, steps, spacing)

  const placement: Placement<Way> = {
    places: new Map(),
    lanes: new Map(),
    meeting: new Set(),
    joins: new Map(),
  }
  let below: number | undefined
  for (const step of ordered) {
    const from = step.parent && placement.places.get(step.parent.id)!
    const place = from
      ? { ahead: from.ahead + step.offset.ahead, aside: from.aside + step.offset.aside }
      : { ahead: 0, aside: below === undefined ? 0 : below + MARGIN + step.reach.before }
    if (!from) below = place.aside + step.reach.after
    placement.places.set(step.id, place)
    for (const [way, aside] of step.lanes) placement.lanes.set(way, place.aside + aside)
    if (step.joinEnd && step.joined) {
      const { ahead, ends } = step.joined
      placement.places.set(step.joinEnd.id, { ahead: place.ahead + ahead, aside: place.aside })
      placement.joins.set(step.id, ends)
    }
  }
  for (const way of ways) {
    if (steps.get(way.to)!.incoming > 1 && !placement.lanes.has(way)) placement.meeting.add(way)
  }
  return placement
}
