/** The steps that an agent's turn consists of: how they are told apart, and how they grow while the agent works. */
import { isRecord, parseJsonRecord, textOf, textValue } from '@/core/json-record'
import { lookUp } from '@/core/look-up'
import { remember } from '@/core/remember'
import { thinkingStepTexts, toolStepLabel } from '../steps/tool-labels'
import { isHiddenMetaTool } from '../steps/tool-names'
import type { AgentTraceStep, ChatMessage } from '../message/chat-message'
import { type AgentStepEvent, FAILED_TOOL_STATUSES, OPEN_TOOL_STATUSES, toolStatusOf } from './stream-events'

type Trace = readonly AgentTraceStep[]

/** Steps of text have no id of their own. */
let lastTextStep = 0
/**
 * One counter serves all traces, so ids never repeat while the module lives. Parsing the same
 * stored text again gives it a new id, unlike tool steps, whose ids follow from their data.
 */
export const nextTextStepId = (kind: string): string => `${kind}-${++lastTextStep}`

/**
 * The prefixes keep both kinds of id apart. Without a call id, two calls with the same name and
 * arguments share one id, such as "tool:search:{}".
 */
export const toolStepId = (
  toolCallId: string | undefined,
  name: string | undefined,
  argumentsText: string | undefined,
): string => (toolCallId?.trim() ? `id:${toolCallId}` : `tool:${name || 'unknown'}:${argumentsText ?? ''}`)

/**
 * A known word decides; otherwise the kind and content do. A call with no status is running while
 * it has no content and completed once it has some.
 */
function stepStatusOf(
  type: 'tool_call' | 'tool_result',
  sentStatus: string | undefined,
  content: string | undefined,
): NonNullable<AgentTraceStep['status']> {
  const status = toolStatusOf(sentStatus)
  if (FAILED_TOOL_STATUSES.has(status)) return 'failed'
  if (status === 'completed') return 'completed'
  if (OPEN_TOOL_STATUSES.has(status)) return 'running'
  return type === 'tool_result' || content ? 'completed' : 'running'
}

/** A long turn asks for all its lines again with each new one. */
const lineOf = remember((step: AgentTraceStep) => thinkingStepTexts([step]))

/** A trace that was there once stays worth opening. */
export const withTrace = (message: ChatMessage, agentTrace: AgentTraceStep[]): ChatMessage => ({
  ...message,
  agentTrace,
  hasTrace: agentTrace.length > 0 || message.hasTrace,
  thinkingSteps: agentTrace.flatMap(lineOf),
})

export const hasRunningTool = (trace: Trace): boolean =>
  trace.some(({ type, status }) => type === 'tool_call' && status === 'running')

// Steps as the backend stores them

const WIRE_TYPES: readonly unknown[] = ['thought', 'message', 'tool_call', 'tool_result']

/** Nothing for what is no step. A result stands for its call. */
function parseWireTraceStep(step: unknown, index: number): AgentTraceStep | undefined {
  if (!isRecord(step)) return undefined
  const type = textValue(step.type)
  if (!type || !WIRE_TYPES.includes(type)) return undefined
  const content = textValue(step.content)
  const durationMs = typeof step.duration_ms === 'number' ? step.duration_ms : undefined
  if (type === 'thought' || type === 'message')
    return { id: nextTextStepId(`${type}-${index}`), type, content, durationMs }
  const name = textValue(step.name)
  const toolCallId = textValue(step.tool_call_id)
  const argumentsText = textOf(step.arguments)
  // The type becomes 'tool_call' even for a result, so only the status still tells them apart: a
  // result sent without one is completed.
  return {
    id: toolStepId(toolCallId, name, argumentsText),
    type: 'tool_call',
    status: stepStatusOf(type as 'tool_call' | 'tool_result', textOf(step.status), content),
    toolCallId,
    name,
    arguments: argumentsText,
    content,
    durationMs,
  }
}

/**
 * The index is the place in the stored list, counted before entries that are no steps are dropped.
 */
export const parseTraceSteps = (steps: unknown): AgentTraceStep[] =>
  Array.isArray(steps) ? steps.map(parseWireTraceStep).filter((step) => step !== undefined) : []

// Steps as they happen

const FLOW_TOOLS: ReadonlySet<string> = new Set(['flows', 'create_flow', 'update_flow'])

const FLOW_LINES: Readonly<Record<string, string>> = {
  update: 'Updating flow…',
  update_flow: 'Updating flow…',
  get: 'Loading flow…',
  list: 'Listing flows…',
  catalog: 'Checking connected apps…',
  test_trigger: 'Testing trigger…',
}

