/** Folds what an agent does, event by event, into the rows of its conversation. */
import { changeMessage } from '../message/message-edits'
import { markReplyTargetDone } from '../message/message-status'
import { betterAgentText, cleanAgentText, cleanGrowingText } from './agent-text'
import { isAwaitingApproval, isOver, upsertAssistantRow, withStreaming, type Worker } from './assistant-rows'
import type { ChatMessage, SubagentRun } from '../message/chat-message'
import { applyMessageStatus } from './row-changes'
import {
  appendMessageText,
  appendNarrationStep,
  narrationNotInTrace,
  narrationRemainder,
  wordsSoFar,
} from './narration'
import { FAILED_TOOL_STATUSES, type ProgressEvent, toolStatusOf } from './stream-events'
import { ENDED_SUBAGENT } from './subagent-runs'
import { applyToolStepToTrace, hasRunningTool, parseTraceSteps, withTrace } from './trace-steps'

/**
 * Picks the member of the event union that has this type, so that each helper can read the fields
 * of its own event without a cast.
 */
type EventOf<Type extends ProgressEvent['type']> = Extract<ProgressEvent, { type: Type }>

/** The rows of a subagent's own session, as its drawer shows them. */
export const SUBAGENT_WORKER: Worker = { workerId: 'subagent', workerName: 'Subagent' }

/** Events that let a turn go on. */
const ONGOING: ReadonlySet<ProgressEvent['type']> = new Set<ProgressEvent['type']>([
  'stream_start',
  'agent_step',
  'stream_chunk',
  'message',
  'plan_update',
  'agent_status',
])

/**
 * The last row wins if an id should occur twice, and `finish` looks for its position from the end
 * for the same reason.
 */
const rowOf = (messages: readonly ChatMessage[], id: string): ChatMessage | undefined =>
  messages.findLast((row) => row.id === id)

/** The agent has begun with the message that the event names, or else with the one that has waited longest. */
function promoteQueued(messages: ChatMessage[], questionId: string | undefined, now: number): ChatMessage[] {
  const isQueued = ({ isUser, status }: ChatMessage) => isUser && status === 'queued'
  const named = questionId ? messages.findLast((row) => row.id === questionId) : undefined
  // A named message that has begun or ended already needs nothing, and no other queued one may be
  // started in its place. Only an id that no row has falls through to the longest waiting.
  if (named && !isQueued(named)) return messages
  const question = named ?? messages.find(isQueued)
  if (!question) return messages
  return applyMessageStatus(messages, question.id, 'processing', null, now)
}

/**
 * Applies one event to the row it names and returns the given array itself where the event is
 * dropped early. Text, steps, plans and labels go through `goOn`, which creates the row if need be
 * and marks it as streaming; the other events change the row without that.
 */
export function applyProgressEvent(
  messages: ChatMessage[],
  event: ProgressEvent,
  worker: Worker,
  now = Date.now(),
): ChatMessage[] {
  // An event without an id belongs to the last row that no person wrote. An id that no row has yet
  // is kept, and `upsertAssistantRow` then makes the row.
  const id = event.message_id.trim() || messages.findLast((row) => !row.isUser && row.id)?.id
  if (!id) return messages
  const target = rowOf(messages, id)
  if (target?.isUser) return messages
  // Late pieces must not reopen a finished answer. Events outside `ONGOING` still pass, so a
  // finished row can get its media, file conflicts or the progress of a subagent.
  if (target && ONGOING.has(event.type) && isOver(target)) return messages

  /** Makes sure that the row is there, and lets it go on with the change. */
  const goOn = (rows: ChatMessage[], change: (row: ChatMessage) => ChatMessage): ChatMessage[] =>
    changeMessage(upsertAssistantRow(rows, id, worker, now), id, (row) => withStreaming(change(row), true))

  switch (event.type) {
    case 'stream_start':
      return goOn(promoteQueued(messages, event.in_reply_to, now), (row) => row)
    case 'agent_step': {
      // If neither the event nor the row names a question, this is undefined, and the message that
      // has waited longest is promoted.
      const question = event.in_reply_to ?? target?.in_reply_to
      return goOn(promoteQueued(messages, question, now), (row) => takeStep(row, event, now))
    }
    case 'stream_chunk':
    case 'message':
      // An event without content must not create an empty row.
      return event.content ? goOn(messages, (row) => takeText(row, event)) : messages
    case 'turn_retried':
      return changeMessage(messages, id, (row) => withoutAttempt(row, event.content))
    case 'agent_status':
      // The words so far move to the trace before the label is set. `takeText` removes the label
      // again when the next text comes.
      return event.status_label
        ? goOn(messages, (row) => ({ ...narratedInPlace(row), activityLabel: event.status_label }))
        : messages
    case 'plan_update':
      return event.plan.length > 0 ? goOn(messages, (row) => ({ ...row, plan: event.plan })) : messages
    case 'done':
      return finish(messages, id, event, worker, now)
    case 'subagent_started':
      return changeMessage(messages, id, (row) => withSubagent(row, event, now))
    case 'subagent_progress':
      return changeMessage(messages, id, (row) => withSubagentProgress(row, event, now))
    case 'project_file_conflicts':
      return event.conflicts.length > 0
        ? changeMessage(messages, id, (row) => ({ ...row, fileConflicts: event.conflicts }))
        : messages
    case 'agent_media':
      // The set drops what the row has already and keeps the order in which things first came.
      return changeMessage(upsertAssistantRow(messages, id, worker, now), id, ({ media = [], ...row }) => ({
        ...row,
        media: [...new Set([...media, ...event.media])],
      }))
    case 'stream_end':
    case 'usage':
      return messages
    default:
      // Fails the type check when an event type is added to the union without a case here.
      return event satisfies never
  }
}

