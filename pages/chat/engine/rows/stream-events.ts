/**
 * What the backend tells while an agent works, in the one form that the message list understands. Frames come from
 * many versions of it: whatever doesn't hold together tells nothing.
 */
import { isFilledText, isRecord, parseJsonRecord, textOf, textValue } from '@/core/json-record'
import { lookUp } from '@/core/look-up'
import { fileConflictsOf } from '../message/file-conflicts'
import { planItemsFromTodoArguments, planItemsOf } from '../message/plan'
import { toolActivityLabel } from '../steps/activity-phrases'
import type { ContextUsage, FileConflict, PlanItem } from '../message/chat-message'

const GIT_SESSION_TYPES = [
  'git_session_pending_merge',
  'git_session_pr_created',
  'git_session_merged',
  'git_session_status_invalidate',
] as const

export interface GitSessionEvent {
  type: (typeof GIT_SESSION_TYPES)[number]
  session_id: string
  changed_files_count?: number
  head_commit_sha?: string
  pull_request?: unknown
}

type Fields = Readonly<Record<string, unknown>>

/** Text of an agent: with `delta` it goes on, without it is all there is so far. */
interface SpokenEvent {
  type: 'stream_chunk' | 'message'
  message_id: string
  content?: string
  delta?: boolean
}

export interface AgentStepEvent {
  type: 'agent_step'
  message_id: string
  step_type?: 'tool_call' | 'tool_result'
  tool_call_id?: string
  name?: string
  /** JSON text. */
  arguments?: string
  /** As sent. */
  status?: string
  content?: string
  duration_ms?: number
  in_reply_to?: string
}

const TOKEN_COUNTS = [
  'prompt_tokens',
  'completion_tokens',
  'total_tokens',
  'cached_tokens',
  'reasoning_tokens',
] as const

interface UsageEvent {
  type: 'usage'
  message_id: string
  usage?: Partial<Record<(typeof TOKEN_COUNTS)[number], number | null>>
  model?: string
  context_limit?: number | null
  output_limit?: number | null
  limit_source?: string
}

/** `message_id` is the agent's message that the event is about. */
export type ProgressEvent =
  | { type: 'stream_start'; message_id: string; in_reply_to?: string }
  | { type: 'stream_end'; message_id: string }
  | SpokenEvent
  | AgentStepEvent
  | { type: 'plan_update'; message_id: string; plan: PlanItem[] }
  | UsageEvent
  | {
      type: 'done'
      message_id: string
      content?: string
      run_content?: string
      /** "stopped" when the turn failed or was stopped. */
      status?: string
      /** Steps of the whole turn, as the backend writes them. */
      steps?: unknown[]
    }
  | {
      type: 'subagent_started'
      message_id: string
      subagent_session_id: string
      subagent_name: string
      subagent_title?: string
      subagent_message_id?: string
    }
  | {
      type: 'subagent_progress'
      message_id: string
      subagent_session_id: string
      subagent_name: string
      status: string
      subagent_activity?: string
    }
  | {
      type: 'project_file_conflicts'
      message_id: string
      conflicts: FileConflict[]
    }
  | { type: 'agent_media'; message_id: string; media: string[] }
  | { type: 'agent_status'; message_id: string; tool_call_id?: string; status_label: string }
  | { type: 'turn_retried'; message_id: string; content: string }

const EVERY_TYPE: Record<ProgressEvent['type'], true> = {
  stream_start: true,
  stream_end: true,
  stream_chunk: true,
  message: true,
  agent_step: true,
  plan_update: true,
  usage: true,
  done: true,
  subagent_started: true,
  subagent_progress: true,
  project_file_conflicts: true,
  agent_media: true,
  agent_status: true,
  turn_retried: true,
}
const PROGRESS_TYPES: ReadonlySet<unknown> = new Set(Object.keys(EVERY_TYPE))

