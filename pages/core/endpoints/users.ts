/*
 * Manages the users of an organisation, their roles and their groups through requests under
 * `/users`. Listed users and listed groups go through the `sound-records` readers, and the groups
 * inside each user get the same treatment as the group list. The writing methods translate
 * camel-case arguments into the field names of the request body, such as `groupIds` into
 * `group_ids`.
 */
import type { OrgGroup, OrgUser } from '../records'
import { soundGroup, soundUser } from '../sound-records'
import { at, del, get, post, put, type Sparse } from './operation'

export interface OrgRoleRecord {
  id: string
  name: string
  /**
   * Further fields are `unknown`, so a reader has to narrow them before use.
   */
  [member: string]: unknown
}

/** What a group has access to, and loses when it is deleted. */
export interface GroupUsage {
  projects: { name: string }[]
  topics: { title: string }[]
  integrations: { provider: string; label?: string | null }[]
}

/** Every message looks among them for those that it mentions. */
const withSoundGroups = (user: OrgUser): OrgUser => ({ ...user, groups: soundGroup.list(user.groups) })

export const usersApi = {
  // `soundUser.list` has to come first, since it yields the array whose users then get their
  // groups read.
  list: async () => soundUser.list(await get(at`/users`)).map(withSoundGroups),
  assignRole: (userId: string, role: string) => put(at`/users/${userId}/role`, { role }),
  assignGroups: (userId: string, groupIds: string[]) =>
    put(at`/users/${userId}/groups`, { group_ids: groupIds }),
  // Serves both directions: true deactivates the user, false takes that back.
  setDeactivated: (userId: string, deactivated: boolean) => put(at`/users/${userId}/status`, { deactivated }),
  reinvite: (userId: string) => post(at`/users/${userId}/reinvite`),

  listRoles: () => get<OrgRoleRecord[]>(at`/users/roles`),
  createRole: (role: Record<string, unknown>) => post<OrgRoleRecord>(at`/users/roles`, role),
  updateRole: (roleId: string, role: Record<string, unknown>) => put(at`/users/roles/${roleId}`, role),
  deleteRole: (roleId: string) => del(at`/users/roles/${roleId}`),

  listGroups: () => get(at`/users/groups`).then(soundGroup.list),
  createGroup: (group: { name: string; description?: string }) => post<OrgGroup>(at`/users/groups`, group),
  updateGroup: (groupId: string, group: { name: string; description?: string }) =>
    put(at`/users/groups/${groupId}`, group),
  deleteGroup: (groupId: string) => del(at`/users/groups/${groupId}`),
  getGroupUsage: (groupId: string) => get<Sparse<GroupUsage>>(at`/users/groups/${groupId}/usage`),
  addGroupMembers: (groupId: string, userIds: string[]) =>
    post(at`/users/groups/${groupId}/members`, { user_ids: userIds }),
  // The ids travel in the body of the DELETE request, so one call can remove several members.
  removeGroupMembers: (groupId: string, userIds: string[]) =>
    del(at`/users/groups/${groupId}/members`, { user_ids: userIds }),
}
