import { projectThreadPath } from '@/core/paths'
import { readLastThreadId, resolveThreadId } from '@/core/threads'
import { activeThreads } from '@/workspace/lists/project-threads'
import { setSelectedProjectId } from '@/workspace/project-view'
import type { ShellNow } from './shell-now'

/** Opens what a row stands for. */
export function openActions(shell: ShellNow) {
  const openPath = (path: string): void => void shell().navigate(path)
  const openThread = (projectId: string, threadId: string): void => {
    setSelectedProjectId(projectId)
    openPath(projectThreadPath(projectId, threadId))
  }
  return {
    openPath,
    openThread,
    /** At the thread that this window had open last in it, else at its newest. */
    openProject: (projectId: string): void =>
      openThread(projectId, resolveThreadId(readLastThreadId(projectId), activeThreads.store.get(projectId))),
  }
}
