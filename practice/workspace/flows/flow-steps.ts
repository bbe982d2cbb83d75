/** What each kind of step does when a flow runs, and what it hands on. */
import type { FlowNode } from '@/core/flow-graph'
import { isRecord } from '@/core/json-record'

import { statusInQueue, takeNextTurn } from '../agents/agent'
import { record } from '../fields'
import { text } from '../http/call'
import { UNNAMED_THREAD } from '../talks/conversation-records'
import type { Conversation } from '../talks/conversation-records'
import { addConversation, addMessage } from '../talks/conversations'
import { runCode } from './flow-script'
import { valuesIn } from './flow-templates'
import type { Values } from './flow-templates'
import { requireFlowTool } from './provider-tools'
import { STEP_MS } from './flows'
import type { StoredFlow } from './flows'
import { newId } from '../world'
import type { World } from '../world'

/**
 * The settings in `config` are already filled in, while the node handed over beside it still holds
 * them as written. Steps that need the bare template, such as `runAgent` and CODE, read it from
 * the node.
 */
interface StepContext {
  world: World
  flow: StoredFlow
  values: Values
  /** The step's settings, with all values filled in. */
  config: Readonly<Record<string, unknown>>
  signal: AbortSignal
  /** Shows what the step has until now. */
  tell: (output: unknown) => void
}

/**
 * Some steps answer at once and others with a promise, so the outcome has to be awaited before it
 * is used.
 */
type Step = (context: StepContext, node: FlowNode) => unknown

/**
 * Every wait of a step goes through here, so that the run's signal reaches each pause.
 */
const work = ({ world, signal }: StepContext, milliseconds = STEP_MS): Promise<void> =>
  world.pause(milliseconds, signal)

/** Nothing leaves this machine: whatever is asked for is answered here. */
async function request(context: StepContext) {
  const { config } = context
  // `new URL` throws on what it cannot parse, so it is asked first; null then leads to the
  // readable error below.
  const address = URL.canParse(text(config.url)) ? new URL(text(config.url)) : null
  if (!address || !/^https?:$/.test(address.protocol))
    throw new Error(`“${text(config.url)}” is no address that could be asked.`)
  await work(context)
  // Whatever is not exactly "POST" counts as reading, a missing method too. Reading gives 200 and
  // the figures, POST gives 201 and the body back.
  const isRead = text(config.method) !== 'POST'
  return {
    status_code: isRead ? 200 : 201,
    headers: { 'content-type': 'application/json', server: address.hostname },
    body: isRead ? { orders: 1284, returns: 31, week: 14 } : { ok: true, received: config.body || null },
    response_time_ms: 212,
  }
}

/** A text for each field of the wanted structure, out of what the agent was given. */
function structured(schema: unknown, given: string): Record<string, unknown> {
  // The type decides first, then the field's name. From "Order 4711, refund please" a number field
  // gets 4711, a text field `order_id` gets "4711" and a text field `reason` gets "refund". Single
  // digits are passed over.
  const sample = (name: string, type: unknown): unknown => {
    const number = /\d{2,}/.exec(given)?.[0]
    if (type === 'number' || type === 'integer') return Number(number ?? 0)
    // True unless "no", "not" or "none" stands there as a word of its own; "note" does not count,
    // and an empty text gives true.
    if (type === 'boolean') return !/\bno(t|ne)?\b/i.test(given)
    if (/order|number|id$/i.test(name)) return number ?? ''
    return /refund|exchange/i.exec(given)?.[0].toLowerCase() ?? given.slice(0, 80)
  }
  return Object.fromEntries(
    Object.entries(record(record(schema).properties)).map(([name, property]) => [
      name,
      sample(name, record(property).type),
    ]),
  )
}

/** What people would say of it. */
function inWords(value: unknown): string {
  if (Array.isArray(value)) return value.map(inWords).join('; ')
  if (!isRecord(value)) return plain(value)
  // A title stands for the whole record, so search results are told by their titles without
  // address and snippet.
  if (typeof value.title === 'string') return value.title
  const parts = Object.entries(value).map(([name, part]) => `${name.replaceAll('_', ' ')}: ${inWords(part)}`)
  return parts.join(', ')
}

