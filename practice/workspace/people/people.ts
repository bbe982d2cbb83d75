/** Who is in a workspace and in its projects, and who may do what there. */
import type { OrgMembership, OrgUser } from '@/core/records'

import { found, Refusal } from '../http/call'
import type { CallContext } from '../http/call'
import { omit, pick } from '../fields'
import type { Account, Member, StoredCompany, StoredProject, World } from '../world'

export const memberOf = (world: World, companyId: string, userId: string): Member | undefined =>
  world.members.find((member) => member.company_id === companyId && member.user_id === userId)

export const accountOf = (world: World, userId: string): Account =>
  found(world.accounts.get(userId), 'There is no such user.')

export const accountByEmail = (world: World, email: unknown): Account | undefined => {
  const wanted = String(email).trim().toLowerCase()
  return [...world.accounts.values()].find((account) => account.email === wanted)
}

export const companyOf = (world: World, companyId: string): StoredCompany =>
  found(world.companies.get(companyId), 'There is no such workspace.')

export const membershipsOf = (world: World, userId: string): OrgMembership[] =>
  world.members
    .filter((member) => member.user_id === userId)
    .map(({ company_id, role, deactivated }) => {
      return { company_id, company: companyOf(world, company_id), role, deactivated }
    })

/** The workspace of the call; a call that needs one is refused without it. */
export function requireCompany({ companyId }: Pick<CallContext, 'companyId'>): string {
  if (!companyId) throw new Refusal(400, 'Choose a workspace first.')
  return companyId
}

/** The records that belong to the workspace of the call. */
export function ownRecords<Stored extends { company_id: string | null }>(
  context: Pick<CallContext, 'companyId'>,
  records: ReadonlyMap<string, Stored>,
): Stored[] {
  const companyId = requireCompany(context)
  return [...records.values()].filter(({ company_id }) => company_id === companyId)
}

/** Owners may do all that admins may. */
export function isAdmin({ world, companyId, userId }: CallContext): boolean {
  const role = memberOf(world, companyId, userId)?.role
  return role === 'admin' || role === 'owner'
}

export function requireAdmin(context: CallContext): void {
  requireCompany(context)
  if (!isAdmin(context)) throw new Refusal(403, 'Only admins can do this.')
}

export function orgUserRecord(world: World, member: Member): OrgUser & Record<string, unknown> {
  const account = accountOf(world, member.user_id)
  const groups = [...world.groups.values()]
    .filter((group) => group.company_id === member.company_id && group.user_ids.includes(account.id))
    .map((group) => pick(group, 'id', 'name'))
  return {
    ...pick(account, 'id', 'zitadel_user_id', 'email', 'name', 'profile_image_url', 'timezone'),
    ...omit(member, 'company_id', 'user_id'),
    groups,
  }
}

/** Everyone who is in the project, by name or through a group. */
export function projectUserIds(world: World, project: StoredProject): string[] {
  const grouped = project.group_ids.flatMap((id) => world.groups.get(id)?.user_ids ?? [])
  return [...new Set([...project.user_ids, ...grouped])]
}

/** The project of the call's workspace with that id, when the caller is in it. */
export function requireProject(context: CallContext, projectId = context.params.projectId): StoredProject {
  const { world, userId } = context
  const project = projectId ? world.projects.get(projectId) : undefined
  if (!project || project.company_id !== context.companyId)
    throw new Refusal(404, 'There is no such project.')
  if (!projectUserIds(world, project).includes(userId))
    throw new Refusal(403, 'You are not a member of this project.')
  return project
}
