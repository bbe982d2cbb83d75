/** The picture of a flow: where its steps stand, what their cards say, and how its edges run. */
import { type Edge, type Node, type NodeHandle, Position } from '@xyflow/react'
import type { FlowTriggerProvider } from '@/core/endpoints/flows'
import type { FlowEdge, FlowGraph, FlowNode, FlowTriggerConfig } from '@/core/flow-graph'
import { groupBy } from '@/core/group-by'
import { actionRefOf } from '../graph/read-graph'
import type { NodeRunStatus } from '../runs/node-run-status'
import {
  edgeDisplayLabel,
  flowNodeBranches,
  isBranchingNodeType,
  isTrigger,
  stepKind,
} from '../steps/step-kinds'
import type { PlaceNames } from '../steps/step-kind'
import { describeTrigger, integrationTriggerLabel, isDefaultTriggerName } from '../steps/trigger-kinds'
import {
  branchStubId,
  JOIN_END_SIZE,
  joinEndId,
  type LayoutDirection,
  NODE_HEIGHT,
  NODE_HEIGHT_WITH_RUN,
  NODE_WIDTH,
  STUB_SIZE,
} from './canvas-sizes'
import { templateInWords } from '../variables/variable-path'
import { type ItemToPlace, type Place, placeSteps } from './place-steps'

/** All that a card shows of its step. Which members there are depends on the kind of card. */
export interface NodeCardData extends Partial<NodeRunStatus> {
  [member: string]: unknown
  nodeId: string
  label: string
  /** The type of the step. */
  kind: string
  /** Something is missing before it can run. */
  invalid?: boolean
  /** Steps are added behind it where the branches meet. */
  suppressAppend?: boolean
  subtitle?: string
  triggerType?: string
  logoUrl?: string | undefined
}

export interface BranchStubData {
  [member: string]: unknown
  routerId: string
  branchLabel: string
  title: string
}

export interface JoinEndData {
  [member: string]: unknown
  routerId: string
}

export type CanvasNode = Node<NodeCardData> | Node<BranchStubData> | Node<JoinEndData>

interface EdgeData {
  [member: string]: unknown
  /** How it runs: apart to the branches of a step, or together behind them. */
  kind?: 'fan' | 'join'
  /** Where it passes the steps that it leaves out. */
  lane?: number
  /** From the middle of the card that it leads to up to the card's edge. */
  rise?: number
  /** The label that is stored; what people read of it is `label`. */
  storedLabel?: string | undefined
}

export type CanvasEdge = Edge<EdgeData>

export interface FlowProvider {
  label: string
  logoUrl?: string | undefined
}

export interface FlowPicture {
  nodes: CanvasNode[]
  edges: CanvasEdge[]
}

type Box = Pick<Node, 'position' | 'width' | 'height' | 'handles'>

/** All but what the cards say. */
interface Outline {
  boxes: ReadonlyMap<string, Box>
  /** Steps behind which a join end stands. */
  joined: ReadonlySet<string>
  extras: CanvasNode[]
  edges: CanvasEdge[]
}

type Statuses = ReadonlyMap<string, NodeRunStatus>

const heightOf = ({ status, responsePreview }: Partial<NodeRunStatus> = {}): number =>
  status === undefined || (status === 'success' && !responsePreview) ? NODE_HEIGHT : NODE_HEIGHT_WITH_RUN

interface Size {
  w: number
  h: number
}

function handlesOf({ w, h }: Size, direction: LayoutDirection): NodeHandle[] {
  const handle = (type: NodeHandle['type'], position: Position, x: number, y: number): NodeHandle => ({
    type,
    position,
    x,
    y,
    width: 0,
    height: 0,
  })
  return direction === 'LR'
    ? [handle('target', Position.Left, 0, h / 2), handle('source', Position.Right, w, h / 2)]
    : [handle('target', Position.Top, w / 2, 0), handle('source', Position.Bottom, w / 2, h)]
}

/** Where a card stands, and where edges meet it: nothing has to be measured before the flow can show. */
function boxOf({ ahead, aside }: Place, { w, h }: Size, direction: LayoutDirection): Box {
  const [cx, cy] = direction === 'LR' ? [ahead, aside] : [aside, ahead]
  const position = { x: cx - w / 2, y: cy - h / 2 }
  return { position, width: w, height: h, handles: handlesOf({ w, h }, direction) }
}

interface Way {
  from: string
  to: string
  isRepeated: boolean
  /** None for the way to a branch without a step. */
  edge?: CanvasEdge
}

