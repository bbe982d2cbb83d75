import type { CurrentUser } from '../records'
import { accountKey, authState } from './auth-state'

/** What stands for the signed-in user in the keys of drafts and in comparisons with senders. */
export const userKeyOf = (user: CurrentUser | null): string | null =>
  user?.id || user?.zitadel_user_id || user?.email || null

/** Services tell of users by any of their ids. */
export const isUser = (user: CurrentUser | null, id: string | null | undefined): boolean =>
  Boolean(user && id && [user.id, user.zitadel_user_id, user.email].includes(id))

/** The signed-in user goes by the key that the pages compare with. */
export function senderKeyOf(userId: string): string {
  const { dbUser } = authState.getState()
  return (isUser(dbUser, userId) && userKeyOf(dbUser)) || userId
}

/** Under which this device keeps something for the page's account, until that signs out (`forgetUser`). */
export const ownKey = (name: string): string => `${name} ${accountKey()}`
