/** What an invitation's link says before anybody has signed in. */
import { Users } from 'lucide-react'
import { orgsApi } from '@/core/endpoints/organisation'
import { queryKeys } from '@/core/query/query-keys'
import { useCachedQuery } from '@/core/query/use-cached-query'
import { AuthNote } from './auth-layout'

export const invitationQuery = (token: string) => ({
  queryKey: queryKeys.org.invitation(token),
  queryFn: () => orgsApi.resolveInvite(token),
  staleTime: Infinity,
})

/** Says into which workspace it leads; nothing while that isn't known. */
export function InvitationNote({ token }: { token: string }) {
  const workspace = useCachedQuery(invitationQuery(token)).data?.company_name?.trim()
  if (!workspace) return null
  return (
    <AuthNote icon={<Users />} title={`You are invited to ${workspace}`}>
      Log in or create your account to join.
    </AuthNote>
  )
}
