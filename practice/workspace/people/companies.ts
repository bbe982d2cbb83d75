/** Making workspaces, and people joining them. */
import { Refusal } from '../http/call'
import { addConversation } from '../talks/conversations'
import { companyOf, memberOf } from './people'
import { isoNow, newId, stableId } from '../world'
import type { Group, Member, StoredCompany, StoredProject, World } from '../world'

/** The group and the channel that every member belongs to. */
export const EVERYONE = 'Everyone'
/**
 * addMember finds the channel by this title, so the title given in createCompany and the one
 * searched for there must stay the same.
 */
const GENERAL = 'general'

/**
 * Found by name, since no id is kept for it; undefined when the workspace has no group of that
 * name.
 */
export const everyoneGroup = (world: World, companyId: string): Group | undefined =>
  [...world.groups.values()].find((group) => group.company_id === companyId && group.name === EVERYONE)

/** A new workspace with its creator, a first channel and the group of everyone. */
export function createCompany(world: World, name: string, domain: string, creatorId: string): StoredCompany {
  // The company comes first because addMember looks it up and joins the group that addCompany
  // makes. The channel comes last and lists the creator itself; made earlier, it would get the
  // creator a second time from addMember.
  const company = addCompany(world, { id: newId(), name, domain, created_at: isoNow(world) })
  addMember(world, company.id, creatorId, { role: 'owner', is_org_creator: true })
  addConversation(world, {
    company_id: company.id,
    kind: 'topic',
    title: GENERAL,
    description: 'Everything that concerns everyone.',
    user_ids: [creatorId],
    created_by: creatorId,
  })
  return company
}

export function addCompany(
  world: World,
  given: Pick<StoredCompany, 'id' | 'name' | 'domain' | 'created_at'>,
): StoredCompany {
  const company: StoredCompany = { image_url: null, suspended: false, ...given }
  world.companies.set(company.id, company)
  // Made together with the company, so that the group exists before the first member is added.
  addGroup(world, { company_id: company.id, name: EVERYONE, description: 'Every member of the workspace.' })
  return company
}

export function addGroup(
  world: World,
  given: Pick<Group, 'company_id' | 'name'> & Partial<Pick<Group, 'id' | 'description' | 'user_ids'>>,
): Group {
  // Values in given override the defaults. The empty list is new on each call, so groups made
  // without user_ids do not share one.
  const group: Group = { id: newId(), description: '', user_ids: [], ...given }
  world.groups.set(group.id, group)
  return group
}

/** Brings a person into the workspace, with a project of their own. */
export function addMember(
  world: World,
  companyId: string,
  userId: string,
  given: Partial<Member> = {},
): Member {
  const known = memberOf(world, companyId, userId)
  // Checked before the return for known members, so joining again does not undo a deactivation.
  if (known?.deactivated) throw new Refusal(403, 'Your access to this workspace has been deactivated.')
  // Joining twice changes nothing: given is ignored, and no second group entry or personal project
  // is made.
  if (known) return known
  // companyOf is called before anything is pushed, so an unknown workspace fails while the world
  // is still unchanged.
  const member: Member = {
    company_id: companyOf(world, companyId).id,
    user_id: userId,
    role: 'member',
    deactivated: false,
    is_org_creator: false,
    created_at: isoNow(world),
    ...given,
  }
  world.members.push(member)
  everyoneGroup(world, companyId)?.user_ids.push(userId)
  for (const conversation of world.conversations.values())
    if (conversation.company_id === companyId && conversation.title === GENERAL)
      conversation.user_ids.push(userId)
  // The id is derived from workspace and person instead of coming from newId. The creation time is
  // the member's, so a created_at passed in given dates the project too.
  addProject(world, {
    id: stableId(`personal ${companyId} ${userId}`),
    company_id: companyId,
    name: 'Personal',
    is_personal: true,
    created_by: userId,
    created_at: member.created_at,
    updated_at: isoNow(world),
    user_ids: [userId],
  })
  return member
}

export function addProject(
  world: World,
  given: Pick<StoredProject, 'company_id' | 'name' | 'created_by'> & Partial<StoredProject>,
): StoredProject {
  const now = isoNow(world)
  // Without an updated_at of its own, a project given a past created_at counts as last updated at
  // that moment, not now. The creator is its only member unless user_ids says otherwise.
  const project: StoredProject = {
    id: newId(),
    is_personal: false,
    file_system_type: 'regular',
    git_binding: null,
    meta: {},
    description: '',
    status: 'active',
    instructions: '',
    user_ids: [given.created_by],
    group_ids: [],
    created_at: now,
    updated_at: given.created_at ?? now,
    ...given,
  }
  world.projects.set(project.id, project)
  return project
}
