import { useEffect, useState } from 'react'
import { type ProjectFileRef, readFileAtHead } from '@/files/project-file-access'
import { type ChangeMarker, computeChangeMarkers } from './line-diff'

const NONE: readonly ChangeMarker[] = []
/** Long enough for somebody who types not to notice. */
const SETTLE_MS = 120

const withoutMark = (text: string): string => text.replace(/^\uFEFF/, '')

/** The file's text at the last commit of its worktree; undefined for one that is new there. */
function useHeadText(file: ProjectFileRef, version: number): string | undefined {
  const [head, setHead] = useState<{ file: ProjectFileRef; version: number; text: string | null }>()
  useEffect(() => {
    let isCurrent = true
    if (file.sessionId?.trim())
      void readFileAtHead(file).then((text) => isCurrent && setHead({ file, version, text }))
    return () => {
      isCurrent = false
    }
  }, [file, version])
  return head?.file === file && head.version === version ? head.text || undefined : undefined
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
