/*
 * Gives the caller an unread count and last read time for each conversation of the company that
 * isn't archived, isn't a `run` and has them in its audience; the time is null when no read mark
 * exists for them.
 */
import type { UnreadEntry } from '@/core/endpoints/unread'

import { get } from '../http/call'
import { audienceOf, unreadCount } from '../talks/conversations'
import { requireCompany } from '../people/people'

export const unread = [
  get<UnreadEntry[]>('/unread', (context) => {
    const { world, userId } = context
    const companyId = requireCompany(context)
    return [...world.conversations.values()]
      .filter(
        ({ company_id, kind, archived_at }) => company_id === companyId && kind !== 'run' && !archived_at,
      )
      .filter((one) => audienceOf(world, one).includes(userId))
      .map((one) => ({
        thread_key: one.id,
        unread_count: unreadCount(world, one, userId),
        last_read_at: one.read_at[userId] ?? null,
      }))
  }),
]
