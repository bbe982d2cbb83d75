/*
 * Pins down how edits of a flow's graph rewire its edges. Graphs are written as short strings, "r
 * x A" being the edge from r to x on branch A, and edgesOf gives results in the same form, so the
 * cases compare edges as text. The first table covers connecting, removing and replacing, and also
 * checks that the given graph stays untouched. The groups after it cover joining the ends of
 * branches, inserting a step, and settings, where edges follow the names of a router's branches.
 */
import { describe, expect, it } from 'vitest'
import type { FlowGraph } from '@/core/flow-graph'
import { edgesOf, graphOf, routerConfig, step } from '../graph/testing'
import {
  addStep,
  changeConfig,
  connect,
  connectAfterBranching,
  insertAfter,
  removeStep,
  replaceStep,
} from './edit-graph'

/**
 * Besides A and B, a router has a branch called default, which its settings don't list.
 */
const router = step('r', 'ROUTER', routerConfig('A', 'B'))
const loop = step('l', 'LOOP')
const code = { type: 'CODE', name: 'Code', config: {} }

describe('the edges after', () => {
  // A plain step has one way out, so a new edge replaces the old; a router or loop has one for
  // each label, and the others stay. Removing a step joins its predecessors to its successors
  // under the label of the incoming edge: "r b A" and "b c" become "r c A". Edges from a step to
  // itself and second edges between the same pair are left out.
  const cases: [what: string, graph: FlowGraph, change: (graph: FlowGraph) => FlowGraph, edges: string[]][] =
    [
      ['a plain step gets a second successor', graphOf(['a b']), (g) => connect(g, 'a', 'c'), ['a c']],
      [
        'a branch gets another step',
        graphOf(['r x A', 'r y B'], router),
        (g) => connect(g, 'r', 'z', 'A'),
        ['r y B', 'r z A'],
      ],
      [
        'a loop is connected when done',
        graphOf(['l x body'], loop),
        (g) => connect(g, 'l', 'y', 'done'),
        ['l x body', 'l y done'],
      ],
      ['a step in the middle goes', graphOf(['a b', 'b c']), (g) => removeStep(g, 'b'), ['a c']],
      [
        'the first step of a branch goes',
        graphOf(['r b A', 'b c'], router),
        (g) => removeStep(g, 'b'),
        ['r c A'],
      ],
      [
        'a router goes',
        graphOf(['a r', 'r b A', 'r c default'], router),
        (g) => removeStep(g, 'r'),
        ['a b', 'a c'],
      ],
      ['a step goes whose neighbours are one', graphOf(['a b', 'b a']), (g) => removeStep(g, 'b'), []],
      ['a step goes that led to itself', graphOf(['a b', 'b b', 'b c']), (g) => removeStep(g, 'b'), ['a c']],
      [
        'a step goes beside a way around it',
        graphOf(['r b', 'b c', 'r c'], router),
        (g) => removeStep(g, 'b'),
        ['r c'],
      ],
      ['the trigger is asked to go', graphOf(['start a']), (g) => removeStep(g, 'start'), ['start a']],
      [
        'a router becomes a plain step',
        graphOf(['r c default', 'r b A'], router),
        (g) => replaceStep(g, 'r', code),
        ['r c'],
      ],
      [
        'a step becomes a router',
        graphOf(['a b']),
        (g) => replaceStep(g, 'a', { ...code, type: 'ROUTER' }),
        ['a b'],
      ],
    ]
  it.each(cases)('%s', (_what, graph, change, edges) => {
    // A copy taken beforehand, since a graph changed in place would still equal itself.
    const before = structuredClone(graph)
    expect(edgesOf(change(graph))).toEqual(edges)
    expect(graph).toEqual(before)
  })
})

