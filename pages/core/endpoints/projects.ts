import type { Project } from '../records'
import { soundProject } from '../sound-records'
import { projectFilesTable } from './project-files'
import { projectGitTable } from './project-git'
import { at, del, get, post, put, type Sparse } from './request'

export interface ProjectMembers {
  users: { user_id: string; role_id?: string | null }[]
  groups: { group_id: string; role_id?: string | null }[]
}

export const projectsApi = {
  list: () => get(at`/projects`).then(soundProject.list),
  create: (project: { name: string; [member: string]: unknown }) =>
    post(at`/projects`, project).then(soundProject.answered),
  get: (projectId: string) => get(at`/projects/${projectId}`).then(soundProject.answered),
  update: (projectId: string, changes: Partial<Project>) =>
    put(at`/projects/${projectId}`, changes).then(soundProject.answered),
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
