/*
 * Checks the picture that layoutFlowGraph makes of a flow: which cards, stubs and join ends it
 * holds, how its edges are marked, and where the middles of the cards stand. Most cases draw a
 * small graph through one helper with empty surroundings and compare exact places, so they depend
 * on the card sizes and spacings. The last one grows flows from seeds instead and asks only that
 * no two cards overlap.
 */
import { describe, expect, it } from 'vitest'
import type { FlowEdge, FlowGraph, FlowNode } from '@/core/flow-graph'
import { emptyFlowGraph, openGraph } from '../builder/stored-graph'
import { graphOf, routerConfig, step } from '../graph/testing'
import type { NodeRunStatus } from '../runs/node-run-status'
import type { LayoutDirection } from './canvas-sizes'
import { type CanvasNode, layoutFlowGraph } from './layout-flow-graph'

/**
 * With never as its value type, one empty map fits statuses, providers and issues alike.
 */
const none = new Map<string, never>()

const draw = (
  graph: FlowGraph,
  direction: LayoutDirection = 'LR',
  statuses: ReadonlyMap<string, NodeRunStatus> = none,
) => layoutFlowGraph(graph, statuses, direction, none, none, [])

/**
 * A position is the top left corner, while the layout aligns middles, so cards of unlike height in
 * one row still compare as equal here.
 */
const middleOf = ({ position: { x, y }, width = 0, height = 0 }: CanvasNode) => [
  x + width / 2,
  y + height / 2,
]

/** The middles of all cards, by id. */
const placesOf = (...drawing: Parameters<typeof draw>) =>
  Object.fromEntries(draw(...drawing).nodes.map((node) => [node.id, middleOf(node)]))

const router = (id: string, ...names: string[]) => step(id, 'ROUTER', routerConfig(...names))

describe('a flow', () => {
  it('begins with its trigger alone', () => {
    const { nodes, edges } = draw(emptyFlowGraph())
    expect(nodes.map(({ type, data }) => [type, data.label])).toEqual([['triggerNode', 'Manual trigger']])
    expect(edges).toEqual([])
  })

  it('marks what is incomplete, beside what starts it and its agents', () => {
    const nodes = ['TRIGGER', 'AI', 'HTTP'].map((type) => step(type, type))
    // All three steps have an issue, but the cards of triggers and agents are exempt from the
    // mark.
    const issues = new Map(nodes.map(({ id }) => [id, ['Something is missing']]))
    const picture = layoutFlowGraph(graphOf([], ...nodes), none, 'LR', none, issues, [])
    expect(picture.nodes.filter(({ data }) => data.invalid).map(({ id }) => id)).toEqual(['HTTP'])
  })

  it('shows by their kinds the steps whose names are no texts, and no label that is none', () => {
    const odd = (name: unknown, type?: string) => ({ ...step(`${type}`, type), name }) as FlowNode
    const stored = {
      ...graphOf([], odd(undefined, 'TRIGGER'), odd({ en: 'A' }, 'AI')),
      edges: [{ from: 'TRIGGER', to: 'AI', label: { en: 'B' } } as unknown as FlowEdge],
    }
    // The layout copies the name of the AI step to its card as it is, so 'Run Agent' has to come
    // from openGraph.
    const { nodes, edges } = draw(openGraph(stored))
    expect(nodes.map(({ data }) => data.label)).toEqual(['Manual trigger', 'Run Agent'])
    expect(edges[0]!.label).toBeUndefined()
  })

  it('runs to the right, and down', () => {
    const graph = graphOf(['start a', 'a b'])
    // Card and gap add up to the step between middles: 240 + 72 = 312 to the right, 56 + 64 = 120
    // down.
    expect(placesOf(graph)).toEqual({ start: [0, 0], a: [312, 0], b: [624, 0] })
    expect(placesOf(graph, 'TB')).toEqual({ start: [0, 0], a: [0, 120], b: [0, 240] })
  })

  it('makes room for what its last run says', () => {
    const statuses = new Map<string, NodeRunStatus>([
      ['a', { status: 'failed' }],
      ['start', { status: 'success' }],
    ])
    const graph = graphOf(['start a', 'a b'])
    // A success without a response preview keeps the plain height, so only the failed step grows.
    expect(draw(graph, 'LR', statuses).nodes.map(({ height }) => height)).toEqual([56, 104, 56])
    // Any status widens all gaps from 72 to 88: 2 * (240 + 88) = 656.
    expect(placesOf(graph, 'LR', statuses).b).toEqual([656, 0])
  })
})

