import type { FlowEdge, FlowGraph } from '@/core/flow-graph'
import { groupBy } from '@/core/group-by'

const leaving = new WeakMap<readonly FlowEdge[], ReadonlyMap<string, readonly FlowEdge[]>>()

/** The edges that leave a step, in order. A list of edges is never changed in place, so each is sorted once. */
export function edgesFrom({ edges }: Pick<FlowGraph, 'edges'>, id: string): readonly FlowEdge[] {
  let byStep = leaving.get(edges)
  if (!byStep) {
    byStep = groupBy(edges, ({ from }) => from)
    leaving.set(edges, byStep)
  }
  return byStep.get(id) ?? []
}

/** Where a walk from these steps ends: each last step once, in the order of a walk branch by branch. */
export function leavesFrom(graph: Pick<FlowGraph, 'edges'>, starts: readonly string[]): string[] {
  const seen = new Set<string>()
  const leaves: string[] = []
  const ahead = starts.toReversed()
  while (ahead.length > 0) {
    const id = ahead.pop()!
    if (seen.has(id)) continue
    seen.add(id)
    const next = edgesFrom(graph, id)
    if (next.length === 0) leaves.push(id)
    for (const { to } of next.toReversed()) ahead.push(to)
  }
  return leaves
}
