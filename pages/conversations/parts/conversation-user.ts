/*
 * Gathers the user's identity, the company and the members for a conversation's page, along with a
 * function that turns an id into a name.
 */
import { useCallback } from 'react'
import { useAuth } from '@/core/accounts/auth-provider'
import { userKeyOf } from '@/core/accounts/user-key'
import { useLatest } from '@/core/use-latest'
import { findOrgUser } from '@/ui/members'
import { useDashboardOutletContext } from '@/workspace/outlet-context'

/** Who writes on a conversation's page, and how that page names the others. */
export function useConversationUser() {
  const { dbUser, company } = useAuth()
  const draftOwnerId = userKeyOf(dbUser)
  const currentUserId = draftOwnerId ?? 'unknown-user'
  const currentUserName = dbUser?.name || dbUser?.email || currentUserId
  const orgUsers = useDashboardOutletContext((shell) => shell.orgUsers)
  const latestUsers = useLatest(orgUsers)
  // Reads the members when called, so it stays the same function when their list changes. Unknown
  // or nameless members give an empty text.
  const resolveUserId = useCallback(
    (userId: string) =>
      userId === currentUserId ? currentUserName : (findOrgUser(latestUsers(), userId)?.name?.trim() ?? ''),
    [latestUsers, currentUserId, currentUserName],
  )
  return {
    companyId: company?.id ?? null,
    draftOwnerId,
    currentUserId,
    currentUserName,
    orgUsers,
    resolveUserId,
  }
}
