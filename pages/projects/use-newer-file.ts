import { useEffect } from 'react'
import { onFilesTouched } from '@/chat/place/selected-project-files'
import { useProjectFileRefreshStore } from '@/files/file-refresh'
import { canUseLocalProjectFiles } from '@/files/local-clone'
import { fileKeyOf, type ProjectFileRef } from '@/files/project-file-access'

interface KeptContent<Content> {
  /** Undefined for what needs no look. */
  known: (key: string) => Content | undefined
  load: (file: ProjectFileRef) => Promise<Content>
  isSame: (one: Content, other: Content) => boolean | Promise<boolean>
}

/** On this computer, others may have written the file since it was read: then all that shows it reads it anew. */
export function useNewerFile<Content>(
  file: ProjectFileRef | undefined,
  { known, load, isSame }: KeptContent<Content>,
): void {
  useEffect(() => {
    if (!file || file.preferCloud || !canUseLocalProjectFiles()) return undefined
    const { projectId, filePath, sessionId } = file
    const key = fileKeyOf(file)
    const look = async () => {
      const before = known(key)
      if (before === undefined) return
      const found = await load(file).catch(() => before)
      if (!(await isSame(before, found)) && known(key) === before)
        useProjectFileRefreshStore.getState().invalidateFile(projectId, filePath, sessionId ?? undefined)
    }
    const comeBack = () => void look()
    comeBack()
    return onFilesTouched(comeBack)
  }, [file, known, load, isSame])
}