const isUsage = (usage: unknown): boolean =>
  isRecord(usage) &&
  TOKEN_COUNTS.every((name) => usage[name] === null || ['undefined', 'number'].includes(typeof usage[name]))

/** A message that is whole comes as "message" too: with its fields in a record of their own, or with its role. */
const isWholeMessage = ({ type, data, role, delta }: Fields): boolean =>
  isRecord(data) || (type === 'message' && isFilledText(role) && delta === undefined)

const isProgressEvent = (frame: Fields): boolean =>
  PROGRESS_TYPES.has(frame.type) &&
  !isWholeMessage(frame) &&
  typeof frame.message_id === 'string' &&
  (frame.type !== 'usage' || isUsage(frame.usage))

/** What people write is never an event, whatever it looks like. */
const isFromPerson = ({ role, sender_user_id }: Fields): boolean =>
  role === 'user' || (role === undefined && isFilledText(sender_user_id))

const filledTextOf = (value: unknown): string | undefined => (isFilledText(value) ? value : undefined)

export const FAILED_TOOL_STATUSES: ReadonlySet<string> = new Set([
  'failed',
  'denied',
  'cancelled',
  'stopped',
  'error',
])
export const OPEN_TOOL_STATUSES: ReadonlySet<string> = new Set([
  'running',
  'pending',
  'in_progress',
  'paused',
  'waiting_approval',
  'waiting_client',
])

/** The records of held calls have two words for a good end, and so have some agents. */
export const toolStatusOf = (status: unknown): string => {
  const word = textOf(status)?.trim().toLowerCase() ?? ''
  return word === 'succeeded' || word === 'success' ? 'completed' : word
}

function stepTypeOf(data: Fields): 'tool_call' | 'tool_result' {
  const status = toolStatusOf(data.tool_status)
  if (status === 'completed' || FAILED_TOOL_STATUSES.has(status)) return 'tool_result'
  if (OPEN_TOOL_STATUSES.has(status)) return 'tool_call'
  return isFilledText(data.tool_name) ? 'tool_call' : 'tool_result'
}

const activityLabelOf = (data: Fields): string | undefined =>
  toolActivityLabel(textOf(data.tool_name), textOf(data.provider), textOf(data.action), textOf(data.target))

const hasFailed = ({ success, error }: Fields): boolean =>
  success === false || textOf(success)?.toLowerCase() === 'false' || textValue(error) !== undefined

/** What a subagent does, told to the message that sent it out. */
function subagentProgress(type: unknown, data: Fields, parentId: string): ProgressEvent | undefined {
  const session = filledTextOf(data.session_id)
  if (!session) return undefined
  const event = {
    type: 'subagent_progress' as const,
    message_id: parentId,
    subagent_session_id: session,
    subagent_name: textOf(data.subagent_name) ?? '',
  }
  switch (type) {
    case 'agent_end': {
      const ended = hasFailed(data) ? 'error' : 'done'
      return { ...event, status: data.status === 'stopped' ? 'stopped' : ended }
    }
    case 'agent_status':
      return { ...event, status: 'running', subagent_activity: activityLabelOf(data) }
    case 'agent_message':
      return { ...event, status: 'running', subagent_activity: 'Writing response' }
    default:
      return { ...event, status: 'running' }
  }
}

export const mediaKeysOf = (value: unknown): string[] =>
  Array.isArray(value) ? [...new Set(value.map(textValue).filter((key) => key !== undefined))] : []

const TEXT_MEMBERS = [
  'arguments',
  'content',
  'in_reply_to',
  'name',
  'run_content',
  'status',
  'status_label',
  'step_type',
  'subagent_activity',
  'subagent_message_id',
  'subagent_name',
  'subagent_session_id',
  'subagent_title',
  'tool_call_id',
] as const