const canvasEdge = ({ from, to, label }: FlowEdge, index: number): CanvasEdge => {
  const shown = edgeDisplayLabel(label)
  return {
    id: `e-${from}-${to}-${index}`,
    source: from,
    target: to,
    type: 'buttonEdge',
    ...(shown && { label: shown }),
    data: { storedLabel: label },
  }
}

const stillNode = <Data extends JoinEndData>(id: string, type: string, data: Data): Node<Data> => ({
  id,
  type,
  position: { x: 0, y: 0 },
  data,
  draggable: false,
  selectable: false,
  style: { pointerEvents: 'all' },
})

const linkTo = (id: string, source: string, target: string, kind: 'fan' | 'join'): CanvasEdge => ({
  id,
  source,
  target,
  type: 'buttonEdge',
  data: { kind },
})

/**
 * The ways out of a step that branches, in the order of its branches. Two branches of one name have the edges of that
 * name in turn. What leaves it by no branch of its own comes last.
 */
function branchWays(node: FlowNode, edges: readonly CanvasEdge[], stubs: Node<BranchStubData>[]): Way[] {
  const left = new Set(edges)
  const named = new Set<string>()
  const { repeats } = stepKind(node.type)
  const ways: Way[] = []
  for (const { label, title } of flowNodeBranches(node)) {
    const isRepeated = label === repeats
    const edge = [...left].find(({ data }) => data?.storedLabel === label)
    if (edge) {
      left.delete(edge)
      ways.push({ from: node.id, to: edge.target, isRepeated, edge })
    } else if (!named.has(label)) {
      const data = { routerId: node.id, branchLabel: label, title }
      const stub = stillNode(branchStubId(node.id, label), 'branchStub', data)
      stubs.push(stub)
      ways.push({ from: node.id, to: stub.id, isRepeated })
    }
    named.add(label)
  }
  for (const edge of left) ways.push({ from: node.id, to: edge.target, isRepeated: false, edge })
  return ways
}

const SPACING = {
  LR: { branches: 110, between: 72, betweenRuns: 88 },
  TB: { branches: 280, between: 64, betweenRuns: 80 },
}

function drawOutline(
  graph: FlowGraph,
  heights: number[],
  hasRuns: boolean,
  direction: LayoutDirection,
): Outline {
  const isAcross = direction === 'LR'
  const types = new Map(graph.nodes.map(({ id, type }) => [id, type]))
  const sizes = new Map(
    graph.nodes.map(({ id }, index): [string, Size] => [id, { w: NODE_WIDTH, h: heights[index]! }]),
  )
  const edges = graph.edges
    .map(canvasEdge)
    .filter(({ source, target }) => sizes.has(source) && sizes.has(target))
  const leaving = groupBy(
    edges.filter(({ source, target }) => source !== target),
    ({ source }) => source,
  )

  const stubs: Node<BranchStubData>[] = []
  const ways: Way[] = []
  const items: ItemToPlace[] = []
  const item = (id: string, { w, h }: Size): ItemToPlace =>
    isAcross ? { id, ahead: w, aside: h } : { id, ahead: h, aside: w }
  const joinAhead = isAcross ? JOIN_END_SIZE.w : JOIN_END_SIZE.h
  // The flow begins where its trigger stands, wherever that is in the list.
  for (const node of [...graph.nodes.filter(isTrigger), ...graph.nodes.filter((one) => !isTrigger(one))]) {
    const own = leaving.get(node.id) ?? []
    const isBranching = isBranchingNodeType(node.type)
    const joinEnd = { id: joinEndId(node.id), ahead: joinAhead }
    items.push({
      ...item(node.id, sizes.get(node.id)!),
      isBranching,
      // The branches of a step that repeats one never meet: one comes after the other.
      ...(isBranching && !stepKind(node.type).repeats && { joinEnd }),
    })
    if (isBranching) ways.push(...branchWays(node, own, stubs))
    else ways.push(...own.map((edge) => ({ from: node.id, to: edge.target, isRepeated: false, edge })))
  }
  items.push(...stubs.map(({ id }) => item(id, STUB_SIZE)))

  const { branches, between, betweenRuns } = SPACING[direction]
  const spacing = { branches, between: hasRuns ? betweenRuns : between }
  const { places, lanes, meeting, joins } = placeSteps(items, ways, spacing)
  const place = (node: CanvasNode, size: Size): CanvasNode => ({
    ...node,
    ...boxOf(places.get(node.id)!, size, direction),
  })
  const boxes = new Map(graph.nodes.map(({ id }) => [id, boxOf(places.get(id)!, sizes.get(id)!, direction)]))
  const runs = new Map(
    ways.map((way) => [
      way.edge,
      {
        ...(meeting.has(way) && { kind: 'join' as const }),
        ...(isBranchingNodeType(types.get(way.from)!) && {
          kind: 'fan' as const,
          rise: (sizes.get(way.to)?.h ?? 0) / 2,
        }),
        ...(lanes.has(way) && { lane: lanes.get(way)! }),
      },
    ]),
  )
  return {
    boxes,
    joined: new Set([...joins.values()].flat()),
    extras: [
      ...stubs.map((stub) => place(stub, STUB_SIZE)),
      ...[...joins.keys()].map((routerId) =>
        place(stillNode(joinEndId(routerId), 'joinEnd', { routerId }), JOIN_END_SIZE),
      ),
    ],
    edges: [
      ...edges.map((edge) => ({ ...edge, data: { ...edge.data, ...runs.get(edge) } })),
      ...stubs.map(({ id, data }) => linkTo(`e-stub-${id}`, data.routerId, id, 'fan')),
      ...[...joins].flatMap(([routerId, ends]) =>
        ends.map((end) => linkTo(`e-join-${routerId}-${end}`, end, joinEndId(routerId), 'join')),
      ),
    ],
  }
}

