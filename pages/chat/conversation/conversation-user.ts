/*
 * Brings together the signed-in user, the workspace and its members for a conversation, with a
 * function that turns a user id into a name.
 */
import { useCallback } from 'react'
import { useAuth } from '@/core/accounts/auth-provider'
import { userKeyOf } from '@/core/accounts/user-key'
import { useOrgUsers } from '@/core/data/shared-lists'
import { useLatest } from '@/core/use-latest'
import { findOrgUser } from '@/ui/members'

/** Who writes in a conversation, and what it calls the others. */
export function useConversationUser() {
  const { dbUser, activeWorkspaceId: companyId } = useAuth()
  const currentUserId = userKeyOf(dbUser) ?? 'unknown-user'
  // `||` passes over an empty name too, so a user with the name '' is called by their email.
  const currentUserName = dbUser?.name || dbUser?.email || currentUserId
  const { users: orgUsers } = useOrgUsers()
  const latestUsers = useLatest(orgUsers)
  // Reads the members through `latestUsers`, so a reloaded list doesn't change the function's
  // identity. An id that isn't found, or a name of mere spaces, gives ''.
  const resolveUserId = useCallback(
    (userId: string) =>
      userId === currentUserId ? currentUserName : (findOrgUser(latestUsers(), userId)?.name?.trim() ?? ''),
    [latestUsers, currentUserId, currentUserName],
  )
  return {
    companyId,
    currentUserId,
    currentUserName,
    orgUsers,
    resolveUserId,
  }
}
