import { authState } from '@/core/accounts/auth-state'
import type { Project } from '@/core/records'
import { markFileExpected, useProjectFileRefreshStore } from './file-refresh'
import { syncLocalProjectClone } from './local-clone'

/** An agent has written the file, which is perhaps still on its way here: its views wait for it and load it anew. */
export function expectWrittenFile(
  { id: projectId, file_system_type }: Pick<Project, 'id' | 'file_system_type'>,
  path: string,
  worktree?: string,
): void {
  markFileExpected(projectId, path, worktree)
  useProjectFileRefreshStore.getState().invalidateFile(projectId, path, worktree)
  const { activeWorkspaceId: workspaceId } = authState.getState()
  if (!worktree && workspaceId)
    void syncLocalProjectClone({ workspaceId, projectId, force: true, fileSystemType: file_system_type })
}
