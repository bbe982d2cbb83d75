/** The tool with which agents change flows. They go by plain words: "Every Monday at 8, read the orders and tell #launch". */
import type { FlowGraph, FlowNode } from '@/core/flow-graph'

import { changeFlow, flows, triggerOf } from './flows'
import type { StoredFlow } from './flows'
import { readWishes } from './flow-words'
import type { Receiver, Wish } from './flow-words'
import type { Outcome, Run } from '../agents/turns'
import { record } from '../fields'
import { text } from '../http/call'
import { accountOf } from '../people/people'
import { audienceOf, directMessagesOf } from '../talks/conversations'
import { newId } from '../world'
import type { World } from '../world'

export interface FlowToolInput {
  action: 'update'
  flow_id: string
  /** What somebody wants. */
  change: string
}

/**
 * All that `changedFlow` needs to know of the world. The direct conversation is a function, so
 * that it is looked up only for people who really get a message.
 */
interface Surroundings {
  projectId: string | null
  /** Whom the one who asks can reach. */
  receivers: readonly Receiver[]
  /** The conversation with somebody alone. */
  directMessages: (userId: string) => string
}

/**
 * `trigger` holds the whole graph with all its steps, under the name that a stored flow has for
 * it.
 */
interface FlowChange {
  display_name: string
  trigger: FlowGraph
  /** A few words for each thing that was done. */
  done: string[]
  /** What should be told to somebody, but not to whom. */
  unaddressed: string[]
}

/**
 * Shared by all flows that have no graph yet, so it must not be altered in place; the code below
 * builds new graphs instead.
 */
const EMPTY: FlowGraph = {
  nodes: [{ id: 'trigger_node', type: 'TRIGGER', name: 'Trigger', config: { type: 'manual' } }],
  edges: [],
  trigger: { type: 'manual' },
  action_schemas: {},
}

/**
 * The place in this list is the day's number in cron, so Sunday has to stay first.
 */
const DAYS = ['sunday', 'monday', 'tuesday', 'wednesday', 'thursday', 'friday', 'saturday']

/** What starts the flow, when the words say so. */
function triggerIn(words: string, projectId: string | null): Pick<FlowNode, 'name' | 'config'> | null {
  // "every Monday at 8:30 pm" becomes "30 20 * * 1". Without a time it is 9:00.
  const [, when, hour = '9', minute = '0', half] =
    /\bevery (\w+)(?: at (\d{1,2})(?::(\d\d))?\s*([ap]m\b)?)?/i.exec(words) ?? []
  const day = DAYS.findIndex((name) => name === when?.toLowerCase())
  // Other words after "every", as in "every order", set no timetable.
  if (day >= 0 || /^(day|morning|weekday)$/i.test(when ?? '')) {
    const days = day >= 0 ? String(day) : /weekday/i.test(when!) ? '1-5' : '*'
    // The remainder by 12 puts the two odd hours right: 12 am becomes 0 and 12 pm becomes 12.
    const hours = half ? (Number(hour) % 12) + (/pm/i.test(half) ? 12 : 0) : Number(hour)
    const cron = `${Number(minute)} ${hours} * * ${days}`
    const schedule = { cron, timezone: 'Europe/Berlin', project_id: projectId }
    return { name: `Every ${when}`, config: { type: 'recurring', schedule } }
  }
  return /\bwebhook\b/i.test(words) ? { name: 'Webhook', config: { type: 'webhook' } } : null
}

type NewStep = Pick<FlowNode, 'type' | 'name' | 'config'>

/** What a run begins with; none where somebody or the clock just starts it. */
const hasInput = ({ config }: FlowNode): boolean =>
  ['webhook', 'integration'].includes(text(config.type)) ||
  Object.keys(record(record(config.input_schema).properties)).length > 0

/**
 * The last in the list that no edge leaves from. In a ring every step has such an edge, and then
 * the last of the list is taken. The graph must have at least one node.
 */
const lastOf = ({ nodes, edges }: FlowGraph): FlowNode =>
  nodes.findLast(({ id }) => !edges.some(({ from }) => from === id)) ?? nodes.at(-1)!

/** Steps that have found out nothing that anybody could be told. */
const SILENT = ['MESSAGE', 'DELAY', 'STORE']

/** The flow while steps are put behind its last one. */
class GrowingFlow {
  readonly added: string[] = []

  constructor(public graph: FlowGraph) {}

