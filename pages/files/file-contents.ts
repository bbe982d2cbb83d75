/** Contents of project files that views share. */
import { ByteBoundedLruCache } from '@/core/stores/byte-bounded-lru'
import { isPathWithin } from './project-paths'

const MEBIBYTE = 1024 * 1024

/** The same path in a worktree is another file. */
export const projectFileCacheKey = (projectId: string, path: string, worktree = ''): string => {
  const session = worktree.trim()
  return session ? `${projectId}::wt:${session}::${path}` : `${projectId}::${path}`
}

/** As the files were saved last, by `projectFileCacheKey`. */
export const projectTextFileCache = new ByteBoundedLruCache<string, string>({
  maxEntries: 200,
  maxBytes: 64 * MEBIBYTE,
})
const projectTextFileLoads = new Map<string, Promise<string>>()
export const projectBlobCache = new ByteBoundedLruCache<string, Blob>({
  maxEntries: 100,
  maxBytes: 128 * MEBIBYTE,
})
const projectBlobLoads = new Map<string, Promise<Blob>>()

/** The cached content, else that of the running load, else that of a new one. */
async function shareLoad<Content>(
  cache: ByteBoundedLruCache<string, Content>,
  loads: Map<string, Promise<Content>>,
  key: string,
  load: () => Promise<Content>,
): Promise<Content> {
  const known = cache.get(key)
  if (known !== undefined) return known
  const running = loads.get(key)
  if (running) return running
  const started = load()
  loads.set(key, started)
  // A load that was forgotten meanwhile brings what the file held before it changed.
  const isCurrent = () => loads.get(key) === started
  try {
    const content = await started
    if (isCurrent()) cache.set(key, content)
    return content
  } finally {
    if (isCurrent()) loads.delete(key)
  }
}

export const shareTextLoad = (key: string, load: () => Promise<string>): Promise<string> =>
  shareLoad(projectTextFileCache, projectTextFileLoads, key, load)
export const shareBlobLoad = (key: string, load: () => Promise<Blob>): Promise<Blob> =>
  shareLoad(projectBlobCache, projectBlobLoads, key, load)

/** Drops what is known of the file, and keeps what the user has typed into it. */
export function forgetFileContent(key: string): void {
  projectTextFileCache.delete(key)
  projectTextFileLoads.delete(key)
  projectBlobCache.delete(key)
  projectBlobLoads.delete(key)
}

/** The path below the project or worktree, for a key of its files. */
export const pathsOf = (
  projectId: string,
  worktree: string | undefined,
  keys: Iterable<string>,
): string[] => {
  const root = projectFileCacheKey(projectId, '', worktree)
  return [...keys].filter((key) => key.startsWith(root)).map((key) => key.slice(root.length))
}

/** Files at or below the path that are cached or being loaded. */
export const cachedFilesWithin = (projectId: string, path: string, worktree?: string): string[] =>
  [projectTextFileCache, projectTextFileLoads, projectBlobCache, projectBlobLoads]
    .flatMap((known) => pathsOf(projectId, worktree, known.keys()))
    .filter((file) => isPathWithin(path, file))