/** Text comes in many small pieces, which together say the same as one. */
function joinPieces(events: readonly ProgressEvent[]): ProgressEvent[] {
  const joined: ProgressEvent[] = []
  // The texts of the run that is still open. Its first event stands last in `joined` already, and
  // `finishText` puts the joined text there.
  let pieces: string[] = []
  const finishText = () => {
    const last = joined.at(-1)
    // Writes a copy, so the event that the caller passed in stays as it was. A run of one piece
    // needs no change.
    if (pieces.length > 1 && last && 'content' in last)
      joined[joined.length - 1] = { ...last, content: pieces.join('') } as ProgressEvent
    pieces = []
  }
  for (const event of events) {
    const last = joined.at(-1)
    const isText = (event.type === 'stream_chunk' || event.type === 'message') && Boolean(event.content)
    // Only a delta can continue a run, but a whole text can open one: the whole text 'Hel' and the
    // piece 'lo' become the whole text 'Hello'. The type and the message must match, or words
    // would land in the wrong row.
    if (
      isText &&
      event.delta &&
      pieces.length > 0 &&
      last?.type === event.type &&
      last.message_id === event.message_id
    ) {
      pieces.push(event.content ?? '')
      continue
    }
    // Anything else ends the run, an empty piece included, so text never moves across a tool step.
    finishText()
    joined.push(event)
    if (isText) pieces = [event.content ?? '']
  }
  finishText()
  return joined
}

/**
 * The whole batch shares one `now`, so all times set by it are equal.
 */
export const applyProgressEvents = (
  messages: ChatMessage[],
  events: readonly ProgressEvent[],
  worker: Worker,
  now = Date.now(),
): ChatMessage[] =>
  joinPieces(events).reduce((rows, event) => applyProgressEvent(rows, event, worker, now), messages)

/** What the row says becomes a step of its trace, and stands beside the trace while the tool runs. */
function narrated(row: ChatMessage): ChatMessage {
  const text = cleanAgentText(row.message)
  if (!text.trim()) return row
  const trace = row.agentTrace ?? []
  // `streamStatus` gets only the words that the trace did not hold before this step. If there are
  // none, the line that stood there stays.
  return {
    ...withTrace(row, appendNarrationStep(trace, text)),
    streamStatus: narrationNotInTrace(trace, text) || row.streamStatus,
    message: '',
  }
}

/**
 * The words in `message` came before the tool that now waits, so their step must go in front of
 * it. A trace of one running tool and the message 'It is ready.' give the words first and then the
 * tool; appending would turn that round.
 */
function withWordsBeforeWait(row: ChatMessage): ChatMessage {
  const trace = row.agentTrace ?? []
  const asked = trace.findIndex(({ status }) => status === 'running')
  if (asked < 0) return narrated(row)
  // The words are compared only with the steps before the wait, and the steps from the wait onward
  // are put back behind them unchanged.
  const heard = narrated({ ...row, agentTrace: trace.slice(0, asked) })
  return withTrace(heard, [...(heard.agentTrace ?? []), ...trace.slice(asked)])
}

