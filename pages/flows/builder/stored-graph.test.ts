/*
 * Opens stored values of many shapes with `openGraph` and compares the graphs that come out. What
 * can't be read gives way to defaults, older kinds of steps become routers, and settings that are
 * merely unknown may stay. Where the stored nodes have no trigger, one is put in front, so the
 * first stored step is then found at `nodes[1]`.
 */
import { describe, expect, it } from 'vitest'
import { edgesOf, step } from '../graph/testing'
import { changeConfig } from './edit-graph'
import { emptyFlowGraph, openGraph } from './stored-graph'

const nodesOf = (stored: unknown) =>
  openGraph(stored).nodes.map(({ id, type, name, config }) => [id, type, name, config])

describe('a stored graph', () => {
  // In the last value each member has the wrong type and `old` is unknown: none of it may show in
  // the result.
  it.each([undefined, null, 'graph', [], {}, { nodes: 'none', edges: {}, action_schemas: null, old: 1 }])(
    'that holds nothing is a new flow: %j',
    (stored) => expect(openGraph(stored)).toEqual(emptyFlowGraph()),
  )

  it('gets a trigger before its first step', () => {
    const [a, b] = [step('a'), step('b')]
    const chain = openGraph({ nodes: [a, b], edges: [{ from: 'a', to: 'b' }] })
    expect(chain.nodes.map(({ id }) => id)).toEqual(['trigger_node', 'a', 'b'])
    expect(edgesOf(chain)).toEqual(['a b', 'trigger_node a'])
    // In the chain nothing leads to `a`, so the trigger is tied to it. In a circle something leads
    // to every step, so there is no first one and no edge is added.
    const circle = [
      { from: 'a', to: 'b' },
      { from: 'b', to: 'a' },
    ]
    expect(edgesOf(openGraph({ nodes: [a, b], edges: circle }))).toEqual(['a b', 'b a'])
  })

  it('has triggers and routers of known shape', () => {
    // Each case is mended by itself, and even `null` becomes a full one, so three stored cases
    // stay three in the same order. The number 3 is no operand and turns into an empty text.
    const cases = [{ operand: 3 }, { name: 'B', operator: 'contains', operand: 'x', old: true }, null]
    const trigger = step('t', 'TRIGGER', { type: 'cron', cron: '0 8 * * *' })
    const stored = { nodes: [trigger, step('r', 'ROUTER', { value: 7, cases, old: true })] }
    expect(openGraph(stored).trigger).toEqual({ type: 'manual' })
    expect(nodesOf(stored)).toEqual([
      ['t', 'TRIGGER', 't', { type: 'manual' }],
      [
        'r',
        'ROUTER',
        'r',
        {
          value: '',
          cases: [
            { name: 'Branch', operator: '==', operand: '' },
            { name: 'B', operator: 'contains', operand: 'x' },
            { name: 'Branch', operator: '==', operand: '' },
          ],
        },
      ],
    ])
  })

  it('keeps a trigger that only a newer version knows', () => {
    const config = { type: 'email_received', mailbox: { id: 'm1' } }
    const graph = openGraph({ nodes: [step('t', 'TRIGGER', config)] })
    expect([graph.trigger, graph.nodes[0]!.config]).toEqual([{ type: 'email_received' }, config])
    // The change names only `note`, and the type has to outlast it: a flow edited here must not
    // lose a trigger that is unknown here.
    expect(changeConfig(graph, 't', { note: 1 }).trigger).toEqual(graph.trigger)
  })

  it('names steps that have no name by their kind', () => {
    const nameless = { id: 'a', type: 'HTTP', config: {} }
    expect(openGraph({ nodes: [nameless] }).nodes[1]!.name).toBe('HTTP Request')
    // An empty name is still a name. Only a missing one is filled in.
    expect(openGraph({ nodes: [{ ...nameless, name: '' }] }).nodes[1]!.name).toBe('')
  })

  it('loses settings of its trigger that nobody can read', () => {
    // A `null` project, a reference without a provider and the unknown `own` are all kept; only
    // the missing type is added.
    const good = { schedule: { cron: '0 8 * * *', project_id: null }, trigger_ref: { name: 'n' }, own: [1] }
    const opened = (config: Record<string, unknown>) =>
      openGraph({ nodes: [step('t', 'TRIGGER', config)] }).nodes[0]!.config
    expect(opened(good)).toEqual({ ...good, type: 'manual' })
    // One bad member spoils the whole setting: `trigger_ref` goes because its `name` is no text,
    // though its `provider` is.
    const bad = { schedule: null, trigger_ref: { provider: 'p', name: {} }, filters: 'f', connection_id: 5 }
    expect(opened(bad)).toEqual({ type: 'manual' })
  })

  it('of an older version opens with routers', () => {
    const condition = { left: '{{ a }}', operator: '>', right: '5' }
    const nodes = [
      step('t', 'TRIGGER'),
      { ...step('i', 'IF', { condition }), name: 'If' },
      { ...step('s', 'SWITCH', { value: 'x', cases: [{ name: 'A' }] }), name: 'Mine' },
    ]
    // Of the `IF` step's ways, `true` follows its one case, `Branch 1`, while `false` and a
    // missing label both become `default`. A label that is neither stays as it is.
    const edges = ['true', 'false', undefined, 'odd'].map((label, place) => ({
      from: 'i',
      to: `x${place}`,
      label,
    }))
    const graph = openGraph({ nodes, edges })
    // The name `If` turns into `Router`, but `Mine` is kept.
    expect(graph.nodes.slice(1).map(({ type, name, config }) => [type, name, config])).toEqual([
      ['ROUTER', 'Router', { value: '{{ a }}', cases: [{ name: 'Branch 1', operator: '>', operand: '5' }] }],
      ['ROUTER', 'Mine', { value: 'x', cases: [{ name: 'A' }] }],
    ])
    expect(graph.edges.map(({ label }) => label)).toEqual(['Branch 1', 'default', 'default', 'odd'])
  })

  // Without an `output_kind` the mode decides: `auto` means structured, `manual` only if its
  // schema has at least one property, and no mode means text. A stored kind wins over the mode, as
  // the last row shows.
  it.each([
    ['text', {}],
    ['structured', { output_mode: 'auto' }],
    ['text', { output_mode: 'manual', output_schema: { properties: {} } }],
    ['structured', { output_mode: 'manual', output_schema: { properties: { a: {} } } }],
    ['text', { output_kind: 'text', output_mode: 'auto' }],
  ])('says that an agent hands on %s after %j', (kind, config) =>
    expect(openGraph({ nodes: [step('a', 'AI', config)] }).nodes[1]!.config.output_kind).toBe(kind),
  )
})
