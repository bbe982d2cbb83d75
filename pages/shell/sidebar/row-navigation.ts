import { useMemo } from 'react'
import { useNavigate } from 'react-router'
import { projectThreadPath } from '@/core/paths'
import { readLastThreadId, resolveThreadId } from '@/core/threads'
import { useLatest } from '@/core/use-latest'
import { activeThreads } from '@/workspace/lists/project-threads'
import { setSelectedProjectId } from '@/workspace/project-view'

/** Opens what a row stands for. The functions stay the same from page to page, so that no row is redrawn for them. */
export function useRowNavigation() {
  const navigate = useLatest(useNavigate())
  return useMemo(() => {
    const openPath = (path: string): void => void navigate()(path)
    const openThread = (projectId: string, threadId: string): void => {
      setSelectedProjectId(projectId)
      openPath(projectThreadPath(projectId, threadId))
    }
    /** At the thread that this window had open last in it, else at its newest. */
    const openProject = (projectId: string): void =>
      openThread(projectId, resolveThreadId(readLastThreadId(projectId), activeThreads.store.get(projectId)))
    return { openPath, openThread, openProject }
  }, [navigate])
}

export type RowNavigation = ReturnType<typeof useRowNavigation>
