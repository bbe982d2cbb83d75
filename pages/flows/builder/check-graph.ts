/** What is missing before a flow can run. */
import type { FlowActionSchema, FlowGraph, FlowNode } from '@/core/flow-graph'
import { edgesFrom } from '../graph/read-graph'
import { stepKind } from '../steps/step-kinds'

/** How the actions of connected apps are described now, by `actionRefKey`. */
interface CheckContext {
  catalogByRef?: ReadonlyMap<string, Pick<FlowActionSchema, 'input_schema'>>
}

export const actionRefKey = (provider: string, name: string): string => `${provider}/${name}`

export const validateFlowNode = (node: FlowNode, graph: FlowGraph, context: CheckContext = {}): string[] =>
  stepKind(node.type).check?.({
    node,
    graph,
    config: node.config,
    findAction: (provider, name) => context.catalogByRef?.get(actionRefKey(provider, name)),
    hasBranch: (label) => edgesFrom(graph, node.id).some((edge) => edge.label === label),
  }) ?? []

/** By step, in their order; complete steps are left out. */
export const flowValidationIssues = (graph: FlowGraph, context?: CheckContext): Map<string, string[]> =>
  new Map(
    graph.nodes
      .map((node) => [node.id, validateFlowNode(node, graph, context)] as const)
      .filter(([, messages]) => messages.length > 0),
  )

export const firstInvalidNodeId = (graph: FlowGraph, context?: CheckContext): string | null =>
  graph.nodes.find((node) => validateFlowNode(node, graph, context).length > 0)?.id ?? null

/** Whether the flow can run: every step is complete, and there is one to begin with. */
export function isFlowGraphValid(graph: FlowGraph): boolean {
  const reached = new Set(graph.edges.map(({ to }) => to))
  const roots = graph.nodes.filter(({ id }) => !reached.has(id))
  return roots.length === 1 && firstInvalidNodeId(graph) === null
}
