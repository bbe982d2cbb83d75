/** What an agent may only do, or only know, once a person has decided. */
import type { Request } from './agent-script'
import { Refusal } from './call'
import type { Conversation, ToolCall } from './conversation-records'
import { toolSettings } from './tool-settings'
import { beginTool, changeToolCall, lastWords, setStatus } from './turns'
import type { Run, RunStep } from './turns'
import { isoNow, worldPart } from './world'
import type { World } from './world'

/** What continues when a person has decided about a tool call, by the tool call's id. */
const waiting = worldPart(() => new Map<string, (answer: string) => void>())

/** Begins the step, whose tool then waits for a person unless the project lets its agents do this unasked. */
export function beginRequest(world: World, run: Run, request: Request): { step: RunStep; isAsked: boolean } {
  const isQuestion = request.kind === 'question'
  const input = isQuestion
    ? { questions: [{ ...request, kind: 'single_select', allow_custom: true }] }
    : { provider: request.provider, name: request.action, input: request.input }
  if (!isQuestion && runsUnasked(world, run.conversation, request))
    return { step: beginTool(world, run, 'run_tool', input), isAsked: false }
  const step = beginTool(world, run, isQuestion ? 'ask' : 'run_tool', input, 'waiting_approval')
  const toolCall: ToolCall = {
    tool_call_id: step.tool_call_id ?? '',
    conversation_id: run.conversation.id,
    chat_message_id: run.reply.id,
    status: isQuestion ? 'paused' : 'waiting_approval',
    revision: 0,
    viewer_actions: isQuestion ? ['respond'] : ['allow', 'allow_always', 'reject'],
    arguments_canonical: JSON.stringify(isQuestion ? input : request.input),
    summary: isQuestion ? request.question : request.summary,
    requested_by_user_id: run.question.sender_user_id,
    created_at: isoNow(world),
    ...(isQuestion
      ? { kind: 'ask' }
      : { integration_provider: request.provider, integration_action_name: request.action }),
  }
  world.toolCalls.set(toolCall.tool_call_id, toolCall)
  run.reply.content = lastWords(run)
  setStatus(world, run.conversation, run.reply, 'paused')
  changeToolCall(world, toolCall, {})
  return { step, isAsked: true }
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
function runsUnasked(
  world: World,
  { project_id }: Conversation,
  { provider, action }: Extract<Request, { kind: 'approval' }>,
): boolean {
  const settings = project_id ? toolSettings(world, project_id) : undefined
  return settings?.mode === 'full' || settings?.allowed.has(`${provider}.${action}`) === true
}
