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
