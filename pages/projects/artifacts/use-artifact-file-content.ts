import { useEffect, useState } from 'react'
import { useAuth } from '@/core/accounts/auth-provider'
import { type Artifact, isImageArtifact } from '@/core/artifacts'
import { isNeverPreviewable } from '@/core/file-types'
import { messageOf } from '@/core/message-of'
import { projectFileCacheKey, projectTextFileCache, relativePath } from '@/files/file-contents'
import { markFileExpected, useFileRefreshVersion, useProjectFileRefreshStore } from '@/files/file-refresh'
import { openProjectTextFile } from '@/files/project-file-access'
import { effectiveArtifactType, isPreviewableArtifact } from './artifact-kinds'

interface Loaded {
  /** Which file it is of, and as of when. */
  of: string
  text?: string
  error?: string
}

/** An artifact that only names a project file, with the file's text. */
export function useArtifactFileContent(artifact: Artifact, projectId: string | undefined) {
  const { activeWorkspaceId: workspaceId } = useAuth()
  const filePath = relativePath(artifact.filePath ?? '')
  const sessionId = artifact.fileSessionId?.trim() ?? ''
  const key = projectId && filePath ? projectFileCacheKey(projectId, filePath, sessionId) : ''
  const current = `${key}|${useFileRefreshVersion(key)}`
  const isNeeded =
    key !== '' &&
    !artifact.content &&
    !isImageArtifact(artifact) &&
    !isPreviewableArtifact(artifact) &&
    !isNeverPreviewable(filePath)

  const [latest, setLatest] = useState<Loaded>()
  useEffect(() => {
    if (!isNeeded || !projectId) return undefined
    let isCurrent = true
    const keep = (result: Omit<Loaded, 'of'>) => isCurrent && setLatest({ of: current, ...result })
    openProjectTextFile({
      workspaceId,
      projectId,
      filePath,
      sessionId,
      fileSystemType: sessionId ? 'git' : undefined,
    }).then(
      (text) => keep({ text }),
      (failure: unknown) => keep({ error: messageOf(failure, 'Failed to load file') }),
    )
    return () => {
      isCurrent = false
    }
  }, [isNeeded, workspaceId, projectId, filePath, sessionId, current])

  const { text, error } = isNeeded && latest?.of === current ? latest : { text: undefined, error: undefined }
  // What is known already shows at once, not after the next frame.
  const shown = text ?? (isNeeded && !error ? projectTextFileCache.get(key) : undefined)
  return {
    displayArtifact:
      shown !== undefined ? { ...artifact, content: shown, type: effectiveArtifactType(artifact) } : artifact,
    isLoading: isNeeded && shown === undefined && !error,
    error,
    /** Waits for a file that is still being written. */
    retry: () => {
      if (!key || !projectId) return
      markFileExpected(projectId, filePath, sessionId)
      useProjectFileRefreshStore.getState().invalidateFile(projectId, filePath, sessionId)
    },
  }
}
