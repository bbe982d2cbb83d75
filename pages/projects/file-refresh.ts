/** Tells the views of project files when to load a file anew, and when to wait for one that is being written. */
import { createAtomStore } from '@/core/stores/atom-store'

const MOST_VERSIONS = 500
const EXPECTED_MS = 30_000

const relativePath = (path: string): string => path.trim().replace(/^\/+/, '')

/** The same path in a worktree is another file. */
export const projectFileCacheKey = (projectId: string, path: string, worktree = ''): string => {
  const session = worktree.trim()
  return session ? `${projectId}::wt:${session}::${path}` : `${projectId}::${path}`
}

interface ProjectFileRefreshState {
  /** Rises whenever a file has changed behind its views. */
  refreshVersions: ReadonlyMap<string, number>
  invalidateFile: (projectId: string, path: string, worktree?: string) => void
}

export const useProjectFileRefreshStore = createAtomStore<ProjectFileRefreshState>((set) => ({
  refreshVersions: new Map(),
  invalidateFile: (projectId, path, worktree) => {
    const file = relativePath(path)
    if (!file) return
    const key = projectFileCacheKey(projectId, file, worktree)
    set(({ refreshVersions }) => {
      const versions = new Map(refreshVersions).set(key, (refreshVersions.get(key) ?? 0) + 1)
      return { refreshVersions: new Map([...versions].slice(-MOST_VERSIONS)) }
    })
  },
}))

/** Until when each file is awaited. */
const expectedFiles = new Map<string, number>()

export function markFileExpected(projectId: string, path: string, worktree?: string): void {
  const file = relativePath(path)
  if (projectId && file)
    expectedFiles.set(projectFileCacheKey(projectId, file, worktree), Date.now() + EXPECTED_MS)
}

export const isFileExpected = (key: string): boolean => (expectedFiles.get(key) ?? 0) > Date.now()
