import { createHmac } from 'node:crypto'

import { get, Refusal } from '../call'
import { requireConversation } from '../conversations'
import { requireCompany } from '../people'

export const notifications = [
  /** How the pages introduce themselves to the notification inbox. */
  get<{ subscriber_id: string; subscriber_hash: string; [member: string]: unknown }>(
    '/notifications/session',
    (context) => {
      const subscriber_id = `${requireCompany(context)}:${context.userId}`
      const subscriber_hash = createHmac('sha256', 'practice inbox').update(subscriber_id).digest('hex')
      return { subscriber_id, subscriber_hash }
    },
  ),

  /** What a notification about a tool call is about, as it stands now. */
  get<Record<string, unknown>>('/notifications/:id', (context) => {
    const toolCall = context.world.toolCalls.get(context.query.get('tool_call_id') ?? '')
    if (!toolCall) throw new Refusal(404, 'There is no such notification.')
    const { id, project_id, session_id, title } = requireConversation(context, toolCall.conversation_id)
    return {
      notification_id: context.params.id,
      kind: toolCall.kind === 'ask' ? 'ask' : 'approval',
      workflow_key: 'approval-requested',
      thread_id: id,
      payload: { tool_call_id: toolCall.tool_call_id, session_id, project_id, thread_title: title },
      snapshot: toolCall,
    }
  }),
]
