/*
 * Pins down how variable paths are read, written for scripts, named for people and changed at
 * their list indices. Most checks are tables of a path and its expected result, so a new form of
 * path needs little more than a new row. One small graph supplies the step names for the label
 * checks.
 */
import { expect, it } from 'vitest'
import type { FlowGraph } from '@/core/flow-graph'
import {
  fillIndexLabels,
  indexSegments,
  parseVariablePath,
  setIndexSegment,
  variableChipLabel,
  variableCodePath,
  variableDisplayLabel,
} from './variable-path'

// The near misses matter most here: "outputs" is a field and not the word "output", "inputs" isn't
// "input", and a step id can't begin with a digit. Spaces around a path are dropped.
it.each([
  ['steps.n1.output', { kind: 'steps', nodeId: 'n1', fieldPath: '' }],
  ['steps.n1', { kind: 'steps', nodeId: 'n1', fieldPath: '' }],
  ['steps.n1.output.a.b', { kind: 'steps', nodeId: 'n1', fieldPath: 'a.b' }],
  ['steps.n1.outputs', { kind: 'steps', nodeId: 'n1', fieldPath: 'outputs' }],
  ['steps.trigger.output', { kind: 'steps', nodeId: 'trigger', fieldPath: '' }],
  ['steps.1n.output', { kind: 'unknown', path: 'steps.1n.output' }],
  [' trigger.input.email ', { kind: 'trigger', fieldPath: 'email' }],
  ['steps.trigger.input.email', { kind: 'trigger', fieldPath: 'email' }],
  ['steps.trigger', { kind: 'trigger', fieldPath: '' }],
  ['input.x', { kind: 'input', fieldPath: 'x' }],
  ['inputs', { kind: 'unknown', path: 'inputs' }],
  ['item.name', { kind: 'loop', name: 'item', fieldPath: 'name' }],
  ['items_count', { kind: 'loop', name: 'items_count', fieldPath: '' }],
  ['store.total', { kind: 'store', key: 'total' }],
  ['secrets.TOKEN', { kind: 'secret', name: 'TOKEN' }],
  ['random.int(1,100)', { kind: 'builtin', path: 'random.int(1,100)' }],
  ['', { kind: 'unknown', path: '' }],
])('reads %j', (path, ref) => {
  expect(parseVariablePath(path)).toEqual(ref)
})

it('writes a path for scripts, which reach neither stored values nor utilities', () => {
  const paths = ['steps.n1.output.a', 'trigger.input.b', 'item.c', 'input', 'secrets.D', 'store.total', 'now']
  expect(paths.map(variableCodePath)).toEqual([
    'steps.n1.a',
    'steps.trigger.input.b',
    'item.c',
    'input',
    'secrets.D',
    undefined,
    undefined,
  ])
})

/**
 * The blank name makes the trigger fall back to "Trigger"; the spaces around "Read numbers" must
 * vanish from labels.
 */
const graph: FlowGraph = {
  nodes: [
    { id: 'start', type: 'TRIGGER', name: ' ', config: {} },
    { id: 'n1', type: 'HTTP', name: ' Read numbers ', config: {} },
  ],
  edges: [],
  trigger: { type: 'manual' },
  action_schemas: {},
}

// Each row has the path, the one-line name and the two parts of the chip. "gone" is no node of the
// graph, so its id stands in for a name.
it.each([
  ['steps.n1.output.rows.0.sum', 'Read numbers › rows[n].sum', ['rows[n].sum', 'Read numbers']],
  ['steps.n1.output', 'Read numbers', ['Read numbers', undefined]],
  ['steps.gone.output.a', 'gone › a', ['a', 'gone']],
  ['trigger.input', 'Trigger › input', ['input', 'Trigger']],
  ['trigger.input.a', 'Trigger › a', ['a', 'Trigger']],
  ['input', 'Input (previous step)', ['input', 'Previous step']],
  ['input.a', 'Input › a', ['a', 'Input']],
  ['item.0.a', 'Loop › item.[n].a', ['item.[n].a', 'Loop']],
  ['store.k', 'Store › k', ['k', 'Store']],
  ['secrets.k', 'Secrets › k', ['k', 'Secrets']],
  ['now', 'Utilities › now', ['now', 'Utilities']],
  ['foo bar', 'foo bar', ['foo bar', undefined]],
])('names %j', (path, whole, [primary, secondary]) => {
  expect(variableDisplayLabel(path, { graph })).toBe(whole)
  expect(variableChipLabel(path, { graph })).toEqual(secondary ? { primary, secondary } : { primary })
})

it('shows and changes the places in lists', () => {
  const path = 'results.2.rows.0.url'
  // Three placeholders meet two indices, so the last "[n]" stays as it is.
  expect(fillIndexLabels('results[n].rows[n].url[n]', path)).toBe('results[2].rows[0].url[n]')
  // Positions count all segments from 0, not just the indices.
  expect(indexSegments(path)).toEqual([
    { position: 1, value: 2, label: 'results' },
    { position: 3, value: 0, label: 'rows' },
  ])
  // Fractions are cut off, and what is negative or no number becomes 0. Position 0 holds
  // "results", which is no index, so the path comes back unchanged.
  expect(setIndexSegment(path, 1, 7.9)).toBe('results.7.rows.0.url')
  expect(setIndexSegment(path, 3, -1)).toBe('results.2.rows.0.url')
  expect(setIndexSegment(path, 3, Number.NaN)).toBe('results.2.rows.0.url')
  expect(setIndexSegment(path, 0, 1)).toBe(path)
})
