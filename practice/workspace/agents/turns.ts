/**
 * An agent's turns: what it does about one message, as the service keeps it and tells it to the pages. Whose
 * agent that is, and where it runs, makes no difference here.
 */
import { noteAgentEvent } from '../audit'
import { hasAgentHost, tellAgentHost } from './agent-hosts'
import { Refusal } from '../http/call'
import type { Conversation, MessageStatus, StoredMessage, ToolCall } from '../talks/conversation-records'
import { addMessage, announceMessage, audienceOf, messagesOf } from '../talks/conversations'
import { notifyOfRun } from '../talks/news'
import { isoNow, newId, worldPart } from '../world'
import type { Frame, World } from '../world'

/** One step of a finished or running turn, as the run's record lists it. */
export type RunStep = {
  type: 'thought' | 'message' | 'tool_call'
  name?: string
  tool_call_id?: string
  arguments?: string
  content: string
  status?: 'running' | 'completed' | 'failed'
  /** Milliseconds since the epoch, and then how long it took. */
  started_at?: number
  duration_ms?: number
}

export interface Run {
  conversation: Conversation
  question: StoredMessage
  reply: StoredMessage
  steps: RunStep[]
  stop: AbortController
  /** Words that people had before them while the agent waited for a decision. */
  read?: Set<RunStep>
  /** A local agent works on it. */
  isLocal: boolean
}

/** Every turn there was, by the id of the agent's message. */
const runs = worldPart(() => new Map<string, Run>())

export const findRun = (world: World, replyId: string): Run | undefined => runs(world).get(replyId)

export const runSteps = (world: World, replyId: string): RunStep[] => findRun(world, replyId)?.steps ?? []

export const isBusy = (message: StoredMessage): boolean =>
  message.status === 'processing' || message.status === 'paused'

/** The turn that goes on in the conversation, if any. */
export const presentRun = (world: World, { id }: Conversation): Run | undefined =>
  [...runs(world).values()].find(({ conversation, reply }) => conversation.id === id && isBusy(reply))

/** For a page that opens the conversation in mid-sentence: what the agent has said so far. */
export function streamSnapshot(world: World, sessionId: string): Frame | null {
  const run = [...runs(world).values()].find(
    ({ conversation, reply }) => conversation.session_id === sessionId && reply.status === 'processing',
  )
  return run
    ? {
        type: 'stream_snapshot',
        message_id: run.reply.id,
        content: run.steps.at(-1)?.type === 'message' ? lastWords(run) : '',
      }
    : null
}

/** Begins the reply to a message; `steps` are those that the turn has behind it. */
export function openTurn(
  world: World,
  conversation: Conversation,
  question: StoredMessage,
  { steps = [], isLocal = false }: Partial<Pick<Run, 'steps' | 'isLocal'>> = {},
): Run {
  if (question.status === 'queued') moveBehind(world, conversation, question)
  setStatus(world, conversation, question, 'processing')
  const reply = addMessage(world, conversation, {
    role: 'assistant',
    content: '[pending]',
    status: 'processing',
    in_reply_to: question.id,
  })
  const run: Run = { conversation, question, reply, steps, stop: new AbortController(), isLocal }
  runs(world).set(reply.id, run)
  tell(world, run, 'agent_start', { in_reply_to: question.id })
  return run
}

/** Messages that waited count from when the agent begins with them; the others wait on behind. */
function moveBehind(world: World, conversation: Conversation, question: StoredMessage): void {
  const waiting = messagesOf(world, conversation).filter(({ status }) => status === 'queued')
  for (const [place, message] of [question, ...waiting.filter((one) => one !== question)].entries())
    message.timestamp = new Date(world.now().getTime() + 1 + place).toISOString()
}

/** Notes what the agent did for a reply of the past. */
export function recordTurn(
  world: World,
  conversation: Conversation,
  question: StoredMessage,
  reply: StoredMessage,
  steps: RunStep[],
): void {
  const stop = new AbortController()
  runs(world).set(reply.id, { conversation, question, reply, steps, stop, isLocal: false })
}

export function closeTurn(world: World, run: Run, status: 'done' | 'stopped'): void {
  const { conversation, question, reply } = run
  reply.content = answerOf(run)
  reply.timestamp = isoNow(world)
  setStatus(world, conversation, question, 'done')
  tell(world, run, 'agent_end', { content: reply.content, success: status === 'done' })
  setStatus(world, conversation, reply, status)
  noteAgentEvent(world, conversation, 'message_sent', { status })
  const { promptTokens, contextLimit, model } = contextUsage(world, conversation)
  const usage = { prompt_tokens: promptTokens, completion_tokens: 0, total_tokens: promptTokens }
  world.announce.toSession(conversation.session_id, {
    type: 'usage',
    message_id: reply.id,
    usage,
    model,
    context_limit: contextLimit,
  })
  if (status === 'done') announceMessage(world, conversation, reply)
  notifyOfRun(world, conversation, question, reply, lastWords(run))
}

/** Stops the turn that answers the message, or asks the local agent that works on it to stop. */
export function stopRun(
  world: World,
  questionId: string,
): { message_id: string; assistant_message_id: string } {
  const run = [...runs(world).values()].find(
    ({ question, reply }) => question.id === questionId && isBusy(reply),
  )
  if (!run) throw new Refusal(409, 'The agent has already finished.')
  if (run.isLocal && hasAgentHost(world, run.conversation))
    tellAgentHost(world, run.conversation, 'agent_stop')
  else run.stop.abort()
  return { message_id: questionId, assistant_message_id: run.reply.id }
}

