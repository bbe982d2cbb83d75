import type { WorkspaceSkill } from '../records'
import { at, del, free, get, listBelow, post, put } from './request'

export interface WorkspaceSkillFile {
  path: string
  content: string
}

export interface NewSkill {
  name: string
  category?: string
  description?: string
  content?: string
}

export type SkillChanges = { files: WorkspaceSkillFile[] } | { description: string; content: string }

export const workspaceSkillsApi = {
  list: () => get<WorkspaceSkill[]>(at`/workspace-skills`).then(listBelow('items')),
  create: (skill: NewSkill) => post<WorkspaceSkill>(at`/workspace-skills`, skill),
  fork: (slug: string, copy: Pick<NewSkill, 'name' | 'category'>) =>
    post<WorkspaceSkill>(at`/workspace-skills/${free(slug)}/fork`, copy),
  update: (slug: string, changes: SkillChanges) =>
    put<WorkspaceSkill>(at`/workspace-skills/${free(slug)}`, changes),
  remove: (slug: string) => del(at`/workspace-skills/${free(slug)}`),
  getContent: (slug: string) => get<{ content: string }>(at`/workspace-skills/${free(slug)}/content`),
  getFiles: (slug: string) =>
    get<{ files: WorkspaceSkillFile[]; editable: boolean }>(at`/workspace-skills/${free(slug)}/files`),
}
