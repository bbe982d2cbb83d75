import { useEffect, useState } from 'react'
import { useProjects } from '@/core/data/shared-lists'
import { createAtomStore } from '@/core/stores/atom-store'
import { isCurrent, loadAgainSoon, useLoadTarget } from '@/workspace/lists/load-target'
import { activeThreads, archivedProjectThreads } from '@/workspace/lists/project-threads'
import { readAllThreads, readArchivedThreads, readProjectThreads } from '@/workspace/lists/thread-listings'

/** The selected project, once its threads have been read or could not be. */
const latestLoad = createAtomStore<{ projectId: string | null }>(() => ({ projectId: null }))

export const useIsLoadingThreads = (projectId: string): boolean =>
  latestLoad((load) => load.projectId !== projectId)

/**
 * Loads the threads of all projects, and of the selected one the latest and the archived. Answers whether those of every
 * project of the workspace have been read.
 */
export function useThreadLoads(selectedProjectId: string | null): boolean {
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

  useEffect(() => {
    if (!target || !selectedProjectId) return undefined
    let isSelected = true
    const isWanted = () => isCurrent(target)
    void readProjectThreads(selectedProjectId, isWanted)
      .catch(loadAgainSoon)
      .then(() => isSelected && latestLoad.setState({ projectId: selectedProjectId }))
    void readArchivedThreads(selectedProjectId, isWanted)
    return () => {
      isSelected = false
      latestLoad.setState({ projectId: null })
    }
  }, [target, selectedProjectId])

  return isSuccess && loadedIds === projectIds
}
