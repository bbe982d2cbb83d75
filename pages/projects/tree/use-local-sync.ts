/*
 * Tracks whether the local copy of a project is usable and runs the sync that refreshes it. The
 * first hook holds the status and offers `run`; the second calls `run` on a visit and reports a
 * fresh copy. `run` must keep its identity between renders, because a new one starts the visit's
 * effect again.
 */
import { useCallback, useEffect, useState } from 'react'
import { useLatest } from '@/core/use-latest'
import { canUseLocalProjectFiles, hasLocalClone, syncLocalProjectClone } from '@/files/local-clone'
import type { FilesInView } from './list-files'

interface LocalSync {
  status: FilesInView['localSyncStatus']
  error?: string
}

const IDLE: LocalSync = { status: 'idle' }
const READY: LocalSync = { status: 'ready' }

/** Brings the copy on this computer up to date, and tells how that goes. */
export function useLocalSync(projectId: string, workspaceId: string | null, isGitProject: boolean) {
  // Read on mount only: a later change of project keeps the old status until `run`, `setReady` or
  // `reset` sets another.
  const [sync, setSync] = useState(() =>
    workspaceId && hasLocalClone(workspaceId, projectId) ? READY : IDLE,
  )

  const run = useCallback(
    async (force = false): Promise<boolean> => {
      if (!projectId || !workspaceId) return false
      // Where local files can't be used there is nothing to refresh, so this counts as success and
      // leaves the status alone.
      if (!canUseLocalProjectFiles()) return true
      // A copy that is there already can be used meanwhile.
      setSync((now) => (now.status === 'ready' ? now : { status: 'syncing' }))
      const fileSystemType = isGitProject ? 'git' : 'regular'
      const isFresh = await syncLocalProjectClone({ workspaceId, projectId, force, fileSystemType })
      const error = isGitProject ? 'Local repository clone failed.' : 'Local file sync failed.'
      // A failed sync ends in an error even if the status was ready before.
      setSync(isFresh ? READY : { status: 'error', error })
      return isFresh
    },
    [projectId, workspaceId, isGitProject],
  )

  const setReady = useCallback(() => setSync(READY), [])
  const reset = useCallback(() => setSync(IDLE), [])
  return { ...sync, run, setReady, reset }
}

/** On coming to the project. */
export function useSyncOnVisit(
  run: (force: boolean) => Promise<boolean>,
  isGitProject: boolean,
  onFresh: () => void,
) {
  const latest = useLatest(onFresh)
  useEffect(() => {
    if (!canUseLocalProjectFiles()) return undefined
    let isShown = true
    // Git projects are synced with force. Leaving drops only the callback; the sync itself runs
    // on.
    void run(isGitProject).then((isFresh) => isFresh && isShown && latest()())
    return () => {
      isShown = false
    }
  }, [run, isGitProject, latest])
}
