/** Whom a direct message is with, as its row shows them. */
import type { DmConversation, OrgUser } from '@/core/records'
import { findOrgUser, joinNamesWithAnd, orgUserDisplayName } from '@/ui/members'

export interface Person {
  label: string
  member: OrgUser | undefined
}

export function dmPeople(
  { participant_user_ids, display_name }: DmConversation,
  currentUserKey: string | null,
  members: readonly OrgUser[],
) {
  const otherIds = participant_user_ids.filter((id) => id !== currentUserKey)
  const others = otherIds.map((id): Person => {
    const member = findOrgUser(members, id)
    return { member, label: orgUserDisplayName(member, 'Someone') }
  })
  const member =
    others.length > 0 ? others.find(({ member }) => member)?.member : findOrgUser(members, currentUserKey)
  const shown: Person = { member, label: orgUserDisplayName(member, display_name) }
  return {
    others,
    /** Stands for them all. */
    shown,
    names: others.length > 0 ? joinNamesWithAnd(['You', ...others.map(({ label }) => label)]) : shown.label,
    /** The one person whose presence the row shows; none in a conversation of several. */
    presenceId: otherIds.length > 1 ? null : (otherIds[0] ?? currentUserKey),
  }
}

/** Notes to oneself, unless they have a name. */
export const isSelfDm = (
  { title, participant_user_ids }: DmConversation,
  currentUserKey: string | null,
): boolean => !title?.trim() && participant_user_ids.every((id) => id === currentUserKey)