/** The drawing of the last graph with these edges: typing into a step's settings changes none of it. */
const drawn = new WeakMap<readonly FlowEdge[], { shape: string; outline: Outline }>()

function outlineOf(graph: FlowGraph, statuses: Statuses, direction: LayoutDirection): Outline {
  const heights = graph.nodes.map(({ id }) => heightOf(statuses.get(id)))
  const hasRuns = statuses.size > 0
  const shape = JSON.stringify([
    direction,
    hasRuns,
    graph.nodes.map((node, index) => [node.id, node.type, heights[index], flowNodeBranches(node)]),
  ])
  const last = drawn.get(graph.edges)
  if (last?.shape === shape) return last.outline
  const outline = drawOutline(graph, heights, hasRuns, direction)
  drawn.set(graph.edges, { shape, outline })
  return outline
}

/** What the cards say beside the steps' own settings. */
interface Surroundings {
  graph: FlowGraph
  providers: ReadonlyMap<string, FlowProvider>
  triggers: readonly FlowTriggerProvider[]
  places: PlaceNames
}

function triggerCard(node: FlowNode, config: FlowTriggerConfig, { providers, triggers }: Surroundings) {
  const { name } = node
  const { provider, name: event } = config.trigger_ref ?? {}
  const app = providers.get(provider ?? '')
  const { type, title, subtitle } = describeTrigger(config, {
    providerLabel: app?.label,
    eventLabel: integrationTriggerLabel(triggers, provider, event),
  })
  return {
    label: isDefaultTriggerName(name) ? title : name,
    triggerType: type,
    subtitle,
    logoUrl: app?.logoUrl,
  }
}

function cardOf(node: FlowNode, surroundings: Surroundings): Partial<NodeCardData> {
  const { card, name } = stepKind(node.type)
  if (card.kind === 'triggerNode') return triggerCard(node, node.config, surroundings)
  const { provider } = actionRefOf(node)
  if (card.kind !== 'actionNode') {
    const settings = card.subtitle?.(node.config, surroundings.places)
    return { subtitle: settings === undefined ? name : templateInWords(settings, surroundings.graph) }
  }
  const app = surroundings.providers.get(provider ?? '')
  return { subtitle: app?.label ?? provider, logoUrl: app?.logoUrl }
}

const CARDS_WITHOUT_CHECK = new Set(['triggerNode', 'aiNode'])

export function layoutFlowGraph(
  graph: FlowGraph,
  statuses: Statuses,
  direction: LayoutDirection,
  providers: ReadonlyMap<string, FlowProvider>,
  issues: ReadonlyMap<string, readonly string[]>,
  triggers: readonly FlowTriggerProvider[],
  places: PlaceNames = new Map(),
): FlowPicture {
  const { boxes, joined, extras, edges } = outlineOf(graph, statuses, direction)
  const surroundings = { graph, providers, triggers, places }
  const cards = graph.nodes.map((node): Node<NodeCardData> => {
    const { kind } = stepKind(node.type).card
    return {
      id: node.id,
      type: kind,
      ...boxes.get(node.id)!,
      data: {
        nodeId: node.id,
        kind: node.type,
        label: node.name,
        ...statuses.get(node.id),
        invalid: !CARDS_WITHOUT_CHECK.has(kind) && issues.has(node.id),
        suppressAppend: joined.has(node.id),
        ...cardOf(node, surroundings),
      },
    }
  })
  return { nodes: [...cards, ...extras], edges }
}
