/** How far the last run has come, for each step of the canvas. */
import { cutText } from '@/core/cut-text'
import type { FlowRun, FlowStepResult } from '@/core/endpoints/flows'
import type { FlowGraph, FlowNode } from '@/core/flow-graph'
import { isRecord, textValue } from '@/core/json-record'
import { edgesFrom, stepsFrom } from '../graph/read-graph'
import { isTrigger, stepKind } from '../steps/step-kinds'
import { agentStepOutput } from './step-output'

export type StepRunState = 'idle' | 'running' | 'success' | 'failed' | 'skipped'

export interface NodeRunStatus {
  status: Exclude<StepRunState, 'idle'>
  error?: string
  /** One line of what the step gave. */
  responsePreview?: string
}

const PREVIEW_MAX_CHARS = 140

function clipPreviewText(text: string, limit = PREVIEW_MAX_CHARS): string {
  const line = text.replaceAll(/\s+/g, ' ').trim()
  return line.length <= limit ? line : cutText(line, limit - 1)
}

function stepRunStatus(
  result: FlowStepResult | undefined,
  nodeName: string,
  run: Pick<FlowRun, 'status' | 'current_step'>,
): StepRunState {
  const isActive = run.status === 'RUNNING'
  const { agentStatus } = agentStepOutput(result?.output)
  if (agentStatus === 'running' && isActive) return 'running'
  if (agentStatus === 'timeout' || agentStatus === 'failed') return 'failed'
  if (result) return result.success === true ? 'success' : 'failed'
  if (!isActive) return 'skipped'
  return run.current_step === nodeName ? 'running' : 'idle'
}

/** Where a step is likely to say what matters. */
const SPEAKING_FIELDS = [
  'response',
  'message',
  'content',
  'text',
  'result',
  'answer',
  'reply',
  'live_log',
  'partial',
  'output',
]

const LONGEST_FIELD = 400

function speakingText(output: object): string | undefined {
  const fields = output as Record<string, unknown>
  const own = (name: string) => (Object.hasOwn(fields, name) ? textValue(fields[name]) : undefined)
  for (const name of SPEAKING_FIELDS) {
    const text = own(name)
    if (text) return text
  }
  const branch = own('chosen_label') ?? own('branch')
  if (branch) return `→ ${branch}`
  const short = Object.values(fields).find(
    (value) => typeof value === 'string' && value.length < LONGEST_FIELD && value.trim() !== '',
  )
  return textValue(short) ?? asJson(fields)
}

function asJson(value: object): string | undefined {
  try {
    const text = JSON.stringify(value)
    return text === '{}' ? undefined : text
  } catch {
    return undefined // Such an output has no line of its own.
  }
}

export function runOutputPreview(output: unknown): string | undefined {
  const text =
    typeof output === 'object' && output !== null
      ? speakingText(output)
      : typeof output === 'number' || typeof output === 'boolean'
        ? String(output)
        : textValue(output)
  return text === undefined ? undefined : clipPreviewText(text)
}

function errorOf(result: FlowStepResult | undefined, status: StepRunState): string | undefined {
  const inside = status === 'failed' && isRecord(result?.output) ? textValue(result.output.error) : undefined
  const error = textValue(result?.error) ?? inside
  return error && clipPreviewText(error)
}

interface StepInRun {
  status: StepRunState
  result: FlowStepResult | undefined
}

/** What those say that a step repeats: the run itself tells of the step only when it is done. */
function repeatedState(graph: FlowGraph, node: FlowNode, run: FlowRun): StepRunState | undefined {
  const { repeats } = stepKind(node.type)
  const first =
    repeats === undefined ? [] : edgesFrom(graph, node.id).filter(({ label }) => label === repeats)
  const repeated = stepsFrom(
    graph,
    first.map(({ to }) => to),
  )
  const results = (run.output ?? []).filter(({ node_id }) => repeated.has(node_id ?? ''))
  if (results.length === 0) return undefined
  if (results.some(({ success }) => !success)) return 'failed'
  return run.status === 'RUNNING' ? 'running' : 'success'
}

/** What the run says of each step, by its id. A step that ran several times shows its last run. */
export function stepResults(graph: FlowGraph, run: FlowRun | null): ReadonlyMap<string, StepInRun> {
  if (!run) return new Map()
  const { nodes } = graph
  const results = run.output ?? []
  const byId = new Map(results.flatMap((result) => (result.node_id ? [[result.node_id, result]] : [])))
  // What is known to be another step's doesn't speak for one of the same name.
  const ids = new Set(nodes.map(({ id }) => id))
  const byName = new Map(
    results.filter(({ node_id }) => !ids.has(node_id ?? '')).map((result) => [result.step_name, result]),
  )
  return new Map(
    nodes.map((node) => {
      const { id, name } = node
      const result = byId.get(id) ?? byName.get(name)
      const status =
        (result ? undefined : repeatedState(graph, node, run)) ?? stepRunStatus(result, name, run)
      // What has started the run was reached, whether the run tells of it or not.
      const isStart = isTrigger(node) && (status === 'skipped' || status === 'idle')
      return [id, { status: isStart ? 'success' : status, result }]
    }),
  )
}

/** For the cards of the canvas. Steps that say nothing of themselves are left out. */
export function nodeRunStatuses(graph: FlowGraph, run: FlowRun | null): ReadonlyMap<string, NodeRunStatus> {
  const statuses = new Map<string, NodeRunStatus>()
  const results = stepResults(graph, run)
  for (const node of graph.nodes) {
    const { status = 'idle', result } = results.get(node.id) ?? {}
    if (status === 'idle' || (!result && isTrigger(node))) continue
    const error = errorOf(result, status)
    const hidesOutput = status === 'failed' || stepKind(node.type).card.hidesOutput
    const responsePreview = hidesOutput ? undefined : runOutputPreview(result?.output)
    statuses.set(node.id, { status, ...(error && { error }), ...(responsePreview && { responsePreview }) })
  }
  return statuses
}