  add(step: NewStep): void {
    const node = { id: `node_${newId().slice(0, 8)}`, ...step }
    // The end has to be found before the new node joins the graph, or the node would be linked to
    // itself.
    const edge = { from: lastOf(this.graph).id, to: node.id }
    // A new graph is made each time, so the stored flow stays as it was until `changeFlow` is
    // called.
    this.graph = {
      ...this.graph,
      nodes: [...this.graph.nodes, node],
      edges: [...this.graph.edges, edge],
    }
    this.added.push(`“${node.name}”`)
  }

  /** The step that has last found something out, and the reference to it. */
  private found(): { node: FlowNode; reference: string } | null {
    const { nodes, edges } = this.graph
    // Walks back along the edges past the silent steps: with trigger, AI, MESSAGE, DELAY in a row
    // it arrives at the AI step. `seen` ends the walk if the edges form a ring.
    let node: FlowNode | undefined = lastOf(this.graph)
    for (const seen = new Set<FlowNode>(); node && SILENT.includes(node.type) && !seen.has(node);) {
      seen.add(node)
      const { from } = edges.find(({ to }) => to === node!.id) ?? {}
      node = nodes.find(({ id }) => id === from)
    }
    if (!node || SILENT.includes(node.type)) return null
    if (node.type !== 'TRIGGER') return { node, reference: `{{ steps.${node.id}.output }}` }
    // A trigger counts only if it brings data along; a manual or timed one gives null.
    return hasInput(node) ? { node, reference: '{{ trigger.input }}' } : null
  }

  think(name: string, prompt: string): void {
    // Asked before the new step is added, as afterwards that step itself would be the last finder.
    const found = this.found()
    const asked = found ? `${prompt}: ${found.reference}` : prompt
    this.add({ type: 'AI', name, config: { prompt: asked, input_mode: 'auto', output_kind: 'text' } })
  }

  /** Data is no message: an agent puts it into words first. */
  message(): string {
    // Only an AI step that writes text hands on a `response`, which the reference below relies on;
    // a structured one hands on fields.
    const isWritten = ({ type, config }: FlowNode) => type === 'AI' && config.output_kind !== 'structured'
    const before = this.found()
    if (!before) return 'Hello! This flow has just run.'
    if (!isWritten(before.node)) this.think('Put it into words', 'Write a short message about this')
    // Asked anew, because `think` may just have put another step at the end. It cannot be null
    // here, since an AI step is not silent.
    return `{{ steps.${this.found()!.node.id}.output.response }}`
  }
}

/** Somebody who is named beside a channel is addressed there; else each has a message of their own. */
function tell(flow: GrowingFlow, { name, says, receivers }: Wish, { directMessages }: Surroundings): void {
  // Worked out once before the loop, so several receivers share one text and at most one extra AI
  // step. Words given by the user need no such step.
  const message = says ?? flow.message()
  const channels = receivers.filter(({ kind }) => kind === 'channel')
  const people = receivers.filter(({ kind }) => kind === 'person')
  const addressed = channels.length > 0 ? people.map(({ id }) => `<<user:${id}>> `).join('') : ''
  // "Tell Mina and #support" gives one message in the channel that begins with a mention of Mina;
  // "tell Mina and Tom" gives two direct messages.
  for (const { kind, id } of channels.length > 0 ? channels : people) {
    const place =
      kind === 'channel'
        ? { destination: 'topic', topic_id: id }
        : { destination: 'dm', dm_id: directMessages(id) }
    flow.add({ type: 'MESSAGE', name, config: { ...place, message: addressed + message } })
  }
}

/** Adds the steps that a wish takes. */
function fulfil(flow: GrowingFlow, wish: Wish, surroundings: Surroundings): void {
  const { deed, name, words } = wish
  if (deed === 'tell') tell(flow, wish, surroundings)
  else if (deed === 'think') flow.think(name, name)
  else if (deed === 'read') {
    // Without an address in the words, a fixed report is read.
    const url = /https?:\/\/\S+/.exec(words)?.[0] ?? 'https://shop.northwind.example/reports/week'
    flow.add({ type: 'HTTP', name, config: { url, method: 'GET', headers: {}, body: '' } })
  } else if (deed === 'search') {
    const query = words.replace(/^search (the web )?(for )?/i, '')
    flow.add({ type: 'WEBSEARCH', name, config: { query, num_results: 5, category: 'general' } })
  } else {
    // What is left is waiting. "Wait 2 hours" gives 2 and "hours"; the plural is the form the
    // DELAY step knows. Without a number it is 5 minutes.
    const [, amount = '5', unit = 'minute'] = /(\d+) (second|minute|hour|day)/i.exec(words) ?? []
    flow.add({ type: 'DELAY', name, config: { amount: Number(amount), unit: `${unit.toLowerCase()}s` } })
  }
}

