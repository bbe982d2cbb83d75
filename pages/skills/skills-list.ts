import { useWorkspaceQuery } from '@/core/data/workspace-query'
import { workspaceSkillsApi } from '@/core/endpoints/skills'
import { queryKeys } from '@/core/query/query-keys'
import type { WorkspaceSkill } from '@/core/records'
import { bundledSkillsCatalog, type WorkspaceSkillList } from './built-in-skills'

/** Never fails: without the service's answer the built-in skills are the list. */
export async function listSkillsWithFallback(): Promise<WorkspaceSkillList> {
  try {
    return await workspaceSkillsApi.list()
  } catch (error) {
    console.warn('[Skills] API unavailable, using bundled catalog:', error)
    return bundledSkillsCatalog
  }
}

/** The built-in skills must not replace a list that was read before, nor count as one that is fresh. */
async function readSkills(): Promise<WorkspaceSkillList> {
  const list = await listSkillsWithFallback()
  if (list === bundledSkillsCatalog) throw new Error('The built-in ones are there all the same.')
  return list
}

/** The built-in skills until the workspace's list has arrived. */
export function useWorkspaceSkillList({ enabled = true } = {}) {
  const { data, ...query } = useWorkspaceQuery({
    queryKey: queryKeys.skills.list,
    queryFn: readSkills,
    enabled,
    staleTime: 300_000,
    initialData: bundledSkillsCatalog,
    initialDataUpdatedAt: 0,
  })
  const unread = query.error ? 'error' : 'pending'
  return {
    skills: data?.items ?? bundledSkillsCatalog.items,
    query: { ...query, status: query.dataUpdatedAt > 0 ? query.status : unread } as const,
  }
}

export const useWorkspaceSkills = (options?: { enabled?: boolean }): readonly WorkspaceSkill[] =>
  useWorkspaceSkillList(options).skills
