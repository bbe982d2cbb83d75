/** What people decide about the tool calls of agents. */
import { parseJsonRecord } from '@/core/json-record'
import type { ToolCallPolicy } from '@/core/records'

import { get, post, Refusal, text } from '../http/call'
import type { CallContext } from '../http/call'
import type { ToolCall } from '../talks/conversation-records'
import { requireConversation } from '../talks/conversations'
import { decideToolCall } from '../agents/decisions'
import { type ToolSettings, toolSettings } from '../integrations/tool-settings'

/**
 * Finds the tool call for a decision and refuses what can't be decided. The conversation is
 * checked before the state, so a refusal from there comes ahead of the answer that it was already
 * decided.
 */
function requireToolCall(context: CallContext, action: string): ToolCall {
  const toolCall = context.world.toolCalls.get(context.params.id ?? '')
  if (!toolCall) throw new Refusal(404, 'There is no such request.')
  requireConversation(context, toolCall.conversation_id)
  // `viewer_actions` holds what can still be chosen, so this also refuses an action that was not
  // on offer for this call.
  if (!toolCall.viewer_actions.includes(action)) throw new Refusal(409, 'This has already been decided.')
  return toolCall
}

/**
 * The answer is the action's own name unless other words are given, as `respond` does with what
 * the person wrote.
 */
const decide = (context: CallContext, action: string, answer = action) =>
  decideToolCall(context.world, requireToolCall(context, action), context.userId, answer)

/**
 * Apps on the computer are remembered by bundle id along with their name; everything else as
 * provider and action joined by a dot, so `mail` and `send` give `mail.send`.
 */
function allowFromNowOn({ allowed, computerApps }: ToolSettings, toolCall: ToolCall): void {
  if (toolCall.kind === 'computer_app') {
    const { bundle_id, app_name } = parseJsonRecord(toolCall.arguments_canonical) ?? {}
    computerApps.set(text(bundle_id), text(app_name))
  } else allowed.add(`${toolCall.integration_provider}.${toolCall.integration_action_name}`)
}

export const toolCalls = [
  get<ToolCallPolicy[]>('/messages/threads/:id/tool-calls', (context) => {
    const { id } = requireConversation(context)
    return [...context.world.toolCalls.values()].filter((toolCall) => toolCall.conversation_id === id)
  }),

  post<ToolCallPolicy>('/tool-calls/:id/approve', (context) => decide(context, 'allow')),
  post<ToolCallPolicy>('/tool-calls/:id/deny', (context) => decide(context, 'reject')),
  post('/tool-calls/:id/allow-always', (context) => {
    // Checked before the settings change, or a call that was already decided could still widen
    // what is allowed. `decide` repeats the check below, so nothing in between may settle the
    // call.
    const toolCall = requireToolCall(context, 'allow_always')
    const { project_id } = requireConversation(context, toolCall.conversation_id)
    // The lasting permission belongs to a project. In a conversation without one, only this single
    // call is allowed.
    if (project_id) allowFromNowOn(toolSettings(context.world, project_id), toolCall)
    return { snapshot: decide(context, 'allow_always'), warnings: [] }
  }),
  post<ToolCallPolicy>('/tool-calls/:id/respond', (context) => {
    const { answer, answers } = context.body
    // Plain text wins; without it the structured answers travel as JSON, so `{"size":"L"}` arrives
    // as that very string.
    const words = text(answer) || JSON.stringify(answers ?? '')
    return decide(context, 'respond', words)
  }),
]
