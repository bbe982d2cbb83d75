/*
 * Handles the connectors that feed memory and the groups of projects that share it. The list of
 * groups is repaired in two steps: soundGroup supplies defaults, then withCount cleans the
 * projects and corrects their number. Groups returned by create skip both steps, so they come as
 * the backend sent them.
 */
import type { Project } from '../records'
import { kindOf, soundProject } from '../sound-records'
import { at, del, get, listed, post, put } from './operation'

export interface MemoryConnector {
  id: string
  name: string
  connector_type: string
  status: string
  last_sync_at?: string | null
}

export const memoryConnectorsApi = {
  listConnectors: () => listed(get<MemoryConnector[]>(at`/memory/connectors`)),
  createConnector: (connector: Record<string, unknown>) =>
    post<MemoryConnector>(at`/memory/connectors`, connector),
  getConnectorStatus: (connectorId: string) =>
    get<Record<string, unknown>>(at`/memory/connectors/${connectorId}/status`),
  syncConnector: (connectorId: string) => post(at`/memory/connectors/${connectorId}/sync`),
  deleteConnector: (connectorId: string) => del(at`/memory/connectors/${connectorId}`),
}

/** Projects whose agents search each other's memory. */
export interface MemoryGroup {
  id: string
  name: string
  description?: string | null
  /** Counts the projects that the viewer can't see too. */
  project_count: number
  projects: Pick<Project, 'id' | 'name' | 'status' | 'is_personal' | 'meta'>[]
  created_at: string
  can_manage: boolean
}

export interface MemoryGroupText {
  name: string
  description: string
}

/**
 * withCount depends on these defaults: it reads projects.length, and Math.max would give NaN for a
 * missing project_count.
 */
const soundGroup = kindOf<MemoryGroup>({ name: 'Untitled memory system', project_count: 0, projects: [] })

/**
 * Keeps the number from falling below the projects that were listed. A count of 5 with 3 listed
 * projects stays 5, because some may be hidden from the viewer; a count of 0 with 2 listed becomes
 * 2. The length is taken from the list as received, before soundProject goes through it.
 */
const withCount = (group: MemoryGroup): MemoryGroup => ({
  ...group,
  projects: soundProject.list(group.projects),
  project_count: Math.max(group.project_count, group.projects.length),
})

export const memoryGroupsApi = {
  list: async () => soundGroup.list(await get(at`/memory/groups`)).map(withCount),
  create: (group: MemoryGroupText) => post<MemoryGroup>(at`/memory/groups`, group),
  // A member left out isn't sent, whereas an empty description is, so the two mean different
  // things in the request.
  update: (groupId: string, changes: Partial<MemoryGroupText>) => put(at`/memory/groups/${groupId}`, changes),
  delete: (groupId: string) => del(at`/memory/groups/${groupId}`),
  // The path names both sides of the membership, so no body is sent; removeProject deletes the
  // same path.
  addProject: (groupId: string, projectId: string) =>
    put(at`/memory/groups/${groupId}/projects/${projectId}`),
  removeProject: (groupId: string, projectId: string) =>
    del(at`/memory/groups/${groupId}/projects/${projectId}`),
}
