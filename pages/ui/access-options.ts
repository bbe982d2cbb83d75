/** Who may be given access to something: people and groups of the workspace. */
import { countText } from '@/core/count-text'
import type { OrgGroup, OrgUser } from '@/core/records'
import { orgUserDisplayName, orgUserImageUrl, orgUsersInGroup } from './members'

export interface AccessOption {
  key: string
  name: string
  /** The address of a person, the size of a group: the second line of its row unless there is a note. */
  meta: string
  note?: string
  /** Of a person. */
  userId?: string
  imageUrl?: string | undefined
  /** Of a group. */
  description?: string | undefined
  selected: boolean
  disabled?: boolean
  toggle: () => void
}

export const userAccessOption = (user: OrgUser, selected: boolean, toggle: () => void): AccessOption => ({
  key: `user-${user.id}`,
  name: orgUserDisplayName(user),
  meta: user.email,
  userId: user.id,
  imageUrl: orgUserImageUrl(user),
  selected,
  toggle,
})

export const peopleCount = (count: number): string => countText(count, 'person', 'people')

export const groupAccessOption = (
  group: OrgGroup,
  users: readonly OrgUser[],
  selected: boolean,
  toggle: () => void,
): AccessOption => ({
  key: `group-${group.id}`,
  name: group.name,
  meta: `Group, ${peopleCount(orgUsersInGroup(users, group.id).length)}`,
  description: group.description ?? undefined,
  selected,
  toggle,
})

/** Those whose names, addresses or descriptions hold the search text. */
export function filterAccessCandidates(search: string, options: readonly AccessOption[]): AccessOption[] {
  const wanted = search.trim().toLowerCase()
  return options.filter(({ name, userId, meta, description = '' }) =>
    `${name} ${userId ? meta : description}`.toLowerCase().includes(wanted),
  )
}

/** Everybody who has access: those who were chosen, and the members of the chosen groups. */
export const resolveAccessUserIds = (
  userIds: readonly string[],
  groupIds: readonly string[],
  users: readonly OrgUser[],
): ReadonlySet<string> =>
  new Set([
    ...userIds,
    ...users.filter(({ groups }) => groups?.some(({ id }) => groupIds.includes(id))).map(({ id }) => id),
  ])
