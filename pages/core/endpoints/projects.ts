/*
 * Gathers the calls about projects, their instructions and their members, and merges the file and
 * git tables into the same object. Answers are mended on the way back: soundProject handles
 * records, instructionsOf the text, and missing member lists get a fallback. When a change is
 * answered without a project, changed reads it anew through projectsApi.get, so such a change
 * costs two requests. No state is kept here.
 */
import { isRecord } from '../json-record'
import type { Project } from '../records'
import { soundProject } from '../sound-records'
import { projectFilesTable } from './project-files'
import { projectGitTable } from './project-git'
import { at, del, get, post, put, type Sparse } from './operation'

export interface ProjectMembers {
  users: { user_id: string; role_id?: string | null }[]
  groups: { group_id: string; role_id?: string | null }[]
}

/** Where the service names none, none were written yet, or those that were just sent. */
const instructionsOf =
  (known = '') =>
  (answer: unknown) => ({
    instructions: isRecord(answer) && typeof answer.instructions === 'string' ? answer.instructions : known,
  })

/** Some services do it without a word of what the project is now. */
const changed =
  (projectId: string) =>
  async (answer: unknown): Promise<Project> =>
    soundProject.one(answer) ?? projectsApi.get(projectId)

/**
 * changed refers to this object above its declaration, which works because it is read only once an
 * answer has arrived. The tables are spread in last, so a name that one of them shares with a
 * method here would replace that method.
 */
export const projectsApi = {
  list: () => get(at`/projects`).then(soundProject.list),
  // There is no id yet to read the project by, so unlike update this depends on the answer holding
  // the project.
  create: (project: { name: string; [member: string]: unknown }) =>
    post(at`/projects`, project).then(soundProject.answered),
  get: (projectId: string) => get(at`/projects/${projectId}`).then(soundProject.answered),
  update: (projectId: string, changes: Partial<Project>) =>
    put(at`/projects/${projectId}`, changes).then(changed(projectId)),
  archive: (projectId: string) => post(at`/projects/${projectId}/archive`, {}).then(changed(projectId)),
  unarchive: (projectId: string) => post(at`/projects/${projectId}/unarchive`, {}).then(changed(projectId)),
  delete: (projectId: string) => del(at`/projects/${projectId}`),

  // With nothing known beforehand, an answer without a text gives an empty string.
  getInstructions: (projectId: string) => get(at`/projects/${projectId}/instructions`).then(instructionsOf()),
  setInstructions: (projectId: string, instructions: string) =>
    put(at`/projects/${projectId}/instructions`, { instructions }).then(instructionsOf(instructions)),

  // Null or missing lists become empty ones.
  getMembers: async (projectId: string): Promise<ProjectMembers> => {
    const { users, groups } = await get<Sparse<ProjectMembers>>(at`/projects/${projectId}/members`)
    return { users: users ?? [], groups: groups ?? [] }
  },
  /** Answers the members as they are now. */
  updateMembers: async (projectId: string, members: ProjectMembers): Promise<ProjectMembers> => {
    // The answer may be null or hold one list alone. Each missing list is taken from what was
    // sent, on the ground that the request succeeded.
    const answer = await put<Sparse<ProjectMembers> | null>(at`/projects/${projectId}/members`, members)
    return { users: answer?.users ?? members.users, groups: answer?.groups ?? members.groups }
  },

  ...projectFilesTable,
  ...projectGitTable,
}
