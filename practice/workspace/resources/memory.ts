/** What the workspace remembers: where its shared memory comes from, and which projects search each other's. */
import type { MemoryConnector, MemoryGroup } from '@/core/endpoints/memory'

import { noteEvent } from '../audit'
import { pick } from '../fields'
import { del, filled, get, post, put, Refusal, text, withId } from '../http/call'
import type { CallContext } from '../http/call'
import { isAdmin, ownRecords, projectUserIds, requireCompany, requireProject } from '../people/people'
import { HOUR, isoAgo, isoNow, newId, stableId, worldPart } from '../world'

/**
 * The stored form adds the owner's company_id to the record, and ownRecords relies on the records'
 * owner to choose those the caller may see.
 */
type StoredConnector = MemoryConnector & { company_id: string }

/**
 * Starts each world with three connectors of one workspace. add returns an [id, record] pair, the
 * form that the Map constructor takes, with the id derived from the name; its hours say how long
 * ago the last sync was, so 80 puts it more than three days back.
 */
const connectors = worldPart((world) => {
  const northwind = stableId('workspace northwind')
  const add = (
    name: string,
    connector_type: string,
    status: string,
    hours: number,
  ): [string, StoredConnector] => {
    const id = stableId(`memory ${name}`)
    return [
      id,
      { id, company_id: northwind, name, connector_type, status, last_sync_at: isoAgo(world, hours * HOUR) },
    ]
  }
  return new Map([
    add('Customer letters', 'google-mail', 'connected', 1),
    add('Product handbook', 'notion', 'connected', 7),
    add('Old wiki', 'web', 'error', 80),
  ])
})

/**
 * Holds project ids, not projects, so names and states are looked up afresh for each answer and an
 * id may outlive its project.
 */
interface StoredGroup {
  id: string
  company_id: string
  name: string
  description: string
  project_ids: string[]
  created_by: string
  created_at: string
}

/**
 * The refusal further down spells out the number 25 in its text, so the two must be changed
 * together.
 */
const MOST_PROJECTS = 25

const groups = worldPart((world) => {
  const group: StoredGroup = {
    id: stableId('memory group shop'),
    company_id: stableId('workspace northwind'),
    name: 'Shop',
    description: 'What the storefront and its numbers should know of each other.',
    project_ids: [stableId('project storefront'), stableId('project numbers')],
    created_by: stableId('user yara'),
    created_at: isoNow(world),
  }
  return new Map([[group.id, group]])
})

/**
 * Serves both as the check before a change and as can_manage in the answer, so what the pages
 * offer agrees with what requireGroup lets through.
 */
const mayManage = (context: CallContext, { created_by }: StoredGroup): boolean =>
  created_by === context.userId || isAdmin(context)

/**
 * Shapes a group for one reader. project_count covers all projects that still exist, while the
 * list names only those the reader belongs to: with two projects and membership in one, the count
 * is 2 and the list has one entry.
 */
function groupRecord(context: CallContext, group: StoredGroup): MemoryGroup {
  const { world, userId } = context
  const { id, name, description, project_ids, created_at } = group
  // An id without a project yields an empty array, which flatMap drops, so a deleted project is
  // neither counted nor listed.
  const projects = project_ids.flatMap((projectId) => world.projects.get(projectId) ?? [])
  return {
    id,
    name,
    description,
    project_count: projects.length,
    projects: projects
      .filter((project) => projectUserIds(world, project).includes(userId))
      .map((project) => pick(project, 'id', 'name', 'status', 'is_personal', 'meta')),
    created_at,
    can_manage: mayManage(context, group),
  }
}

/**
 * Looks only among the records that ownRecords gives the caller, so a group outside them is
 * refused as not found before the question of rights comes up.
 */
function requireGroup(context: CallContext): StoredGroup {
  const group = withId(ownRecords(context, groups(context.world)), context.params.groupId, 'memory system')
  if (!mayManage(context, group)) throw new Refusal(403, 'Only its maker and admins can change this.')
  return group
}

const nameOf = ({ body }: CallContext): string => filled(body.name, 'A memory system needs a name.')

export const memory = [
  get<MemoryConnector[]>('/memory/connectors', (context) => ownRecords(context, connectors(context.world))),

  get<MemoryGroup[]>('/memory/groups', (context) =>
    ownRecords(context, groups(context.world)).map((group) => groupRecord(context, group)),
  ),
  post<MemoryGroup>('/memory/groups', (context) => {
    // A group begins without projects; they are added one at a time by the route for its projects.
    const group: StoredGroup = {
      id: newId(),
      company_id: requireCompany(context),
      name: nameOf(context),
      description: text(context.body.description),
      project_ids: [],
      created_by: context.userId,
      created_at: isoNow(context.world),
    }
    groups(context.world).set(group.id, group)
    noteEvent(context, 'memory_group.created', { name: group.name })
    return groupRecord(context, group)
  }),
  put('/memory/groups/:groupId', (context) => {
    const { name, description } = context.body
    const group = requireGroup(context)
    // The name is checked as at creation, and before the description is touched, so a refused name
    // leaves the whole group unchanged. A field left out keeps its value, while an empty
    // description is taken as sent.
    if (name !== undefined) group.name = nameOf(context)
    if (description !== undefined) group.description = text(description)
    noteEvent(context, 'memory_group.updated', { name: group.name })
    return groupRecord(context, group)
  }),
  del('/memory/groups/:groupId', (context) => {
    // The name is taken out here because the event noted after the deletion still needs it.
    const { id, name } = requireGroup(context)
    groups(context.world).delete(id)
    noteEvent(context, 'memory_group.deleted', { name })
  }),

  put('/memory/groups/:groupId/projects/:projectId', (context) => {
    const group = requireGroup(context)
    // The caller needs access to the project as well as the right to manage the group.
    const project = requireProject(context)
    if (project.is_personal || project.status === 'archived')
      throw new Refusal(409, 'Personal and archived projects keep their memory to themselves.')
    // Checked before adding: with 24 projects one more fits, with 25 the call is refused.
    if (group.project_ids.length >= MOST_PROJECTS)
      throw new Refusal(409, 'A memory system holds at most 25 projects.')
    // The Set keeps each id once and in its first place: adding b to [a, b] gives [a, b] again.
    group.project_ids = [...new Set([...group.project_ids, project.id])]
    noteEvent(context, 'memory_group.project_added', { name: group.name, project: project.name })
    return groupRecord(context, group)
  }),
  del('/memory/groups/:groupId/projects/:projectId', (context) => {
    const group = requireGroup(context)
    // The project itself isn't looked up, so the id of one that has since been archived or deleted
    // can still be taken out. An id that isn't in the group leaves the list as it was.
    group.project_ids = group.project_ids.filter((id) => id !== context.params.projectId)
    noteEvent(context, 'memory_group.project_removed', { name: group.name })
    return groupRecord(context, group)
  }),
]
