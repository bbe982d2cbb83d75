import { refreshProjectFiles } from '@/chat/place/selected-project-files'
import type { Project } from '@/core/records'
import { relativePath } from '@/files/project-paths'
import { expectWrittenFile } from '@/files/written-file'

/** For each file that the agent has written: the views of it look for the new one. */
export function useWrittenFiles(project: Project | null, worktree: string | undefined) {
  return (written: string): void => {
    const path = relativePath(written)
    if (!path || path.endsWith('/') || !project) return
    expectWrittenFile(project, path, worktree)
    refreshProjectFiles()
  }
}
