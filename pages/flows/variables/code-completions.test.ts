/*
 * Checks what is offered at a caret in a script line, and how references in such a line are found
 * and explained. A flow of trigger, web search, loop and code step gives one catalog, built for
 * the code step. The tests share it and only read it.
 */
import { expect, it } from 'vitest'
import type { FlowGraph, FlowNode } from '@/core/flow-graph'
import { codeCompletions, codeReferenceAt, codeReferences, describeCodeReference } from './code-completions'
import { buildVariableCatalog } from './variable-catalog'

const node = (id: string, type: string, name: string, config = {}): FlowNode => ({ id, type, name, config })
const graph: FlowGraph = {
  nodes: [
    node('start', 'TRIGGER', '', { input_schema: { properties: { email: { type: 'string' } } } }),
    node('web', 'WEBSEARCH', 'Find *news*'),
    node('each', 'LOOP', 'Each'),
    node('code', 'CODE', 'Code'),
  ],
  edges: [
    { from: 'start', to: 'web' },
    { from: 'web', to: 'each' },
    { from: 'each', to: 'code', label: 'body' },
  ],
  trigger: { type: 'manual' },
  action_schemas: {},
}
const variables = buildVariableCatalog(graph, 'code', undefined, {
  includeBuiltins: false,
  secretNames: ['KEY'],
})
/**
 * Puts a dot behind each name that leads on, so `input.` in the table is the name `input` with
 * more below it. The number beside it tells how many typed characters are replaced.
 */
const offered = (text: string) => {
  const { items, replaced } = codeCompletions(text, variables)
  return [items.map(({ name, leadsOn }) => (leadsOn ? `${name}.` : name)).join(' '), replaced]
}

it.each([
  ['return ste', ['steps.', 3]],
  ['return Ste', ['', 3]],
  ['{ ...inp', ['input.', 3]],
  ['', ['input. steps. secrets. console item index items items_count', 0]],
  ['const a = steps.', ['each. web. trigger.', 0]],
  ['steps.NEWS', ['web.', 4]],
  ['steps.web.', ['results.', 0]],
  ['steps.web.results.', ['0. length', 0]],
  ['steps.web.results.0.T', ['title', 1]],
  ['input.', ['iterations results.', 0]],
  ['secrets.', ['KEY', 0]],
  ['foo.', ['', 0]],
  ['foo.inp', ['', 0]],
  ['mysteps.', ['', 0]],
])('completes %j', (text, expected) => {
  expect(offered(text)).toEqual(expected)
})

it('finds what a script reads of the flow', () => {
  // `...input` is spread and counts, while `a.input` is a member and doesn't. `index` is missing
  // from the list, but is still found by its place.
  const line = 'return { ...input, url: steps.web.results.0.url, mine: a.input, n: index }'
  expect(codeReferences(line).map(({ path }) => path)).toEqual(['input', 'steps.web.results.0.url'])
  expect(codeReferenceAt(line, line.indexOf('web'))?.path).toBe('steps.web.results.0.url')
  // Five columns on is just behind the last letter of `index`, where a caret still belongs to the
  // word.
  expect(codeReferenceAt(line, line.indexOf('index') + 5)?.path).toBe('index')
  expect(codeReferenceAt(line, 2)).toBeUndefined()
})

it('explains it, and takes no name for markup', () => {
  expect(describeCodeReference('steps.web.results.0.title', variables, graph)).toEqual([
    String.raw`**Find \*news\* › results\[0\]\.title**`,
    String.raw`Node: Find \*news\* (${'`web`'})`,
    '`steps.web.results.0.title`',
    'Type: `string`',
  ])
  expect(describeCodeReference('input', variables, graph).slice(0, 2)).toEqual([
    String.raw`**Input \(previous step\)**`,
    'Previous step output',
  ])
})
