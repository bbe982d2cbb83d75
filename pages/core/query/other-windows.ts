/** What one window of the application changes at the service, the others read anew at once. */
import { parseJsonRecord } from '../json-record'
import { onStoredElsewhere, writeStored } from '../page-storage'
import { queryClient } from './query-cache'
import type { QueryKey } from './query-engine'

const STORAGE_KEY = 'orvel:outdated'

/** Stands for any beginning: `[ANY, 'tools-profile']` names the profiles of all projects and workspaces. */
export const ANY = '*'

/** Resolves when this window has anew what it shows of it. */
export const readAnew = (queryKey: QueryKey): Promise<void> =>
  queryClient.invalidateQueries(
    queryKey[0] === ANY ? { predicate: (query) => query.queryKey.at(-1) === queryKey[1] } : { queryKey },
  )

/** For a write whose outcome this window shows already. */
export function tellOtherWindows(...keys: QueryKey[]): void {
  // Storage tells the other windows of a text only when it differs from the last one.
  writeStored('localStorage', STORAGE_KEY, JSON.stringify({ keys, at: performance.now() }))
}

/** Marks what a write has changed as outdated, in every window. Resolves when this one has it anew. */
export async function outdate(...keys: QueryKey[]): Promise<void> {
  tellOtherWindows(...keys)
  await Promise.all(keys.map(readAnew))
}

/**
 * The same once a write has ended. Also where it has failed: it may have come through though its answer got lost, or
 * somebody else have been first. The failure doesn't wait for that.
 */
export async function outdateAfter<Result>(write: Promise<Result>, ...keys: QueryKey[]): Promise<Result> {
  write.catch(() => void outdate(...keys))
  const result = await write
  await outdate(...keys)
  return result
}

/** Calls back with each key that another window has marked. Returns the removal. */
export function onOutdatedElsewhere(listener: (key: QueryKey) => void): () => void {
  return onStoredElsewhere(STORAGE_KEY, (text) => {
    const keys = parseJsonRecord(text)?.keys
    if (Array.isArray(keys)) keys.filter(Array.isArray).forEach((key) => listener(key))
  })
}
