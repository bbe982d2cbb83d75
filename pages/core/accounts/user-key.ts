import type { CurrentUser } from '../records'
import { authState } from './auth-state'

/** What stands for the signed-in user in the keys of drafts and in comparisons with senders. */
export const userKeyOf = (user: CurrentUser | null): string | null =>
  user?.id || user?.zitadel_user_id || user?.email || null

/** Services tell of users by any of their ids. The signed-in one goes by the key that the pages compare with. */
export function senderKeyOf(userId: string): string {
  const { dbUser } = authState.getState()
  const isOwn = dbUser && [dbUser.id, dbUser.zitadel_user_id, dbUser.email].includes(userId)
  return (isOwn && userKeyOf(dbUser)) || userId
}
