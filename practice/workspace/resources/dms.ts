/*
 * Routes to list, open, read and rename direct conversations. Stored conversations come from the
 * conversations module, and what goes out is a record built with the caller's id. Reading and
 * renaming share one lookup that accepts the kind 'dm' only, so another kind of conversation
 * cannot be reached by its id here.
 */
import type { DmConversation } from '@/core/records'

import { get, post, put, Refusal, text, texts } from '../http/call'
import type { CallContext } from '../http/call'
import {
  conversationsOf,
  directMessagesOf,
  dmRecord,
  renameConversation,
  requireConversation,
} from '../talks/conversations'
import { memberOf, requireCompany } from '../people/people'

const requireDm = (context: CallContext) => requireConversation(context, context.params.id, ['dm'])

export const dms = [
  get<DmConversation[]>('/dms', (context) => {
    requireCompany(context)
    return conversationsOf(context, 'dm').map((dm) => dmRecord(context.world, dm, context.userId))
  }),

  /** The conversation of exactly these people: the one there is, or a new one. */
  post<DmConversation>('/dms', (context) => {
    const { world, userId, body } = context
    const company_id = requireCompany(context)
    const others = texts(body.user_ids)
    // One unknown id refuses the whole request, before a conversation is looked up or made. An
    // empty list passes, because every is true of no elements.
    if (!others.every((id) => memberOf(world, company_id, id)))
      throw new Refusal(404, 'One of these people is not in this workspace.')
    const dm = directMessagesOf(world, company_id, userId, others, text(body.title).trim())
    return dmRecord(world, dm, userId)
  }),

  get<DmConversation>('/dms/:id', (context) => dmRecord(context.world, requireDm(context), context.userId)),

  put<DmConversation>('/dms/:id', (context) => {
    const { world, userId, body } = context
    const dm = requireDm(context)
    renameConversation(world, dm, text(body.title).trim())
    return dmRecord(world, dm, userId)
  }),
]
