/**
 * The scripted agent. It answers in agent threads, and elsewhere when a message mentions it: one turn at a
 * time in a conversation, the others wait in its queue.
 */
import { movesFor } from './agent-script'
import type { Move } from './agent-script'
import { Refusal } from './call'
import type { Conversation, MessageStatus, StoredMessage, ToolCall } from './conversation-records'
import { addMessage, announceMessage, audienceOf, messagesOf } from './conversations'
import { toolSettings } from './tool-settings'
import { isoNow, newId, worldPart } from './world'
import type { Frame, World } from './world'

/** One step of a finished or running turn, as the run's record lists it. */
export interface RunStep {
  type: 'message' | 'tool_call'
  name?: string
  tool_call_id?: string
  arguments?: string
  content: string
  status?: 'running' | 'completed' | 'failed'
  duration_ms?: number
}

interface Run {
  conversation: Conversation
  question: StoredMessage
  reply: StoredMessage
  steps: RunStep[]
  stop: AbortController
}

type ApprovalMove = Extract<Move, { kind: 'approval' }>

/** Every turn there was, by the id of the agent's message. */
const runs = worldPart(() => new Map<string, Run>())

/** What continues when a person has decided about a tool call, by the tool call's id. */
const waiting = worldPart(() => new Map<string, (answer: string) => void>())

export const runSteps = (world: World, replyId: string): RunStep[] => runs(world).get(replyId)?.steps ?? []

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

const isBusy = (message: StoredMessage) => message.status === 'processing' || message.status === 'paused'

/** Whether a message calls the agent: all do in an agent thread, elsewhere those that mention it. */
export function invokesAgent(conversation: Conversation, content: string): boolean {
  return conversation.kind === 'agent' || /<<orvel>>|@orvel\b/i.test(content)
}

/** The status of a new message that calls the agent. */
export const statusInQueue = (world: World, conversation: Conversation): MessageStatus =>
  messagesOf(world, conversation).some((message) => isBusy(message) || message.status === 'queued')
    ? 'queued'
    : 'processing'

/** Takes up the oldest message that waits, unless a turn is running. */
export function takeNextTurn(world: World, conversation: Conversation): void {
  const messages = messagesOf(world, conversation)
  const isAnswered = (id: string) => messages.some((message) => message.in_reply_to === id)
  if (messages.some((message) => message.role === 'assistant' && isBusy(message))) return
  const question = messages.find(
    (message) => ['queued', 'processing'].includes(message.status) && !isAnswered(message.id),
  )
  if (question) beginTurn(world, conversation, question, movesFor(question.content))
}

/** Answers the message with these moves; `steps` are those that the turn has behind it. */
export function beginTurn(
  world: World,
  conversation: Conversation,
  question: StoredMessage,
  moves: readonly Move[],
  steps: RunStep[] = [],
): void {
  setStatus(world, conversation, question, 'processing')
  const reply = addMessage(world, conversation, {
    role: 'assistant',
    content: '[pending]',
    status: 'processing',
    in_reply_to: question.id,
  })
  const run: Run = { conversation, question, reply, steps, stop: new AbortController() }
  runs(world).set(reply.id, run)
  void carryOut(world, run, moves)
}

/** Notes what the agent did for a reply of the past. */
export function recordTurn(
  world: World,
  conversation: Conversation,
  question: StoredMessage,
  reply: StoredMessage,
  steps: RunStep[],
): void {
  runs(world).set(reply.id, { conversation, question, reply, steps, stop: new AbortController() })
}

/** Stops the turn that answers the message. */
export function stopRun(
  world: World,
  questionId: string,
): { message_id: string; assistant_message_id: string } {
  const run = [...runs(world).values()].find(
    ({ question, reply }) => question.id === questionId && isBusy(reply),
  )
  if (!run) throw new Refusal(409, 'The agent has already finished.')
  run.stop.abort()
  return { message_id: questionId, assistant_message_id: run.reply.id }
}

/** Ends the agent's work for good: the world is given up, so what waits is not taken up either. */
export function endAllRuns(world: World): void {
  world.messages.clear()
  for (const run of runs(world).values()) run.stop.abort()
}

