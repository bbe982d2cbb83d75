/** Every change that the builder makes to a graph. Each gives a new graph, and the same one where nothing changes. */
import type { FlowActionSchema, FlowEdge, FlowGraph, FlowNode } from '@/core/flow-graph'
import { groupBy } from '@/core/group-by'
import { edgesFrom, findNode, schemaOf } from '../graph/read-graph'
import { flowNodeBranches, isBranchingNodeType, isTrigger, stepKind } from '../steps/step-kinds'
import { triggerType } from '../steps/trigger-kinds'

/** A step that is to be made, as the picker and the clipboard hold it. */
export interface NewStep {
  type: string
  name: string
  config: Record<string, unknown>
  actionSchema?: FlowActionSchema | undefined
}

const edge = (from: string, to: string, label?: string | null): FlowEdge =>
  label ? { from, to, label } : { from, to }

type Schemas = FlowGraph['action_schemas']

function withSchema(schemas: Schemas, id: string, schema: FlowActionSchema | undefined): Schemas {
  const { [id]: _, ...others } = schemas
  return schema ? { ...others, [id]: structuredClone(schema) } : others
}

export const addStep = (graph: FlowGraph, id: string, { actionSchema, ...step }: NewStep): FlowGraph => ({
  ...graph,
  nodes: [...graph.nodes, { id, ...step }],
  action_schemas: actionSchema ? withSchema(graph.action_schemas, id, actionSchema) : graph.action_schemas,
})

const changeNode = (graph: FlowGraph, id: string, change: (node: FlowNode) => FlowNode): FlowGraph => ({
  ...graph,
  nodes: graph.nodes.map((node) => (node.id === id ? change(node) : node)),
})

/** A plain step goes on to one step; one that branches goes on to one for each branch. */
export function connect(graph: FlowGraph, from: string, to: string, label?: string | null): FlowGraph {
  const source = findNode(graph, from)
  const keepsOthers = !source || isBranchingNodeType(source.type)
  const stays = (one: FlowEdge): boolean =>
    one.from !== from || (keepsOthers && one.to !== to && !(label && one.label === label))
  return { ...graph, edges: [...graph.edges.filter(stays), edge(from, to, label)] }
}

/**
 * Where the flow can go on behind a step: from last steps, and from branches that have none yet. What a loop repeats
 * ends within the loop.
 */
function openEnds(graph: FlowGraph, start: string): Pick<FlowEdge, 'from' | 'label'>[] {
  const nodes = new Map(graph.nodes.map((node) => [node.id, node]))
  const seen = new Set<string>()
  const ends: Pick<FlowEdge, 'from' | 'label'>[] = []
  const ahead = [start]
  while (ahead.length > 0) {
    const id = ahead.pop()!
    const node = nodes.get(id)
    if (!node || seen.has(id)) continue
    seen.add(id)
    const { repeats } = stepKind(node.type)
    const isRepeated = ({ label }: { label?: string }) => repeats !== undefined && label === repeats
    const leaving = edgesFrom(graph, id)
    const free = flowNodeBranches(node).filter(
      (branch) => !isRepeated(branch) && !leaving.some(({ label }) => label === branch.label),
    )
    ends.push(...free.map(({ label }) => ({ from: id, label })))
    if (leaving.length === 0 && !isBranchingNodeType(node.type)) ends.push({ from: id })
    ahead.push(
      ...leaving
        .filter((one) => !isRepeated(one))
        .map(({ to }) => to)
        .toReversed(),
    )
  }
  return ends
}

/** Lets all branches of a step go on to another one. Two steps have one edge between them: the last branch keeps it. */
export function connectAfterBranching(graph: FlowGraph, branchingId: string, id: string): FlowGraph {
  const branching = findNode(graph, branchingId)
  if (!branching || !isBranchingNodeType(branching.type)) return graph
  return openEnds(graph, branchingId)
    .filter(({ from }) => from !== id)
    .reduce((joined, { from, label }) => connect(joined, from, id, label), graph)
}

/** With a label, only that branch of those that lead from one step to the other. */
export const disconnect = (graph: FlowGraph, from: string, to: string, label?: string | null): FlowGraph => ({
  ...graph,
  edges: graph.edges.filter(
    (one) => one.from !== from || one.to !== to || Boolean(label && one.label !== label),
  ),
})

const edgeKey = ({ from, to, label }: FlowEdge): string => JSON.stringify([from, to, label ?? ''])