const inARow = (names: readonly string[]): string => names.join(', ').replace(/, ([^,]*)$/, ' and $1')

/** Does what the words ask for, as far as they are understood. */
export function changedFlow(flow: StoredFlow, words: string, surroundings: Surroundings): FlowChange {
  const done: string[] = []
  let graph = (flow.trigger as FlowGraph | null) ?? EMPTY
  const [naming = '', called] = /\b(?:call it|rename it to|name it) ["“]?([^"”.,]+)["”]?/i.exec(words) ?? []
  if (called) done.push(`called it “${called.trim()}”`)

  // The project of an existing timetable is kept; that of the conversation serves only where there
  // is none.
  const trigger = triggerIn(words, triggerOf(flow).schedule?.project_id ?? surroundings.projectId)
  if (trigger) {
    // The kind of trigger stands in the graph twice, and both places are changed together. The
    // node keeps its id, so the edges from it still hold.
    graph = {
      ...graph,
      trigger: { type: String(trigger.config.type) },
      nodes: graph.nodes.map((node) => (node.type === 'TRIGGER' ? { ...node, ...trigger } : node)),
    }
    done.push(
      `had it start ${trigger.name === 'Webhook' ? 'by a webhook' : trigger.name.replace('Every', 'every')}`,
    )
  }
  // Done before anything is added, so "the last step" means the one the flow had until now. A
  // trigger that stands alone is kept.
  if (/\b(remove|delete) the last step\b/i.test(words) && graph.nodes.length > 1) {
    const last = lastOf(graph)
    graph = {
      ...graph,
      nodes: graph.nodes.filter((node) => node !== last),
      edges: graph.edges.filter(({ to }) => to !== last.id),
    }
    done.push(`removed “${last.name}”`)
  }
  const growing = new GrowingFlow(graph)
  const unaddressed: string[] = []
  // The naming is cut out first, or "call it Send orders" would be read as a wish to send
  // something.
  for (const wish of readWishes(words.replace(naming, ''), surroundings.receivers)) {
    if (wish.deed === 'tell' && wish.receivers.length === 0) unaddressed.push(wish.name)
    else fulfil(growing, wish, surroundings)
  }
  if (growing.added.length > 0) done.push(`added ${inARow(growing.added)}`)
  return { display_name: called?.trim() ?? flow.display_name, trigger: growing.graph, done, unaddressed }
}

export function surroundingsOf(world: World, { conversation }: Pick<Run, 'conversation'>): Surroundings {
  const { company_id, created_by, project_id } = conversation
  // Only open channels that the asker belongs to are offered, so the name of another one is not
  // recognised as a receiver.
  const channels = [...world.conversations.values()].filter(
    (one) =>
      one.kind === 'topic' &&
      one.company_id === company_id &&
      !one.archived_at &&
      audienceOf(world, one).includes(created_by),
  )
  const people = world.members.filter((member) => member.company_id === company_id && !member.deactivated)
  // The asker is listed once more as "me", so that "tell me" finds somebody.
  return {
    projectId: project_id,
    receivers: [
      ...channels.map(({ id, title }): Receiver => ({ kind: 'channel', id, name: title })),
      ...people.map(({ user_id: id }): Receiver => ({
        kind: 'person',
        id,
        name: accountOf(world, id).name ?? '',
      })),
      { kind: 'person', id: created_by, name: 'me' },
    ],
    directMessages: (userId) => directMessagesOf(world, company_id, created_by, [userId]).id,
  }
}

export function answerFlowTool(
  world: World,
  run: Run,
  { flow_id, change }: FlowToolInput,
): [result: string, outcome: Outcome] {
  const flow = flows(world).get(flow_id)
  // A flow that does not exist and one of another company get the same answer.
  if (flow?.company_id !== run.conversation.company_id) return ['There is no such flow.', 'failed']
  const { done, ...changed } = changedFlow(flow, change, surroundingsOf(world, run))
  // If nothing was understood, the flow is left untouched. It counts as valid only with at least
  // one node besides the trigger.
  if (done.length > 0) changeFlow(world, flow, { ...changed, valid: changed.trigger.nodes.length > 1 })
  return [`id: ${flow.id}\nname: ${flow.display_name}\napplied: ${done.length > 0}`, 'completed']
}