/** Events are applied many at once: a broken member of one would cost the text of all the others. */
function soundEvent(frame: Fields): ProgressEvent | undefined {
  const broken: string[] = TEXT_MEMBERS.filter(
    (name) => frame[name] !== undefined && typeof frame[name] !== 'string',
  )
  if (frame.duration_ms !== undefined && typeof frame.duration_ms !== 'number') broken.push('duration_ms')
  const sound =
    broken.length === 0
      ? frame
      : Object.fromEntries(Object.entries(frame).filter(([name]) => !broken.includes(name)))
  const event = sound as unknown as ProgressEvent
  switch (event.type) {
    case 'plan_update': {
      const plan = planItemsOf(event.plan)
      return plan && { ...event, plan }
    }
    case 'project_file_conflicts': {
      const conflicts = fileConflictsOf(event.conflicts)
      return conflicts.length > 0 ? { ...event, conflicts } : undefined
    }
    case 'agent_media': {
      const media = mediaKeysOf(event.media)
      return media.length > 0 ? { ...event, media } : undefined
    }
    case 'turn_retried':
      return event.content ? event : undefined
    default:
      return event
  }
}

/** The same events as agents write them, with their fields in a record of their own. */
const READERS = {
  agent_status: (data, message_id) => {
    const status_label = activityLabelOf(data)
    if (!message_id || !status_label) return undefined
    return { type: 'agent_status', message_id, tool_call_id: textOf(data.tool_call_id), status_label }
  },
  agent_start: ({ in_reply_to }, message_id) => ({
    type: 'stream_start',
    message_id,
    in_reply_to: filledTextOf(in_reply_to),
  }),
  agent_turn_retried: ({ content }, message_id) =>
    isFilledText(content) ? { type: 'turn_retried', message_id, content } : undefined,
  agent_message: ({ content, delta }, message_id) => ({
    type: 'stream_chunk',
    message_id,
    content: textOf(content),
    delta: delta === true,
  }),
  agent_tool_call: toolCallEvent,
  agent_end: (data, message_id) => {
    const content = textOf(data.content)
    const status = hasFailed(data) ? 'stopped' : undefined
    return { type: 'done', message_id, content, run_content: content, status }
  },
  project_file_conflicts: ({ conflicts }, message_id) =>
    message_id ? soundEvent({ type: 'project_file_conflicts', message_id, conflicts }) : undefined,
  agent_media: ({ media }, message_id) =>
    message_id ? soundEvent({ type: 'agent_media', message_id, media }) : undefined,
} satisfies Record<string, (data: Fields, message_id: string) => ProgressEvent | undefined>

/** The event that a frame stands for; none when it tells nothing about an agent's work. */
export function normalizeProgressEvent(frame: unknown): ProgressEvent | undefined {
  if (!isRecord(frame) || isFromPerson(frame)) return undefined
  if (isProgressEvent(frame)) return soundEvent(frame)
  const { type, data } = frame
  if (!isRecord(data)) return undefined
  const message_id = textOf(data.message_id) ?? ''
  const parentId = filledTextOf(data.parent_message_id)

  if (type === 'subagent_started') {
    const session = filledTextOf(data.session_id)
    const owner = textOf(data.parent_message_id) ?? message_id
    if (!session || !owner) return undefined
    return {
      type,
      message_id: owner,
      subagent_session_id: session,
      subagent_name: textOf(data.subagent_name) ?? '',
      subagent_title: textValue(data.subagent_title),
      subagent_message_id: message_id || undefined,
    }
  }
  if (parentId) return subagentProgress(type, data, parentId)
  return lookUp(READERS, textOf(type) ?? '')?.(data, message_id)
}

function toolCallEvent(data: Fields, message_id: string): ProgressEvent | undefined {
  if (data.tool_name === 'todo') {
    const plan = planItemsFromTodoArguments(textOf(data.tool_arguments))
    return plan ? { type: 'plan_update', message_id, plan } : undefined
  }
  return {
    type: 'agent_step',
    message_id,
    step_type: stepTypeOf(data),
    tool_call_id: textOf(data.tool_call_id),
    name: textOf(data.tool_name),
    arguments: textOf(data.tool_arguments),
    status: textOf(data.tool_status),
    content: textOf(data.content),
    duration_ms: typeof data.duration_ms === 'number' ? data.duration_ms : undefined,
  }
}

