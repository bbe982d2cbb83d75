/** Files that wait to be sent, kept as the drafts beside them are. Each list belongs to a user. */
import { pageDatabase } from '../page-database'

const STORE = 'files'
const ask = pageDatabase('orvel-waiting-files', STORE, (database) => {
  database.createObjectStore(STORE)
})

/** Null while it isn't known who writes where. */
export const keptFilesKey = (...parts: (string | null | undefined)[]): string | null =>
  parts.every(Boolean) ? parts.join(' ') : null

export async function readKeptFiles(key: string): Promise<File[]> {
  const files: unknown = await ask('readonly', (lists) => lists.get(key))
  return Array.isArray(files) ? files.filter((file) => file instanceof File) : []
}

export const keepFiles = (key: string, files: readonly File[]): Promise<unknown> =>
  files.length > 0
    ? ask('readwrite', (lists) => lists.put([...files], key))
    : ask('readwrite', (lists) => lists.delete(key))
