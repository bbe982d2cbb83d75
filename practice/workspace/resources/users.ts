/** The people of a workspace, their roles and groups. */
import type { GroupUsage } from '@/core/endpoints/users'
import type { OrgGroup, OrgUser } from '@/core/records'

import { noteEvent } from '../audit'
import { pick } from '../fields'
import { del, filled, found, get, post, put, Refusal, text, texts, withId } from '../http/call'
import type { CallContext } from '../http/call'
import { addGroup, EVERYONE } from '../people/companies'
import { connectionsOf } from '../integrations/integrations'
import { createInvite } from '../people/invites'
import {
  accountOf,
  memberOf,
  orgUserRecord,
  ownRecords,
  requireAdmin,
  requireCompany,
} from '../people/people'
import { topicGroups } from '../talks/conversations'
import type { Group, Member } from '../world'

/**
 * Searches in the caller's own company, so a person who belongs only to another one counts as not
 * found.
 */
const requireMember = (context: CallContext): Member =>
  found(memberOf(context.world, requireCompany(context), context.params.id ?? ''), 'There is no such member.')

const groupsOf = (context: CallContext): Group[] => ownRecords(context, context.world.groups)

/**
 * Looks among the caller's own groups rather than in the world's map, so the id of another
 * company's group isn't found.
 */
const requireGroup = (context: CallContext): Group => withId(groupsOf(context), context.params.id, 'group')

/** The group of everyone keeps its name and its members. */
function requireOwnGroup(context: CallContext): Group {
  // Guards deletion and both membership routes. Editing uses `requireGroup` instead, because the
  // description of this group may change.
  const group = requireGroup(context)
  if (group.name === EVERYONE)
    throw new Refusal(409, 'Every member belongs to this group; it cannot be changed.')
  return group
}

/**
 * Sends the number of members but not who they are.
 */
const groupRecord = (group: Group) => ({
  ...pick(group, 'id', 'name', 'description'),
  member_count: group.user_ids.length,
})

