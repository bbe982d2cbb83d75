import type { CurrentUser } from '../records'

/** What stands for the signed-in user in the keys of drafts and in comparisons with senders. */
export const userKeyOf = (user: CurrentUser | null): string | null =>
  user?.id || user?.zitadel_user_id || user?.email || null