/** The same for a page that was loaded while somebody decides, and hears late of how it came to that. */
const narratedInPlace = (row: ChatMessage): ChatMessage =>
  row.status === 'paused' ? withWordsBeforeWait(row) : narrated(row)

type StepEvent = EventOf<'agent_step'>

/**
 * Only a tool that begins turns the words before it into a step. A call that is reported as
 * completed or failed right away counts as a result, even if it is not sent as one.
 */
const opensTool = ({ step_type, status }: StepEvent): boolean => {
  const sent = toolStatusOf(status)
  return step_type !== 'tool_result' && sent !== 'completed' && !FAILED_TOOL_STATUSES.has(sent)
}

/** Somebody has decided: what they had before them then is complete. */
const endsWait = ({ toolDetails, agentTrace = [] }: ChatMessage, { tool_call_id }: StepEvent): boolean =>
  Boolean(tool_call_id) &&
  toolDetails?.some(({ policy }) => policy?.tool_call_id === tool_call_id) === true &&
  !agentTrace.some(({ toolCallId, status }) => toolCallId === tool_call_id && status !== 'running')

function takeStep(row: ChatMessage, event: StepEvent, now: number): ChatMessage {
  // The order matters: the words from before the decision are settled first, while the waiting
  // step is still marked as running. Once the result is applied, their place in the trace could no
  // longer be found.
  const heard = endsWait(row, event) ? withWordsBeforeWait(row) : row
  const spoken = opensTool(event) ? narratedInPlace(heard) : heard
  const trace = spoken.agentTrace ?? []
  const next = applyToolStepToTrace(trace, event, now)
  // The same trace back means that the step told nothing new, and the row is then not copied for
  // it.
  return next === trace ? spoken : withTrace(spoken, next)
}

/**
 * While a tool runs, text goes to the trace and to `streamStatus`, and `message` stays empty.
 * Otherwise it builds up `message`, and an event of type 'message' is written to the trace as
 * well.
 */
function takeText(row: ChatMessage, event: EventOf<'stream_chunk' | 'message'>): ChatMessage {
  const { content = '', type } = event
  const isDelta = event.delta === true
  const trace = row.agentTrace ?? []
  const text = cleanGrowingText(row.message)
  const isToolRunning = hasRunningTool(trace)
  // Whoever waits for a decision says nothing: the line tells late what the loaded page holds already.
  if (isToolRunning && row.status === 'paused' && wordsSoFar(row).includes(content.trim())) return row

  // Words that still stand in the row were said before this piece, so they go into the trace ahead
  // of it.
  const said = isToolRunning && text.trim() ? appendNarrationStep(trace, text) : trace
  const nextTrace = isToolRunning || type === 'message' ? appendMessageText(said, content, isDelta) : trace
  // The copy is needed even when the trace is unchanged: the `delete` below would otherwise alter
  // the row that the caller still holds.
  const heard = nextTrace === trace ? { ...row } : withTrace(row, nextTrace)
  delete heard.activityLabel

  // Compares with the trace as it was before this event. In `nextTrace` the new words may stand
  // already, and they would be cut off as a repeat.
  const join = (base: string) => narrationRemainder(trace, isDelta ? base + content : content, isDelta)
  if (!isToolRunning) {
    // What the trace holds already is complete: the answer goes on with a text of its own.
    const isNew = !text.trim() || narrationRemainder(trace, text, true) !== ''
    // If the trace holds 'I ask first.' and so does the row, the piece '\n\nDone: ' gives 'Done:
    // '. Only the start is trimmed, since the next piece relies on the blank at the end.
    return { ...heard, message: isNew ? join(text) : join('').trimStart() }
  }
  // The line grows from words that the trace does not hold yet: those of the row first, else those
  // of the line as it stands.
  const base = narrationNotInTrace(trace, text) || narrationNotInTrace(trace, row.streamStatus ?? '')
  return { ...heard, message: '', streamStatus: join(base) }
}

