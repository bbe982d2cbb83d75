/*
 * Builds flow graphs out of short edge strings and turns a graph's edges back into such strings,
 * so that expected and actual edges can be compared as plain lists. Nodes follow from the ids that
 * the edges name, unless they are given.
 */
import type { FlowEdge, FlowGraph, FlowNode } from '@/core/flow-graph'

export const step = (id: string, type = 'AI', config: Record<string, unknown> = {}): FlowNode => ({
  id,
  type,
  name: id,
  config,
})

export const routerConfig = (...names: string[]) => ({
  value: '{{ input }}',
  cases: names.map((name) => ({ name, operator: '==', operand: name })),
})

/** "a b" is an edge, "a b Yes" one with a label. */
const edge = (text: string): FlowEdge => {
  const [from, to, ...label] = text.split(' ') as [string, string, ...string[]]
  // Without a label the spread adds no key at all, so such an edge equals a literal with only from
  // and to.
  return { from, to, ...(label.length && { label: label.join(' ') }) }
}

/** Steps that are not given are agents. */
export function graphOf(edges: string[], ...given: FlowNode[]): FlowGraph {
  const drawn = edges.map(edge)
  const known = new Map(given.map((node) => [node.id, node]))
  // Ids stand in the order in which the edges first name them; given nodes without an edge come
  // last.
  const ids = new Set([...drawn.flatMap(({ from, to }) => [from, to]), ...known.keys()])
  return {
    nodes: [...ids].map((id) => known.get(id) ?? step(id, id === 'start' ? 'TRIGGER' : 'AI')),
    edges: drawn,
    trigger: { type: 'manual' },
    action_schemas: {},
  }
}

export const edgesOf = ({ edges }: FlowGraph): string[] =>
  edges.map(({ from, to, label }) => [from, to, label].filter(Boolean).join(' '))