/** Takes a step out and joins what led to it with what followed it. */
export function removeStep(graph: FlowGraph, id: string): FlowGraph {
  const node = findNode(graph, id)
  if (!node || isTrigger(node)) return graph
  const incoming = graph.edges.filter(({ to }) => to === id)
  const outgoing = edgesFrom(graph, id)
  const edges = graph.edges.filter(({ from, to }) => from !== id && to !== id)
  const known = new Set(edges.map(edgeKey))
  for (const { from, label } of incoming) {
    for (const { to } of outgoing) {
      const bridge = edge(from, to, label)
      // A step that led to itself leaves nothing to join.
      if (from === to || from === id || to === id || known.has(edgeKey(bridge))) continue
      known.add(edgeKey(bridge))
      edges.push(bridge)
    }
  }
  return {
    ...graph,
    nodes: graph.nodes.filter((one) => one !== node),
    edges,
    action_schemas: withSchema(graph.action_schemas, id, undefined),
  }
}

/** None when the step branches, or goes on to more than one. */
export function insertAfter(
  graph: FlowGraph,
  id: string,
  newId: string,
  step: NewStep,
): FlowGraph | undefined {
  const node = findNode(graph, id)
  const [next, ...others] = edgesFrom(graph, id)
  if (!node || isBranchingNodeType(node.type) || others.length) return undefined
  const grown = addStep(graph, newId, step)
  if (!next) return { ...grown, edges: [...grown.edges, edge(id, newId)] }
  const { edges } = disconnect(grown, id, next.to)
  return { ...grown, edges: [...edges, edge(id, newId, next.label), edge(newId, next.to)] }
}

/** Makes another step of this one, in its place. */
export function replaceStep(graph: FlowGraph, id: string, step: NewStep): FlowGraph {
  const node = findNode(graph, id)
  if (!node || isTrigger(node) || isTrigger(step)) return graph
  const [first] = edgesFrom(graph, id)
  const { type, name, config, actionSchema } = step
  return {
    ...changeNode(graph, id, (old) => ({ ...old, type, name, config: structuredClone(config) })),
    edges:
      first && !isBranchingNodeType(type)
        ? [...graph.edges.filter(({ from }) => from !== id), edge(id, first.to)]
        : graph.edges,
    action_schemas: withSchema(graph.action_schemas, id, actionSchema),
  }
}

/**
 * Lets edges follow the branches that they belong to. Two branches may bear one name: the first edge of that name
 * belongs to the first of them, and so on, so that they part again as they met.
 */
function followRenames(graph: FlowGraph, id: string, before: string[], after: string[]): readonly FlowEdge[] {
  if (before.length !== after.length || before.every((name, place) => name === after[place]))
    return graph.edges
  const placesOf = groupBy(before.keys(), (place) => before[place]!)
  const seen = new Map<string, number>()
  return graph.edges.map((one) => {
    const places = one.from === id && one.label ? placesOf.get(one.label) : undefined
    if (!places || !one.label) return one
    const count = seen.get(one.label) ?? 0
    seen.set(one.label, count + 1)
    const name = after[places[Math.min(count, places.length - 1)]!]
    return name && name !== one.label ? { ...one, label: name } : one
  })
}

/** Writes the patch over a step's settings; a member without a value takes that setting away. */
export function changeConfig(graph: FlowGraph, id: string, patch: Record<string, unknown>): FlowGraph {
  const node = findNode(graph, id)
  if (!node) return graph
  const config = Object.fromEntries(
    Object.entries({ ...node.config, ...patch }).filter(
      ([name, value]) => value !== undefined || !Object.hasOwn(patch, name),
    ),
  )
  const { namedBranches } = stepKind(node.type)
  return {
    ...changeNode(graph, id, (old) => ({ ...old, config })),
    edges: namedBranches
      ? followRenames(graph, id, namedBranches(node.config), namedBranches(config))
      : graph.edges,
    trigger: isTrigger(node) ? { type: triggerType(config.type) } : graph.trigger,
  }
}

export const renameStep = (graph: FlowGraph, id: string, name: string): FlowGraph =>
  findNode(graph, id) ? changeNode(graph, id, (node) => ({ ...node, name })) : graph

export const setSchema = (graph: FlowGraph, id: string, schema: FlowActionSchema): FlowGraph => ({
  ...graph,
  action_schemas: { ...graph.action_schemas, [id]: schema },
})

/** A copy of a step that shares nothing with it; none of a trigger. */
export function copyOfStep(graph: FlowGraph, id: string): NewStep | undefined {
  const node = findNode(graph, id)
  if (!node || isTrigger(node)) return undefined
  const { type, name, config } = node
  return structuredClone({ type, name, config, actionSchema: schemaOf(graph, id) })
}
