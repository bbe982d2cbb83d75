/** Tells the views of project files when to load a file anew, and when to wait for one that is being written. */
import { authState } from '@/core/accounts/auth-state'
import { onOutdatedElsewhere, outdate } from '@/core/query/other-windows'
import { queryClient } from '@/core/query/query-cache'
import { queryKeys } from '@/core/query/query-keys'
import { createAtomStore } from '@/core/stores/atom-store'
import { Subscribable } from '@/core/stores/subscribable'
import { cachedFilesWithin, forgetFileContent, projectFileCacheKey } from './file-contents'
import { outdateLocalClone } from './local-clone'
import { relativePath } from './project-paths'

/** Files of the main tree come and go: what was known of all of them, here and in the composer's menu, is old. */
function outdateMainTree(projectId: string): void {
  outdateLocalClone(projectId)
  const queryKey = queryKeys.projects.files(authState.getState().activeWorkspaceId, projectId)
  void queryClient.invalidateQueries({ queryKey, exact: true })
}

const MOST_VERSIONS = 500
const EXPECTED_MS = 30_000

interface ProjectFileRefreshState {
  /** Rises whenever a file has changed behind its views. */
  refreshVersions: ReadonlyMap<string, number>
  /** A draft of the file stays. */
  invalidateFile: (projectId: string, path: string, worktree?: string) => void
}

export const useProjectFileRefreshStore = createAtomStore<ProjectFileRefreshState>((set) => ({
  refreshVersions: new Map(),
  invalidateFile: (projectId, path, worktree) => {
    const file = relativePath(path)
    if (!file) return
    const key = projectFileCacheKey(projectId, file, worktree)
    forgetFileContent(key)
    if (!worktree?.trim()) outdateMainTree(projectId)
    set(({ refreshVersions }) => {
      const versions = new Map(refreshVersions).set(key, (refreshVersions.get(key) ?? 0) + 1)
      return { refreshVersions: new Map([...versions].slice(-MOST_VERSIONS)) }
    })
  },
}))

/** For a file or a folder that has gone or come: what was read of it, or of any file below it, counts no more. */
function invalidatePath(projectId: string, path: string, worktree?: string): void {
  const { invalidateFile } = useProjectFileRefreshStore.getState()
  for (const file of new Set([relativePath(path), ...cachedFilesWithin(projectId, path, worktree)]))
    invalidateFile(projectId, file, worktree)
}

const WRITTEN = 'written-file'
const ownWrites = new Subscribable()

/** What this window writes, moves or removes: the others load it anew. */
export function tellFileWritten(projectId: string, path: string, worktree = ''): void {
  void outdate([WRITTEN, projectId, path, worktree])
  ownWrites.tell()
}

/** The user has changed it from outside of its editor: every window loads it anew, this one too. */
export function outdatePath(projectId: string, path: string, worktree = ''): void {
  invalidatePath(projectId, path, worktree)
  tellFileWritten(projectId, path, worktree)
}

/** Follows what other windows write. Answers how to stop. */
export const followWrittenFiles = (changed: () => void): (() => void) =>
  onOutdatedElsewhere(([kind, ...file]) => {
    if (kind !== WRITTEN) return
    const [projectId = '', path = '', worktree] = file.map(String)
    invalidatePath(projectId, path, worktree)
    changed()
  })

/** Calls back whenever the user has changed files, in this window or another. Answers how to stop. */
export function onUserWrites(changed: () => void): () => void {
  const stopHere = ownWrites.subscribe(changed)
  const stopElsewhere = onOutdatedElsewhere(([kind]) => kind === WRITTEN && changed())
  return () => {
    stopHere()
    stopElsewhere()
  }
}

export const useFileRefreshVersion = (key: string): number =>
  useProjectFileRefreshStore(({ refreshVersions }) => refreshVersions.get(key) ?? 0)

/** Calls back whenever the file has changed behind its views; answers how to stop. */
export const onFileRefresh = (key: string, changed: () => void): (() => void) =>
  useProjectFileRefreshStore.subscribe(({ refreshVersions: now }, { refreshVersions: before }) => {
    if (now.get(key) !== before.get(key)) changed()
  })

/** Until when each file is awaited. */
const expectedFiles = new Map<string, number>()

/** The third argument names the worktree, or is the life of the mark for a file of the main tree. */
export function markFileExpected(
  projectId: string,
  path: string,
  worktreeOrLife: string | number = '',
  life = EXPECTED_MS,
): void {
  const file = relativePath(path)
  if (!projectId || !file) return
  const [worktree, ms] = typeof worktreeOrLife === 'number' ? ['', worktreeOrLife] : [worktreeOrLife, life]
  expectedFiles.set(projectFileCacheKey(projectId, file, worktree), Date.now() + ms)
}

export const isFileExpected = (key: string): boolean => {
  if ((expectedFiles.get(key) ?? 0) > Date.now()) return true
  expectedFiles.delete(key)
  return false
}

export const clearExpectedFile = (key: string): void => {
  expectedFiles.delete(key)
}