describe('a step behind a branching one', () => {
  it.each<[what: string, edges: string[], joined: string[]]>([
    ['follows the last step of each branch', ['r a A', 'a c', 'r b B', 'r d default'], ['c n', 'b n', 'd n']],
    ['follows what branches share once', ['r a A', 'r b B', 'a c', 'b c', 'r c default'], ['c n']],
    ['follows an empty branch directly, one edge for a pair of steps', [], ['r n default']],
    [
      'follows the inner routers and loops of a branch',
      ['r q A', 'q a X', 'r l B', 'l b body'],
      ['r n default', 'q n default', 'a n', 'l n done'],
    ],
  ])('%s', (_what, edges, joined) => {
    // The inner router and the loop are in each graph, but only count where edges lead to them
    // from r. In the last case the loop is left by its done edge, so b, the end of its body, gets
    // no edge to n.
    const graph = graphOf(edges, router, step('q', 'ROUTER', routerConfig('X')), loop)
    const after = connectAfterBranching(addStep(graph, 'n', code), 'r', 'n')
    // Leaves just the edges that joining has added. With no branch filled, A, B and default would
    // all lead from r to n, and the single default edge stands for them.
    expect(edgesOf(after).filter((edge) => !edges.includes(edge))).toEqual(joined)
  })
})

describe('an inserted step', () => {
  it('stands between two others, and takes over the name of the branch', () => {
    const graph = insertAfter(graphOf(['a b']), 'a', 'n', code)!
    expect(edgesOf(graph)).toEqual(['a n', 'n b'])
    // The new step goes to the end of the list of nodes; its place in the flow is told by the
    // edges alone.
    expect(graph.nodes.at(-1)!.id).toBe('n')
  })
  // Without exactly one plain way onward it would be unclear which edge to split, so the result is
  // undefined and not a guess. An unknown step gives the same answer.
  it.each([
    ['a router', graphOf(['r b A'], router), 'r'],
    ['a step with two successors', { ...graphOf(['a b', 'a c']) }, 'a'],
    ['nothing', graphOf(['a b']), 'x'],
  ])('has no place behind %s', (_what, graph, id) =>
    expect(insertAfter(graph, id, 'n', code)).toBeUndefined(),
  )
})

describe('settings', () => {
  it('lose a member that is given without a value', () => {
    const graph = graphOf([], step('d', 'DELAY', { amount: 5, unit: 'hours' }))
    // A member given as undefined is cleared, so the old "hours" must not live on.
    const { nodes } = changeConfig(graph, 'd', { amount: 10, unit: undefined })
    expect(nodes[0]!.config).toEqual({ amount: 10 })
  })
  it('keep the graph in step with its trigger', () => {
    // The trigger's settings are held twice, in its node and in the graph's trigger, and both have
    // to change together.
    const graph = changeConfig(graphOf(['start a']), 'start', { type: 'webhook' })
    expect([graph.nodes[0]!.config, graph.trigger]).toEqual([{ type: 'webhook' }, { type: 'webhook' }])
  })

  // With as many branches as before, labels follow by position: B in second place becomes X, and
  // so does the edge to b. A swap therefore trades the labels. With fewer branches positions no
  // longer match, so the labels stay as they are; otherwise the edge to b would slip onto C.
  it.each<[what: string, before: string[], after: string[], edges: string[]]>([
    ['follow a new name', ['A', 'B', 'C'], ['A', 'X', 'C'], ['r a A', 'r b X', 'r c C']],
    ['change places with another', ['A', 'B', 'C'], ['B', 'A', 'C'], ['r a B', 'r b A', 'r c C']],
    ['stay where a branch was taken away', ['A', 'B', 'C'], ['A', 'C'], ['r a A', 'r b B', 'r c C']],
  ])('of a router: its edges %s', (_what, before, after, edges) => {
    const graph = graphOf(['r a A', 'r b B', 'r c C'], step('r', 'ROUTER', routerConfig(...before)))
    expect(edgesOf(changeConfig(graph, 'r', routerConfig(...after)))).toEqual(edges)
  })
  it('part two branches again that bore one name for a while', () => {
    const graph = graphOf(['r a A', 'r b B'], router)
    // Typing a new name can pass through one that is taken. Both branches are called A for a
    // moment, yet the next change must move only the edge to b, the second branch, on to C.
    const met = changeConfig(graph, 'r', routerConfig('A', 'A'))
    expect(edgesOf(changeConfig(met, 'r', routerConfig('A', 'C')))).toEqual(['r a A', 'r b C'])
  })
})
