/** Projects: listing, making, renaming and archiving them, and who is in them. */
import type { ProjectMembers } from '@/core/endpoints/projects'
import type { Project } from '@/core/records'

import { noteEvent } from '../audit'
import { del, get, post, put, Refusal, text, texts } from '../http/call'
import type { CallContext } from '../http/call'
import { addProject } from '../people/companies'
import { memberOf, projectUserIds, requireCompany, requireProject } from '../people/people'
import { isoNow } from '../world'
import type { StoredProject, World } from '../world'

/** Tells people of the workspace that a project has appeared for them or looks different, or has gone. */
function announceMembers(world: World, project: StoredProject, before: readonly string[]): void {
  // Membership is worked out anew here, so callers must change the project first and pass a
  // "before" list they took earlier. With before [a, b] and after [b, c], c gets project_added, a
  // gets project_removed and b hears nothing.
  const after = projectUserIds(world, project)
  // An empty "before" makes everybody count as new. Callers use that to send the whole project
  // again to all its members after an edit.
  for (const userId of after.filter((id) => !before.includes(id)))
    world.announce.toUser(project.company_id, userId, { type: 'project_added', project })
  for (const userId of before.filter((id) => !after.includes(id)))
    world.announce.toUser(project.company_id, userId, { type: 'project_removed', project_id: project.id })
}

/**
 * Shared by archive and unarchive. Only the status changes; members and conversations stay as they
 * are.
 */
function setStatus(context: CallContext, status: StoredProject['status']): StoredProject {
  const project = requireProject(context)
  project.status = status
  project.updated_at = isoNow(context.world)
  // It stays in their lists, marked as what it is now.
  announceMembers(context.world, project, [])
  // Any status other than archived is logged as unarchived, so a further status would need its own
  // event name.
  noteEvent(context, `project.${status === 'archived' ? 'archived' : 'unarchived'}`, { name: project.name })
  return project
}

/** Members are sent as `[{ user_id }]` and `[{ group_id }]`. */
const idsOf = (list: unknown, field: 'user_id' | 'group_id'): string[] =>
  texts(Array.isArray(list) ? list.map((one: Record<string, unknown> | null) => one?.[field]) : [])

/**
 * The reverse of idsOf: plain id lists become the wrapped form that pages send and receive.
 */
const membersRecord = ({ user_ids, group_ids }: StoredProject) => ({
  users: user_ids.map((user_id) => ({ user_id })),
  groups: group_ids.map((group_id) => ({ group_id })),
})

export const projects = [
  get<Project[]>('/projects', (context) => {
    const companyId = requireCompany(context)
    // Both conditions are needed, the company and the caller's membership. Status is not looked
    // at, so archived projects are listed too.
    return [...context.world.projects.values()].filter(
      (project) =>
        project.company_id === companyId && projectUserIds(context.world, project).includes(context.userId),
    )
  }),

  post<Project>('/projects', (context) => {
    const { world, userId, body } = context
    const company_id = requireCompany(context)
    // Trimming comes before the check, so a name made only of spaces is refused.
    const name = text(body.name).trim()
    if (!name) throw new Refusal(400, 'A project needs a name.')
    const isGit = body.file_system_type === 'git'
    // Whatever the caller sent is spread first, so provisioning_status is "ready" even if the body
    // says otherwise, while a default_branch that was sent is kept and "main" fills in for a
    // missing one.
    const repository = (body.git_binding ?? {}) as { default_branch?: string }
    const project = addProject(world, {
      company_id,
      name,
      description: text(body.description),
      file_system_type: isGit ? 'git' : 'regular',
      git_binding: isGit
        ? { ...repository, default_branch: repository.default_branch ?? 'main', provisioning_status: 'ready' }
        : null,
      meta: body.meta ?? {},
      created_by: userId,
    })
    announceMembers(world, project, [])
    noteEvent(context, 'project.created', { name })
    return project
  }),

  get<Project>('/projects/:projectId', (context) => requireProject(context)),

  put<Project>('/projects/:projectId', (context) => {
    const project = requireProject(context)
    const { name, meta, description } = context.body
    // A field left out of the body stays unchanged. A blank name keeps the old one, whereas a
    // blank description does replace the old text.
    if (name !== undefined) project.name = text(name).trim() || project.name
    // The meta object is replaced as a whole, not merged, so callers must send the keys they want
    // to keep.
    if (meta !== undefined) project.meta = meta as Project['meta']
    if (description !== undefined) project.description = text(description)
    project.updated_at = isoNow(context.world)
    announceMembers(context.world, project, [])
    noteEvent(context, 'project.updated', { name: project.name })
    return project
  }),

  del('/projects/:projectId', (context) => {
    const project = requireProject(context)
    if (project.is_personal) throw new Refusal(409, 'The personal project cannot be deleted.')
    const { world } = context
    // Members are noted before anything is removed and are told directly in the loop below.
    // announceMembers would not do, as it reports only differences in membership and deleting the
    // project leaves its member lists untouched.
    const before = projectUserIds(world, project)
    world.projects.delete(project.id)
    // Conversations go with their project. Deleting entries from a Map while iterating over it is
    // well defined in JavaScript.
    for (const { id, project_id } of world.conversations.values())
      if (project_id === project.id) world.conversations.delete(id)
    for (const userId of before)
      world.announce.toUser(project.company_id, userId, { type: 'project_removed', project_id: project.id })
    noteEvent(context, 'project.deleted', { name: project.name })
  }),

  post<Project>('/projects/:projectId/archive', (context) => setStatus(context, 'archived')),
  post<Project>('/projects/:projectId/unarchive', (context) => setStatus(context, 'active')),

  get<{ instructions: string }>('/projects/:projectId/instructions', (context) => {
    const { instructions } = requireProject(context)
    return { instructions }
  }),

  put<{ instructions: string }>('/projects/:projectId/instructions', (context) => {
    const project = requireProject(context)
    project.instructions = text(context.body.instructions)
    return { instructions: project.instructions }
  }),

  get<ProjectMembers>('/projects/:projectId/members', (context) => membersRecord(requireProject(context))),

  put<ProjectMembers>('/projects/:projectId/members', (context) => {
    const { world, companyId, body } = context
    const project = requireProject(context)
    // This must be read before the two assignments below, or those who are dropped would never be
    // told.
    const before = projectUserIds(world, project)
    // Both lists are replaced outright, so a body without "groups" removes all groups. Ids that do
    // not belong to the company are left out silently; the answer shows what was really stored.
    project.user_ids = idsOf(body.users, 'user_id').filter((id) => memberOf(world, companyId, id))
    project.group_ids = idsOf(body.groups, 'group_id').filter(
      (id) => world.groups.get(id)?.company_id === companyId,
    )
    announceMembers(world, project, before)
    noteEvent(context, 'project.members_updated', { name: project.name })
    return membersRecord(project)
  }),
]