/** Ends the agents' work for good: the world is given up, so what waits is not taken up either. */
export function endAllRuns(world: World): void {
  world.messages.clear()
  for (const run of runs(world).values()) run.stop.abort()
}

/** How much of the model's memory the conversation fills: about four letters a token. */
export function contextUsage(world: World, conversation: Conversation) {
  const letters = messagesOf(world, conversation).reduce((sum, { content }) => sum + content.length, 0)
  const promptTokens = 4200 + Math.round(letters / 4)
  const contextLimit = 200_000
  return {
    model: 'practice',
    promptTokens,
    completionTokens: 0,
    totalTokens: promptTokens,
    contextLimit,
    percentUsed: (promptTokens / contextLimit) * 100,
    source: 'provider',
    updatedAt: world.now().getTime(),
  }
}

const lastWords = ({ steps }: Run): string => steps.findLast(({ type }) => type === 'message')?.content ?? ''

/** The agent waits for somebody, who reads what it has said. */
export function keepWords(run: Run): void {
  run.read = new Set(run.steps.filter(({ type }) => type === 'message'))
  run.reply.content = answerOf(run)
}

/** Its last words, behind those that somebody has decided by. */
function answerOf({ steps, read }: Run): string {
  const last = steps.findLast(({ type }) => type === 'message')
  return steps
    .filter((step) => step === last || read?.has(step))
    .map(({ content }) => content)
    .join('\n\n')
}

// The steps of a turn

export function beginWords({ steps }: Run): RunStep {
  const step: RunStep = { type: 'message', content: '' }
  steps.push(step)
  return step
}

export function addWords(world: World, run: Run, step: RunStep, piece: string): void {
  step.content += piece
  tell(world, run, 'agent_message', { content: piece, delta: true })
}

export function addThought({ steps }: Run, content: string): RunStep {
  const step: RunStep = { type: 'thought', content }
  steps.push(step)
  return step
}

/** The agent takes back what it has said at this place, and begins again. */
export function takeWordsBack(world: World, run: Run, step: RunStep): void {
  tell(world, run, 'agent_turn_retried', { content: step.content })
  step.content = ''
}

export function showPlan(world: World, run: Run, todos: object[]): void {
  const tool_arguments = JSON.stringify({ todos })
  run.steps.push({
    type: 'tool_call',
    name: 'todo',
    arguments: tool_arguments,
    content: '',
    status: 'completed',
  })
  tell(world, run, 'agent_tool_call', { tool_name: 'todo', tool_arguments, tool_status: 'completed' })
}

export function beginTool(world: World, run: Run, name: string, input: object, status = 'running'): RunStep {
  const step: RunStep = {
    type: 'tool_call',
    name,
    tool_call_id: newId(),
    arguments: JSON.stringify(input),
    content: '',
    status: 'running',
    started_at: world.now().getTime(),
  }
  run.steps.push(step)
  const { provider, name: action, path: target } = input as Record<string, unknown>
  tell(world, run, 'agent_status', { tool_name: name, provider, action, target })
  tellTool(world, run, step, status)
  return step
}

export type Outcome = 'completed' | 'failed' | 'denied'

export function endTool(
  world: World,
  run: Run,
  step: RunStep,
  result: string,
  outcome: Outcome = 'completed',
): void {
  const duration_ms = world.now().getTime() - (step.started_at ?? world.now().getTime())
  const status = outcome === 'completed' ? 'completed' : 'failed'
  Object.assign(step, { content: result, status, duration_ms })
  noteAgentEvent(world, run.conversation, 'tool_call', { name: step.name, outcome })
  const toolCall = world.toolCalls.get(step.tool_call_id ?? '')
  if (toolCall && outcome === 'completed')
    changeToolCall(world, toolCall, { status: 'succeeded', result_summary: result })
  if (toolCall && outcome === 'failed')
    changeToolCall(world, toolCall, { status: 'failed', error_message: result })
  tellTool(world, run, step, outcome)
}

// What the pages hear

const tellTool = (world: World, run: Run, step: RunStep, status: string) =>
  tell(world, run, 'agent_tool_call', {
    tool_call_id: step.tool_call_id,
    tool_name: step.name,
    tool_arguments: step.arguments,
    tool_status: status,
    content: step.content,
    duration_ms: step.duration_ms,
  })

export const tell = (world: World, { conversation, reply }: Run, type: string, data: object) =>
  world.announce.toSession(conversation.session_id, { type, data: { message_id: reply.id, ...data } })

export function setStatus(
  world: World,
  conversation: Conversation,
  message: StoredMessage,
  status: MessageStatus,
): void {
  message.status = status
  const frame = { type: 'message_status', message_id: message.id, status, timestamp: isoNow(world) }
  world.announce.toSession(conversation.session_id, frame)
}

export const isAnybodyAsked = (world: World, { id }: Conversation): boolean =>
  [...world.toolCalls.values()].some(
    ({ conversation_id, viewer_actions }) => conversation_id === id && viewer_actions.length > 0,
  )

/** Raises the record's revision and tells everyone who may see it, in the conversation and in the lists. */
export function changeToolCall(world: World, toolCall: ToolCall, change: Partial<ToolCall>): void {
  Object.assign(toolCall, change, { revision: toolCall.revision + 1 })
  const conversation = world.conversations.get(toolCall.conversation_id)
  if (!conversation) return
  const { tool_call_id } = toolCall
  world.announce.toSession(conversation.session_id, { type: 'tool_call_updated', data: { tool_call_id } })
  const pending = isAnybodyAsked(world, conversation)
  const frame = { type: 'thread_pending_approval', thread_key: conversation.id, pending, tool_call_id }
  world.announce.toCompany(conversation.company_id, frame, audienceOf(world, conversation))
}
