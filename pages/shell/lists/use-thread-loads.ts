import { useEffect, useState } from 'react'
import { useProjects } from '@/core/data/shared-lists'
import { isCurrent, loadAgainSoon, useLoadTarget } from '@/workspace/lists/load-target'
import { activeThreads, archivedProjectThreads } from '@/workspace/lists/project-threads'
import { readAllThreads, readArchivedThreads, readProjectThreads } from '@/workspace/lists/thread-listings'

/** Loads the threads of all projects, and of the selected one the latest and the archived. */
export function useThreadLoads(selectedProjectId: string | null) {
  const target = useLoadTarget()
  const { projects, isSuccess } = useProjects()
  const projectIds = projects.map(({ id }) => id).join()

  const [loadedIds, setLoadedIds] = useState<string | null>(null)
  useEffect(() => {
    const ids = projectIds.split(',').filter(Boolean)
    activeThreads.keepOnly(ids)
    archivedProjectThreads.keepOnly(ids)
    if (!target) return undefined
    let isOver = false
    const isWanted = () => !isOver && isCurrent(target)
    const read = ids.length > 0 ? readAllThreads(ids, isWanted) : Promise.resolve()
    read.then(() => isWanted() && setLoadedIds(projectIds), loadAgainSoon)
    return () => {
      isOver = true
      setLoadedIds(null)
    }
  }, [target, projectIds])

  const [loadedProjectId, setLoadedProjectId] = useState<string | null>(null)
  useEffect(() => {
    if (!target || !selectedProjectId) return undefined
    let isSelected = true
    const isWanted = () => isCurrent(target)
    void readProjectThreads(selectedProjectId, isWanted)
      .catch(loadAgainSoon)
      .then(() => isSelected && setLoadedProjectId(selectedProjectId))
    void readArchivedThreads(selectedProjectId, isWanted)
    return () => {
      isSelected = false
      setLoadedProjectId(null)
    }
  }, [target, selectedProjectId])

  return {
    /** Of the selected project. */
    isLoadingThreads: selectedProjectId !== null && loadedProjectId !== selectedProjectId,
    /** Whether the threads of every project of the workspace have been read. */
    areThreadsLoaded: isSuccess && loadedIds === projectIds,
  }
}
