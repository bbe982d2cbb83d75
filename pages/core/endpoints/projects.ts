import type { Project } from '../records'
import { projectFilesTable } from './project-files'
import { projectGitTable } from './project-git'
import { at, del, get, post, put, type Sparse } from './request'

export interface ProjectMembers {
  users: { user_id: string; role_id?: string | null }[]
  groups: { group_id: string; role_id?: string | null }[]
}

export const projectsApi = {
  list: () => get<Project[]>(at`/projects`),
  create: (project: { name: string; [member: string]: unknown }) => post<Project>(at`/projects`, project),
  get: (projectId: string) => get<Project>(at`/projects/${projectId}`),
  update: (projectId: string, changes: Partial<Project>) => put<Project>(at`/projects/${projectId}`, changes),
  archive: (projectId: string) => post<Project>(at`/projects/${projectId}/archive`, {}),
  unarchive: (projectId: string) => post<Project>(at`/projects/${projectId}/unarchive`, {}),
  delete: (projectId: string) => del(at`/projects/${projectId}`),

  getInstructions: (projectId: string) =>
    get<{ instructions: string }>(at`/projects/${projectId}/instructions`),
  setInstructions: (projectId: string, instructions: string) =>
    put<{ instructions: string }>(at`/projects/${projectId}/instructions`, { instructions }),

  getMembers: async (projectId: string): Promise<ProjectMembers> => {
    const { users, groups } = await get<Sparse<ProjectMembers>>(at`/projects/${projectId}/members`)
    return { users: users ?? [], groups: groups ?? [] }
  },
  updateMembers: (projectId: string, members: ProjectMembers) =>
    put<ProjectMembers>(at`/projects/${projectId}/members`, members),

  ...projectFilesTable,
  ...projectGitTable,
}
