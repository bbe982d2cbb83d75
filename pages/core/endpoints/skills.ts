/*
 * Reads and changes workspace skills, which are addressed by slug instead of id. Slugs go through
 * `free` before they enter a path. The two composite reads, `list` and `getFiles`, tidy the answer
 * entry by entry; the others return it as it comes.
 */
import { isFilledText, isRecord } from '../json-record'
import type { WorkspaceSkill } from '../records'
import { at, del, free, get, listBelow, post, put, type Sparse } from './operation'

export interface WorkspaceSkillFile {
  path: string
  content: string
}

interface SkillFiles {
  files: WorkspaceSkillFile[]
  editable: boolean
}

export interface NewSkill {
  name: string
  category?: string
  description?: string
  content?: string
}

/**
 * Description and content go together: whoever changes one must send the other as well.
 */
type SkillChanges = { files: WorkspaceSkillFile[] } | { description: string; content: string }

/**
 * The slug addresses the later calls and supplies the fallback name, so `list` drops an entry
 * without one before it maps names.
 */
const isSkill = (one: unknown): boolean => isRecord(one) && isFilledText(one.slug)

export const workspaceSkillsApi = {
  list: async () => {
    const { items, ...facts } = listBelow('items')(await get<WorkspaceSkill[] | null>(at`/workspace-skills`))
    // One without a name is called by the end of its slug.
    return {
      ...facts,
      items: items
        .filter(isSkill)
        .map((skill) => ({ ...skill, name: skill.name || skill.slug.split('/').at(-1)! })),
    }
  },
  create: (skill: NewSkill) => post<WorkspaceSkill>(at`/workspace-skills`, skill),
  fork: (slug: string, copy: Pick<NewSkill, 'name' | 'category'>) =>
    post<WorkspaceSkill>(at`/workspace-skills/${free(slug)}/fork`, copy),
  update: (slug: string, changes: SkillChanges) =>
    put<WorkspaceSkill>(at`/workspace-skills/${free(slug)}`, changes),
  remove: (slug: string) => del(at`/workspace-skills/${free(slug)}`),
  getContent: (slug: string) => get<{ content: string }>(at`/workspace-skills/${free(slug)}/content`),
  getFiles: async (slug: string) => {
    const answer = await get<Sparse<SkillFiles> | null>(at`/workspace-skills/${free(slug)}/files`)
    // No answer is no empty skill, which somebody could write into.
    if (!answer) throw new Error()
    // Only an explicit false locks the skill; a missing flag counts as editable. Files without a
    // path are dropped, and missing content becomes an empty string.
    return {
      editable: answer.editable !== false,
      files: (answer.files ?? [])
        .filter(({ path }) => path)
        .map(({ path, content }) => ({ path, content: content ?? '' })),
    }
  },
}