describe('branches', () => {
  it('without steps have placeholders, and a place where they meet', () => {
    const { nodes, edges } = draw(graphOf([], router('r', 'A', 'B')))
    expect(nodes.slice(1).map(({ type, data }) => [type, data.title ?? data.routerId])).toEqual([
      ['branchStub', 'A'],
      ['branchStub', 'B'],
      ['branchStub', 'Otherwise'],
      ['joinEnd', 'r'],
    ])
    expect(edges.map(({ id, data }) => `${id} ${data?.kind}`)).toEqual([
      'e-stub-__stub__r__A fan',
      'e-stub-__stub__r__B fan',
      'e-stub-__stub__r__default fan',
      'e-join-r-__stub__r__A join',
      'e-join-r-__stub__r__B join',
      'e-join-r-__stub__r__default join',
    ])
  })

  it('spread evenly around their step', () => {
    const graph = graphOf(['r a A', 'r b B', 'r c default'], router('r', 'A', 'B'))
    // Branches lie 110 apart, so three of them stand at -110, 0 and 110 around the router.
    expect(placesOf(graph)).toMatchObject({ a: [336, -110], b: [336, 0], c: [336, 110], __join__r: [564, 0] })
    expect(placesOf(graph, 'TB')).toMatchObject({ a: [-280, 152], b: [0, 152], c: [280, 152] })
    expect(draw(graph).nodes.filter(({ data }) => data.suppressAppend)).toHaveLength(3)
  })

  it('lead on to the step where they have met, past which an empty one has a way of its own', () => {
    const graph = graphOf(['r a A', 'r b B', 'a m', 'b m', 'r m default'], router('r', 'A', 'B'))
    const { nodes, edges } = draw(graph)
    expect(placesOf(graph).m).toEqual([336 + 312, 0])
    // The empty third branch keeps the place it would have had, 110, as the lane of its edge.
    expect(edges.map(({ data }) => data?.lane ?? data?.kind)).toEqual(['fan', 'fan', 'join', 'join', 110])
    expect(nodes.map(({ type }) => type)).not.toContain('joinEnd')
  })

  it('keep clear of an empty one further in', () => {
    const [outer, inner] = [router('o', 'X'), router('i', 'A')]
    const graph = graphOf(['o i X', 'i a A', 'a m', 'i m default', 'o b default', 'b m'], outer, inner)
    const lane = draw(graph).edges.find(({ data }) => data?.lane !== undefined)!.data!.lane!
    // 28 is half the height of a plain card, so the lane clears the card's edge by more than 18.
    expect(placesOf(graph).b![1]! - lane).toBeGreaterThan(28 + 18)
  })

  it('of a loop never meet', () => {
    // The first two nodes are the cards. A join end after the stubs would add an undefined title
    // and fail this.
    const { nodes } = draw(graphOf(['start l'], step('l', 'LOOP')))
    expect(nodes.slice(2).map(({ data }) => data.title)).toEqual(['Body', 'Done'])
  })

  it('of one name are both drawn', () => {
    // Each edge is used up by the branch that takes it, so the second 'A' gets the way to b.
    const graph = graphOf(['r a A', 'r b A', 'r c default'], router('r', 'A', 'A'))
    expect(placesOf(graph)).toMatchObject({ a: [336, -110], b: [336, 0], c: [336, 110] })
  })
})

/** Grows any flow, with nested branches, ways that meet, leave steps out and lead back. */
function anyFlow(seed: number): FlowGraph {
  // The same seed grows the same flow. The products stay below 2 ** 53, so the arithmetic is
  // exact.
  let state = seed
  const random = (below: number) => (state = (state * 48_271) % 2_147_483_647) % below
  const nodes: FlowNode[] = [step('s0', 'TRIGGER')]
  const edges: FlowEdge[] = []
  for (let n = 1; n < 40; n++) {
    const types = ['AI', 'AI', 'LOOP', 'ROUTER']
    nodes.push(step(`s${n}`, types[random(4)], routerConfig('A', 'B')))
    const labels = ['A', 'B', 'default', 'body', 'done', undefined]
    // Ways come from earlier steps, one in five steps having two. Labels ignore the type of the
    // source, so some match none of its branches.
    for (let ways = 1 + (random(5) === 0 ? 1 : 0); ways > 0; ways--) {
      const label = labels[random(6)]
      edges.push({ from: `s${random(n)}`, to: `s${n}`, ...(label && { label }) })
    }
    // About one step in twelve leads back, to an earlier step or to itself.
    if (random(12) === 0) edges.push({ from: `s${n}`, to: `s${random(n + 1)}` })
  }
  // Edges with an unknown end have to be dropped before the steps are placed.
  edges.push({ from: 's1', to: 'gone' }, { from: 'nowhere', to: 's2' })
  return { nodes, edges, trigger: { type: 'manual' }, action_schemas: {} }
}

it.each<LayoutDirection>(['LR', 'TB'])('never lays one card over another (%s)', (direction) => {
  for (let seed = 1; seed <= 200; seed++) {
    const { nodes } = draw(anyFlow(seed), direction)
    // Each pair is compared once. Two cards overlap when their middles are closer than half their
    // summed sizes on both axes; touching is allowed.
    const over = nodes.flatMap((one, place) =>
      nodes
        .slice(place + 1)
        .filter(
          (other) =>
            Math.abs(middleOf(one)[0]! - middleOf(other)[0]!) < (one.width! + other.width!) / 2 &&
            Math.abs(middleOf(one)[1]! - middleOf(other)[1]!) < (one.height! + other.height!) / 2,
        )
        .map((other) => `${one.id} ${other.id}`),
    )
    expect(over, `flow ${seed}`).toEqual([])
  }
})