// Events that travel inside a message's text

const PROGRESS_MARKERS = ['__ORVEL_PROGRESS__:', 'ORVEL_PROGRESS:', '_ORVEL_PROGRESS_:']
const EMBEDDED_TYPES = [...Object.keys(EVERY_TYPE), ...Object.keys(READERS), 'thought', 'agent_thought']
const EMBEDDED_TYPE = new RegExp(String.raw`"type"\s*:\s*"(?:${EMBEDDED_TYPES.join('|')})"`)

/** Whether an agent's text is no text but an event. What people write is never asked: they may paste anything. */
export function isProgressPayload(text: string): boolean {
  const trimmed = text.trim()
  return trimmed.includes('ORVEL_PROGRESS') || (trimmed.startsWith('{') && EMBEDDED_TYPE.test(trimmed))
}

export function progressEventFromContent(frame: unknown): ProgressEvent | undefined {
  if (!isRecord(frame) || isFromPerson(frame)) return undefined
  if (typeof frame.content !== 'string' || !isProgressPayload(frame.content)) return undefined
  const text = frame.content.trim()
  const marker = PROGRESS_MARKERS.find((candidate) => text.includes(candidate))
  const json = marker ? text.slice(text.indexOf(marker) + marker.length) : text.slice(text.indexOf('{'))
  const event = normalizeProgressEvent(parseJsonRecord(json))
  if (!event || event.message_id) return event
  // It is left to the message around the event to say whose it is.
  const owner = textOf(frame.id) ?? textOf(frame.message_id)
  return owner === undefined ? undefined : { ...event, message_id: owner }
}

// Events beside the agent's work

export function parseGitSessionEvent(frame: unknown): GitSessionEvent | undefined {
  if (!isRecord(frame)) return undefined
  const type = GIT_SESSION_TYPES.find((known) => known === textValue(frame.type))
  const fields = isRecord(frame.data) ? frame.data : frame
  const session_id = textValue(fields.session_id)
  if (!type || !session_id) return undefined
  return {
    type,
    session_id,
    changed_files_count:
      typeof fields.changed_files_count === 'number' ? fields.changed_files_count : undefined,
    head_commit_sha: textOf(fields.head_commit_sha),
    pull_request: fields.pull_request,
  }
}

const limitOf = (value: unknown): number | undefined =>
  typeof value === 'number' && Number.isFinite(value) && value > 0 ? value : undefined

/** How full the agent's memory is. */
export function contextUsageFromEvent(event: ProgressEvent, now = Date.now()): ContextUsage | undefined {
  if (event.type !== 'usage' || !isRecord(event.usage)) return undefined
  const { usage, model, limit_source } = event
  const promptTokens = usage.prompt_tokens ?? undefined
  const completionTokens = usage.completion_tokens ?? undefined
  const sum = (promptTokens ?? 0) + (completionTokens ?? 0)
  const totalTokens = usage.total_tokens ?? (sum > 0 ? sum : undefined)
  const contextLimit = limitOf(event.context_limit)
  const filled = promptTokens && promptTokens > 0 ? promptTokens : totalTokens
  return {
    model: model ?? undefined,
    promptTokens,
    completionTokens,
    totalTokens,
    cachedTokens: usage.cached_tokens ?? undefined,
    reasoningTokens: usage.reasoning_tokens ?? undefined,
    contextLimit,
    outputLimit: limitOf(event.output_limit),
    limitSource: limit_source ?? undefined,
    percentUsed:
      filled !== undefined && contextLimit !== undefined ? (filled / contextLimit) * 100 : undefined,
    source: 'provider',
    updatedAt: now,
  }
}
