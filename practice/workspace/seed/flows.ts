/** Automations of the sample workspaces, each with another way of starting and of going on. */
import type { FlowRecord } from '@/core/endpoints/flows'
import type { FlowActionSchema, FlowEdge, FlowGraph, FlowNode } from '@/core/flow-graph'

import { DAY, HOUR, stableId } from '../world'
import { flowAppAction } from './flow-apps'
import type { PersonKey, WorkspaceKey } from './people'

/**
 * The id depends on the name alone: renaming a flow gives it another id, and two flows of the same
 * name would share one, even in different workspaces.
 */
export const flowIdOf = (name: string): string => stableId(`flow ${name}`)

/**
 * The name has to match the one in samples letter for letter, or the id points to no sample flow.
 */
const sampleRecord = (name: string): FlowRecord => ({ id: flowIdOf(name), version: { display_name: name } })

/** Those that conversations and agents speak of. */
export const sampleFlows = {
  digest: sampleRecord('Monday digest'),
  returns: sampleRecord('Answer returns'),
}

export interface FlowSeed {
  workspace: WorkspaceKey
  owner: PersonKey
  name: string
  /**
   * Counted in minutes, with DAY and HOUR as factors. It need not equal the newest run: the Monday
   * digest has 2 days here, while its last run was 7 days ago.
   */
  minutesAgo: number
  /** How the last runs went, the newest first. One that runs by the clock did so when it was next due. */
  runs: { minutesAgo: number; failsAt?: string; error?: string }[]
  /**
   * Set only for the flow that answers returns; the others leave it out.
   */
  isArmed?: boolean
  graph: FlowGraph
}

/**
 * A tuple, so that a graph reads like a table; graph() gives the four places their names.
 */
type Step = readonly [id: string, type: string, name: string, config: Record<string, unknown>]
/** "a > b", or "a > b : label" for a branch. */
type Link = string

/**
 * Turns the short notation into a full graph. The trigger must be the first step, since its config
 * decides the trigger type of the whole graph. It runs while samples is being built, so a mistake
 * that throws here stops the module from loading.
 */
function graph(steps: readonly Step[], links: readonly Link[]): FlowGraph {
  const nodes = steps.map(([id, type, name, config]): FlowNode => ({ id, type, name, config }))
  const edges = links.map((link): FlowEdge => {
    // Ids may hold only letters, digits and underscores, with exactly one space around the signs.
    // A link of another form gives null, and taking it apart throws.
    const [, from, to, label] = /^(\w+) > (\w+)(?: : (.+))?$/.exec(link)!
    // 'wish > refund : Refund' becomes from wish, to refund, label Refund, while 'mail > sort'
    // gets no label key at all. Whether steps with these ids exist is not checked.
    return { from: from!, to: to!, ...(label && { label }) }
  })
  // Keyed by the id of the step, not by the action, so two steps with the same action get an entry
  // each.
  const action_schemas: Record<string, FlowActionSchema> = {}
  for (const { id, type, config } of nodes) {
    if (type !== 'ACTION') continue
    // The cast checks nothing at run time: an ACTION step without an action_ref would throw here.
    const { provider, name } = config.action_ref as FlowActionSchema['action_ref']
    // Only provider and name are copied from the ref. For the step 'label' the schemas are those
    // of google-mail.send_message, which require to and subject.
    action_schemas[id] = { action_ref: { provider, name }, ...flowAppAction(provider, name) }
  }
  // An empty list of steps would throw here. A first step without a type in its config would not;
  // it would give the text "undefined".
  return { nodes, edges, trigger: { type: String(nodes[0]!.config.type) }, action_schemas }
}

/**
 * The same text that sampleFiles hashes against, so project('numbers') gives the id under which
 * the files of that project are found. The key is any string, so a typing mistake compiles and
 * leads to an id that nothing matches.
 */
const project = (key: string): string => stableId(`project ${key}`)
/**
 * The workspace is part of the text, so two workspaces that use the same provider get different
 * connection ids.
 */
const connection = (workspace: string, provider: string): string =>
  stableId(`connection ${workspace} ${provider}`)
/**
 * Takes the workspace in as well, because channels of different workspaces may have the same name.
 */
const channel = (workspace: string, name: string): string => stableId(`channel ${workspace} ${name}`)

/**
 * Each field is text and each is required: textFields('wish', 'order') asks for both.
 */
const textFields = (...names: string[]) => ({
  type: 'object',
  properties: Object.fromEntries(names.map((name) => [name, { type: 'string' }])),
  required: names,
})

/**
 * Describes the input of the webhook flow. Its loop reads trigger.input.suppliers, so that
 * property name must stay the same in both.
 */
const supplierList = {
  type: 'object',
  properties: {
    suppliers: { type: 'array', items: { type: 'string' }, description: 'Their names, as ["Nordwool"].' },
  },
  required: ['suppliers'],
}

/**
 * Step ids appear in the links and inside the templates, as in steps.numbers.output.body, and
 * nothing checks the templates, so an id has to be renamed in all these places. Labels leaving a
 * router repeat the names of its cases, apart from 'default', which has no case; those leaving a
 * loop are 'body' and 'done'. A failsAt holds the shown name of a step, 'Read the numbers', not
 * its id. The cron text 0 8 * * 1 means Mondays at 8:00 in the given timezone, which is why the
 * runs of that flow lie 7 days apart.
 */
