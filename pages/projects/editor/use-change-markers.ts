import { useEffect, useState } from 'react'
import { fileKeyOf, type ProjectFileRef, readFileAtHead } from '@/files/project-file-access'
import { type ChangeMarker, computeChangeMarkers } from './line-diff'

const NONE: readonly ChangeMarker[] = []
/** Long enough for somebody who types not to notice. */
const SETTLE_MS = 120

const withoutMark = (text: string): string => text.replace(/^\uFEFF/, '')

/** The file's text at the last commit of its worktree; undefined for one that is new there. */
function useHeadText(file: ProjectFileRef, version: number): string | undefined {
  const { workspaceId, projectId, filePath, sessionId, preferCloud } = file
  const request = JSON.stringify([workspaceId, fileKeyOf(file), preferCloud, version])
  const [head, setHead] = useState<{ request: string; text: string | null }>()
  useEffect(() => {
    let isCurrent = true
    if (sessionId?.trim())
      void readFileAtHead({ workspaceId, projectId, filePath, sessionId, preferCloud }).then(
        (text) => isCurrent && setHead({ request, text }),
      )
    return () => {
      isCurrent = false
    }
  }, [request, workspaceId, projectId, filePath, sessionId, preferCloud])
  return head?.request === request ? head.text || undefined : undefined
}

/** How the text differs from the last commit. None for a file outside of a worktree. */
export function useChangeMarkers(
  file: ProjectFileRef,
  version: number,
  text: string | undefined,
): readonly ChangeMarker[] {
  const head = useHeadText(file, version)
  const [markers, setMarkers] = useState(NONE)
  const isComparable = head !== undefined && text !== undefined
  useEffect(() => {
    if (!isComparable) return undefined
    const timer = setTimeout(
      () => setMarkers(computeChangeMarkers(withoutMark(head), withoutMark(text))),
      SETTLE_MS,
    )
    return () => clearTimeout(timer)
  }, [isComparable, head, text])
  return isComparable ? markers : NONE
}
