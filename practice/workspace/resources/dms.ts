import type { DmConversation } from '@/core/records'

import { get, post, put, Refusal, text, texts } from '../http/call'
import type { CallContext } from '../http/call'
import {
  addConversation,
  conversationsOf,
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
    const user_ids = [...new Set([userId, ...texts(body.user_ids)])]
    if (!user_ids.every((id) => memberOf(world, company_id, id)))
      throw new Refusal(404, 'One of these people is not in this workspace.')
    const people = user_ids.toSorted().join()
    const known = conversationsOf(context, 'dm').find((dm) => dm.user_ids.toSorted().join() === people)
    if (known) return dmRecord(world, known, userId)
    const title = text(body.title).trim()
    const dm = addConversation(world, { company_id, kind: 'dm', title, user_ids, created_by: userId })
    for (const participant of user_ids) world.announce.toUser(company_id, participant, { type: 'dm_added' })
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
