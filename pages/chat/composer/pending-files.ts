/** Files that wait to be sent with the next message. They outlive their screen and the page, as its text does. */
import { useEffect, useId } from 'react'
import { createAtomStore } from '@/core/stores/atom-store'
import { keepFiles, readKeptFiles } from '@/core/stores/kept-files'

type FilesByComposer = Readonly<Record<string, readonly File[]>>

const pendingFiles = createAtomStore<{ files: FilesByComposer }>(() => ({ files: {} }))

const NO_FILES: readonly File[] = []

/** On their way with a message. Until they have arrived, another start of the application finds them again. */
const leaving = new Map<string, readonly File[]>()
/** Conversations whose files of an earlier run of the page are here. */
const recalled = new Set<string>()

const filesOf = (key: string): readonly File[] => pendingFiles.getState().files[key] ?? NO_FILES

const store = (key: string): void => {
  if (recalled.has(key)) void keepFiles(key, [...(leaving.get(key) ?? NO_FILES), ...filesOf(key)])
}

function setFiles(key: string, change: (files: readonly File[]) => readonly File[]): void {
  pendingFiles.setState(({ files: { [key]: files = NO_FILES, ...others } }) => {
    const next = change(files)
    return { files: next.length > 0 ? { ...others, [key]: next } : others }
  })
  store(key)
}

async function recall(key: string): Promise<void> {
  if (recalled.has(key)) return
  recalled.add(key)
  const kept = await readKeptFiles(key)
  if (kept.length > 0) setFiles(key, (files) => [...kept, ...files])
}

/** Without a conversation the files go with the composer. */
export function usePendingFiles(conversation: string | null) {
  const own = useId()
  const key = conversation ?? own
  const files = pendingFiles(({ files }) => files[key] ?? NO_FILES)
  useEffect(() => () => setFiles(own, () => NO_FILES), [own])
  useEffect(() => {
    if (conversation) void recall(conversation)
  }, [conversation])

  return {
    files,
    add: (added: readonly File[]) => setFiles(key, (files) => [...files, ...added]),
    removeAt: (place: number) => setFiles(key, (files) => files.filter((_file, index) => index !== place)),
    /** Answers what is to be told whether they were sent, also when the composer is gone by then. */
    take: () => {
      const taken = filesOf(key)
      leaving.set(key, [...(leaving.get(key) ?? NO_FILES), ...taken])
      setFiles(key, () => NO_FILES)
      return (areSent: boolean) => {
        leaving.set(
          key,
          leaving.get(key)!.filter((file) => !taken.includes(file)),
        )
        if (areSent) store(key)
        else setFiles(key, (files) => [...taken, ...files])
      }
    },
  }
}