export const users = [
  get<OrgUser[]>('/users', (context) => {
    const companyId = requireCompany(context)
    return context.world.members
      .filter((member) => member.company_id === companyId)
      .map((member) => orgUserRecord(context.world, member))
  }),

  get<OrgGroup[]>('/users/groups', (context) => groupsOf(context).map(groupRecord)),

  post<OrgGroup>('/users/groups', (context) => {
    const company_id = requireCompany(context)
    const name = filled(context.body.name, 'A group needs a name.')
    // Names are compared without regard to case and only among this company's groups, so `Sales`
    // blocks `sales` here but not elsewhere.
    const taken = groupsOf(context).some((group) => group.name.toLowerCase() === name.toLowerCase())
    if (taken) throw new Refusal(409, 'There is already a group with this name.')
    noteEvent(context, 'org.group.created', { name })
    return groupRecord(
      addGroup(context.world, { company_id, name, description: text(context.body.description) }),
    )
  }),

  put('/users/groups/:id', (context) => {
    const group = requireGroup(context)
    const { name, description } = context.body
    // For the group of everyone a new name is passed over without an error, while its description
    // can still be set. Other groups keep their name when the new one is blank.
    if (group.name !== EVERYONE) group.name = text(name).trim() || group.name
    if (description !== undefined) group.description = text(description)
    // Noted after the change, so the entry carries the new name.
    noteEvent(context, 'org.group.updated', { name: group.name })
    return groupRecord(group)
  }),

  del('/users/groups/:id', (context) => {
    const group = requireOwnGroup(context)
    context.world.groups.delete(group.id)
    // Projects refer to groups by id, so the id is taken out of each project as well; otherwise
    // they would go on naming a group that no longer exists.
    for (const project of context.world.projects.values())
      project.group_ids = project.group_ids.filter((id) => id !== group.id)
    noteEvent(context, 'org.group.deleted', { name: group.name })
  }),

  get<GroupUsage>('/users/groups/:id/usage', (context) => {
    const { id: groupId } = requireGroup(context)
    const { world } = context
    // Gathers the projects, channels and integrations that refer to the group. Each keeps the
    // reference in its own way: a list on the project, a separate map for channels, and shares on
    // a connection.
    return {
      projects: [...world.projects.values()]
        .filter((project) => project.group_ids.includes(groupId))
        .map(({ id, name }) => ({ id, name })),
      topics: [...world.conversations.values()]
        .filter(({ id }) => topicGroups(world).get(id)?.includes(groupId))
        .map(({ id, title }) => ({ id, title })),
      integrations: connectionsOf(context)
        .filter(({ shares }) => shares.some((share) => share.subject_id === groupId))
        .map(({ id, provider, label }) => ({ id, provider, label })),
    }
  }),

  post('/users/groups/:id/members', (context) => {
    const group = requireOwnGroup(context)
    // Ids that aren't members of this company are dropped without an error, so a group can't gain
    // outsiders this way.
    const added = texts(context.body.user_ids).filter((id) => memberOf(context.world, context.companyId, id))
    // The set keeps someone who is already in the group from being listed twice, which would raise
    // `member_count`.
    group.user_ids = [...new Set([...group.user_ids, ...added])]
    noteEvent(context, 'org.group.member_added', { name: group.name, count: added.length })
    return groupRecord(group)
  }),

  del('/users/groups/:id/members', (context) => {
    const group = requireOwnGroup(context)
    const removed = texts(context.body.user_ids)
    // An id that isn't in the group changes nothing, so no check of the sent ids is needed.
    group.user_ids = group.user_ids.filter((id) => !removed.includes(id))
    noteEvent(context, 'org.group.member_removed', { name: group.name, count: removed.length })
    return groupRecord(group)
  }),

  put('/users/:id/role', (context) => {
    requireAdmin(context)
    const member = requireMember(context)
    const role = text(context.body.role)
    // `owner` isn't in the list, so this route can't hand out ownership, just as the next check
    // keeps it from being taken away.
    if (!['admin', 'member'].includes(role)) throw new Refusal(400, 'There is no such role.')
    if (member.role === 'owner') throw new Refusal(409, 'Ownership can only be transferred by the owner.')
    // Since admins can't change their own role, an admin can't step down by mistake here; another
    // one has to do it.
    if (member.user_id === context.userId) throw new Refusal(409, 'You cannot change your own role.')
    member.role = role
    noteEvent(context, 'org.user.role_changed', { user_id: member.user_id, role })
    return orgUserRecord(context.world, member)
  }),

  put('/users/:id/groups', (context) => {
    requireAdmin(context)
    const member = requireMember(context)
    // This is the complete choice, not an addition: a group left out of it loses the member.
    // Someone in A and B for whom only B is sent ends up in B alone, and an empty list takes them
    // out of both.
    const chosen = texts(context.body.group_ids)
    for (const group of context.world.groups.values()) {
      // The loop runs over the groups of all companies, so others' groups must be skipped. The
      // group of everyone is skipped too, or leaving it out of the choice would remove the member
      // from it.
      if (group.company_id !== context.companyId || group.name === EVERYONE) continue
      // Taking the member out first and adding them back where chosen keeps them single, even if
      // they were in the group before.
      const others = group.user_ids.filter((id) => id !== member.user_id)
      group.user_ids = chosen.includes(group.id) ? [...others, member.user_id] : others
    }
    noteEvent(context, 'org.user.groups_assigned', { user_id: member.user_id, count: chosen.length })
    return orgUserRecord(context.world, member)
  }),

  put('/users/:id/status', (context) => {
    requireAdmin(context)
    const member = requireMember(context)
    // Keeps the owner and the caller active, so nobody can lock themselves out through this route.
    if (member.role === 'owner' || member.user_id === context.userId)
      throw new Refusal(409, 'This member cannot be deactivated.')
    // Only a real `true` deactivates; another value, or none, makes the member active again.
    member.deactivated = context.body.deactivated === true
    // Called only on deactivation and after the flag is set. Activating someone again needs no
    // counterpart here.
    if (member.deactivated) context.world.announce.shutOut(member.company_id, member.user_id)
    noteEvent(context, member.deactivated ? 'org.user.deactivated' : 'org.user.activated', {
      user_id: member.user_id,
    })
    return orgUserRecord(context.world, member)
  }),

  post('/users/:id/reinvite', (context) => {
    // The address comes from the member's account, not from the request, so the new invite can't
    // be directed elsewhere.
    const { email } = accountOf(context.world, requireMember(context).user_id)
    return createInvite(context.world, context.companyId, context.userId, email)
  }),
]
