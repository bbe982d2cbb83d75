/** Which steps have run before another one, so that it may read what they handed on. */
import type { FlowEdge, FlowGraph } from '@/core/flow-graph'
import { groupBy } from '@/core/group-by'

const arriving = new WeakMap<readonly FlowEdge[], ReadonlyMap<string, readonly FlowEdge[]>>()

/** A list of edges is never changed in place, so each is sorted once. */
function edgesInto({ edges }: FlowGraph, id: string): readonly FlowEdge[] {
  let byStep = arriving.get(edges)
  if (!byStep) {
    byStep = groupBy(edges, ({ to }) => to)
    arriving.set(edges, byStep)
  }
  return byStep.get(id) ?? []
}

/** The first of them is the previous step, whose output is "input". */
export const directPredecessorIds = (graph: FlowGraph, id: string): string[] =>
  edgesInto(graph, id).map(({ from }) => from)

/** Each edge on the way back to the trigger, branch by branch. */
function edgesBefore(graph: FlowGraph, id: string): FlowEdge[] {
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

/** The nearest first. */
export function upstreamNodeIds(graph: FlowGraph, id: string): string[] {
  const ids = new Set(edgesBefore(graph, id).map(({ from }) => from))
  // In a circle a step comes before itself, and has handed on nothing yet.
  ids.delete(id)
  return [...ids]
}

export function isInLoopBody(graph: FlowGraph, id: string): boolean {
  const loops = new Set(graph.nodes.filter(({ type }) => type === 'LOOP').map((node) => node.id))
  return (
    loops.size > 0 && edgesBefore(graph, id).some(({ from, label }) => label === 'body' && loops.has(from))
  )
}
