/** The tool with which agents change flows. They go by plain words: "Every Monday at 8, read the orders and tell #launch". */
import type { FlowGraph, FlowNode } from '@/core/flow-graph'

import { changeFlow, flows, triggerOf } from './flows'
import type { StoredFlow } from './flows'
import type { Outcome, Run } from '../agents/turns'
import { newId } from '../world'
import type { World } from '../world'

export interface FlowToolInput {
  action: 'update'
  flow_id: string
  /** What somebody wants. */
  change: string
}

interface Surroundings {
  projectId: string | null
  /** By their names. */
  channels: ReadonlyMap<string, string>
}

interface FlowChange {
  display_name: string
  trigger: FlowGraph
  /** A few words for each thing that was done. */
  done: string[]
}

const EMPTY: FlowGraph = {
  nodes: [{ id: 'trigger_node', type: 'TRIGGER', name: 'Trigger', config: { type: 'manual' } }],
  edges: [],
  trigger: { type: 'manual' },
  action_schemas: {},
}

const DAYS = ['sunday', 'monday', 'tuesday', 'wednesday', 'thursday', 'friday', 'saturday']

/** What starts the flow, when the words say so. */
function triggerIn(words: string, projectId: string | null): Pick<FlowNode, 'name' | 'config'> | null {
  const [, when, hour = '9'] = /\bevery (\w+)(?: at (\d{1,2}))?/i.exec(words) ?? []
  const day = DAYS.findIndex((name) => name === when?.toLowerCase())
  if (day >= 0 || /^(day|morning|weekday)$/i.test(when ?? '')) {
    const days = day >= 0 ? String(day) : /weekday/i.test(when!) ? '1-5' : '*'
    const schedule = { cron: `0 ${hour} * * ${days}`, timezone: 'Europe/Berlin', project_id: projectId }
    return { name: `Every ${when}`, config: { type: 'recurring', schedule } }
  }
  return /\bwebhook\b/i.test(words) ? { name: 'Webhook', config: { type: 'webhook' } } : null
}

type NewStep = Pick<FlowNode, 'type' | 'name' | 'config'>

/** The step that a part of a sentence asks for; `before` is the one that it follows. */
function stepFor(words: string, before: FlowNode, { channels }: Surroundings): NewStep | null {
  const name = words.charAt(0).toUpperCase() + words.slice(1, 40)
  const given = before.type === 'TRIGGER' ? '{{ trigger.input }}' : `{{ steps.${before.id}.output }}`
  if (/\b(tell|post|send|message)\b/i.test(words)) {
    const named = [...channels].find(([channel]) => words.includes(channel)) ?? [...channels][0]
    const message = before.type === 'AI' ? `{{ steps.${before.id}.output.response }}` : given
    return named
      ? { type: 'MESSAGE', name, config: { destination: 'topic', topic_id: named[1], message } }
      : null
  }
  const [, amount, unit] = /\b(?:wait|delay|pause)\D*(\d+) (second|minute|hour|day)/i.exec(words) ?? []
  if (amount)
    return { type: 'DELAY', name, config: { amount: Number(amount), unit: `${unit!.toLowerCase()}s` } }
  if (/\bsearch\b/i.test(words)) {
    const query = words.replace(/^.*?\bsearch (the web )?(for )?/i, '')
    return { type: 'WEBSEARCH', name, config: { query, num_results: 5, category: 'general' } }
  }
  if (/\b(read|get|fetch|load)\b/i.test(words)) {
    const url = /https?:\/\/\S+/.exec(words)?.[0] ?? 'https://shop.northwind.example/reports/week'
    return { type: 'HTTP', name, config: { url, method: 'GET', headers: {}, body: '' } }
  }
  if (/\b(sum|write|decide|explain|compare|check|translate|ask)\b/i.test(words))
    return {
      type: 'AI',
      name,
      config: { prompt: `${name}: ${given}`, input_mode: 'auto', output_kind: 'text' },
    }
  return null
}

const lastOf = ({ nodes, edges }: FlowGraph): FlowNode =>
  nodes.findLast(({ id }) => !edges.some(({ from }) => from === id)) ?? nodes.at(-1)!

/** Does what the words ask for, as far as they are understood. */
export function changedFlow(flow: StoredFlow, words: string, surroundings: Surroundings): FlowChange {
  const done: string[] = []
  let graph = (flow.trigger as FlowGraph | null) ?? EMPTY
  const [, called] = /\b(?:call it|rename it to|name it) ["“]?([^"”.,]+)/i.exec(words) ?? []
  if (called) done.push(`called it “${called.trim()}”`)

  const trigger = triggerIn(words, triggerOf(flow).schedule?.project_id ?? surroundings.projectId)
  if (trigger) {
    graph = {
      ...graph,
      trigger: { type: String(trigger.config.type) },
      nodes: graph.nodes.map((node) => (node.type === 'TRIGGER' ? { ...node, ...trigger } : node)),
    }
    done.push(
      `had it start ${trigger.name === 'Webhook' ? 'by a webhook' : trigger.name.replace('Every', 'every')}`,
    )
  }
  if (/\b(remove|delete) the last step\b/i.test(words) && graph.nodes.length > 1) {
    const last = lastOf(graph)
    graph = {
      ...graph,
      nodes: graph.nodes.filter((node) => node !== last),
      edges: graph.edges.filter(({ to }) => to !== last.id),
    }
    done.push(`removed “${last.name}”`)
  }
  for (const part of words.split(/[,.;]\s+|\s+(?:and|then)\s+/i)) {
    const before = lastOf(graph)
    const step = stepFor(part.trim().replace(/^(and|then|please)\s+|\.$/gi, ''), before, surroundings)
    if (!step) continue
    const node = { id: `node_${newId().slice(0, 8)}`, ...step }
    graph = {
      ...graph,
      nodes: [...graph.nodes, node],
      edges: [...graph.edges, { from: before.id, to: node.id }],
    }
    done.push(`added “${node.name}”`)
  }
  return { display_name: called?.trim() ?? flow.display_name, trigger: graph, done }
}

export function surroundingsOf(world: World, { conversation }: Pick<Run, 'conversation'>): Surroundings {
  const channels = [...world.conversations.values()].filter(
    ({ kind, company_id }) => kind === 'topic' && company_id === conversation.company_id,
  )
  return {
    projectId: conversation.project_id,
    channels: new Map(channels.map(({ id, title }) => [title, id])),
  }
}

export function answerFlowTool(
  world: World,
  run: Run,
  { flow_id, change }: FlowToolInput,
): [result: string, outcome: Outcome] {
  const flow = flows(world).get(flow_id)
  if (flow?.company_id !== run.conversation.company_id) return ['There is no such flow.', 'failed']
  const { done, ...changed } = changedFlow(flow, change, surroundingsOf(world, run))
  if (done.length > 0) changeFlow(world, flow, { ...changed, valid: changed.trigger.nodes.length > 1 })
  return [`id: ${flow.id}\nname: ${flow.display_name}\napplied: ${done.length > 0}`, 'completed']
}
