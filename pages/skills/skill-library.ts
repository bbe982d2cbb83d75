/** How the pages of the library sort, find and name the workspace's skills. */
import type { WorkspaceSkill } from '@/core/records'

/** Nobody in the workspace can change those; they can only be forked. */
export const isBuiltInSkill = ({ source }: WorkspaceSkill): boolean => (source ?? 'builtin') === 'builtin'

const byName = (a: WorkspaceSkill, b: WorkspaceSkill): number => a.name.localeCompare(b.name)

/** What a search finds of the workspace's own skills and of the built-in ones, each by name. */
export function findSkills(skills: readonly WorkspaceSkill[], search: string) {
  const wanted = search.trim().toLowerCase()
  const found = skills
    .filter(({ name, slug, description, category }) =>
      [name, slug, description, category].some((text) => text?.toLowerCase().includes(wanted)),
    )
    .sort(byName)
  return {
    custom: found.filter((skill) => !isBuiltInSkill(skill)),
    builtIn: found.filter(isBuiltInSkill),
  }
}

export const skillCategorySuggestions = (skills: readonly WorkspaceSkill[]): string[] =>
  [...new Set(['custom', 'marketing', ...skills.flatMap(({ category }) => category || [])])].sort()