function summary(prompt: string, found: readonly unknown[]): string {
  // Searching the JSON finds the figure at any depth, as in the body that `request` answers with.
  // Inside a text the quotes would be escaped, so JSON that was handed on as a text does not
  // match.
  const orders = /"orders":(\d+)/.exec(JSON.stringify(found))?.[1]
  if (orders)
    return `${orders} orders came in, up 6 %. Returns of the rain jacket doubled: most people say that it runs small.`
  // Without references there is nothing to report on, so the prompt itself is given back less its
  // verb: "Write a haiku" becomes "Here it is: a haiku."
  if (found.length === 0) return `Here it is: ${prompt.replace(/^(write|draft|list)\s+/i, '')}.`
  return `I have read it: ${inWords(found).slice(0, 200) || 'there was nothing to read'}.`
}

async function runAgent(context: StepContext, node: FlowNode) {
  const { config, values, tell } = context
  const session_id = newId()
  // Taken from the node, because in `config.prompt` the values have already melted into the
  // sentence. Here they are wanted one by one and in their own kind.
  const found = valuesIn(text(node.config.prompt), values)
  const lines = [
    'Reading what the steps before have found…',
    'Thinking about what matters…',
    'Writing it down…',
  ]
  for (const place of lines.keys()) {
    // Each call shows the whole log so far, one line more than the last, and not just the new
    // line.
    tell({ agent_status: 'running', session_id, live_log: lines.slice(0, place + 1).join('\n') })
    await work(context, 1200)
  }
  // This outcome has the schema's fields and no `response`; later steps must refer to the fields
  // themselves.
  if (config.output_kind === 'structured') return structured(config.output_schema, found.map(plain).join(' '))
  return { response: summary(text(config.prompt), found), session_id }
}

const plain = (value: unknown): string => (typeof value === 'string' ? value : JSON.stringify(value ?? ''))

/**
 * Both sides come as texts. Equality compares the letters, so "1.0" is not "1", while the four
 * orderings compare numbers, so "10" is more than "9". What is no number becomes NaN and fits none
 * of the orderings.
 */
const compare: Readonly<Record<string, (value: string, operand: string) => boolean>> = {
  '==': (value, operand) => value === operand,
  '!=': (value, operand) => value !== operand,
  contains: (value, operand) => value.includes(operand),
  starts_with: (value, operand) => value.startsWith(operand),
  ends_with: (value, operand) => value.endsWith(operand),
  '>': (value, operand) => Number(value) > Number(operand),
  '<': (value, operand) => Number(value) < Number(operand),
  '>=': (value, operand) => Number(value) >= Number(operand),
  '<=': (value, operand) => Number(value) <= Number(operand),
}

function chooseBranch({ config }: StepContext) {
  const cases = Array.isArray(config.cases) ? config.cases.map(record) : []
  // The first case that fits wins, so their order matters: with 120, "> 100" before "> 50" takes
  // the first branch. An unknown operator finds no comparison and simply does not fit.
  const fits = cases.find(({ operator, operand }) =>
    compare[text(operator)]?.(plain(config.value).trim(), plain(operand).trim()),
  )
  return { branch: text(fits?.name) || 'default' }
}

const UNIT_MS: Readonly<Record<string, number>> = {
  seconds: 1000,
  minutes: 60_000,
  hours: 3_600_000,
  days: 86_400_000,
}

async function delay(context: StepContext) {
  const { amount, unit } = context.config
  // An unknown or missing unit counts as seconds; 2 with "minutes" gives 120,000.
  const milliseconds = Number(amount) * (UNIT_MS[text(unit)] ?? 1000)
  // Asked this way round so that NaN is refused along with zero and negative amounts;
  // `milliseconds <= 0` would let NaN through.
  if (!(milliseconds > 0)) throw new Error(`“${plain(amount)}” is no time to wait.`)
  await work(context, milliseconds)
  return { status: 'done', duration: `${plain(amount)} ${text(unit) || 'seconds'}` }
}

