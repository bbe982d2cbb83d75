import { useEffect, useMemo, useState } from 'react'
import { projectFilesRefresh } from '@/chat/place/selected-project-files'
import { useAsyncValue } from '@/core/use-async-value'
import { type ProjectFileRef, readFileAtHead } from '@/files/project-file-access'
import { type ChangeMarker, computeChangeMarkers } from './line-diff'

const NONE: readonly ChangeMarker[] = []
/** Long enough for somebody who types not to notice. */
const SETTLE_MS = 120

const withoutMark = (text: string): string => text.replace(/^\uFEFF/, '')

/** The file's text at the last commit of its worktree. */
const loadHead = async ({ file }: { file: ProjectFileRef }): Promise<string | null> =>
  file.sessionId?.trim() ? readFileAtHead(file) : null

/** How the text differs from the last commit. None for a file outside of a worktree. */
export function useChangeMarkers(
  file: ProjectFileRef,
  version: number,
  text: string | undefined,
): readonly ChangeMarker[] {
  // A commit changes what the text is compared with, and not the file.
  const commits = projectFilesRefresh((state) => state.projectFilesSilentRefreshToken)
  const wanted = useMemo(() => ({ file, version, commits }), [file, version, commits])
  const { value } = useAsyncValue(wanted, loadHead)
  // The marks stay while the text at the latest commit is on its way.
  const [known, setKnown] = useState({ file, value })
  if (known.file !== file || (value !== undefined && value !== known.value)) setKnown({ file, value })
  // A file that is new there has none.
  const head = known.value || undefined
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