/** The agent begins its answer again: what it had said in the failed attempt goes. */
function withoutAttempt(row: ChatMessage, attempt: string): ChatMessage {
  const text = cleanAgentText(row.message).trimEnd()
  const end = attempt.trimEnd()
  // An empty attempt must stop here: `slice(0, -0)` is `slice(0, 0)` and would wipe the whole
  // text. A text that does not end with the attempt is left alone.
  return end && text.endsWith(end) ? { ...row, message: text.slice(0, -end.length).trimEnd() } : row
}

function finish(
  messages: ChatMessage[],
  id: string,
  event: EventOf<'done'>,
  worker: Worker,
  now: number,
): ChatMessage[] {
  const all = rowOf(messages, id) ? messages : upsertAssistantRow(messages, id, worker, now)
  const row = rowOf(all, id)
  if (!row) return all
  // A row that was stopped stays so, whatever the closing event says.
  const isStopped = row.status === 'stopped' || event.status === 'stopped'
  const finalText = event.run_content?.trim() || event.content?.trim() || ''
  // If neither the row nor the event has words, the line shown beside the last tool becomes the
  // answer.
  const text = betterAgentText(cleanAgentText(row.message), finalText) || row.streamStatus?.trim() || ''
  // Steps sent with the end replace the trace that was built up on the way; without any, that
  // trace stays.
  const steps = parseTraceSteps(event.steps)
  const traced = steps.length > 0 ? withTrace(row, steps) : row
  const { streamStatus: _status, activityLabel: _label, ...rest } = traced
  // A row that has stopped streaming keeps the duration it has. A start at 1000 and an end at 4500
  // give 3500, and a clock that ran backwards gives 0.
  const duration =
    row.thinkingStartTime !== undefined && (row.isStreaming || row.thinkingDuration === undefined)
      ? { thinkingDuration: Math.max(0, now - row.thinkingStartTime) }
      : {}
  // A repeated end without words must be caught before the next check, which would set a finished
  // row streaming again.
  if (!text.trim() && row.status === 'done') return all
  // Without words only a stop, or a row that awaits approval, may settle. Any other row stays open
  // for text that is still to come.
  if (!text.trim() && !isStopped && !isAwaitingApproval(row))
    return changeMessage(all, id, () => withStreaming({ ...rest, ...duration }, true))
  const settled: ChatMessage = {
    ...rest,
    ...duration,
    message: text,
    isStreaming: false,
    status: isStopped ? 'stopped' : 'done',
  }
  return markReplyTargetDone(all.with(all.lastIndexOf(row), settled), id)
}

// Subagents

function withSubagent(row: ChatMessage, event: EventOf<'subagent_started'>, now: number): ChatMessage {
  const { subagent_session_id: sessionId, subagent_message_id, subagent_name, subagent_title } = event
  const runs = row.subagents ?? []
  // A start can be told twice, and a second run with the same session would split the later
  // progress.
  if (!sessionId || runs.some((run) => run.sessionId === sessionId)) return row
  const run: SubagentRun = {
    sessionId,
    name: subagent_name || 'subagent',
    status: 'running',
    startedAt: now,
    messageId: subagent_message_id,
    title: subagent_title,
  }
  return { ...row, subagents: [...runs, run] }
}

function withSubagentProgress(
  row: ChatMessage,
  event: EventOf<'subagent_progress'>,
  now: number,
): ChatMessage {
  const { subagent_session_id: sessionId, status, subagent_activity: activity } = event
  const runs = row.subagents ?? []
  // A run that has ended is not found, so late progress cannot revive it.
  const index = runs.findIndex(
    (run) => run.sessionId === sessionId && (run.status === 'running' || run.status === 'paused'),
  )
  const run = runs[index]
  // This also covers an index of -1, with which `runs.with` below would overwrite the last run.
  if (!run || !status) return row
  // The same activity told again is still the same tool use. An update without activity, such as a
  // pause, keeps `latestActivity`, so going on with the same tool afterwards is not counted twice.
  const isNewTool = activity?.startsWith('Running tool: ') && activity !== run.latestActivity
  const next: SubagentRun = {
    ...run,
    status: status as SubagentRun['status'],
    toolUses: (run.toolUses ?? 0) + (isNewTool ? 1 : 0),
    tokens: run.tokens ?? 0,
    ...(ENDED_SUBAGENT.has(status) && { finishedAt: now }),
    ...(activity && { latestActivity: activity }),
  }
  return { ...row, subagents: runs.with(index, next) }
}