/** Where the message goes; a new thread is begun for it. */
function destinationOf({ world, flow, config }: StepContext): Conversation {
  const { destination, project_id, title } = config
  // Conversations of other companies are left out before any id is compared, so an id from
  // elsewhere is answered as unknown.
  const inWorkspace = [...world.conversations.values()].filter(
    ({ company_id }) => company_id === flow.company_id,
  )
  if (destination === 'new_agent_session') {
    const project = world.projects.get(text(project_id))
    // An unknown project gives undefined here and fails just like one of another company.
    if (project?.company_id !== flow.company_id) throw new Error('There is no such project.')
    return addConversation(world, {
      company_id: flow.company_id,
      kind: 'agent',
      project_id: project.id,
      title: text(title) || UNNAMED_THREAD,
      created_by: flow.created_by,
    })
  }
  // Any of the four ids will do, whatever the destination says. Empty ones are dropped, so that
  // they cannot match an empty `session_id`.
  const wanted = [config.topic_id, config.dm_id, config.thread_id, config.session_id]
    .map(text)
    .filter(Boolean)
  const found = inWorkspace.find(({ id, session_id }) => wanted.includes(id) || wanted.includes(session_id))
  if (!found) throw new Error('There is no such conversation.')
  return found
}

async function sendMessage(context: StepContext) {
  const { world, flow, config } = context
  await work(context)
  // Looked up only after the pause, because this may begin a new thread.
  const conversation = destinationOf(context)
  const isForAgent = conversation.kind === 'agent'
  // The status is worked out while the message is not yet in the conversation; the agent's turn is
  // taken only once it is there.
  const message = addMessage(world, conversation, {
    role: 'user',
    content: plain(config.message).trim(),
    sender_name: text(config.sender_name) || flow.display_name,
    status: isForAgent ? statusInQueue(world, conversation) : 'done',
    metadata: { icon_emoji: text(config.icon_emoji), icon_url: text(config.icon_url) },
  })
  if (isForAgent) takeNextTurn(world, conversation)
  return {
    destination: config.destination,
    session_id: conversation.session_id,
    message_id: message.id,
    thread_id: conversation.id,
    project_id: conversation.project_id,
    agent_queued: isForAgent,
  }
}

async function useTool(context: StepContext, node: FlowNode) {
  const { world, flow, config } = context
  const { provider, name } = record(node.config.action_ref)
  const caller = { world, companyId: flow.company_id, userId: flow.created_by }
  // The tool is looked up before the pause and run after it, in the name of the flow's creator.
  const { run } = await requireFlowTool(caller, text(provider), text(name))
  await work(context)
  return run(config.input)
}

/**
 * The keys are the types of the nodes. TRIGGER has no entry.
 */
export const flowSteps: Readonly<Record<string, Step>> = {
  HTTP: request,
  AI: runAgent,
  ROUTER: chooseBranch,
  DELAY: delay,
  MESSAGE: sendMessage,
  ACTION: useTool,
  async WEBSEARCH(context) {
    await work(context)
    const query = plain(context.config.query)
    return {
      results: ['What is new', 'Background', 'Opinions'].map((kind, place) => ({
        title: `${kind}: ${query}`,
        url: `https://news.example/${place + 1}`,
        snippet: `All that is known about ${query}.`,
      })),
    }
  },
  async WEBFETCH(context) {
    await work(context)
    const url = plain(context.config.url)
    return { url, title: 'A page', markdown: `# A page\n\nThis is what stands at ${url}.` }
  },
  // Only hands on the pair; nothing is written to the store here.
  STORE: ({ config }) => ({ key: text(config.key), value: config.value }),
  async CODE(context, { config }) {
    await work(context, 300)
    // The code is read from the node, so double braces in it stay as they are. The trigger is put
    // among the steps, which lets code read `steps.trigger.input` just as templates do. What is
    // undefined reaches the code as null.
    const { input, trigger, steps, item, index, items } = context.values
    const code = text(config.code) || text(record(config.sourceCode).code)
    return runCode(code, { input, steps: { ...steps, trigger }, item, index, items })
  },
}
