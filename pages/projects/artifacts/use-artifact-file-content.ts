import { useMemo } from 'react'
import { type Artifact, isImageArtifact } from '@/core/artifacts'
import { isNeverPreviewable } from '@/core/file-types'
import { useAsyncValue } from '@/core/use-async-value'
import { projectTextFileCache } from '@/files/file-contents'
import { markFileExpected, useFileRefreshVersion, useProjectFileRefreshStore } from '@/files/file-refresh'
import {
  fileKeyOf,
  loadProjectTextFile,
  openProjectTextFile,
  type ProjectFileRef,
  useProjectFileRef,
} from '@/files/project-file-access'
import { relativePath } from '@/files/project-paths'
import { cachedProject } from '@/workspace/lists/cached-lists'
import { useNewerFile } from '../use-newer-file'
import { effectiveArtifactType, isPreviewableArtifact } from './artifact-kinds'

const loadText = async (wanted: { file: ProjectFileRef } | undefined): Promise<string | undefined> =>
  wanted && openProjectTextFile(wanted.file)

/** The project file that an artifact stands for, if it does and its project is known. */
export function useArtifactFile(
  { filePath, fileSessionId }: Pick<Artifact, 'filePath' | 'fileSessionId'>,
  projectId: string | undefined,
): ProjectFileRef | undefined {
  const sessionId = fileSessionId?.trim() || undefined
  const file = useProjectFileRef({
    projectId: projectId ?? '',
    filePath: relativePath(filePath ?? ''),
    sessionId,
    // The copy on this computer of a repository must not be taken for that of plain files.
    fileSystemType: sessionId ? 'git' : cachedProject(projectId ?? '')?.file_system_type,
  })
  return file.projectId && file.filePath ? file : undefined
}

const KEPT_TEXT = {
  known: (key: string) => projectTextFileCache.get(key),
  load: loadProjectTextFile,
  isSame: Object.is,
}

/** An artifact that only names a project file, with the file's text. */
export function useArtifactFileContent(artifact: Artifact, file: ProjectFileRef | undefined) {
  const key = file ? fileKeyOf(file) : ''
  const version = useFileRefreshVersion(key)
  const isNeeded =
    file !== undefined &&
    !artifact.content &&
    !isImageArtifact(artifact) &&
    !isPreviewableArtifact(artifact) &&
    !isNeverPreviewable(file.filePath)

  const wanted = useMemo(() => (isNeeded ? { file, version } : undefined), [isNeeded, file, version])
  useNewerFile(isNeeded ? file : undefined, KEPT_TEXT)
  const { value: text, error } = useAsyncValue(wanted, loadText, 'Failed to load file')
  // What is known already shows at once, not after the next frame.
  const shown = text ?? (isNeeded && !error ? projectTextFileCache.get(key) : undefined)
  return {
    displayArtifact:
      shown !== undefined ? { ...artifact, content: shown, type: effectiveArtifactType(artifact) } : artifact,
    isLoading: isNeeded && shown === undefined && !error,
    error,
    /** Waits for a file that is still being written. */
    retry: () => {
      if (!file) return
      const { projectId, filePath, sessionId } = file
      markFileExpected(projectId, filePath, sessionId ?? '')
      useProjectFileRefreshStore.getState().invalidateFile(projectId, filePath, sessionId ?? '')
    },
  }
}
