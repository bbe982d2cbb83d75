/*
 * Reacts to navigation with two effects that don't depend on each other. One prepares the files
 * once project, type and workspace are known; the other records the thread in the path whenever
 * the path changes.
 */
import { useEffect } from 'react'
import { useLocation } from 'react-router'
import { useAuth } from '@/core/accounts/auth-provider'
import { useProjects } from '@/core/data/shared-lists'
import { projectsApi } from '@/core/endpoints/projects'
import { projectIdFromPath } from '@/core/paths'
import { isNewThreadId, saveLastThreadId } from '@/core/threads'
import { syncLocalProjectClone } from '@/files/local-clone'
import { ensureCloudFilesOnVisit, forceLocalSyncOnVisit } from '@/core/project-readiness'
import { openConversation } from '@/workspace/open-conversation'

/** Has the files of a project ready when the user comes to it, and remembers its thread for the next time. */
export function useProjectVisit(projectId: string | null): void {
  const { activeWorkspaceId: workspaceId } = useAuth()
  // Undefined until the list contains the project; the effect then runs again. Depending on this
  // string rather than on the project record keeps other changes to the record from starting
  // another sync.
  const type = useProjects().projects.find(({ id }) => id === projectId)?.file_system_type
  useEffect(() => {
    if (!projectId || !type || !workspaceId) return
    const isGitProject = type === 'git'
    // Not waited for: the local sync below starts in any case, and a failure here is only logged.
    if (ensureCloudFilesOnVisit({ isGitProject }))
      projectsApi
        .projectGitAction(projectId, { action: 'list_directory', payload: { path: '' } })
        .catch((error: unknown) =>
          console.warn('[project-files] cloud ensure/list on visit failed', projectId, error),
        )
    void syncLocalProjectClone({
      workspaceId,
      projectId,
      force: forceLocalSyncOnVisit({ isGitProject }),
      fileSystemType: isGitProject ? 'git' : 'regular',
    })
  }, [projectId, type, workspaceId])

  const { pathname } = useLocation()
  useEffect(() => {
    // Taken from the path like the thread, so the two belong together.
    const pathProjectId = projectIdFromPath(pathname)
    const { threadId } = openConversation(pathname)
    if (pathProjectId && threadId && !isNewThreadId(threadId)) saveLastThreadId(pathProjectId, threadId)
  }, [pathname])
}
