/** Discussions: people talk about one message without disturbing the conversation it stands in. */
import type { MessageDiscussion } from '@/core/endpoints/discussions'

import { get, post } from '../http/call'
import type { CallContext } from '../http/call'
import { pick } from '../fields'
import type { Conversation } from '../talks/conversation-records'
import {
  addConversation,
  audienceOf,
  conversationsOf,
  messagesOf,
  requireConversation,
  requireMessage,
} from '../talks/conversations'

function recordOf({ world }: CallContext, discussion: Conversation) {
  // The defaults let a discussion without an anchor pass: the lookup finds nothing and `anchor`
  // stays undefined. The same happens when the message is no longer there, so the discussion is
  // still returned, with its ids but without a quote.
  const { thread_id = '', message_id = '' } = discussion.anchor ?? {}
  const anchor = world.messages.get(thread_id)?.find((message) => message.id === message_id)
  return {
    thread_id: discussion.id,
    project_id: discussion.project_id ?? '',
    session_id: discussion.session_id,
    anchor_thread_id: thread_id,
    anchor_message_id: message_id,
    anchor: anchor && pick(anchor, 'role', 'sender_user_id', 'sender_name', 'content'),
    reply_count: messagesOf(world, discussion).length,
  }
}

export const discussions = [
  post<MessageDiscussion>('/messages/:id/discussion', (context) => {
    const { world, userId } = context
    const { message, conversation } = requireMessage(context)
    // A message has one discussion for those who can see it: asking again returns the known one
    // and creates nothing. A new one in a project is given no list of people, while one outside a
    // project takes over the audience of the conversation it hangs on.
    const known = conversationsOf(context, 'discussion').find((one) => one.anchor?.message_id === message.id)
    const discussion =
      known ??
      addConversation(world, {
        company_id: conversation.company_id,
        kind: 'discussion',
        title: 'Discussion',
        project_id: conversation.project_id,
        user_ids: conversation.project_id ? [] : audienceOf(world, conversation),
        anchor: { thread_id: conversation.id, message_id: message.id },
        created_by: userId,
      })
    return recordOf(context, discussion)
  }),

  get<MessageDiscussion[]>('/threads/:id/discussions', (context) => {
    // The conversation is checked first, so an id that the caller cannot open is refused and does
    // not come back as an empty list.
    const { id } = requireConversation(context)
    return conversationsOf(context, 'discussion')
      .filter((one) => one.anchor?.thread_id === id)
      .map((one) => recordOf(context, one))
  }),

  get<MessageDiscussion>('/threads/:id/discussion', (context) =>
    recordOf(context, requireConversation(context, context.params.id, ['discussion'])),
  ),
]
