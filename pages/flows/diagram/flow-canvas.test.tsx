// @vitest-environment happy-dom
import { afterEach, describe, expect, it, vi } from 'vitest'
import { type StepPickerRequest, useFlowBuilderStore } from '../builder/flow-store'
import { edgesOf, graphOf, routerConfig, step } from '../graph/testing'
import { useStepPickerPosition } from '../picker/step-picker'
import { nextBranchLabel, placePickedStep } from './flow-canvas'

/**
 * Reads the state anew at each call; a snapshot kept from before a step was placed would still
 * hold the old graph.
 */
const store = () => useFlowBuilderStore.getState()
const router = step('r', 'ROUTER', routerConfig('A'))
const code = {
  key: 'tool:code',
  label: 'Code',
  categories: [],
  // Only what placing reads from a built step: type, name and config.
  build: () => ({ type: 'CODE', name: 'Code', config: {} }),
}

// All tests share one store, so a graph or picker left behind would reach the next.
afterEach(() => store().reset())

// Edges are written as source, target and, where there is one, label. Each row's picker has
// another key, and that key alone decides how the step is wired in.
describe('a picked step', () => {
  const at = { x: 0, y: 0 }
  it.each<[where: string, edges: string[], picker: StepPickerRequest, after: string[]]>([
    [
      'into a branch',
      ['l a body'],
      { ...at, splice: { from: 'l', to: 'a', label: 'body' } },
      ['l new body', 'new a'],
    ],
    [
      'into one of two branches that lead to the same step',
      ['r a A', 'r a default'],
      { ...at, splice: { from: 'r', to: 'a', label: 'A' } },
      ['r a default', 'r new A', 'new a'],
    ],
    [
      'behind a last step',
      ['l a body'],
      { ...at, appendFrom: 'a', appendLabel: null },
      ['l a body', 'a new'],
    ],
    [
      'on an empty branch',
      ['l a body'],
      { ...at, appendFrom: 'l', appendLabel: 'done' },
      ['l a body', 'l new done'],
    ],
    ['where branches meet', ['r a A'], { ...at, appendJoinFrom: 'r' }, ['r a A', 'r new default', 'a new']],
    ['in place of another', ['l a body'], { ...at, replaceNodeId: 'a' }, ['l new body']],
  ])('goes %s', (_where, edges, picker, after) => {
    useFlowBuilderStore.setState({ graph: graphOf(edges, step('l', 'LOOP'), router), picker })
    // Not null, since each row sets a picker. On replacing, the id is that of the old step, 'a',
    // so 'l a body' reads 'l new body'.
    const id = placePickedStep(code)!
    // The id of an added step is not known beforehand. Word boundaries keep an id as short as 'a'
    // from being replaced inside 'default'.
    expect(
      edgesOf(store().graph).map((edge) => edge.replaceAll(new RegExp(`\\b${id}\\b`, 'g'), 'new')),
    ).toEqual(after)
    expect(store()).toMatchObject({ selectedNodeId: id, picker: null })
  })
})

// The first free branch wins; once all are taken it is the last one again, hence 'default' twice.
// A step that does not branch gets no label.
it.each<[edges: string[], label: string | undefined]>([
  [[], 'A'],
  [['r a A'], 'default'],
  [['r a A', 'r b default'], 'default'],
])('an edge drawn from a router with %j belongs to %s', (edges, label) => {
  useFlowBuilderStore.setState({ graph: graphOf(edges, router, step('x')) })
  expect(nextBranchLabel('r')).toBe(label)
  expect(nextBranchLabel('x')).toBeUndefined()
})

// Too far right or down, the picker is pulled back, from 1000 to 672 and from 700 to 332; too near
// the corner, it is held 8 pixels off.
it('opens the picker within the window', () => {
  vi.stubGlobal('innerWidth', 1200)
  vi.stubGlobal('innerHeight', 800)
  expect(useStepPickerPosition(1000, 700)).toEqual({ left: 672, top: 332 })
  expect(useStepPickerPosition(2, 3)).toEqual({ left: 8, top: 8 })
  expect(useStepPickerPosition(2, undefined)).toBeUndefined()
})