/** A person's decision about a tool call: "allow", "allow_always", "reject", or the answer to a question. */
export function decideToolCall(world: World, toolCall: ToolCall, userId: string, answer: string): ToolCall {
  const proceed = waiting(world).get(toolCall.tool_call_id)
  if (!proceed) throw new Refusal(409, 'This has already been decided.')
  waiting(world).delete(toolCall.tool_call_id)
  changeToolCall(world, toolCall, {
    status: answer === 'reject' ? 'denied' : 'executing',
    viewer_actions: [],
    decision_by_user_id: userId,
  })
  proceed(answer)
  return toolCall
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

async function carryOut(world: World, run: Run, moves: readonly Move[]): Promise<void> {
  const { conversation, question, reply } = run
  tell(world, run, 'agent_start', { in_reply_to: question.id })
  try {
    for (const move of moves) if (!(await carryOutMove(world, run, move))) break
    finish(world, run, 'done')
  } catch (failure) {
    if (!run.stop.signal.aborted) console.error(failure)
    finish(world, run, 'stopped')
  }
  if (reply.status === 'done') announceMessage(world, conversation, reply)
  takeNextTurn(world, conversation)
}

function finish(world: World, run: Run, status: 'done' | 'stopped'): void {
  const { conversation, question, reply } = run
  reply.content = lastWords(run)
  reply.timestamp = isoNow(world)
  setStatus(world, conversation, question, 'done')
  tell(world, run, 'agent_end', { content: reply.content, success: status === 'done' })
  setStatus(world, conversation, reply, status)
  const { promptTokens, contextLimit, model } = contextUsage(world, conversation)
  const usage = { prompt_tokens: promptTokens, completion_tokens: 0, total_tokens: promptTokens }
  world.announce.toSession(conversation.session_id, {
    type: 'usage',
    message_id: reply.id,
    usage,
    model,
    context_limit: contextLimit,
  })
}

const lastWords = ({ steps }: Run): string => steps.findLast(({ type }) => type === 'message')?.content ?? ''

/** Whether the turn goes on: a person's refusal ends it. */
async function carryOutMove(world: World, run: Run, move: Move): Promise<boolean> {
  switch (move.kind) {
    case 'say':
      await speak(world, run, move.text)
      return true
    case 'plan': {
      const tool_arguments = JSON.stringify({ todos: move.todos })
      run.steps.push({
        type: 'tool_call',
        name: 'todo',
        arguments: tool_arguments,
        content: '',
        status: 'completed',
      })
      tell(world, run, 'agent_tool_call', { tool_name: 'todo', tool_arguments, tool_status: 'completed' })
      return true
    }
    case 'tool': {
      const step = beginTool(world, run, move.name, move.input)
      await world.pause(move.milliseconds, run.stop.signal)
      endTool(world, run, step, move.result)
      return true
    }
    case 'approval': {
      if (!runsUnasked(world, run.conversation, move)) return consult(world, run, move)
      const { provider, action: name, input } = move
      const step = beginTool(world, run, 'run_tool', { provider, name, input })
      await world.pause(900, run.stop.signal)
      endTool(world, run, step, move.result)
      return true
    }
    default:
      return consult(world, run, move)
  }
}

/** Whether the project lets its agents do this without asking. */
function runsUnasked(
  world: World,
  { project_id }: Conversation,
  { provider, action }: ApprovalMove,
): boolean {
  const settings = project_id ? toolSettings(world, project_id) : undefined
  return settings?.mode === 'full' || settings?.allowed.has(`${provider}.${action}`) === true
}

async function speak(world: World, run: Run, words: string): Promise<void> {
  const step: RunStep = { type: 'message', content: '' }
  run.steps.push(step)
  for (const piece of words.match(/\S+\s*/g) ?? []) {
    await world.pause(35, run.stop.signal)
    step.content += piece
    tell(world, run, 'agent_message', { content: piece, delta: true })
  }
}

/** Waits until a person has allowed the action or answered the question. */
async function consult(
  world: World,
  run: Run,
  move: Extract<Move, { kind: 'approval' | 'question' }>,
): Promise<boolean> {
  const isQuestion = move.kind === 'question'
  const input = isQuestion
    ? { questions: [{ ...move, kind: 'single_select', allow_custom: true }] }
    : { provider: move.provider, name: move.action, input: move.input }
  const step = beginTool(world, run, isQuestion ? 'ask' : 'run_tool', input, 'waiting_approval')
  const toolCall: ToolCall = {
    tool_call_id: step.tool_call_id ?? '',
    conversation_id: run.conversation.id,
    chat_message_id: run.reply.id,
    status: isQuestion ? 'paused' : 'waiting_approval',
    revision: 0,
    viewer_actions: isQuestion ? ['respond'] : ['allow', 'allow_always', 'reject'],
    arguments_canonical: JSON.stringify(isQuestion ? input : move.input),
    summary: isQuestion ? move.question : move.summary,
    requested_by_user_id: run.question.sender_user_id,
    created_at: isoNow(world),
    ...(isQuestion
      ? { kind: 'ask' }
      : { integration_provider: move.provider, integration_action_name: move.action }),
  }
  world.toolCalls.set(toolCall.tool_call_id, toolCall)
  run.reply.content = lastWords(run)
  setStatus(world, run.conversation, run.reply, 'paused')
  changeToolCall(world, toolCall, {})
  const answer = await decision(world, run, toolCall)
  setStatus(world, run.conversation, run.reply, 'processing')
  if (answer === 'reject') {
    endTool(world, run, step, 'Tool execution request was denied.', 'failed')
    await speak(world, run, 'Understood, I leave it as it is.')
    return false
  }
  await world.pause(900, run.stop.signal)
  const result = isQuestion ? answer : move.result
  changeToolCall(world, toolCall, { status: 'succeeded', result_summary: result })
  endTool(world, run, step, result)
  return true
}

function decision(world: World, run: Run, toolCall: ToolCall): Promise<string> {
  return new Promise((resolve, reject) => {
    waiting(world).set(toolCall.tool_call_id, resolve)
    run.stop.signal.addEventListener('abort', () => {
      if (!waiting(world).delete(toolCall.tool_call_id)) return
      changeToolCall(world, toolCall, { status: 'denied', viewer_actions: [] })
      reject(new Error('The turn was stopped.'))
    })
  })
}

function beginTool(world: World, run: Run, name: string, input: object, status = 'running'): RunStep {
  const step: RunStep = {
    type: 'tool_call',
    name,
    tool_call_id: newId(),
    arguments: JSON.stringify(input),
    content: '',
    status: 'running',
  }
  run.steps.push(step)
  tellTool(world, run, step, status)
  return step
}

function endTool(
  world: World,
  run: Run,
  step: RunStep,
  result: string,
  status: 'completed' | 'failed' = 'completed',
): void {
  Object.assign(step, { content: result, status })
  tellTool(world, run, step, status)
}

const tellTool = (world: World, run: Run, step: RunStep, status: string) =>
  tell(world, run, 'agent_tool_call', {
    tool_call_id: step.tool_call_id,
    tool_name: step.name,
    tool_arguments: step.arguments,
    tool_status: status,
    content: step.content,
  })

const tell = (world: World, { conversation, reply }: Run, type: string, data: object) =>
  world.announce.toSession(conversation.session_id, { type, data: { message_id: reply.id, ...data } })

function setStatus(
  world: World,
  conversation: Conversation,
  message: StoredMessage,
  status: MessageStatus,
): void {
  message.status = status
  const frame = { type: 'message_status', message_id: message.id, status, timestamp: isoNow(world) }
  world.announce.toSession(conversation.session_id, frame)
}

/** Raises the record's revision and tells everyone who may see it, in the conversation and in the lists. */
function changeToolCall(world: World, toolCall: ToolCall, change: Partial<ToolCall>): void {
  Object.assign(toolCall, change, { revision: toolCall.revision + 1 })
  const conversation = world.conversations.get(toolCall.conversation_id)
  if (!conversation) return
  const { tool_call_id } = toolCall
  world.announce.toSession(conversation.session_id, { type: 'tool_call_updated', data: { tool_call_id } })
  const pending = toolCall.viewer_actions.length > 0
  const frame = { type: 'thread_pending_approval', thread_key: conversation.id, pending, tool_call_id }
  world.announce.toCompany(conversation.company_id, frame, audienceOf(world, conversation))
}