/** What stands beside a tool while it runs. */
function runningLine(name: string | undefined, argumentsText: string | undefined): string {
  // resultOf builds this line again to recognise it, so the same name and arguments must give the
  // same text each time.
  if (!name) return 'Working…'
  if (FLOW_TOOLS.has(name)) {
    // The arguments {"action":"LIST"} give "Listing flows…"; without a known action the line is
    // "Building flow…".
    const action = textValue(parseJsonRecord(argumentsText)?.action)?.toLowerCase() ?? ''
    return lookUp(FLOW_LINES, action) ?? 'Building flow…'
  }
  const label = toolStepLabel(name, argumentsText)
  if (label.startsWith('Tool:')) return `Using ${name}`
  return label.endsWith('…') ? label : `${label}…`
}

/**
 * Arguments may arrive in part or not at all, and what is held must not shrink. At equal length
 * the incoming text wins.
 */
const longer = (held: string | undefined, incoming: string | undefined): string | undefined =>
  incoming !== undefined && incoming.length >= (held?.length ?? 0) ? incoming : held

/**
 * Gives the index of the newest step that fits the event, or -1.
 */
function findStep(trace: Trace, event: AgentStepEvent): number {
  const id = toolStepId(event.tool_call_id, event.name, event.arguments)
  const known = trace.findLastIndex(
    (step) => step.id === id || (event.tool_call_id && step.toolCallId === event.tool_call_id),
  )
  const name = event.name?.trim()
  if (known >= 0 || !name) return known
  // One side may lack the call id: a step begun as "tool:search:{}" is still found when its result
  // brings an id. If both have one, they differ here and are two calls, so the step is passed
  // over.
  return trace.findLastIndex(
    (step) =>
      step.type === 'tool_call' &&
      (!step.status || step.status === 'running') &&
      step.name?.trim() === name &&
      (step.arguments ?? '') === (event.arguments ?? '') &&
      !(step.toolCallId && event.tool_call_id),
  )
}

export const isEndedStep = ({ status }: AgentTraceStep): boolean =>
  status === 'completed' || status === 'failed'

/** What the tool has answered: the line that stood there while it ran is no answer. */
const resultOf = ({ name, arguments: argumentsText, content }: AgentTraceStep): string | undefined =>
  content === runningLine(name, argumentsText) ? undefined : content

/** A tool begins, goes on or ends. Whatever order that is told in, one call is one step, and an ended one has ended. */
export function applyToolStepToTrace(
  trace: AgentTraceStep[],
  event: AgentStepEvent,
  now = Date.now(),
): AgentTraceStep[] {
  if (isHiddenMetaTool(event.name)) return trace
  const isResult = event.step_type === 'tool_result'
  const index = findStep(trace, event)
  // For an index of -1 this is undefined, which from here on means a new step.
  const held = trace[index]
  const sentStatus = stepStatusOf(isResult ? 'tool_result' : 'tool_call', event.status, event.content)
  // A result ends the call even when it is sent with a word such as "in_progress".
  const status = isResult && sentStatus === 'running' ? 'completed' : sentStatus
  // A late call event can't reopen an ended step. One that brings an ended status still goes
  // through and may add content or change the outcome.
  if (held && isEndedStep(held) && status === 'running') return trace

  const name = event.name || held?.name
  const argumentsText = longer(held?.arguments, event.arguments)
  // Only a new call starts now. A held step keeps its start, and a result whose call was never
  // seen has none, so no duration is measured for it.
  const startedAt = held || isResult ? held?.startedAt : now
  // A result without content keeps an earlier answer but drops the running line, which would
  // otherwise stand there as the answer.
  const content = event.content || (isResult ? held && resultOf(held) : runningLine(name, argumentsText))
  const measured = isResult && startedAt !== undefined ? Math.max(0, now - startedAt) : undefined
  // The sent duration goes first, then the held one, then the measured one: started at 2000 and
  // ended at 5000 gives 3000. A clock that was set back gives 0.
  const durationMs = event.duration_ms ?? (status === 'running' ? undefined : (held?.durationMs ?? measured))
  // The held id stays even when the event brings a call id, so the step remains the same one.
  // Fields not named here, such as `seeded`, are not carried over.
  const step: AgentTraceStep = {
    id: held?.id ?? toolStepId(event.tool_call_id, event.name, event.arguments),
    type: 'tool_call',
    status,
    toolCallId: event.tool_call_id || held?.toolCallId,
    name,
    arguments: argumentsText,
    content,
    startedAt,
    durationMs,
    policy: held?.policy,
  }
  // The given trace is left unchanged: a known step is replaced in its place in a copy, a new one
  // goes to the end.
  return held ? trace.with(index, step) : [...trace, step]
}
