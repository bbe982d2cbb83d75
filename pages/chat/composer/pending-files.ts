/** Files that wait to be sent with the next message. */
import { useCallback, useEffect, useId, useMemo } from 'react'
import { createAtomStore } from '@/core/stores/atom-store'

type FilesByComposer = Readonly<Record<string, readonly File[]>>

/** Not in the composers themselves: whoever looks into another conversation finds the files again. */
const pendingFiles = createAtomStore<{ files: FilesByComposer }>(() => ({ files: {} }))

const NO_FILES: readonly File[] = []

function setFiles(key: string, change: (files: readonly File[]) => readonly File[]): void {
  pendingFiles.setState(({ files: { [key]: files = NO_FILES, ...others } }) => {
    const next = change(files)
    return { files: next.length > 0 ? { ...others, [key]: next } : others }
  })
}

/** Without a conversation the files go with the composer. */
export function usePendingFiles(conversation: string | null) {
  const own = useId()
  const key = conversation ?? own
  const files = pendingFiles(({ files }) => files[key] ?? NO_FILES)
  useEffect(() => () => setFiles(own, () => NO_FILES), [own])

  const add = useCallback((added: readonly File[]) => setFiles(key, (files) => [...files, ...added]), [key])
  const removeAt = useCallback(
    (place: number) => setFiles(key, (files) => files.filter((_file, index) => index !== place)),
    [key],
  )
  /** Answers how to give them back, also when the composer is gone by then. */
  const take = useCallback(() => {
    const taken = pendingFiles.getState().files[key] ?? NO_FILES
    setFiles(key, () => NO_FILES)
    return () => setFiles(key, (files) => [...taken, ...files])
  }, [key])
  return useMemo(() => ({ files, add, removeAt, take }), [files, add, removeAt, take])
}
