/*
 * Joins two edits of one small flow and looks at what comes out. An edit is a function from graph
 * to graph, and `join` applies both to the same `before`, which is also the origin, so what
 * differs from it counts as changed. The tables expect either the edges of the joined graph or an
 * error.
 */
import { expect, it } from 'vitest'
import type { FlowGraph } from '@/core/flow-graph'
import { edgesOf, graphOf, step } from '../graph/testing'
import { changeConfig, connect, insertAfter, removeStep } from './edit-graph'
import { joinFlows, originOf } from './join-flows'

const before = graphOf(['start a', 'a b', 'b c'], step('start', 'TRIGGER', { type: 'manual' }))
const stepOf = (type: string) => ({ type, name: type, config: {} })
const after = (id: string, newId: string) => (graph: FlowGraph) =>
  insertAfter(graph, id, newId, stepOf('HTTP'))!
const without = (id: string) => (graph: FlowGraph) => removeStep(graph, id)
const set = (id: string, config: object) => (graph: FlowGraph) => changeConfig(graph, id, { ...config })

type Edit = (graph: FlowGraph) => FlowGraph
const join = (mine: Edit, theirs: Edit) => {
  const flow = (graph: FlowGraph) => ({ displayName: 'Flow', graph })
  return joinFlows(originOf(flow(before)), flow(mine(before)), flow(theirs(before))).joined.graph
}

// In the last row `a` leads to `c` for one, and `c` is gone for the other. The new way replaces `a
// b`, then `flowOf` drops it because its end is missing, so only `start a` is left.
it.each<[what: string, mine: Edit, theirs: Edit, edges: string[]]>([
  ['a step at each end', after('start', 'x'), after('c', 'y'), ['a b', 'b c', 'c y', 'start x', 'x a']],
  ['a step that goes, and one that comes', without('c'), after('start', 'y'), ['a b', 'start y', 'y a']],
  [
    'a way to a step that the other has taken away',
    without('c'),
    (graph) => connect(graph, 'a', 'c'),
    ['start a'],
  ],
])('two edits meet: %s', (_what, mine, theirs, edges) => {
  expect(edgesOf(join(mine, theirs)).toSorted()).toEqual(edges)
})

it('settings of one step may come from two people', () => {
  const joined = join(set('a', { prompt: 'Mine' }), set('a', { model: 'theirs' }))
  expect(joined.nodes.find(({ id }) => id === 'a')!.config).toEqual({ prompt: 'Mine', model: 'theirs' })
})

// A step that is missing in one version is a single part, so its removal meets a change of any
// setting. In the last row the part `["next","a",""]` is `["x"]` for one and `["y"]` for the
// other.
it.each<[what: string, mine: Edit, theirs: Edit]>([
  ['one setting', set('a', { prompt: 'Mine' }), set('a', { prompt: 'Theirs' })],
  ['a step that the other has taken away', set('a', { prompt: 'Mine' }), without('a')],
  ['what follows a step', after('a', 'x'), after('a', 'y')],
])('nobody decides alone on %s', (_what, mine, theirs) => {
  expect(() => join(mine, theirs)).toThrow('Somebody else has changed this')
  expect(() => join(theirs, mine)).toThrow('Somebody else has changed this')
})
