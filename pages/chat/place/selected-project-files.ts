/** The files of the selected project: opened beside its page, and kept in step with what happens to them. */
import { useEffect } from 'react'
import { createAtomStore } from '@/core/stores/atom-store'
import { followWrittenFiles } from '@/files/file-refresh'
import { expectWrittenFile } from '@/files/written-file'
import { openFile, type OpenFileOptions } from '@/workspace/file-tabs'
import { useRightPanelStore } from '@/workspace/layout-store'
import { cachedProject } from '@/workspace/lists/cached-lists'
import { changeProjectView, projectView, setSelectedProjectId } from '@/workspace/project-view'
import { ArtifactPanelStore } from './artifact-panel'
import { useFileConflictStore } from './conflict-panel'
import { clearPlaceBeside } from './discussion-panel'

/** The files tab loads anew when one of these rises. */
export const projectFilesRefresh = createAtomStore(() => ({
  projectFilesRefreshKey: 0,
  /** Keeps showing the files while it loads. */
  projectFilesSilentRefreshToken: 0,
}))

export const reloadProjectFiles = (): void =>
  projectFilesRefresh.setState(({ projectFilesRefreshKey: key }) => ({ projectFilesRefreshKey: key + 1 }))

export const reloadProjectFilesSilently = (): void =>
  projectFilesRefresh.setState(({ projectFilesSilentRefreshToken: token }) => ({
    projectFilesSilentRefreshToken: token + 1,
  }))

/**
 * Calls back whenever files may have changed that nobody names: by git, by a command of an agent, or by another program.
 * Answers how to stop.
 */
export function onFilesTouched(look: () => void): () => void {
  window.addEventListener('focus', look)
  const stop = projectFilesRefresh.subscribe(look)
  return () => {
    window.removeEventListener('focus', look)
    stop()
  }
}

const SETTLE_MS = 350
let settling: ReturnType<typeof setTimeout> | undefined

/** Many files may change in a row; the tab loads once they have settled. */
export function refreshProjectFiles(): void {
  clearTimeout(settling)
  settling = setTimeout(reloadProjectFilesSilently, SETTLE_MS)
}

/** Also follows the conflicts that the user settles. */
export function useProjectFilesRefresh(): void {
  const conflictNonce = useFileConflictStore((state) => state.refreshNonce)
  useEffect(() => {
    if (conflictNonce > 0) reloadProjectFiles()
  }, [conflictNonce])
  useEffect(() => followWrittenFiles(refreshProjectFiles), [])
  useEffect(() => () => clearTimeout(settling), [])
}

/** Shows the file in place of the project panel; without a path the panel comes back. */
export function openProjectFile(path: string, options?: OpenFileOptions): void {
  if (!path) {
    changeProjectView({ activeTab: null })
    return
  }
  clearPlaceBeside()
  useRightPanelStore.getState().setOpen(true)
  ArtifactPanelStore.getState().closePanel()
  changeProjectView(openFile(path, options))
}

export function openFileFromMention(
  mentioned: string,
  mentionedProjectId?: string,
  { contentChanged = false, sessionId, preferCloud }: OpenFileOptions & { contentChanged?: boolean } = {},
): void {
  const path = mentioned.replace(/^\/+/, '')
  if (!path || path.endsWith('/')) return
  const { selectedProjectId } = projectView.getState()
  const projectId = mentionedProjectId ?? selectedProjectId
  if (contentChanged && projectId)
    expectWrittenFile(
      cachedProject(projectId) ?? { id: projectId, file_system_type: 'regular' },
      path,
      sessionId,
    )
  if (projectId !== selectedProjectId) {
    setSelectedProjectId(projectId)
    reloadProjectFiles()
  } else if (contentChanged) reloadProjectFilesSilently()
  changeProjectView({ panelMode: 'files' })
  openProjectFile(path, { sessionId, preferCloud })
}
