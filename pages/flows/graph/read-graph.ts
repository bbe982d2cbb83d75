/** What a graph says to whoever knows no kind of step. */
import type { FlowActionSchema, FlowEdge, FlowGraph, FlowNode } from '@/core/flow-graph'
import { groupBy } from '@/core/group-by'
import { isRecord, textValue } from '@/core/json-record'

export const findNode = ({ nodes }: Pick<FlowGraph, 'nodes'>, id: string): FlowNode | undefined =>
  nodes.find((node) => node.id === id)

/** The ids of a stored graph are any text: "constructor" has no schema. */
export const schemaOf = ({ action_schemas }: FlowGraph, id: string): FlowActionSchema | undefined =>
  Object.hasOwn(action_schemas, id) ? action_schemas[id] : undefined

/** The tool of an app that a step calls, as far as its settings name one. */
export function actionRefOf({ config }: Pick<FlowNode, 'config'>) {
  const { provider, name } = isRecord(config.action_ref) ? config.action_ref : {}
  return { provider: textValue(provider), name: textValue(name) }
}

/** The edges at one end of a step, in order. A list of edges is never changed in place, so each is sorted once. */
function edgesAt(end: 'from' | 'to') {
  const sorted = new WeakMap<readonly FlowEdge[], ReadonlyMap<string, readonly FlowEdge[]>>()
  return ({ edges }: Pick<FlowGraph, 'edges'>, id: string): readonly FlowEdge[] => {
    let byStep = sorted.get(edges)
    if (!byStep) {
      byStep = groupBy(edges, (edge) => edge[end])
      sorted.set(edges, byStep)
    }
    return byStep.get(id) ?? []
  }
}

export const edgesFrom = edgesAt('from')
const edgesInto = edgesAt('to')

/** The given steps with all that follow them. */
export function stepsFrom(graph: Pick<FlowGraph, 'edges'>, ids: readonly string[]): ReadonlySet<string> {
  const found = new Set(ids)
  // What is added while it is gone through comes later.
  for (const id of found) for (const { to } of edgesFrom(graph, id)) found.add(to)
  return found
}

/** The first of them is the previous step, whose output is "input". */
export const directPredecessorIds = (graph: FlowGraph, id: string): string[] =>
  edgesInto(graph, id).map(({ from }) => from)

/** Each edge on the way back to the trigger, branch by branch. */
export function edgesBefore(graph: FlowGraph, id: string): FlowEdge[] {
  const found: FlowEdge[] = []
  const searched = new Set<string>()
  const ahead = [id]
  while (ahead.length > 0) {
    const next = ahead.pop()!
    if (searched.has(next)) continue
    searched.add(next)
    for (const edge of edgesInto(graph, next)) {
      found.push(edge)
      if (!searched.has(edge.from)) ahead.push(edge.from)
    }
  }
  return found
}

/** The steps that have run before another one, so that it may read what they handed on; the nearest first. */
export function upstreamNodeIds(graph: FlowGraph, id: string): string[] {
  const ids = new Set(edgesBefore(graph, id).map(({ from }) => from))
  // In a circle a step comes before itself, and has handed on nothing yet.
  ids.delete(id)
  return [...ids]
}
