/*
 * Checks which variables a step is offered, in which order, and how typed text ranks them. Each
 * test draws a small flow, builds the catalog for one of its steps and compares paths, labels or
 * group titles. The order of the expected lists is part of what is tested.
 */
import { describe, expect, it } from 'vitest'
import type { FlowGraph, FlowNode } from '@/core/flow-graph'
import { graphOf as drawnGraph, step } from '../graph/testing'
import { buildVariableCatalog, groupVariables, rankVariableSuggestions } from './variable-catalog'

/**
 * The name falls back to the id, so titles in the expectations read like ids. An empty name brings
 * out the default one, such as "Run Agent".
 */
const node = (id: string, type: string, config: Record<string, unknown> = {}, name = id): FlowNode => ({
  ...step(id, type, config),
  name,
})

/**
 * An edge is written as "from to", with its label as an optional third word.
 */
const graphOf = (
  nodes: FlowNode[],
  edges: string[],
  action_schemas: FlowGraph['action_schemas'] = {},
): FlowGraph => ({ ...drawnGraph(edges, ...nodes), action_schemas })

const email = { type: 'object', properties: { email: { type: 'string' } } }
const start = node('start', 'TRIGGER', { type: 'manual', input_schema: email }, '')

/**
 * Builtins are left out, so that the expected lists hold only what comes from the flow, its input
 * and its secrets.
 */
const pathsOf = (graph: FlowGraph, id: string, secretNames?: string[]) =>
  buildVariableCatalog(graph, id, undefined, { includeBuiltins: false, secretNames }).map(({ path }) => path)

describe('the values that a step may read', () => {
  it('come from the steps before it, the nearest first, then from the previous one as its input', () => {
    const graph = graphOf(
      [
        start,
        node('a', 'WEBSEARCH'),
        node('b', 'STORE', { key: ' total ' }),
        node('now', 'HTTP'),
        node('c', 'HTTP'),
      ],
      ['start a', 'a b', 'b now', 'now c'],
    )
    // `b` is nearer than `a` and comes first. It is also the direct predecessor, so its fields
    // return below `input`. The blanks around the key ` total ` are gone in `store.total`, and
    // `c`, which runs later, adds nothing.
    expect(pathsOf(graph, 'now', ['TOKEN'])).toEqual([
      'steps.b.output.key',
      'steps.b.output.value',
      'store.total',
      'steps.a.output.results',
      'steps.a.output.results.length',
      'steps.a.output.results.0.title',
      'steps.a.output.results.0.url',
      'steps.a.output.results.0.snippet',
      'trigger.input.email',
      'input',
      'input.key',
      'input.value',
      'secrets.TOKEN',
    ])
    expect(groupVariables(buildVariableCatalog(graph, 'now', undefined)).map(({ title }) => title)).toEqual([
      'Utilities',
      'b',
      'a',
      'Trigger',
      'Input (previous step)',
    ])
  })

  it('hold the current item inside the body of a loop, not after it', () => {
    const nodes = [start, node('loop', 'LOOP'), node('each', 'HTTP'), node('after', 'HTTP')]
    // `after` hangs on the `done` edge, so its way back to the trigger crosses no `body` edge.
    const graph = graphOf(nodes, ['start loop', 'loop each body', 'loop after done'])
    const words = ['item', 'index', 'items', 'items_count']
    expect(pathsOf(graph, 'each').filter((path) => words.includes(path))).toEqual(words)
    expect(pathsOf(graph, 'after').filter((path) => words.includes(path))).toEqual([])
  })

  it('follow what each kind of step is set to hand on', () => {
    const action = { action_ref: { provider: 'crm', name: 'find' } }
    // `text` has a schema but isn't set to structured output, so it hands on only `response`;
    // `code` is structured without a schema and gets `result`. `router` adds nothing, and the dash
    // in `my-key` leaves that step without a `store.` path.
    const graph = graphOf(
      [
        node('text', 'AI', { output_schema: email }, ''),
        node('shaped', 'AI', { output_kind: 'structured', output_schema: email }),
        node('code', 'CODE', { output_kind: 'structured' }),
        node('known', 'ACTION', action),
        node('listed', 'ACTION', action, ''),
        node('router', 'ROUTER'),
        node('key', 'STORE', { key: 'my-key' }),
        node('end', 'HTTP'),
      ],
      ['text', 'shaped', 'code', 'known', 'listed', 'router', 'key'].map((id) => `${id} end`),
      { known: { ...action, output_schema: { type: 'array', items: email } } },
    )
    // `listed` has no schema of its own in the graph, so its fields come from the connected
    // provider's action of the same name.
    const connected = [{ provider: 'crm', actions: [{ name: 'find', output_schema: email }] }]
    const variables = buildVariableCatalog(graph, 'end', connected, {
      includeBuiltins: false,
      includeInput: false,
    })
    // The code path drops the `.output` part, and a label shows `[n]` where the path has index 0.
    expect(variables.map(({ path, codePath, displayLabel }) => [path, codePath, displayLabel])).toEqual([
      ['steps.text.output.response', 'steps.text.response', 'Run Agent › response'],
      ['steps.shaped.output.email', 'steps.shaped.email', 'shaped › email'],
      ['steps.code.output.result', 'steps.code.result', 'code › result'],
      ['steps.known.output.items', 'steps.known.items', 'known › items'],
      ['steps.known.output.items.length', 'steps.known.items.length', 'known › items.length'],
      ['steps.known.output.items.0.email', 'steps.known.items.0.email', 'known › items[n].email'],
      ['steps.listed.output.email', 'steps.listed.email', 'listed › email'],
      ['steps.key.output.key', 'steps.key.key', 'key › key'],
      ['steps.key.output.value', 'steps.key.value', 'key › value'],
    ])
  })

  it('are found in a circle, and without a step before', () => {
    // Each step precedes the other here, yet `a` is not offered its own output. The id
    // `constructor` is also a property that plain objects inherit, so a lookup by id must not
    // mistake that for an entry.
    const graph = graphOf(
      [node('a', 'HTTP'), node('constructor', 'DELAY')],
      ['a constructor', 'constructor a'],
    )
    expect(pathsOf(graph, 'a')).toEqual([
      'steps.constructor.output.status',
      'steps.constructor.output.duration',
      'input',
      'input.status',
      'input.duration',
    ])
    // A step that isn't in the graph still gets the bare `input`.
    expect(pathsOf(graphOf([], []), 'gone')).toEqual(['input'])
  })
})

it('puts what begins with the typed text first', () => {
  const graph = graphOf(
    [start, node('response', 'AI'), node('web', 'HTTP')],
    ['start response', 'response web'],
  )
  // Blanks around the query and its case are ignored. The match `[0, 4]` covers the four letters
  // of `resp`, with the end excluded.
  const found = rankVariableSuggestions(buildVariableCatalog(graph, 'web', undefined), ' RESP ')
  expect(found.map(({ variable, match }) => [variable.path, match])).toEqual([
    ['steps.response.output.response', [0, 4]],
    ['input.response', [0, 4]],
  ])
  expect(rankVariableSuggestions(buildVariableCatalog(graph, 'web', undefined), '')).toHaveLength(20)
})
