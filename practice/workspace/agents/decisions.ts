/** What an agent may only do, or only know, once a person has decided. */
import { parseJsonRecord } from '@/core/json-record'
import type { Request } from './agent-script'
import { Refusal } from '../http/call'
import type { Conversation, ToolCall } from '../talks/conversation-records'
import { notifyOfToolCall } from '../talks/news'
import { toolSettings } from '../integrations/tool-settings'
import { beginTool, changeToolCall, endTool, isAnybodyAsked, keepWords, setStatus, tell } from './turns'
import type { Run, RunStep } from './turns'
import { isoNow, worldPart } from '../world'
import type { World } from '../world'

/** What continues when a person has decided about a tool call, by the tool call's id. */
const waiting = worldPart(() => new Map<string, (answer: string) => void>())

const toolNameOf = (request: Request): string => {
  if (request.kind === 'client') return request.name
  if (request.kind === 'app') return 'computer_launch_app'
  return request.kind === 'ask' ? 'ask' : 'run_tool'
}

/** What an agent asks for concerns the project that it works in. */
const inputOf = (request: Request, { project_id }: Conversation): Record<string, unknown> => {
  if (request.kind === 'approval')
    return { provider: request.provider, name: request.action, input: request.input }
  return request.kind === 'ask' && project_id ? { project_id, ...request.input } : request.input
}

/** What the record of the tool call says of its kind. */
const recordOf = (request: Request): Partial<ToolCall> => {
  switch (request.kind) {
    case 'approval':
      return {
        status: 'waiting_approval',
        viewer_actions: ['allow', 'allow_always', 'reject'],
        arguments_canonical: JSON.stringify(request.input),
        integration_provider: request.provider,
        integration_action_name: request.action,
      }
    case 'app':
      return {
        kind: 'computer_app',
        status: 'waiting_approval',
        viewer_actions: ['allow', 'allow_always', 'reject'],
      }
    case 'client':
      return { kind: 'client_tool', status: 'waiting_client', viewer_actions: [] }
    default:
      return { kind: 'ask', status: 'paused', viewer_actions: ['respond'] }
  }
}

/** How long somebody's Chrome has to take up its work. */
const CHROME_PATIENCE = 4000

/** Begins the step, whose tool then waits for a person unless the project lets its agents do this unasked. */
export function beginRequest(
  world: World,
  run: Run,
  request: Request,
  accessRunId?: string,
): { step: RunStep; isAsked: boolean } {
  const input = inputOf(request, run.conversation)
  if (runsUnasked(world, run.conversation, request))
    return { step: beginTool(world, run, toolNameOf(request), input), isAsked: false }
  const record = recordOf(request)
  const step = beginTool(world, run, toolNameOf(request), input, record.status)
  const toolCall: ToolCall = {
    tool_call_id: step.tool_call_id ?? '',
    conversation_id: run.conversation.id,
    chat_message_id: run.reply.id,
    status: 'paused',
    revision: 0,
    viewer_actions: [],
    arguments_canonical: JSON.stringify(input),
    summary: request.summary,
    requested_by_user_id: run.question.sender_user_id,
    created_at: isoNow(world),
    ...(accessRunId && { tool_access_run_id: accessRunId }),
    ...record,
  }
  world.toolCalls.set(toolCall.tool_call_id, toolCall)
  if (request.kind === 'client') giveChromeTime(world, run, toolCall)
  else {
    keepWords(run)
    setStatus(world, run.conversation, run.reply, 'paused')
  }
  changeToolCall(world, toolCall, {})
  notifyOfToolCall(world, run.conversation, toolCall)
  return { step, isAsked: true }
}

/** No page here operates a Chrome: the call is taken back after a while. */
function giveChromeTime(world: World, run: Run, { tool_call_id }: ToolCall): void {
  tell(world, run, 'client_tool_call', { tool_call_id })
  world.pause(CHROME_PATIENCE, run.stop.signal).then(
    () => {
      tell(world, run, 'client_tool_cancelled', { tool_call_id })
      waiting(world).get(tool_call_id)?.('')
      waiting(world).delete(tool_call_id)
    },
    () => {}, // The turn was stopped.
  )
}

/** Several answers are told with their questions, one answer as it was given. */
function answersTo({ questions }: Record<string, unknown>, answer: string): string {
  const answers = parseJsonRecord(`{"all":${answer}}`)?.all
  if (!Array.isArray(questions) || questions.length < 2 || !Array.isArray(answers)) return answer
  return JSON.stringify(questions.map(({ question }, place) => ({ question, answer: answers[place] })))
}

/** Ends the step of a request that nobody has refused. */
export function endRequest(world: World, run: Run, step: RunStep, request: Request, answer: string): void {
  const result = request.kind === 'ask' ? answersTo(request.input, answer) : request.result
  endTool(world, run, step, result, request.kind === 'client' ? 'failed' : 'completed')
}

/** Waits for the person's answer; fails when the turn is stopped before. */
export async function decision(world: World, run: Run, { tool_call_id = '' }: RunStep): Promise<string> {
  const answer = await new Promise<string>((resolve, reject) => {
    waiting(world).set(tool_call_id, resolve)
    run.stop.signal.addEventListener('abort', () => {
      if (!waiting(world).delete(tool_call_id)) return
      const toolCall = world.toolCalls.get(tool_call_id)
      if (toolCall) changeToolCall(world, toolCall, { status: 'denied', viewer_actions: [] })
      reject(new Error('The turn was stopped.'))
    })
  })
  if (run.reply.status === 'paused' && !isAnybodyAsked(world, run.conversation))
    setStatus(world, run.conversation, run.reply, 'processing')
  return answer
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

/** Whether the project lets its agents do this without asking. */
function runsUnasked(world: World, { project_id }: Conversation, request: Request): boolean {
  if (!project_id) return false
  const { mode, allowed, computerApps } = toolSettings(world, project_id)
  if (request.kind === 'app') return computerApps.has(String(request.input.bundle_id))
  return (
    request.kind === 'approval' && (mode === 'full' || allowed.has(`${request.provider}.${request.action}`))
  )
}
