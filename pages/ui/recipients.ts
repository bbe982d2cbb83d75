import type { OrgUser } from '@/core/records'
import { orgUserDisplayName } from './members'

/** The people whose name or address holds the text: who is online first, and the user themselves last. */
export function findRecipients(
  users: readonly OrgUser[],
  search: string,
  { currentUserId, onlineIds }: { currentUserId: string | undefined; onlineIds: ReadonlySet<string> },
): OrgUser[] {
  const wanted = search.trim().toLowerCase()
  const rank = ({ id }: OrgUser): number => {
    if (id === currentUserId) return 2
    return onlineIds.has(id) ? 0 : 1
  }
  return users
    .filter(({ name, email }) => `${name ?? ''} ${email}`.toLowerCase().includes(wanted))
    .sort((a, b) => rank(a) - rank(b) || orgUserDisplayName(a).localeCompare(orgUserDisplayName(b)))
}
