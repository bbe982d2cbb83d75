import { describe, expect, it } from 'vitest'
import type { FlowActionSchema, FlowGraph } from '@/core/flow-graph'
import { graphOf, routerConfig, step } from '../graph/testing'
import { firstInvalidNodeId, flowValidationIssues, isFlowGraphValid, validateFlowNode } from './check-graph'

type Config = Record<string, unknown>

const mcp = (config: Config = {}) => ({
  action_ref: { provider: 'mcp-data', name: 'run' },
  connection_id: 'c1',
  ...config,
})
const tool = (schema: Partial<FlowActionSchema>) => ({
  action_ref: { provider: 'mcp-data', name: 'run' },
  ...schema,
})
const noConnection = 'Choose a connection — pick this tool again from the connected app'
const fixed = (name: string) =>
  `"${name}" must be a fixed value, since a variable could change what the tool runs`
const missing = (name: string) => `Required input "${name}" is missing — fill it in the step settings`
const noAmount = 'Delay amount is required — set a positive amount in the step settings'

describe('a step', () => {
  it.each<[type: string, config: Config, messages: string[]]>([
    ['TRIGGER', { type: 'manual' }, []],
    [
      'TRIGGER',
      { type: 'recurring' },
      ['Schedule is required', 'Timezone is required', 'Project is required'],
    ],
    [
      'TRIGGER',
      { type: 'integration', trigger_ref: { provider: 'mcp-x', name: 'y' }, filters: { a: '{{' } },
      [noConnection],
    ],
    [
      'TRIGGER',
      {
        type: 'integration',
        trigger_ref: { provider: 'mcp-x', name: 'y' },
        connection_id: 'c',
        filters: { a: ['{{ b }}'] },
      },
      ['Tool inputs must be fixed values, since a trigger has no earlier step to read from'],
    ],
    ['ACTION', {}, ['No integration action selected — pick an action in the step settings']],
    ['AI', { prompt: '' }, []],
    ['HTTP', { url: ' ' }, ['URL is required — enter a URL in the step settings']],
    ...[undefined, null, 0, -1, '0', '-3', ' '].map((amount): [string, Config, string[]] => [
      'DELAY',
      { amount },
      [noAmount],
    ]),
    ...[5, '5', '{{ input.wait }}'].map((amount): [string, Config, string[]] => ['DELAY', { amount }, []]),
    ['DELAY', { amount: 0, input: { amount: 2 } }, []],
    ['STORE', { key: 'a', value: 0 }, []],
    ['CODE', { code: ' ', sourceCode: { code: 'x' } }, []],
    [
      'LOOP',
      { items: '' },
      ['Items is required — set an array or template to iterate', 'Connect a "Body" edge to the loop body'],
    ],
    [
      'MESSAGE',
      { icon_url: 'http://x.example/a.png', destination: 'dm' },
      ['Message is required', 'Avatar link must start with https://', 'DM id is required'],
    ],
    [
      'MESSAGE',
      { message: 'Hi', destination: 'agent_session', thread_id: 't', icon_url: '{{ input.icon }}' },
      [],
    ],
    [
      'MESSAGE',
      { message: 'Hi', destination: 'project' },
      ['Project channels were removed — post to a channel or an agent thread instead'],
    ],
    [
      'ROUTER',
      {},
      ['Router value is required — set the expression to match on', 'Add at least one named branch'],
    ],
    ['constructor', {}, []],
  ])('%s with %j lacks %j', (type, config, messages) => {
    const node = step('s', type, config)
    expect(validateFlowNode(node, graphOf([], node))).toEqual(messages)
  })

  it('of a connected app needs the inputs that the app asks for', () => {
    const config = {
      action_ref: { provider: 'mail', name: 'send' },
      input: { to: ' ', copies: 0, isDraft: false },
    }
    const node = step('s', 'ACTION', config)
    const input_schema = { required: ['to', 'copies', 'isDraft', 'constructor', 7] }
    const context = { catalogByRef: new Map([['mail/send', { input_schema }]]) }
    const graph = graphOf([], node)
    expect(validateFlowNode(node, graph)).toEqual([])
    expect(validateFlowNode(node, graph, context)).toEqual([missing('to'), missing('constructor')])
    const own = { ...graph, action_schemas: { s: tool({ input_schema: {} }) } }
    expect(validateFlowNode(node, own, context)).toEqual([])
  })

  it.each<[what: string, config: Config, schema: Partial<FlowActionSchema>, messages: string[]]>([
    [
      'no connection',
      { connection_id: '' },
      { input_schema: { required: ['a'] } },
      [noConnection, missing('a')],
    ],
    [
      'run data in what it runs',
      { input: { code: ['{{ x }}'], command: 'ls {{ x }}', name: '{{ x }}' } },
      { opaque: true },
      [fixed('command'), fixed('code')],
    ],
  ])('of a tool server is checked for %s', (_what, config, schema, messages) => {
    const node = step('s', 'ACTION', mcp(config))
    const graph = { ...graphOf([], node), action_schemas: { s: tool(schema) } }
    expect(validateFlowNode(node, graph)).toEqual(messages)
  })

  it.each([
    ['data.rows', ["Another step reads this tool's data, but its output shape is unknown — use Test step"]],
    ['database', []],
  ])('of a tool server that gives text, read at %s, lacks %j', (path, messages) => {
    const node = step('a.b(', 'ACTION', mcp())
    const reader = step('c', 'AI', { prompt: `{{ steps.a.b(.output.${path} }}` })
    const graph = {
      ...graphOf([], node, reader),
      action_schemas: { 'a.b(': tool({ output_source: 'text' }) },
    }
    expect(validateFlowNode(node, graph)).toEqual(messages)
  })

  it('that branches needs a step on each named branch', () => {
    const node = step('r', 'ROUTER', routerConfig('A', ' B ', ''))
    const graph = graphOf(['r a A'], node)
    expect(validateFlowNode(node, graph)).toEqual([
      'Every branch needs a name',
      'Branch "B" is empty — add at least one step (Otherwise may stay empty)',
    ])
  })
})

describe('a flow', () => {
  it.each<[isValid: boolean, what: string, graph: FlowGraph]>([
    [true, 'one beginning', graphOf(['start a', 'a b'])],
    [false, 'two beginnings', graphOf(['start a', 'b c'])],
    [false, 'no beginning', graphOf(['a b', 'b a'])],
    [false, 'no steps', graphOf([])],
    [false, 'a step that lacks something', graphOf(['start a'], step('a', 'HTTP'))],
  ])('can run: %s with %s', (isValid, _what, graph) => expect(isFlowGraphValid(graph)).toBe(isValid))

  it('names its incomplete steps in their order', () => {
    const graph = graphOf(['start b', 'b a'], step('start', 'TRIGGER'), step('a', 'HTTP'), step('b', 'HTTP'))
    expect([...flowValidationIssues(graph).keys()]).toEqual(['b', 'a'])
    expect(firstInvalidNodeId(graph)).toBe('b')
  })
})