export const samples: readonly FlowSeed[] = [
  {
    workspace: 'northwind',
    owner: 'yara',
    name: 'Monday digest',
    minutesAgo: 2 * DAY,
    runs: [
      { minutesAgo: 7 * DAY },
      { minutesAgo: 14 * DAY },
      {
        minutesAgo: 21 * DAY,
        failsAt: 'Read the numbers',
        error: 'The shop did not answer in 30 seconds.',
      },
    ],
    graph: graph(
      [
        [
          'start',
          'TRIGGER',
          'Every Monday',
          {
            type: 'recurring',
            schedule: { cron: '0 8 * * 1', timezone: 'Europe/Berlin', project_id: project('numbers') },
          },
        ],
        [
          'numbers',
          'HTTP',
          'Read the numbers',
          { url: 'https://shop.northwind.example/reports/week', method: 'GET', headers: {}, body: '' },
        ],
        [
          'summary',
          'AI',
          'Sum them up',
          {
            prompt: 'Tell in three sentences what stands out: {{ steps.numbers.output.body }}',
            input_mode: 'auto',
            output_kind: 'text',
          },
        ],
        [
          'post',
          'MESSAGE',
          'Tell the channel',
          {
            destination: 'topic',
            topic_id: channel('northwind', 'launch'),
            message: '{{ steps.summary.output.response }}',
          },
        ],
      ],
      ['start > numbers', 'numbers > summary', 'summary > post'],
    ),
  },
  {
    workspace: 'northwind',
    owner: 'mina',
    name: 'Answer returns',
    minutesAgo: 5 * HOUR,
    isArmed: true,
    runs: [{ minutesAgo: 5 * HOUR }, { minutesAgo: 27 * HOUR }],
    graph: graph(
      [
        [
          'mail',
          'TRIGGER',
          'New message',
          {
            type: 'integration',
            trigger_ref: { provider: 'google-mail', name: 'message_received' },
            connection_id: connection('northwind', 'google-mail'),
            filters: { label: 'Returns' },
            output_schema: textFields('subject', 'from', 'body'),
          },
        ],
        [
          'sort',
          'AI',
          'What do they want?',
          {
            prompt: 'Is this a refund, an exchange or something else? {{ trigger.input.body }}',
            input_mode: 'auto',
            output_kind: 'structured',
            output_schema: textFields('wish', 'order'),
          },
        ],
        [
          'wish',
          'ROUTER',
          'By wish',
          {
            value: '{{ steps.sort.output.wish }}',
            cases: [
              { name: 'Refund', operator: '==', operand: 'refund' },
              { name: 'Exchange', operator: '==', operand: 'exchange' },
            ],
          },
        ],
        [
          'refund',
          'HTTP',
          'Pay back',
          {
            url: 'https://shop.northwind.example/orders/{{ steps.sort.output.order }}/refund',
            method: 'POST',
            headers: {},
            body: '',
          },
        ],
        [
          'label',
          'ACTION',
          'Send a label',
          {
            action_ref: { provider: 'google-mail', name: 'send_message' },
            connection_id: connection('northwind', 'google-mail'),
            input: {
              to: '{{ trigger.input.from }}',
              subject: 'Your exchange',
              body: 'Put the label on the parcel, and send it back.',
            },
          },
        ],
        [
          'ask',
          'MESSAGE',
          'Ask a colleague',
          {
            destination: 'topic',
            topic_id: channel('northwind', 'support'),
            message: 'Who can answer this? {{ trigger.input.subject }}',
          },
        ],
      ],
      [
        'mail > sort',
        'sort > wish',
        'wish > refund : Refund',
        'wish > label : Exchange',
        'wish > ask : default',
      ],
    ),
  },
  {
    workspace: 'northwind',
    owner: 'yara',
    name: 'Check every supplier',
    minutesAgo: 3 * DAY,
    runs: [],
    graph: graph(
      [
        ['start', 'TRIGGER', 'Webhook', { type: 'webhook', input_schema: supplierList }],
        ['each', 'LOOP', 'Each supplier', { items: '{{ trigger.input.suppliers }}' }],
        ['news', 'WEBSEARCH', 'News', { query: '{{ item }}', num_results: 5, category: 'news' }],
        [
          'judge',
          'AI',
          'Is it a risk?',
          { prompt: 'Anything that delays deliveries? {{ input.results }}', output_kind: 'text' },
        ],
        ['wait', 'DELAY', 'Delay', { amount: 5, unit: 'seconds' }],
        ['keep', 'STORE', 'Store', { key: 'checked', value: '{{ now.date() }}' }],
        [
          'report',
          'MESSAGE',
          'Send Message',
          {
            destination: 'new_agent_session',
            project_id: project('numbers'),
            title: 'Suppliers of this week',
            message: 'Write a report on {{ trigger.input.suppliers }}.',
          },
        ],
      ],
      [
        'start > each',
        'each > news : body',
        'news > judge',
        'each > wait : done',
        'wait > keep',
        'keep > report',
      ],
    ),
  },
  {
    workspace: 'harbor',
    owner: 'ravi',
    name: 'Note late deliveries',
    minutesAgo: 40,
    runs: [{ minutesAgo: 40 }],
    graph: graph(
      [
        ['start', 'TRIGGER', 'Manual trigger', { type: 'manual', input_schema: textFields('day') }],
        [
          'late',
          'CODE',
          'Only the late ones',
          { code: 'function code(input) {\n  return { day: input.day };\n}\n', output_kind: 'text' },
        ],
        ['tell', 'AI', 'Write the notes', { prompt: 'A note for each: {{ input }}', output_kind: 'text' }],
      ],
      ['start > late', 'late > tell'],
    ),
  },
]
