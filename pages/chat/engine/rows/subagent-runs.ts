/** The subagents that an agent has sent out, as its events, its tool calls or the backend's list tell of them. */
import {
  isRecord,
  type JsonRecord,
  parseJsonList,
  parseJsonRecord,
  textOf,
  textValue,
} from '@/core/json-record'
import { isDispatchSubagentsTool, isSubagentRunning } from '../message/subagents'
import type { AgentTraceStep, SubagentRun, SubagentStatus, ToolDetail } from '../message/chat-message'

/**
 * Words the backend may use, folded into the statuses a run can have. They are looked up in lower
 * case, so "Completed" gives 'done' and "waiting_approval" gives 'paused'; a word that isn't here,
 * or none, counts as running.
 */
const LISTED_STATUS: ReadonlyMap<string, SubagentStatus> = new Map([
  ['done', 'done'],
  ['completed', 'done'],
  ['success', 'done'],
  ['paused', 'paused'],
  ['waiting_approval', 'paused'],
  ['timeout', 'timeout'],
  ['stopped', 'stopped'],
  ['error', 'error'],
  ['failed', 'error'],
])

/**
 * Matched exactly, not through LISTED_STATUS. 'paused' is among them, so runsOfResult gives a
 * paused run a finish time too.
 */
export const ENDED_SUBAGENT: ReadonlySet<unknown> = new Set(['done', 'stopped', 'error', 'paused', 'timeout'])
const LONGEST_ACTIVITY = 200

/** What every account of a run tells in the same words. */
function runOf(entry: JsonRecord, sessionId: string, status: SubagentStatus, startedAt: number): SubagentRun {
  // Callers must have checked the session id. Of the two message ids, the assistant's own goes
  // first.
  return {
    sessionId,
    name: textValue(entry.name) ?? 'subagent',
    status,
    startedAt,
    title: textValue(entry.title),
    messageId: textValue(entry.assistant_message_id) ?? textValue(entry.message_id),
  }
}

/** What the backend lists below an agent's message. */
export function parseSubagentList(list: unknown, now = Date.now()): SubagentRun[] {
  const entries = Array.isArray(list) ? list.filter(isRecord) : []
  return entries.flatMap((entry) => {
    const { session_id: sessionId, started_at } = entry
    // A run is told by its session, so an entry without one is dropped; the empty array vanishes
    // in flatMap.
    if (typeof sessionId !== 'string' || !sessionId) return []
    const status = LISTED_STATUS.get(textValue(entry.status)?.toLowerCase() ?? '') ?? 'running'
    const startedAt = typeof started_at === 'number' && Number.isFinite(started_at) ? started_at : now
    const run = runOf(entry, sessionId, status, startedAt)
    // The list isn't asked for an end time: a run that is no longer going gets the moment of
    // parsing.
    return {
      ...run,
      finishedAt: isSubagentRunning(run) ? undefined : now,
      latestActivity: status === 'running' ? 'Running in background…' : undefined,
    }
  })
}

/** The tool may also answer with a sentence. */
function runsOfResult(result: string | undefined, now: number): SubagentRun[] {
  return parseJsonList(result)
    .filter(isRecord)
    .flatMap((entry) => {
      const sessionId = textValue(entry.session_id)
      if (!sessionId) return []
      const status = ENDED_SUBAGENT.has(entry.status) ? (entry.status as SubagentStatus) : 'running'
      // The result keeps the whole text, while the activity is a preview: an answer of 500
      // characters is trimmed, then cut to its first 200.
      const text = textOf(entry.result)
      return {
        ...runOf(entry, sessionId, status, now),
        result: text,
        latestActivity: text?.trim().slice(0, LONGEST_ACTIVITY),
        finishedAt: status === 'running' ? undefined : now,
      }
    })
}

/**
 * Before the tool answers there are no sessions, so position and name make up an id. Two agents
 * named "scout" become "pending-0-scout" and "pending-1-scout" and stay apart.
 */
function runsOfArguments(argumentsText: string | undefined, now: number): SubagentRun[] {
  const agents = parseJsonRecord(argumentsText)?.agents
  return (Array.isArray(agents) ? agents : []).filter(isRecord).map((agent, index) => ({
    ...runOf(agent, `pending-${index}-${textValue(agent.name) ?? 'subagent'}`, 'running', now),
    latestActivity: 'Starting…',
  }))
}

/** The row's own list, else what its newest call of the tool that sends them out tells. */
export function resolveSubagents(
  own: readonly SubagentRun[] | undefined,
  toolDetails: readonly ToolDetail[] | undefined,
  trace: readonly AgentTraceStep[] | undefined,
  now = Date.now(),
): SubagentRun[] | undefined {
  // A copy, so that changing the returned list leaves the row's own untouched.
  if (own?.length) return [...own]
  const detail = toolDetails?.findLast(({ name }) => isDispatchSubagentsTool(name))
  const step = trace?.findLast(({ type, name }) => type.startsWith('tool_') && isDispatchSubagentsTool(name))
  const calls = [
    detail && { result: detail.result, arguments: detail.arguments },
    step && { result: step.content, arguments: step.arguments },
  ]
  // The stored call is asked before the trace step, and within each the result before the
  // arguments, since only the result can name real sessions. The first that yields a run wins; the
  // accounts are not mixed.
  for (const call of calls) {
    if (!call) continue
    const ended = runsOfResult(call.result, now)
    const runs = ended.length > 0 ? ended : runsOfArguments(call.arguments, now)
    if (runs.length > 0) return runs
  }
  return undefined
}
