import { useWorkspaceQuery } from '@/core/data/workspace-query'
import { projectsApi } from '@/core/endpoints/projects'
import { queryClient } from '@/core/query/query-cache'
import { queryKeys } from '@/core/query/query-keys'
import type { GitSession, Project } from '@/core/records'
import { useChange } from '@/core/use-change'
import type { Threads } from '@/workspace/lists/thread-lists'

const NO_SESSIONS: readonly GitSession[] = []

/** The worktrees of a git project; other projects have none. */
export function useGitSessions({ id, file_system_type }: Project) {
  const { data: sessions = NO_SESSIONS, ...query } = useWorkspaceQuery({
    queryKey: (workspace) => queryKeys.projects.gitSessions(workspace, id),
    queryFn: async () => (await projectsApi.listGitSessions(id)).sessions ?? NO_SESSIONS,
    enabled: file_system_type === 'git',
  })
  return { ...query, sessions }
}

/** Agents begin and end worktrees: what happens to the project's threads and files may have changed them. */
export function useGitSessionsUpkeep(project: Project, threads: Threads, filesRefreshKey: number): void {
  const { queryKey } = useGitSessions(project)
  const readAgain = () => queryClient.invalidateQueries({ queryKey, exact: true })
  useChange(threads, readAgain)
  useChange(filesRefreshKey, readAgain)
}
