/*
 * Checks that an empty stored graph, once opened, is laid out as a single trigger card without
 * edges.
 */
import { expect, it } from 'vitest'
import { layoutFlowGraph } from './layout-flow-graph'
import { openGraph } from '../graph/stored-graph'
it('a new flow is its trigger', () => {
  const { nodes, edges } = layoutFlowGraph(openGraph({}), new Map(), 'LR', new Map(), new Map(), [])
  expect(nodes.map(({ type }) => type)).toEqual(['triggerNode'])
  expect(edges).toEqual([])
})
