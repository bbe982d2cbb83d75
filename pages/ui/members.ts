/** How people and groups of the workspace are found and named. */
import type { OrgGroup, OrgUser } from '@/core/records'
import { profileImageUrl } from './profile-image'

/**
 * One shared array, so that whoever compares by reference sees the same empty list each time.
 */
export const NOBODY: readonly OrgUser[] = []

/**
 * Compares exactly, upper and lower case included, and gives the first match.
 */
export const findOrgUser = (users: readonly OrgUser[], key?: string | null): OrgUser | undefined =>
  key ? users.find((user) => [user.id, user.zitadel_user_id, user.email].includes(key)) : undefined

/**
 * Uses `||` and not `??`, so that a blank name or an empty e-mail also passes on to the next
 * choice.
 */
export const orgUserDisplayName = (user?: OrgUser | null, fallback = '?'): string =>
  user?.name?.trim() || user?.email || fallback

/** The first letters of the first two words. */
export const initialsOf = (text: string, fallback: string): string => {
  // Splitting text with spaces at its ends gives empty strings. Filtering them out is what makes
  // `[0]!` hold below.
  const words = text.split(/\s+/).filter(Boolean).slice(0, 2)
  const letters = words.map((word) => Array.from(word)[0]!.toUpperCase()).join('')
  // Cut again because upper case can be longer: "ß a" gives "SSA", and "SS" is left.
  return Array.from(letters).slice(0, 2).join('') || fallback
}

/** The first letters of the first and last name, or the first two of a single one. */
export function fullNameInitials(name: string): string {
  // "mina maria kovač" gives "MK" and "orvel" gives "OR". An empty name falls back to "?".
  const words = name.split(/\s+/).filter(Boolean)
  const [first = '?'] = words
  const letters =
    words.length > 1 ? [first, words.at(-1)!].map((word) => Array.from(word)[0]) : Array.from(first)
  return letters.slice(0, 2).join('').toUpperCase()
}

export const nameInitials = (name: string): string => initialsOf(name, '?')

export const orgUserImageUrl = (user?: OrgUser | null): string | undefined =>
  profileImageUrl(user?.profile_image_url)

/**
 * A later record with the same id overwrites the earlier one in the map. The sort works in place,
 * but on the array just spread, not on the caller's.
 */
export const listOrgGroups = (users: readonly OrgUser[]): OrgGroup[] =>
  [...new Map(users.flatMap((user) => user.groups).map((group) => [group.id, group])).values()].sort((a, b) =>
    a.name.localeCompare(b.name),
  )

export const orgUsersInGroup = (users: readonly OrgUser[], groupId: string): OrgUser[] =>
  users.filter((user) => user.groups.some((group) => group.id === groupId))

export const dmParticipantsLabel = (
  participantIds: readonly string[],
  currentUserId: string,
  users: readonly OrgUser[],
): string => {
  // With nobody else left, the conversation goes by the current user's own name, or "Just you" if
  // no record has one.
  const others = participantIds.filter((id) => id !== currentUserId)
  if (others.length === 0) return orgUserDisplayName(findOrgUser(users, currentUserId), 'Just you')
  const names = others.slice(0, 2).map((id) => orgUserDisplayName(findOrgUser(users, id), 'Someone'))
  return names.join(', ') + (others.length > 2 ? ` +${others.length - 2} others` : '')
}

export const joinNamesWithAnd = (names: readonly string[]): string =>
  new Intl.ListFormat('en', { type: 'conjunction' }).format(names)
